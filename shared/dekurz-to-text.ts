import { escapeRegExp } from "./clever-sequence.ts";
import { formatDay } from "./date-math.ts";
import { HrHelper, type SectionHelper } from "./hr-helper.ts";
import { columnsEnd, hasColumns, inColumns } from "./in-columns.ts";
import { findHeading, strangerOf, withoutReplaced } from "./lab-results.ts";
import { asText } from "./scalar.ts";
import { secondsToHM, toDate } from "./time-helper.ts";
import type { DekurzJSON } from "./types/record.ts";

/** The part of a parsed element that is read; elements of a page have it, and others made to serve Node. */
export interface ParsedElement {
  readonly tagName: string;
  readonly classList: { contains(name: string): boolean };
  readonly textContent: string | null;
  readonly innerHTML: string;
  getElementsByTagName(tagName: string): ArrayLike<ParsedElement>;
}

export interface TextTools {
  /** Renders record content as the record editor shows it. */
  JSONToDekurz(content: DekurzJSON): string;
  /** Reads markup without running or loading anything in it. */
  parseHtml(html: string): ParsedElement;
}

let tools: TextTools | undefined;

/** Called once at start: renderer and parser live in rooms that this one may not import. */
export function setUpDekurzToText(given: TextTools): void {
  tools = given;
}

function getTools(): TextTools {
  if (!tools) throw new Error("setUpDekurzToText was not called: record content can't be rendered");
  return tools;
}

export interface LabGroup {
  label?: string;
  order?: number;
}

/** Laboratory definitions of the practice. */
export interface LabConfig {
  /** Test id of the laboratory to the practice's own test code. */
  map?: { medirex?: { [labTestId: string]: string } };
  def?: {
    lvMap?: { [testCode: string]: LabGroup & { group: string; order: number } };
    groups?: { [group: string]: LabGroup };
  };
}

const sectionsOf = (content: DekurzJSON, code: string): SectionHelper[] =>
  new HrHelper({ data: content }).getSectionsByType(code) || [];

const formatBatchTime = (date: Date): string =>
  `${formatDay(date)} ${secondsToHM(date.getHours() * 3600 + date.getMinutes() * 60)}`;

const timeOf = (block: SectionHelper): Date => toDate(asText(block.getPropertyValueFromField("date")));

export const hasStrangers = (content: DekurzJSON): boolean => sectionsOf(content, "b-lv").some(strangerOf);

/** The time of a block, and whose it may be. */
function headingOf(block: SectionHelper, format: (time: Date) => string): string {
  const time = timeOf(block);
  return [Number.isNaN(time.getTime()) ? "" : format(time), strangerOf(block)].filter(Boolean).join(", ");
}

/**
 * Results by the headings of their blocks, the earliest first. Those without a block or a time come before them, where
 * they stand below nobody's date.
 */
function byTime(
  content: DekurzJSON,
  format: (time: Date) => string,
): [heading: string, results: SectionHelper[]][] {
  const record = new HrHelper({ data: content });
  const blocks = new Map(sectionsOf(content, "b-lv").map((block) => [block.data, block]));
  const headings = new Map<string, { at: number; results: SectionHelper[] }>();
  for (const lv of sectionsOf(content, "lv")) {
    const data = findHeading(record, lv)?.data;
    const block = data && blocks.get(data);
    const heading = block ? headingOf(block, format) : "";
    const group = headings.get(heading) ?? { at: Number.NEGATIVE_INFINITY, results: [] };
    const at = block ? timeOf(block).getTime() : Number.NaN;
    if (!Number.isNaN(at)) group.at = at;
    group.results.push(lv);
    headings.set(heading, group);
  }
  return [...headings]
    .sort(([, a], [, b]) => a.at - b.at || 0)
    .map(([heading, { results }]) => [heading, results]);
}

/** The result, marked when the laboratory ranked it out of range. A table stands on lines of its own. */
function resultOf(lv: SectionHelper): string {
  const value = lv.print("value");
  if (hasColumns(value)) return `<br>${inColumns(value)}`;
  return lv.print("rank") ? `<b><u>${value}</u></b>` : value;
}

