/** Reads record HTML into record content. */
import type {
  DekurzHTML,
  DekurzJSON,
  FieldValue,
  RawProps,
  Scalar,
  SectionEntry,
  SectionProps,
  StoredField,
} from "../../../shared/types/record.ts";
import { type DomElement, elementsIn, parseHtml } from "../dom.ts";
import { TYPED } from "../fields/constants.ts";
import { giveUpExprEditing, isEditingExpr, takeBack } from "../fields/value-before.ts";
import { dataNameToPropName, lowerFirst, readValue, unflattenObject } from "./names.ts";

/** The fields of one section by name, as rules, calculations and checks receive them. */
export type SectionData = { [fieldName: string]: FieldValue };

export function _propsFromNode(node: DomElement): RawProps {
  const props: RawProps = {};
  for (const attribute of node.getAttributeNames()) {
    if (attribute.startsWith("data-")) {
      props[dataNameToPropName(attribute.slice(5))] = readValue(node.getAttribute(attribute) ?? "");
    }
  }
  return props;
}

/** The stored form of a field as the one that fields and rules work with. */
export function adjustProps(stored: StoredField): FieldValue {
  const ids: { [key: string]: Scalar } = {};
  const props: { [key: string]: unknown } = {};
  const result: FieldValue = { value: stored.value, ids, props, error: false };
  for (const [key, value] of Object.entries(stored.props ?? {})) {
    if (key === "id") ids["id"] = value as Scalar;
    else if (key.startsWith("id")) ids[lowerFirst(key.slice(2))] = value as Scalar;
    else if (key.startsWith("prop")) props[lowerFirst(key.slice(4))] = value;
    else if (key === "error") result.error = value as string;
    else if (key === "expr") result.expr = String(value);
  }
  result.props = unflattenObject(props) as FieldValue["props"];
  return result;
}

/**
 * `forStorage`: a text that is still being typed goes without the codes of the value before it, or a record saved at
 * that moment would say one dose and hold another.
 */
function readFields(section: DomElement, forStorage = false): { [fieldName: string]: StoredField } {
  const fields: { [fieldName: string]: StoredField } = {};
  for (const div of elementsIn(section, "div")) {
    const name = div.getAttribute("data-name");
    if (name === null || div.classList.contains("hidden")) continue;
    if (forStorage) {
      if (isEditingExpr(div)) giveUpExprEditing(div);
      takeBack(div);
    }
    const props = _propsFromNode(div);
    const dropped =
      forStorage && div.getAttribute(TYPED) !== null ? /^(?:name$|ignore|id|prop)/ : /^(?:name$|ignore)/;
    for (const key of Object.keys(props)) {
      if (dropped.test(key)) delete props[key];
    }
    fields[name] = { value: div.innerHTML, props };
  }
  return fields;
}

export function parseValue(html: string): SectionData;
export function parseValue(html: string, normalise: false): { [fieldName: string]: StoredField };
/** The fields inside one section's markup. Always reads a fresh copy, never the elements of an editor. */
export function parseValue(
  html: string,
  normalise = true,
): SectionData | { [fieldName: string]: StoredField } {
  const fields = readFields(parseHtml(html));
  if (!normalise) return fields;
  return Object.fromEntries(Object.entries(fields).map(([name, stored]) => [name, adjustProps(stored)]));
}

export function dekurzToJSON(html: DekurzHTML): DekurzJSON {
  const meta: NonNullable<DekurzJSON["_"]> = {};
  const lists: { [code: string]: SectionEntry[] } = {};
  for (const [order, section] of elementsIn(parseHtml(html), "section").entries()) {
    const value = readFields(section, true);
    const { xId, ...props } = _propsFromNode(section);
    const id = (xId ?? "") as number | string;
    const code = String(props["type"]);
    lists[code] ??= [];
    lists[code].push({ id, order, props: props as SectionProps, value });
    const errors = Object.keys(value).filter((name) => value[name]!.props?.["error"]);
    if (errors.length) {
      meta.errors ??= {};
      meta.errors[id] = errors;
    }
  }
  return { _: meta, ...lists } as DekurzJSON;
}

/** The test type of a laboratory section: from its id, else from the code in brackets that its text begins with. */
export function lvTypeFromSection(section: DomElement): string | false {
  const fields = elementsIn(section, "div").filter((div) => div.getAttribute("data-name") === "id");
  const first = fields[0];
  const stored = first?.getAttribute("data-id") || first?.getAttribute("data-prop-lab-test-id");
  if (stored) return stored;
  const text = fields.map((field) => field.textContent).join("");
  return /^\[(.+?)\]/s.exec(text.trim())?.[1] ?? false;
}
