/** Laboratories correct what they have reported: which of a patient's results count. */
import { formatDay } from "./date-math.ts";
import { HrHelper, SectionHelper } from "./hr-helper.ts";
import { htmlToText } from "./html-text.ts";
import { asText } from "./scalar.ts";
import { toDate } from "./time-helper.ts";
import type { DekurzJSON, Hr, SectionEntry } from "./types/record.ts";

type Result = SectionHelper<"lv">;
type Heading = SectionHelper | undefined;

export interface LabResult {
  /** Of the test, without its code and limits. */
  name: string;
  date: Date;
  section: Result;
  record: Hr;
  /** When the laboratory made the report; empty for what came otherwise. */
  reportedAt: string;
  /** "na meno Kováčik" when it came under another surname. */
  stranger: string;
}

/** Results that were gathered from several records know their heading; there the order says nothing. */
export function findHeading(reader: HrHelper, result: SectionHelper): Heading {
  const { _parentBlv: known } = result.data as { _parentBlv?: SectionEntry | false };
  if (known) return new SectionHelper("b-lv", known);
  return (known === undefined && reader.findBefore("b-lv", result)) || undefined;
}

/** Results that came under another surname may be somebody else's. The laboratory stands before that. Markup. */
export const strangerOf = (heading: Heading): string =>
  /(?:^|, )(na meno .+)$/.exec(heading?.print("lab") ?? "")?.[1] ?? "";

const testName = (result: Result): string =>
  htmlToText(result.getValueFromField("id"))
    .replace(/\[[^\]]*\]/g, "")
    .trim();

const valueText = (result: Result): string => htmlToText(result.print("value")).trim();

/**
 * What tells one part of a day's results from the others: the first result below its heading that none of them has
 * brought before.
 */
export function namingResult(
  record: Hr,
  heading: SectionHelper,
): { name: string; value: string } | undefined {
  const reader = new HrHelper(record);
  const before = new Set<string>();
  let first: { name: string; value: string } | undefined;
  for (const section of reader.getSectionsByOrder()) {
    if (section.sectionType !== "lv") continue;
    const named = { name: testName(section as Result), value: valueText(section as Result) };
    const text = JSON.stringify(named);
    if (findHeading(reader, section)?.data === heading.data) {
      if (!before.has(text)) return named;
      first ??= named;
    }
    before.add(text);
  }
  return first;
}

/** When the sample was taken: as the result says, or the heading above it. */
const sampleTime = (result: Result, heading: Heading): Date | undefined =>
  [result, heading]
    .map((one) => toDate(asText(one?.getPropertyValueFromField("date"))))
    .find((date) => !Number.isNaN(date.getTime()));

const reportTime = (heading: Heading): string => asText(heading?.getProperty("dLab"));

interface Value {
  result: Result;
  heading: Heading;
  reportedAt: string;
  /** Which the report answers. */
  requests: readonly string[];
  /** The test and its sample, as a later report names them again; without a time nobody corrects it. */
  test: string | undefined;
  /** What is left of them and of the value in a visit that has taken it over: its name there is the code list's. */
  copy: string;
}

function valuesIn(content: DekurzJSON): Value[] {
  const reader = new HrHelper({ data: content });
  return (reader.getSectionsByType("lv") || []).map((result) => {
    const heading = findHeading(reader, result);
    const time = sampleTime(result, heading)?.getTime();
    const name = testName(result);
    const code = /^\s*\[(.*?)\]/.exec(result.print("id"))?.[1];
    const test = time === undefined ? time : JSON.stringify([time, code, name, strangerOf(heading)]);
    const copy = JSON.stringify([time, code || name, valueText(result)]);
    const requests = (heading?.print("ref") ?? "").split(",").filter(Boolean);
    return { result, heading, reportedAt: reportTime(heading), requests, test, copy };
  });
}

/** Two swabs that were taken at once have the same test and time, but a request each. */
const mayBeOneSample = ({ requests: some }: Value, { requests: others }: Value): boolean =>
  some.length === 0 || others.length === 0 || some.some((request) => others.includes(request));