const inOneLine = (results: string[]): string =>
  results.reduce((line, result) => `${line}${line.endsWith(columnsEnd) ? "<br>" : ", "}${result}`);

function plainLvToText(content: DekurzJSON): string {
  const blocks = sectionsOf(content, "b-lv");
  const [only] = blocks;
  const heading = only ? headingOf(only, formatBatchTime) : "";
  const all: [heading: string, results: SectionHelper[]] = [heading, sectionsOf(content, "lv")];
  return (blocks.length > 1 ? byTime(content, formatBatchTime) : [all])
    .map(([above, results]) => {
      const texts = results.map((lv) => `${lv.print("id")}:${resultOf(lv)}`);
      return (above && `${above}. `) + inOneLine(texts);
    })
    .join("<br>");
}

function configuredResultOf(lv: SectionHelper, label: string | undefined): string {
  const rank = lv.print("rank");
  const limits = ["refMin", "refMax"].map((limit) => asText(lv.getPropertyFromField(limit, "rank")));
  const range = rank && limits.some(Boolean) ? ` [${limits.map((limit) => limit || "x").join(" - ")}]` : "";
  return `${label ?? lv.print("id")}${range}: ${resultOf(lv)}${rank}`;
}

/** Results of one batch stand together, the batches in the order in which each is first met. */
function inBatches(results: SectionHelper[]): SectionHelper[] {
  const batches = new Map<unknown, SectionHelper[]>();
  for (const lv of results) {
    const batch = (lv.data as { _parentBlv?: unknown })._parentBlv;
    batches.set(batch, [...(batches.get(batch) ?? []), lv]);
  }
  return [...batches.values()].flat();
}

/** A date is only needed where results of several days stand together, or some that may be somebody else's. */
function configuredLvToText(content: DekurzJSON, config: LabConfig): string {
  const days = byTime(content, formatDay);
  const isPlain = days.filter(([day]) => day).length < 2 && !hasStrangers(content);
  if (isPlain) return groupedToText(sectionsOf(content, "lv"), config);
  return days
    .flatMap(([day, results]) => [...(day ? [day] : []), groupedToText(results, config)])
    .join("<br>");
}

/** The practice's own code of a test. */
function testCodeOf(lv: SectionHelper, { map }: LabConfig): string {
  const labTestId = asText(lv.getPropertyFromField("labTestId", "id"));
  return map?.medirex?.[labTestId] ?? labTestId;
}

function groupedToText(results: SectionHelper[], config: LabConfig): string {
  const { def } = config;
  const groups = new Map<
    string | undefined,
    { group: LabGroup; members: { place: number; text: string }[] }
  >();
  for (const lv of inBatches(results)) {
    const testCode = testCodeOf(lv, config);
    const entry = def?.lvMap?.[testCode];
    const name = entry?.group;
    let group = groups.get(name);
    if (!group) {
      // Without a table of groups the first member's entry speaks for its group.
      const own = entry ? { ...entry, ...def?.groups?.[entry.group] } : { order: 1000 };
      group = { group: own, members: [] };
      groups.set(name, group);
    }
    group.members.push({ place: entry?.order ?? 1, text: configuredResultOf(lv, entry && testCode) });
  }
  return [...groups.values()]
    .sort((a, b) => (a.group.order ?? 0) - (b.group.order ?? 0))
    .map(({ group, members }) => {
      const title = group.label ? `<b>${group.label}:</b> ` : "";
      const texts = members.sort((a, b) => a.place - b.place).map(({ text }) => text);
      return title + inOneLine(texts);
    })
    .join("<br>");
}

/** Laboratory results that still hold, grouped and labelled when the practice has laboratory definitions. */
export function lvToText(
  content: DekurzJSON,
  _modification?: unknown,
  config?: LabConfig | false | null,
): string {
  if (sectionsOf(content, "lv").length === 0) return "";
  const valid = withoutReplaced(content);
  return config ? configuredLvToText(valid, config) : plainLvToText(valid);
}

/** Stands for a result that was taken out of a text. */
const GAP = "\uE000";
/** With the heading before the first one, and what parts them. */
const gaps = new RegExp(
  `(?:\\d\\d\\.\\d\\d\\.\\d{4} \\d\\d:\\d\\d(?:, na meno [^.<]+)?\\. |<b>[^<]*:</b> )?${GAP}(?:, ${GAP})*`,
  "g",
);

