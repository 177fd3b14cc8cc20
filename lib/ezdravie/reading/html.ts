import { escapeHtml } from "../../../shared/html-text.ts";
import { toDate } from "../../../shared/time-helper.ts";
import { formatDateTime, isValidDate } from "../../qzeditors/date-time.ts";
import type { XmlTree } from "../../xml.ts";
import {
  type NamingClient,
  type RecordMap,
  type RecordValue,
  readExaminations,
  type Said,
} from "./records.ts";

/** Pixels by which what stands in a cluster is moved in. */
const INDENT = 20;

/** Line breaks of a finding stay as its doctor set them. */
const style = `<style>
.ev-list article { border: 1px solid #ccc; padding: 6px 10px; margin-bottom: 8px; }
.ev-list p { margin: 0; white-space: pre-line; }
.ev-list:empty::before { content: "Nenašli sa žiadne záznamy"; color: #777; }
.ev-list a { display: block; width: fit-content; margin-top: 6px; }
</style>`;

/** The window around this document asks for the record. */
const detailLink = (recordId: string): string =>
  `<a href="#" data-id="${escapeHtml(recordId)}" onclick="parent.postMessage({ action: 'detailVysetrenia', payload: this.dataset.id }, '*'); return false">Získať detail záznamu o vysetreni</a>`;

function shown({ t, v }: Said): string {
  if (t === "bl") return v ? "áno" : "nie";
  if (t !== "ts") return v;
  const date = toDate(v);
  return isValidDate(date) ? formatDateTime(date, "DD.MM.YYYY HH:mm") : v;
}

function paragraphs(title: string, value: RecordValue, level: number): string {
  if (Array.isArray(value)) return value.map((one) => paragraphs(title, one, level)).join("");
  const start = `<p style="margin-left: ${level * INDENT}px"><b>${escapeHtml(title)}:</b>`;
  if (value instanceof Map) return `${start}</p>${allParagraphs(value, level + 1)}`;
  return `${start} ${escapeHtml(typeof value === "string" ? value : shown(value))}</p>`;
}

const allParagraphs = (record: RecordMap, level: number): string =>
  [...record].map(([title, value]) => paragraphs(title, value, level)).join("");

/** The records as a document for the doctor; in a list each leads to its detail. */
export async function examinationsToHtml(
  client: NamingClient,
  answer: XmlTree | null,
  isList = false,
): Promise<string> {
  const articles = (await readExaminations(client, answer)).map((record) => {
    const link = isList ? detailLink(String(record.get("RC ID"))) : "";
    return `<article>${allParagraphs(record, 0)}${link}</article>`;
  });
  return `${style}<section class="ev-list">${articles.join("")}</section>`;
}