/** Whether a sample has several values of one test, as of two germs: a later report may bring only the new one. */
function hasSeveral(values: readonly Value[]): boolean {
  const [first = ""] = values.map(({ reportedAt }) => reportedAt).sort();
  return values.some((value) => {
    const { result, heading, reportedAt } = value;
    // A report marks itself and its values when they were delivered before.
    const isAdded = heading?.getProperty("resubmit") && !result.getProperty("resubmit");
    const isBeside = (other: Value) => other !== value && other.heading?.data === heading?.data;
    return (isAdded && reportedAt > first) || values.some(isBeside);
  });
}

/** Results in whose place a later report has brought others, and the headings that have no more results. */
function findReplaced(contents: readonly DekurzJSON[]): Set<SectionEntry> {
  const values = contents.flatMap(valuesIn);
  const reported = values.filter(({ heading }) => heading);
  const tests = new Map<string, Value[]>();
  for (const value of reported)
    if (value.test) tests.set(value.test, [...(tests.get(value.test) ?? []), value]);
  const isReplaced = (value: Value): boolean => {
    const same = (tests.get(value.test ?? "") ?? []).filter((other) => mayBeOneSample(value, other));
    // Of several, nobody can tell which one was meant.
    return same.some((other) => other.reportedAt > value.reportedAt) && !hasSeveral(same);
  };
  const replaced = new Set(reported.filter(isReplaced));
  const valid = reported.filter((value) => !replaced.has(value));
  const copies = new Set([...replaced].map(({ copy }) => copy));
  for (const { copy } of valid) copies.delete(copy);

  const found = values.filter((value) => (value.heading ? replaced.has(value) : copies.has(value.copy)));
  const headings = new Set([...replaced].map(({ heading }) => heading!.data));
  for (const { heading } of valid) headings.delete(heading!.data);
  return new Set([...found.map(({ result }) => result.data), ...headings]);
}

export function withoutReplaced(content: DekurzJSON, replaced = findReplaced([content])): DekurzJSON {
  const codes = ["b-lv", "lv"].filter((code) => content[code]?.some((section) => replaced.has(section)));
  if (codes.length === 0) return content;
  const valid = codes.map((code) => [code, content[code]?.filter((section) => !replaced.has(section))]);
  return { ...content, ...Object.fromEntries(valid) };
}

/** All of a patient's records by their keys, without results that don't hold any more. */
export function withValidResults(records: { [key: string]: Hr }): { [key: string]: Hr } {
  const entries = Object.entries(records);
  const replaced = findReplaced(entries.map(([, { data = {} }]) => data));
  const valid = entries.map(([key, record]) => {
    const data = record.data && withoutReplaced(record.data, replaced);
    return [key, data === record.data ? record : { ...record, data }];
  });
  return replaced.size > 0 ? Object.fromEntries(valid) : records;
}

/**
 * A correction may lie in an older record: its report also brought a sample of an earlier day. What was typed stands
 * against it, but no value of the same sample that was taken over into a visit.
 */
const replaces = ({ record, reportedAt, date }: LabResult, known: LabResult | undefined): boolean =>
  !known ||
  record === known.record ||
  (reportedAt > known.reportedAt && (known.reportedAt !== "" || date.getTime() === known.date.getTime()));

/**
 * Of two results of a test, day and surname the one that was reported later, else the newer record's, and within a record
 * the last one.
 *
 * @param records newest first
 */
export function validResults(records: readonly Hr[]): LabResult[] {
  const replaced = findReplaced(records.map(({ data = {} }) => data));
  const results = new Map<string, LabResult>();
  for (const record of records) {
    const reader = new HrHelper(record);
    for (const section of reader.getSectionsByType("lv") || []) {
      const name = testName(section);
      if (!name || replaced.has(section.data)) continue;
      const heading = findHeading(reader, section);
      const date = sampleTime(section, heading) ?? toDate(record.time);
      const stranger = htmlToText(strangerOf(heading));
      const result = { name, date, section, record, reportedAt: reportTime(heading), stranger };
      const place = `${formatDay(date)} ${name} ${stranger}`;
      if (replaces(result, results.get(place))) results.set(place, result);
    }
  }
  return [...results.values()];
}