/** Takes out of a written text what `lvToText` has brought there from these records of its patient. */
export function withoutResults(
  records: readonly DekurzJSON[],
  config: LabConfig = {},
): (html: string) => string {
  const written = records
    .flatMap((content) => sectionsOf(content, "lv"))
    .filter((lv) => lv.print("value").trim())
    .flatMap((lv) => {
      const code = testCodeOf(lv, config);
      return [`${lv.print("id")}:${resultOf(lv)}`, configuredResultOf(lv, config.def?.lvMap?.[code] && code)];
    });
  // "CRP:3" is no part of "CRP:31".
  const patternOf = (result: string) => new RegExp(`${escapeRegExp(result)}(?![\\p{L}\\d]|[.,]\\d)`, "gu");
  return (html) => {
    const text = html.replaceAll("&nbsp;", " ");
    const found = written.filter((result) => text.includes(result));
    if (found.length === 0) return html;
    return found.reduce((rest, result) => rest.replace(patternOf(result), GAP), text).replace(gaps, "");
  };
}

/** "[12345] Paralen 500 mg|tbl" is shown by its name; old records lack the closing bracket. */
function drugName(text: string): string {
  return (/^\s*(?:\[[^\]|]*\]|\[[^\s|]*)?([^|]*)/.exec(text)?.[1] ?? "").trim();
}

export function rToText(content: DekurzJSON): string {
  return sectionsOf(content, "r")
    .map((r) => `${drugName(r.print("id"))}, davkovanie: ${r.print("schedule")}`)
    .join("<br />");
}

export function tdToText(content: DekurzJSON): string {
  return sectionsOf(content, "td")
    .map((td) => `${td.print("id")} - ${td.print("text")}`)
    .join("<br />");
}

export function ocToText(content: DekurzJSON): string {
  const lines = sectionsOf(content, "oc").map((oc) => {
    const [datum, poznamka] = [oc.print("datum"), oc.print("poznamka")];
    return [oc.print("id"), datum && `Dátum: ${datum}`, poznamka && `Poznámka: ${poznamka}`]
      .filter(Boolean)
      .join(", ");
  });
  return lines.length > 0 ? ["Druh očkovania:", ...lines].join("<br />") : "";
}

/** The visible text of record HTML: what its labels and fields say. */
export function htmlToText(html: string, keepHtml = false): string {
  return Array.from(getTools().parseHtml(html).getElementsByTagName("*"))
    .filter(({ tagName, classList }) => /^(label|div)$/i.test(tagName) && !classList.contains("hidden"))
    .filter(({ textContent }) => textContent?.trim())
    .map((element) => `${keepHtml ? element.innerHTML : element.textContent} `)
    .join("")
    .trim()
    .replace(/<br\s*\/?>$/i, "");
}

/** Diagnoses and laboratory headers have no text of their own. */
const NOT_OTHERS = ["b-lv", "lv", "r", "vd", "td", "oc"];

export function othersToText(content: DekurzJSON): string {
  const others = Object.entries(content).filter(([code]) => !NOT_OTHERS.includes(code));
  return htmlToText(getTools().JSONToDekurz(Object.fromEntries(others) as DekurzJSON), true);
}

type ToText = (content: DekurzJSON, modification?: unknown, config?: LabConfig | false | null) => string;

function textsOf(...[content, modification, config]: Parameters<ToText>): string[] {
  return [
    lvToText(content, modification, config),
    rToText(content),
    tdToText(content),
    ocToText(content),
    othersToText(content),
  ].filter(Boolean);
}

/**
 * Record content as one short HTML text. It may be pasted into a record again, so it holds the stored
 * texts as they are: whoever shows it in a page cleans it there.
 */
export const dekurzToText: ToText = (...args) => textsOf(...args).join("");

/** The same on lines of their own, for a record: the dosage "1-0-1" and "5 dní" must not become "1-0-15 dní". */
export const dekurzToLines: ToText = (...args) => textsOf(...args).join("<br />");
