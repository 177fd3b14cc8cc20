/** The lines of the history: one for each record, with what it says at a glance. */
import { hrStates } from "../../../../shared/cs.ts";
import { SectionHelper } from "../../../../shared/hr-helper.ts";
import { escapeHtml } from "../../../../shared/html-text.ts";
import { asText } from "../../../../shared/scalar.ts";
import type { DekurzJSON, Hr, HrReporting } from "../../../../shared/types/record.ts";
import type { Collection } from "../../reducers/patient.ts";

/** Text and tooltip are markup. */
export interface HistoryChip {
  label: string;
  text: string;
  tooltip: string;
}

export interface HistoryEntry {
  _storeKey: string;
  /** The record as it is stored. */
  slice: Hr;
  /** Its reporting copy. */
  rep: HrReporting | undefined;
  /** Who worked on it last, and who began it. */
  u: string;
  createdBy: string;
  summary: string;
  /** Diagnoses, procedures and prescriptions. */
  jsonInfo: readonly HistoryChip[];
}

const summaryLength = 60;
const shorten = (text: string): string =>
  text.length > summaryLength ? `${text.slice(0, summaryLength - 3)}...` : text;

const sections = (data: DekurzJSON | undefined, code: string): SectionHelper[] =>
  (data && Object.hasOwn(data, code) ? (data[code] ?? []) : []).map(
    (section) => new SectionHelper(code, section),
  );

function codesChip(data: DekurzJSON | undefined, code: string, tooltip: string): HistoryChip[] {
  const found = sections(data, code);
  if (found.length === 0) return [];
  const codes = new Set(found.map((section) => asText(section.getIdFromField("id", "id"))).filter(Boolean));
  const label = code.toUpperCase();
  const spans = [...codes].sort().map((one) => `<span>${escapeHtml(one)}</span>`);
  return [{ label, text: `${label}:${spans.join(", ")}`, tooltip }];
}

const prescriptions = ["pp", "r", "r-ml", "r-o", "r-p"];

function prescriptionsChip(data: DekurzJSON | undefined): HistoryChip[] {
  const found = prescriptions.flatMap((code) => sections(data, code));
  if (found.length === 0) return [];
  const counts = new Map<string, number>();
  for (const { sectionType } of found) counts.set(sectionType, (counts.get(sectionType) ?? 0) + 1);
  const text = [...counts].map(([code, count]) => `<span>${code.toUpperCase()}:${count}</span>`).join(", ");
  // The names are markup already.
  const names = found.map((section) => {
    const name = section.getValueFromField(section.sectionType === "r-ml" ? "title" : "id");
    return `${section.sectionType.toUpperCase()}: ${name ?? ""}`;
  });
  return [{ label: "R", text, tooltip: `<div>${names.sort().join("<br/>")}</div>` }];
}

const contentChips = (data: DekurzJSON | undefined): HistoryChip[] => [
  ...prescriptionsChip(data),
  ...codesChip(data, "vd", "vykázané diagnózy"),
  ...codesChip(data, "vv", "vykázané výkony"),
];

function entryOf(_storeKey: string, slice: Hr, rep: HrReporting | undefined): HistoryEntry {
  const u = asText(slice["u"] as string) || slice.owner || "";
  return {
    _storeKey,
    slice,
    rep,
    u,
    createdBy: asText(slice["createdBy"] as string) || u,
    summary: shorten(slice.summary ?? ""),
    jsonInfo: contentChips(slice.data),
  };
}

/** Text and tooltip of who wrote and closed the record; nothing when that goes without saying. */
export function authorsOf({ slice, u, createdBy }: HistoryEntry, userName: string | undefined) {
  const closer = slice.state === hrStates.closed ? u : undefined;
  const isOther = createdBy !== userName || (closer !== undefined && closer !== userName);
  if (!isOther || createdBy === closer) return undefined;
  const [doctor, practice] = asText(slice.ownerId).split("@");
  const identity = practice === undefined ? "" : `${doctor}@${practice.slice(-3)}`;
  return {
    text: closer ? `${createdBy}/${closer}` : createdBy,
    tooltip: [`vytvoril: ${createdBy}`, ...(closer ? [`uzavrel: ${closer}`] : []), identity]
      .map(escapeHtml)
      .join("<br/>"),
  };
}

/** The doctor for whom a record is claimed, where the window shows another one. A first laboratory finding has none. */
export const otherDoctor = (
  { ownerId, owner }: Pick<Hr, "ownerId" | "owner">,
  shown: string | undefined,
): string | undefined =>
  ownerId?.includes("@") && shown && ownerId !== shown ? owner || ownerId : undefined;

const isSame = (a: object | undefined, b: object | undefined): boolean =>
  a === b || JSON.stringify(a) === JSON.stringify(b);

/** Makes the lines anew from the store, but keeps those whose records say what they said before. */
export class HistoryEntries {
  private known = new Map<string, HistoryEntry>();

  /** The records of the newest years, in their order. */
  list(records: Collection, reportings: Collection<HrReporting>, showYears: number): HistoryEntry[] {
    const copies = new Map<string, HrReporting>();
    // Of several, the one with the lowest id is claimed.
    for (const key of reportings.storeKeys.toSorted().reverse()) {
      const copy = reportings.items[key];
      if (copy?.originHrId) copies.set(copy.originHrId, copy);
    }
    const years = new Set<string>();
    const entries: HistoryEntry[] = [];
    for (const key of records.storeKeys) {
      const record = records.items[key];
      if (!record) continue;
      const year = record.time?.slice(0, 4) ?? "";
      if (!years.has(year) && years.size >= showYears) continue;
      years.add(year);
      entries.push(this.update(key, record, copies.get(record.id ?? key)));
    }
    this.known = new Map(entries.map((entry) => [entry._storeKey, entry]));
    return entries;
  }

  private update(key: string, record: Hr, rep: HrReporting | undefined): HistoryEntry {
    const old = this.known.get(key);
    if (old && old.slice === record && old.rep === rep) return old;
    if (!old || !isSame(old.slice, record) || !isSame(old.rep, rep)) return entryOf(key, record, rep);
    // The same content in another object: it is not compared again.
    old.slice = record;
    old.rep = rep;
    return old;
  }
}
