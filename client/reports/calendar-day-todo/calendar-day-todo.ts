/** Who comes on one day: for the reception, to be signed, or for a spreadsheet. */
import writeExcelFile from "write-excel-file/browser";
import { asText, isOn } from "../../../shared/scalar.ts";
import { timeSlovak } from "../../../shared/time-helper.ts";
import type { DayList, ListedAppointment } from "../../../shared/types/print-lists.ts";
import { day } from "../runtime/format.ts";
import { html, type Markup } from "../runtime/html.ts";
import { defineList, type Exported } from "../runtime/list.ts";
import type { PageJob } from "../runtime/page.ts";
import { recordBody, recordStyles } from "../runtime/record-print.ts";
import { groupBy } from "../runtime/visits.ts";
import css from "./calendar-day-todo.css?inline";

type Job = PageJob<DayList>;

/**
 * Compared as text, so a display of 0 hides the patient whether it came as a number or as a
 * string. Any other value leaves the patient visible.
 */
const isShown = ({ display }: ListedAppointment): boolean => asText(display) !== "0";

async function workbook(job: Job): Promise<Exported> {
  const { appointments, date } = job.data;
  // Serves twice: as the name of the worksheet and, with .xlsx added, as the name of the file.
  const sheet = `Obj. ${day(date)}`;
  const header = ["Čas", "Pacient", "RČ", "ZP", "Typ", "Kalendár"];
  // A hidden appointment keeps its row with time, type and calendar. Its patient, number and
  // insurer become false here and turn into empty cells below.
  const rows = appointments.map((one) => [
    timeSlovak(one.start),
    isShown(one) && one.patient,
    isShown(one) && one.patientData?.rc,
    isShown(one) && one.patientData?.billTo,
    one.typeTitle,
    one.calTitle,
  ]);
  // Every cell is written as text, so a spreadsheet does not treat a patient number as a quantity.
  // The six column entries follow the order of the header; an empty one sets no width.
  const file = await writeExcelFile(
    [
      header.map((value) => ({ value, fontWeight: "bold" as const })),
      ...rows.map((row) => row.map((value) => ({ value: asText(value || ""), type: String }))),
    ],
    { sheet, columns: [{}, { width: 40 }, { width: 20 }, {}, { width: 40 }, { width: 30 }] },
  ).toBlob();
  // This window closes at once, and what it still had to read would be gone.
  return { fn: `${sheet}.xlsx`, content: new Uint8Array(await file.arrayBuffer()) };
}

const time = ({ start, type }: ListedAppointment): Markup =>
  html`<td class="time code-${asText(type)}">${timeSlovak(start)}</td>`;

/**
 * Hidden appointments stay in this list as taken times, without name, number or insurer. The
 * filter before the join avoids a loose dash when the name or the number is absent.
 */
const forReception = (one: ListedAppointment): Markup => {
  const { rc, billTo } = one.patientData ?? {};
  return html`<tr>
    ${time(one)}
    <td>${isShown(one) && [one.patient, rc].filter(Boolean).join(" - ")}</td>
    <td>${isShown(one) && billTo}</td>
    <td>${one.typeTitle}</td>
  </tr>`;
};

/**
 * Does not ask isShown itself, because show removes hidden appointments before it calls this.
 * Other patients read this sheet while signing, so it carries the year of birth in place of the
 * patient number. The last cell stays empty for the signature.
 */
const toSign = (one: ListedAppointment): Markup => {
  const { birthDate, billTo } = one.patientData ?? {};
  const year = birthDate && new Date(birthDate).getFullYear();
  return html`<tr>
    ${time(one)}
    <td>${[one.patient, year].filter(Boolean).join(", ")}</td>
    <td>${billTo}</td>
    <td></td>
  </tr>`;
};

void defineList<DayList>({
  css: recordStyles + css,
  export: workbook,
  show(job) {
    const { appointments, date, podpisat, vzor } = job.data;
    const isSigned = isOn(podpisat);
    const columns = isSigned
      ? ["Čas", "Pacient", "ZP", "Podpis"]
      : ["Čas", "Meno - Rodné číslo", "ZP", "Typ"];
    // One section for each calendar title, so calendars of the same title share a table. With no
    // appointments there is no section at all.
    const groups = groupBy(appointments, ({ calTitle }) => calTitle);
    return html`${[...groups].map(
      ([calendar, all]) => html`<section class="${isSigned ? "signed" : ""}">
        <header>
          <div class="what"><span>Objednávky na <b>${day(date)}</b></span> <small>${calendar}</small></div>
          ${isSigned && vzor && recordBody(vzor)}
        </header>
        <table>
          <thead><tr>${columns.map((column) => html`<th>${column}</th>`)}</tr></thead>
          <tbody>${isSigned ? all.filter(isShown).map(toSign) : all.map(forReception)}</tbody>
        </table>
        ${isSigned && html`<div class="room"></div>`}
      </section>`,
    )}`;
  },
});
