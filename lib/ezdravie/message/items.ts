import type { XmlElement, XmlText } from "../../xml.ts";
import { identifier } from "../identifiers.ts";

/** The parts of EN 13606 messages, in the order in which their schema wants them. */

/** Prefixes of the archetypes that say what an item means. */
export const ENTRY = "CEN-EN13606-ENTRY.Zaznam_o_vysetreni-Zaznam_o_odbornom_vysetreni.v3";
export const DIAG = "CEN-EN13606-CLUSTER.Diagnoza.v1";
export const ZPRAC = "CEN-EN13606-CLUSTER.Zdravotnicky_pracovnik_odborneho_utvaru.v1";

const typed = (type: string) => ({ "xsi:type": type });

export const simpleText = (name: string, text: string): XmlElement => [
  name,
  [["originalText", text]],
  typed("SIMPLE_TEXT"),
];

export const timeStamp = (name: string, time: XmlText): XmlElement => [name, [["time", time]]];

export interface CodedValue {
  /** Number of the code list. */
  list: string;
  version?: string | number | null;
  code: XmlText;
  name: XmlText;
}

export const coded = (element: string, { list, version, code, name }: CodedValue): XmlElement => [
  element,
  [
    ["codingScheme", [["oid", list]]],
    ...(version ? [["codingSchemeVersion", String(version)] satisfies XmlElement] : []),
    ...(code ? [["codeValue", code] satisfies XmlElement] : []),
    ...(name ? [["displayName", name] satisfies XmlElement] : []),
  ],
  typed("CV"),
];

/** A code of the standard itself. */
export const structural = (name: string, code: string): XmlElement => [name, [["codeValue", code]]];

/** What an item can say. */
export const value = {
  text: (text: string): XmlElement => simpleText("value", text),
  time: (time: XmlText): XmlElement => ["value", [["time", time]], typed("TS")],
  is: (yes: boolean): XmlElement => ["value", [["value", String(yes)]], typed("BL")],
  code: (code: CodedValue): XmlElement => coded("value", code),
  id: (id: XmlText, oid: string): XmlElement => identifier("value", id, oid, typed("II")),
};

/** Called "items" in the entry itself, "parts" in a cluster. */
export type Item = (name: "items" | "parts") => XmlElement;

const item =
  (type: string, title: string, archetype: string, content: XmlElement[]): Item =>
  (name) => [
    name,
    [simpleText("name", title), ["archetype_id", archetype], ["synthesised", "false"], ...content],
    typed(type),
  ];

export const element = (title: string, archetype: string, said: XmlElement): Item =>
  item("ELEMENT", title, archetype, [said]);

export const cluster = (title: string, archetype: string, parts: Item[]): Item =>
  item("CLUSTER", title, archetype, [
    structural("structure_type", "STRC01"),
    ...parts.map((part) => part("parts")),
  ]);
