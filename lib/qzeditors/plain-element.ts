/*
 * Keeps a small element tree that works without a browser: markup is parsed by htmlparser2 into
 * child elements and strings, and written back from them. The methods for text, markup and search
 * all read the same list of children, so there is no second copy to keep in step. Parent links are
 * set while parsing and serve the sibling lookup.
 */
import { Parser } from "htmlparser2";
import type { DomElement } from "./dom.ts";

/**
 * These are written without children and without a closing tag.
 */
const VOID = new Set("area base br col embed hr img input link meta param source track wbr".split(" "));
/**
 * Each sign matched by the two replacing patterns below needs an entry here, or "undefined" would
 * be written in its place.
 */
const TEXT_SIGNS: { [sign: string]: string } = {
  "&": "&amp;",
  "<": "&lt;",
  ">": "&gt;",
  '"': "&quot;",
  "\u00a0": "&nbsp;",
};

/**
 * A quote stays as it is, since only attribute values are delimited by it.
 */
function writeText(text: string): string {
  return text.replace(/[&<>\u00a0]/g, (sign) => TEXT_SIGNS[sign]!);
}

export function writeAttribute(name: string, value: string): string {
  return ` ${name}="${value.replace(/[&<>"\u00a0]/g, (sign) => TEXT_SIGNS[sign]!)}"`;
}

/** An element without a document. Reads and writes markup like a page, as far as record HTML needs it. */
export class PlainElement implements DomElement {
  readonly tagName: string;
  readonly #name: string;
  readonly #attributes = new Map<string, string>();
  #children: (PlainElement | string)[] = [];
  #parent: PlainElement | undefined;

  constructor(tagName: string) {
    this.#name = tagName.toLowerCase();
    this.tagName = tagName.toUpperCase();
  }

  getAttribute(name: string): string | null {
    return this.#attributes.get(name.toLowerCase()) ?? null;
  }

  setAttribute(name: string, value: string): void {
    this.#attributes.set(name.toLowerCase(), String(value));
  }

  removeAttribute(name: string): void {
    this.#attributes.delete(name.toLowerCase());
  }

  getAttributeNames(): string[] {
    return [...this.#attributes.keys()];
  }

  get className(): string {
    return this.getAttribute("class") ?? "";
  }

  set className(names: string) {
    this.setAttribute("class", names);
  }

  /**
   * Each access reads the attribute into a new Set. Take the list anew after className has
   * changed, because a held one writes back the names it knows.
   */
  get classList(): DomElement["classList"] {
    const names = new Set(this.className.split(/\s+/).filter(Boolean));
    const write = () => {
      this.className = [...names].join(" ");
    };
    return {
      add: (...added) => {
        for (const name of added) names.add(name);
        write();
      },
      remove: (...removed) => {
        for (const name of removed) names.delete(name);
        write();
      },
      contains: (name) => names.has(name),
      // Without force the state flips; with it the state is set, so toggle("hidden", true) keeps a
      // name that is already there and returns true.
      toggle: (name, force = !names.has(name)) => {
        if (force) names.add(name);
        else names.delete(name);
        write();
        return force;
      },
    };
  }

  get previousElementSibling(): PlainElement | null {
    const siblings = this.#parent ? this.#parent.#children : [];
    // Text between elements is skipped. Without a parent indexOf() gives -1, the loop does not
    // run, and the result is null.
    for (let i = siblings.indexOf(this) - 1; i >= 0; i--) {
      const sibling = siblings[i];
      if (sibling instanceof PlainElement) return sibling;
    }
    return null;
  }

  getElementsByTagName(tagName: string): PlainElement[] {
    const name = tagName.toLowerCase();
    const found: PlainElement[] = [];
    const walk = (element: PlainElement) => {
      for (const child of element.#children) {
        if (typeof child === "string") continue;
        // Adding an element before walking into it gives document order. The element that is
        // searched is not among the results.
        if (name === "*" || child.#name === name) found.push(child);
        walk(child);
      }
    };
    walk(this);
    return found;
  }

  get textContent(): string {
    return this.#children.map((child) => (typeof child === "string" ? child : child.textContent)).join("");
  }

  set textContent(text: string | null) {
    // Null and an empty text leave no children, not an empty string as a child.
    this.#children = text ? [text] : [];
  }

  get innerHTML(): string {
    return this.#children
      .map((child) => (typeof child === "string" ? writeText(child) : child.outerHTML))
      .join("");
  }

  set innerHTML(html: string) {
    // Without "<" or "&" there is nothing to parse, and the string becomes the only child.
    if (!/[<&]/.test(html)) {
      this.textContent = html;
      return;
    }
    this.#children = [];
    // The open elements, innermost last. For "<b>a</b>c" the "b" is pushed, gets "a" and is
    // popped, so "c" goes to this element.
    const open: PlainElement[] = [this];
    const parser = new Parser({
      onopentag: (name, attributes) => {
        const element = new PlainElement(name);
        // The parser already gives attribute names in lower case, as the lookups expect them.
        for (const [key, value] of Object.entries(attributes)) element.#attributes.set(key, value);
        element.#parent = open.at(-1)!;
        element.#parent.#children.push(element);
        open.push(element);
      },
      // The parser also reports the end of void elements and of those never closed in the markup,
      // so each push has its pop.
      onclosetag: () => {
        open.pop();
      },
      ontext: (text) => {
        // One text may arrive in pieces, as around an entity; they are joined into a single
        // string.
        const siblings = open.at(-1)!.#children;
        if (typeof siblings.at(-1) === "string") siblings[siblings.length - 1] += text;
        else siblings.push(text);
      },
    });
    parser.end(html);
  }

  get outerHTML(): string {
    let html = `<${this.#name}`;
    for (const [name, value] of this.#attributes) html += writeAttribute(name, value);
    return VOID.has(this.#name) ? `${html}>` : `${html}>${this.innerHTML}</${this.#name}>`;
  }
}
