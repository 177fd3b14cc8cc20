/*
 * Shows a list of patients on the page and exports the same list as CSV. Both ways start from
 * data.patients and share the helpers for the patient's number, address and insurer, so a change
 * in those reaches both. On the page, each patient becomes a row whose contacts and dates are left
 * out when empty, whereas the export keeps a fixed set of columns.
 */
import { dateSlovak } from "../../../shared/time-helper.ts";
import type { ListedPatient, PatientList } from "../../../shared/types/print-lists.ts";
import { csv } from "../runtime/csv.ts";
import { buildAddress, buildIcp, day, getZpInfo } from "../runtime/format.ts";
import { html, type Markup } from "../runtime/html.ts";
import { defineList, patientLink, slowly } from "../runtime/list.ts";
import css from "./zoznam-pacientov.css?inline";

/**
 * Missing dates are filtered out before joining, so no stray commas remain: with _kap and
 * _nextAppo alone, two parts and one comma result. With none of them the text is empty, and entry
 * then omits the line.
 */
const info = ({ _kap, _lastPrint, _lastHr, _nextAppo }: ListedPatient): string =>
  [
    _kap && `Kapitovaný od: ${_kap}`,
    _lastPrint && `Posl. dotlač: ${dateSlovak(_lastPrint)}`,
    _lastHr && `Posl. vyšetrenie: ${dateSlovak(_lastHr)}`,
    _nextAppo && `Nasl. objednanie: ${dateSlovak(_nextAppo)}`,
  ]
    .filter(Boolean)
    .join(",");

/**
 * A missing first or last name is replaced by an empty text, since the template string would
 * otherwise print "undefined".
 */
function entry(patient: ListedPatient): Markup {
  const icp = buildIcp(patient);
  const contacts = buildAddress(patient, true);
  const dates = info(patient);
  return html`<div class="row">
    <div class="who">
      <div>
        <span class="caption">Pacient:</span>
        <b>${patientLink(icp, `${patient.firstName ?? ""} ${patient.lastName ?? ""}`)}</b>
      </div>
      <div>${icp}</div>
      <div class="insurer">${getZpInfo(patient.billTo).label}</div>
    </div>
    ${contacts && html`<div><span class="caption">Kontakty:</span> ${contacts}</div>`}
    ${dates && html`<div>${dates}</div>`}
  </div>`;
}

void defineList<PatientList>({
  css,
  // Phone and email have columns of their own here, and buildAddress is called without its second
  // argument. Gender is cut to a capital initial, "female" to "F".
  export: ({ src, data }) =>
    csv<ListedPatient>(
      src,
      [
        ["IČP", buildIcp],
        ["Meno", (patient) => patient.firstName],
        ["Priezvisko", (patient) => patient.lastName],
        ["Adresa", (patient) => buildAddress(patient)],
        ["Telefon", (patient) => patient.telephone],
        ["Email", (patient) => patient.email],
        ["Pohlavie", (patient) => patient.gender?.charAt(0).toUpperCase()],
        ["ZP", (patient) => getZpInfo(patient.billTo).label],
        ["Kapitovaný od", (patient) => patient._kap],
        ["Posl. dotlač", (patient) => day(patient._lastPrint)],
        ["Posl. vyšetrenie", (patient) => day(patient._lastHr)],
        ["Nasl. objednanie", (patient) => day(patient._nextAppo)],
      ],
      data.patients,
      "Súbor bol úspešne uložený.",
    ),
  // The rows are awaited before the template is built, so the heading appears together with them.
  show: async ({ data }) => html`<h1>Zoznam pacientov</h1> ${await slowly(data.patients, entry)}`,
});
