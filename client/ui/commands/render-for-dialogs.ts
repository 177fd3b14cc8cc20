/** Tables that questions show, so that the user sees whom and what they concern. */
import { formatDateTime } from "../../../lib/qzeditors/date-time.ts";
import { hrStates } from "../../../shared/cs.ts";
import { escapeHtml } from "../../../shared/html-text.ts";
import { isWrittenNationally } from "../../../shared/national-visits.ts";
import { barcodeOf, nameOf, validPrescriptions } from "../../../shared/registered-prescriptions.ts";
import { toDate } from "../../../shared/time-helper.ts";
import type { RemotePayloads } from "../../../shared/types/frames.ts";
import type { Hr } from "../../../shared/types/record.ts";
import { Store } from "../features/store-adaptor.ts";
import { selCurrentUser } from "../reducers/current-user.ts";
import {
  type StorePatient,
  selCurrentPatient,
  selCurrentPatientSessionsCollection,
} from "../reducers/patient.ts";

/**
 * Escapes the content of each cell, since names and summaries are free text and would otherwise be
 * read as markup. The tag itself goes in as it is, which its type limits to two values.
 */
const row = (cells: readonly unknown[], tag: "td" | "th" = "td"): string =>
  `<tr>${cells.map((cell) => `<${tag}>${escapeHtml(cell)}</${tag}>`).join("")}</tr>`;

/** Records of the open patient: time and summary. */
export function renderHrList(recordIds: readonly string[]): string {
  const { items } = selCurrentPatientSessionsCollection(Store.instance.getState());
  // An id that isn't among the records in the store gives an empty list, which `flatMap` drops, so
  // it adds no row.
  const rows = recordIds.flatMap((id) => {
    const record = items[id];
    if (!record) return [];
    return row([formatDateTime(new Date(record.time ?? ""), "DD.MM.YYYY HH:mm"), record.summary]);
  });
  // Gives bare rows without a `<table>` around them, and the heading even when no record was
  // found.
  return row(["Čas", "Zhrnutie"], "th") + rows.join("");
}

/** By insurer. */
const openCancellations = new Map<string, string[]>();

export function takeOpenCancellations({ insurer, barcodes }: RemotePayloads["OPEN_CANCELLATIONS"]): void {
  // Replaces the whole list of that insurer, so an empty list clears it; the lists of other
  // insurers stay.
  openCancellations.set(insurer, barcodes);
}

type Records = readonly Hr[];

function renderValidPrescriptions(records: Records, allOfPatient: Records): string {
  // The barcodes of open cancellations are joined across insurers, because the records aren't
  // sorted by insurer here.
  const rows = validPrescriptions(records, allOfPatient, [...openCancellations.values()].flat()).map((one) =>
    row([barcodeOf(one), nameOf(one)]),
  );
  if (rows.length === 0) return "";
  return `<p>Tieto recepty a poukazy zostanú platné, kým ich nestornujete:</p><table>${rows.join("")}</table>`;
}

const isNationallyKnown = (records: Records): boolean => {
  const state = Store.instance.getState();
  const rc = selCurrentPatient(state)?.rc;
  // An open record doesn't count, even when it has been written nationally.
  const isKnown = (one: Hr) => one.state !== hrStates.open && isWrittenNationally(one, rc);
  return Boolean(selCurrentUser(state)?.ispzsInstallId) && records.some(isKnown);
};

/**
 * One object with a time still ahead is enough; a record without `data` or `obj` adds nothing.
 */
const isExpected = (records: Records): boolean =>
  records
    .flatMap(({ data }) => data?.["obj"] ?? [])
    .some(({ value }) => toDate(value["time"]?.props?.["propValue"] as string).getTime() > Date.now());

/** What others still have when these records of the open patient are cancelled or deleted; mostly nothing. */
export function renderWhatStays(recordIds: readonly string[]): string {
  const { items } = selCurrentPatientSessionsCollection(Store.instance.getState());
  const records = recordIds.map((id) => items[id]).filter((record) => record !== undefined);
  // A part that doesn't apply is false or an empty string, and the filter drops both, so the
  // result is "" when nothing stays.
  return [
    renderValidPrescriptions(records, Object.values(items)),
    isNationallyKnown(records) && "<p>V eZdraví vyšetrenie zostane, Olva ho odtiaľ nezmaže.</p>",
    isExpected(records) && "<p>Objednanie zostane v kalendári, kým ho nezmažete aj tam.</p>",
  ]
    .filter(Boolean)
    .join("");
}

export function renderPatientCard(patient: StorePatient): string {
  const { firstName, lastName, rc, code, birthDate } = patient;
  return [
    row(["Meno", firstName]),
    row(["Priezvisko", lastName]),
    row(["Rodné číslo", rc]),
    row(["Identifikátor pacienta/IČP", code]),
    row(["Dátum narodenia", birthDate ? formatDateTime(new Date(birthDate), "DD.MM.YYYY") : ""]),
  ].join("");
}
