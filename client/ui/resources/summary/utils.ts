/** What the kinds of chips share. Texts that they give are markup. */
import { formatDateTime, isValidDate } from "../../../../lib/qzeditors/date-time.ts";
import { addMonths, daysBetween } from "../../../../shared/date-math.ts";
import { escapeHtml, htmlToText } from "../../../../shared/html-text.ts";
import { type DateValue, toDate } from "../../../../shared/time-helper.ts";
import {
  createCbAppendVzorToDekurz,
  createCbNavigateToSectionInHistory,
  createCbSwitchPatient,
} from "../../commands/callbacks.ts";
import { Store } from "../../features/store-adaptor.ts";
import {
  patientModes,
  redSetPatientSummary,
  sagaShowChipDetailDialog,
  selCurrentPatientId,
  selCurrentPatientSummary,
  selSeesSessionEditor,
} from "../../reducers/patient.ts";
import type { Chip, ChipAction, SummaryItem } from "./types.ts";

const DAY = "DD.MM.YY";

/** Empty without a date. */
export const dateText = (value: DateValue | null | undefined, format = DAY): string => {
  const date = toDate(value);
  return isValidDate(date) ? formatDateTime(date, format) : "";
};

/** The text of a stored value, whatever markup was written into it, safe to stand in markup. */
export const plain = (value: unknown): string => escapeHtml(htmlToText(value).trim());

/** The item's date with a blank behind it, so that a value may follow. */
export function d2str({ d, t }: SummaryItem, format = DAY): string {
  if (!d) return "";
  if (d === "---") return "--- ";
  return `${dateText(d, t ? `${format} HH:mm` : format)} `;
}

export const labelPN = ({ d, data }: SummaryItem): string =>
  `PN ${plain(data.pnCislo)}, trvá ${daysBetween(d ?? "", new Date())} dní(od ${dateText(d)})`;

export const labelEventGeneral = ({ text, title, d }: SummaryItem): string =>
  `${text || title || ""} (${dateText(d)})`;
export const labelTD1 = labelEventGeneral;

export function labelEventPopup({ d, t, title }: SummaryItem, cssClass: string): string {
  const when = `${dateText(d, "DD.MM.YYYY")} ${dateText(t, "HH:mm")}`;
  return `<span class="${cssClass}">${when} ${title ?? ""}</span>`;
}

export function buildChipValueFromFirstItem(chip: Chip): void {
  const [first] = chip.items;
  if (first?.value) chip.value = `${chip.value ?? ""} ${first.value}`.trim();
  if (first?.html) chip.html = first.html;
}

/** The date takes the place of the label, which becomes the value. */
export function buildChipFromNearestItem(chip: Chip, format?: string): void {
  const [first] = chip.items;
  if (!first?.d) return;
  chip.value = chip.label;
  chip.label = d2str(first, format);
}

export interface NumberRanges {
  readonly [severity: number]: { min: number; max: number };
}

export function severityByNumberRange(value: unknown, ranges: NumberRanges): number | undefined {
  const number = typeof value === "string" ? Number(value.replace(",", ".")) : value;
  if (typeof number !== "number") return undefined;
  const found = Object.entries(ranges).find(([, { min, max }]) => min <= number && number < max);
  return found && Number(found[0]);
}

/** For what has to be done until the item's date. */
export function calcSeverityByDate({ d, severity }: SummaryItem): number | undefined {
  if (!d) return severity;
  const now = new Date();
  if (toDate(d) < now) return 3;
  return addMonths(d, -1) < now ? 2 : severity;
}

export function doShowChipDialog(chip: Chip): void {
  if (!chip.html) return;
  const model = { title: chip.labelDlg || chip.label, chips: [chip] };
  Store.instance.dispatch(sagaShowChipDetailDialog({ viewModel: chip.viewModelDlg, model }));
}

/** Whoever follows the current patient's summary reads it anew. */
export function cbSignalPatientSummary(): void {
  const state = Store.instance.getState();
  const id = selCurrentPatientId(state);
  const summary = selCurrentPatientSummary(state);
  if (id && summary) Store.instance.dispatch(redSetPatientSummary({ id, data: { ...summary } }));
}

/** The record that the item comes from, and the section in it. */
const originOf = ({ hrId, data }: SummaryItem): { hrId?: string; sectionId?: string | number } => ({
  hrId: hrId ?? data?.hrId ?? undefined,
  sectionId: data?.sectionId,
});

/** Nothing for an item without a record. */
export function openInHistory(item: SummaryItem | undefined): ChipAction[] {
  const { hrId, sectionId } = item ? originOf(item) : {};
  if (!hrId) return [];
  return [{ label: "Otvoriť v histórii", callback: createCbNavigateToSectionInHistory(hrId, sectionId) }];
}

/** Standard actions that the chip table asks for by name. */
export const csChipActions = { openInHistory: "openInHistory", hrPreview: "hrPreview" } as const;
export const standardActions: {
  readonly [Name in keyof typeof csChipActions]: (chip: Chip) => ChipAction[];
} = {
  hrPreview: (chip) =>
    chip.html ? [{ label: "Zobraz detail", callback: () => doShowChipDialog(chip) }] : [],
  openInHistory: ({ items }) => openInHistory(items[0]),
};

/** Puts the template into the open record; one that is not shown is opened first. */
export const insertTemplate = (id: string, title: string, vars: object) => (): void => {
  const append = createCbAppendVzorToDekurz(id, title, vars);
  if (selSeesSessionEditor(Store.instance.getState())) void append();
  else createCbSwitchPatient(patientModes.MODE_SESSION, (error) => error || void append())();
};
