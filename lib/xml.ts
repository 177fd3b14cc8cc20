/** XML documents as plain values: written from pairs, read into a tree that JSON can hold. */
import { DOMParser, type Element, onErrorStopParsing } from "@xmldom/xmldom";

/** A value that the e-health gateway puts in on the way, in the place of "[[NOW]]" and the like. */
export interface Placeholder {
  placeholder: string;
}
export type XmlText = string | Placeholder;

/** Elements go out in the order in which they stand. */
export type XmlElement = [
  name: string,
  content: XmlText | XmlElement[],
  attributes?: { [name: string]: string },
];

const references: { [sign: string]: string } = {
  "&": "&amp;",
  "<": "&lt;",
  ">": "&gt;",
  '"': "&quot;",
  // Before another one: what somebody typed is no placeholder, however it looks.
  "[": "&#91;",
};

/** Control characters and halves of a pair may not stand in XML, not even as references: nobody could read it. */
export const unwritable = /[^\t\n\r\x20-\ud7ff\ue000-\ufffd\u{10000}-\u{10ffff}]/gu;

const escapeXml = (text: string): string =>
  text.replace(unwritable, "").replace(/[&<>"]|\[(?=\[)/g, (sign) => references[sign] ?? sign);

function write([name, content, attributes = {}]: XmlElement, lineEnd: string, indent: string): string {
  const written = Object.entries(attributes).map(([key, value]) => ` ${key}="${escapeXml(value)}"`);
  const start = `${indent}<${name}${written.join("")}`;
  if (!Array.isArray(content)) {
    const text = typeof content === "string" ? escapeXml(content) : `[[${content.placeholder}]]`;
    return text ? `${start}>${text}</${name}>${lineEnd}` : `${start}/>${lineEnd}`;
  }
  if (content.length === 0) return `${start}/>${lineEnd}`;
  const inner = content.map((element) => write(element, lineEnd, lineEnd && `${indent}  `)).join("");
  return `${start}>${lineEnd}${inner}${indent}</${name}>${lineEnd}`;
}

/** Without a declaration; `pretty` gives each element its line. */
export const writeXml = (element: XmlElement, pretty = false): string =>
  write(element, pretty ? "\n" : "", "");

/** An element that was read. Names are as written, prefix included. */
export interface XmlTree {
  name: string;
  attributes?: { [name: string]: string };
  /** Of an element without children. */
  text?: string;
  children?: XmlTree[];
}

function toTree(element: Element): XmlTree {
  const attributes = Array.from(element.attributes, ({ name, value }) => [name, value] as const);
  const children = Array.from(element.childNodes)
    .filter((node) => node.nodeType === node.ELEMENT_NODE)
    .map((node) => toTree(node as Element));
  return {
    name: element.tagName,
    ...(attributes.length > 0 && { attributes: Object.fromEntries(attributes) }),
    ...(children.length > 0 ? { children } : element.textContent && { text: element.textContent }),
  };
}

/** Fails when the text is no well-formed document. */
export function parseXml(text: string): XmlTree {
  const document = new DOMParser({ onError: onErrorStopParsing }).parseFromString(text, "text/xml");
  if (!document.documentElement) throw new Error("an XML document without content");
  return toTree(document.documentElement);
}

export const childrenOf = (tree: XmlTree | undefined, name: string): XmlTree[] =>
  tree?.children?.filter((child) => child.name === name) ?? [];

/** The element at the end of a path, each step taking the first one of that name. */
export const elementAt = (tree: XmlTree | undefined, ...path: string[]): XmlTree | undefined =>
  path.reduce<XmlTree | undefined>((at, name) => at?.children?.find((child) => child.name === name), tree);

/** The text there; empty when there is none. */
export const textAt = (tree: XmlTree | undefined, ...path: string[]): string =>
  elementAt(tree, ...path)?.text ?? "";
