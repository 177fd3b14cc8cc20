/** A service's description (a WSDL file): its schemas judge what comes in, and say how an answer is written. */
import { readFileSync } from "node:fs";
import { dirname, resolve } from "node:path";
import {
  XmlBufferInputProvider,
  XmlDocument,
  XmlElement,
  type XmlNode,
  XsdValidator,
  xmlRegisterInputProvider,
} from "libxml2-wasm";
import { escapeHtml } from "../../../shared/html-text.ts";

const prefixes = { w: "http://schemas.xmlsoap.org/wsdl/", x: "http://www.w3.org/2001/XMLSchema" };

/** An element's content: its text, or its children by name; the same name several times makes a list. */
export type Content = string | number | boolean | { [name: string]: Content | Content[] | undefined };

const elements = (nodes: XmlNode[]): XmlElement[] => nodes.filter((node) => node instanceof XmlElement);

export const childrenOf = (element: XmlElement): XmlElement[] => elements(element.find("*"));

/** What an element holds, by the local names of its children. */
export function read(element: XmlElement): Content {
  const children = childrenOf(element);
  if (children.length === 0) return element.content;
  const content: { [name: string]: Content | Content[] } = {};
  for (const child of children) {
    const value = read(child);
    const known = content[child.name];
    if (known === undefined) content[child.name] = value;
    else if (Array.isArray(known)) known.push(value);
    else content[child.name] = [known, value];
  }
  return content;
}

/** An element doesn't keep its document, and is gone with it. */
const documents: XmlDocument[] = [];

function parse(path: string): XmlDocument {
  const document = XmlDocument.fromString(readFileSync(path, "utf8"), { url: path });
  documents.push(document);
  return document;
}

/** All schemas of a description and of the files that it imports, each with the prefixes that were bound around it. */
function schemasOf(path: string): XmlElement[] {
  const next = (attribute: string) => (one: XmlElement) => {
    const location = one.attr(attribute)?.value;
    return location ? schemasOf(resolve(dirname(path), location)) : [];
  };
  const { root } = parse(path);
  if (root.name === "schema")
    return [...elements(root.find("x:import", prefixes)).flatMap(next("schemaLocation")), root];
  const schemas = elements(root.find("w:types/x:schema", prefixes));
  for (const schema of schemas)
    for (const [prefix, uri] of Object.entries(schema.namespaces))
      if (prefix && !(prefix in schema.localNamespaces)) schema.addLocalNamespace(uri, prefix);
  return [
    ...elements(root.find("w:import", prefixes)).flatMap(next("location")),
    ...elements(root.find("w:types/x:schema/x:import", prefixes)).flatMap(next("schemaLocation")),
    ...schemas.filter((schema) => schema.attr("targetNamespace")),
  ];
}

/** The operations that a description and those that it imports offer. */
function operationsOf(path: string): string[] {
  const { root } = parse(path);
  const imported = elements(root.find("w:import", prefixes)).flatMap((one) =>
    operationsOf(resolve(dirname(path), one.attr("location")?.value ?? "")),
  );
  const own = elements(root.find("w:portType/w:operation", prefixes));
  return [...imported, ...own.map((one) => one.attr("name")?.value ?? "")];
}

/** Where the validators find the schemas of all descriptions; the library takes few providers. */
const files: { [address: string]: Uint8Array } = {};
xmlRegisterInputProvider(new XmlBufferInputProvider(files));

export class Description {
  readonly operations: string[];
  readonly #byNamespace = new Map<string, XmlElement>();
  readonly #validator: XsdValidator;

