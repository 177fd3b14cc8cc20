/**
 * The few DOM operations that sections and fields use. The elements of a page have them, and so do the plain
 * elements below, which serve the rendering worker and Node, where there is no document.
 */
import { PlainElement } from "./plain-element.ts";

export interface DomElement {
  readonly tagName: string;
  className: string;
  readonly classList: {
    add(...names: string[]): void;
    remove(...names: string[]): void;
    contains(name: string): boolean;
    toggle(name: string, force?: boolean): boolean;
  };
  innerHTML: string;
  readonly outerHTML: string;
  textContent: string | null;
  readonly previousElementSibling: DomElement | null;
  getAttribute(name: string): string | null;
  setAttribute(name: string, value: string): void;
  removeAttribute(name: string): void;
  getAttributeNames(): string[];
  getElementsByTagName(tagName: string): ArrayLike<DomElement>;
}

/** In a page attribute values are typed when read, and long texts can be cut to a width. */
export function isPage(): boolean {
  return typeof document !== "undefined";
}

let inertDocument: Document | undefined;

/** Reads markup into a fresh container that belongs to no page: nothing in it loads or runs. */
export function parseHtml(html: string): DomElement {
  let container: DomElement;
  if (isPage()) {
    inertDocument ??= document.implementation.createHTMLDocument("");
    container = inertDocument.createElement("div");
  } else {
    container = new PlainElement("div");
  }
  container.innerHTML = html;
  return container;
}

/** An element to render into. Plain in a page too: writing text is all that rendering needs. */
export function newElement(tagName: string): DomElement {
  return new PlainElement(tagName);
}

/** The elements of a kind inside an element, at any depth, in document order. */
export function elementsIn(element: DomElement, tagName: string): DomElement[] {
  return Array.from(element.getElementsByTagName(tagName));
}

/** The first field element of that name inside a section element. */
export function findFieldElement(section: DomElement, fieldName: string): DomElement | undefined {
  return elementsIn(section, "div").find((div) => div.getAttribute("data-name") === fieldName);
}

/** Sets one declaration of the element's own style and leaves the others. */
export function setStyle(element: DomElement, property: string, value: string | undefined): void {
  const kept = (element.getAttribute("style") ?? "")
    .split(";")
    .map((declaration) => declaration.trim())
    .filter((declaration) => declaration && declaration.split(":")[0]!.trim() !== property);
  if (value !== undefined) kept.push(`${property}: ${value}`);
  if (kept.length) element.setAttribute("style", kept.join("; "));
  else element.removeAttribute("style");
}
