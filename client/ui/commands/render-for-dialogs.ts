/** Tables that questions show, so that the user sees whom and what they concern. */
import { formatDateTime } from "../../../lib/qzeditors/date-time.ts";
import { escapeHtml } from "../../../shared/html-text.ts";
import { barcodeOf, nameOf, validPrescriptions } from "../../../shared/registered-prescriptions.ts";
import type { RemotePayloads } from "../../../shared/types/frames.ts";
import { Store } from "../features/store-adaptor.ts";
import { type StorePatient, selCurrentPatientSessionsCollection } from "../reducers/patient.ts";

const row = (cells: readonly unknown[], tag: "td" | "th" = "td"): string =>
  `<tr>${cells.map((cell) => `<${tag}>${escapeHtml(cell)}</${tag}>`).join("")}</tr>`;

/** Records of the open patient: time and summary. */
export function renderHrList(recordIds: readonly string[]): string {
  const { items } = selCurrentPatientSessionsCollection(Store.instance.getState());
  const rows = recordIds.flatMap((id) => {
    const record = items[id];
    if (!record) return [];
    return row([formatDateTime(new Date(record.time ?? ""), "DD.MM.YYYY HH:mm"), record.summary]);
  });
  return row(["Čas", "Zhrnutie"], "th") + rows.join("");
}

/** By insurer. */
const openCancellations = new Map<string, string[]>();

export function takeOpenCancellations({ insurer, barcodes }: RemotePayloads["OPEN_CANCELLATIONS"]): void {
  openCancellations.set(insurer, barcodes);
}

/** What stays valid at the insurer when these records of the open patient are cancelled or deleted; mostly nothing. */
export function renderValidPrescriptions(recordIds: readonly string[]): string {
  const { items } = selCurrentPatientSessionsCollection(Store.instance.getState());
  const records = recordIds.map((id) => items[id]).filter((record) => record !== undefined);
  const rows = validPrescriptions(records, Object.values(items), [...openCancellations.values()].flat()).map(
    (one) => row([barcodeOf(one), nameOf(one)]),
  );
  if (rows.length === 0) return "";
  return `<p>Tieto recepty a poukazy zostanú platné, kým ich nestornujete:</p><table>${rows.join("")}</table>`;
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