  constructor(path: string) {
    this.operations = operationsOf(path);
    const addressOf = (namespace: string) => `mem:${path}:${namespace}`;
    for (const schema of schemasOf(path)) {
      const namespace = schema.attr("targetNamespace")?.value ?? "";
      this.#byNamespace.set(namespace, schema);
      // Schemas beside each other in one description import each other without saying where they are.
      for (const one of elements(schema.find("x:import", prefixes)))
        one.setAttr("schemaLocation", addressOf(one.attr("namespace")?.value ?? ""));
      files[addressOf(namespace)] = new TextEncoder().encode(schema.toString());
    }
    const imports = [...this.#byNamespace.keys()].map(
      (name) => `<x:import namespace="${escapeHtml(name)}" schemaLocation="${escapeHtml(addressOf(name))}"/>`,
    );
    const whole = `<x:schema xmlns:x="${prefixes.x}">${imports.join("")}</x:schema>`;
    this.#validator = XsdValidator.fromDoc(XmlDocument.fromString(whole));
  }

  /** Throws what is wrong with the document. */
  judge(xml: string): void {
    const document = XmlDocument.fromString(xml);
    try {
      this.#validator.validate(document);
    } finally {
      document.dispose();
    }
  }

  /** The namespace that declares an element of this name. */
  namespaceOf(name: string): string | undefined {
    return [...this.#byNamespace.keys()].find((namespace) => this.#global("element", namespace, name));
  }

  /** An element as XML, in the order and the namespaces that the schema wants. */
  write(name: string, content: Content): string {
    const namespace = this.namespaceOf(name);
    const declaration = namespace === undefined ? undefined : this.#global("element", namespace, name);
    if (namespace === undefined || !declaration) throw new Error(`No schema declares ${name}`);
    const xml = this.#element(declaration, namespace, name, content);
    this.judge(xml);
    return xml;
  }

  #global(kind: string, namespace: string, name: string): XmlElement | undefined {
    return elements(this.#byNamespace.get(namespace)?.find(`x:${kind}[@name='${name}']`, prefixes) ?? [])[0];
  }

  /** What a prefixed name in the schema stands for. */
  #resolve(
    kind: string,
    at: XmlElement,
    name: string,
  ): { found?: XmlElement | undefined; namespace: string } {
    const [local = "", prefix = ""] = name.split(":").reverse();
    const namespace = at.namespaceForPrefix(prefix) ?? "";
    return { found: this.#global(kind, namespace, local), namespace };
  }

  #element(declaration: XmlElement, namespace: string, name: string, content: Content): string {
    const type = declaration.attr("type")?.value;
    const { found: definition, namespace: home } = type
      ? this.#resolve("complexType", declaration, type)
      : {
          found: elements(declaration.find("x:complexType", prefixes))[0],
          namespace: this.#homeOf(declaration),
        };
    const inner =
      definition && typeof content === "object"
        ? this.#members(definition, home, content)
        : escapeHtml(content);
    return `<${name} xmlns="${namespace}">${inner}</${name}>`;
  }

  #homeOf(declaration: XmlElement): string {
    const [schema] = elements(declaration.find("ancestor::x:schema", prefixes));
    return schema?.attr("targetNamespace")?.value ?? "";
  }

  #members(type: XmlElement, home: string, content: Exclude<Content, string | number | boolean>): string {
    const [extension] = elements(type.find("x:complexContent/x:extension", prefixes));
    const base = extension && this.#resolve("complexType", extension, extension.attr("base")?.value ?? "");
    const inherited = base?.found ? this.#members(base.found, base.namespace, content) : "";
    const isQualified = this.#byNamespace.get(home)?.attr("elementFormDefault")?.value === "qualified";
    const own = elements(
      (extension ?? type).find("x:sequence/x:element | x:sequence/x:choice/x:element", prefixes),
    );
    return inherited + own.map((member) => this.#member(member, isQualified ? home : "", content)).join("");
  }

  #member(
    member: XmlElement,
    namespace: string,
    content: Exclude<Content, string | number | boolean>,
  ): string {
    const ref = member.attr("ref")?.value;
    const referred = ref ? this.#resolve("element", member, ref) : undefined;
    const name = ref?.replace(/^.*:/, "") ?? member.attr("name")?.value ?? "";
    const value = content[name];
    if (value === undefined) return "";
    const values = Array.isArray(value) ? value : [value];
    return values
      .map((one) => this.#element(referred?.found ?? member, referred?.namespace ?? namespace, name, one))
      .join("");
  }
}
