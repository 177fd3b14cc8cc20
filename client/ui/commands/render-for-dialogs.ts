/** Tables that questions show, so that the user sees whom and what they concern. */
import { formatDateTime } from "../../../lib/qzeditors/date-time.ts";
import { escapeHtml } from "../../../shared/html-text.ts";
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
