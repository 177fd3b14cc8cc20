/** The visits of some days: a list for an inspector, or a file for a spreadsheet. */
import { isOn } from "../../../shared/scalar.ts";
import { dateSlovak, timeSlovak } from "../../../shared/time-helper.ts";
import type { ListedVisit, VisitList, VisitOptions } from "../../../shared/types/print-lists.ts";
import { csv } from "../runtime/csv.ts";
import { buildAddress, buildIcp, getZpInfo } from "../runtime/format.ts";
import { html, type Markup } from "../runtime/html.ts";
import { defineList, patientLink, recordLink, slowly } from "../runtime/list.ts";
import { host, uiAsPdf, uiDispatchUiMessage } from "../runtime/main-window.ts";
import { recordBody, recordStyles } from "../runtime/record-print.ts";
import { DekurzSummary } from "../runtime/record-summary.ts";
import { byTime, cancelled, groupBy } from "../runtime/visits.ts";
import css from "./ambulantna-kniha.css?inline";

/**
 * One object serves all rows and works on the record it was given last. A row is therefore
 * finished without a pause between `useData` and the last call on it.
 */
const summary = new DekurzSummary();

/**
 * Fields the doctor has not chosen stay as empty strings, so the list and the file can test them
 * by truth and need not look at the options again.
 */
function toRow(record: ListedVisit, { filterSections, show }: VisitOptions) {
  summary.useData(record);
  const row = {
    ...record,
    _detail: "",
    _date: dateSlovak(record.time),
    _time: timeSlovak(record.time),
    _vd: show.includes("vd") ? summary.renderListVD() : "",
    _vv: show.includes("vv") ? summary.renderListVV() : "",
    _icp: buildIcp(record._patient),
    zp: getZpInfo(record.billTo).label,
    _kontakty: show.includes("add") ? buildAddress(record._patient, true) : "",
    _dekurzSummary: summary.renderDekurzSummary(filterSections),
  };
  // The result of this call, and not `row` as built above, is what `Row` describes and what the
  // columns read.
  return summary.addDekurzSummary(row, filterSections);
}
type Row = ReturnType<typeof toRow>;

/**
 * Both the list and the file get their rows here, so they share the same order and the same texts.
 */
const rowsOf = ({ hrs, _options }: VisitList): Promise<Row[]> =>
  slowly(byTime(hrs), (record) => toRow(record, _options));

/**
 * A part with an empty value is left out together with its caption. The box of diagnoses and
 * procedures appears if at least one of the two is there, and the other half then stays empty.
 */
const visit = (row: Row): Markup =>
  html`<div class="row">
    <div class="who">
      <div>
        <span class="caption">Pacient:</span>
        <b>${patientLink(row._icp, `${row._patient.firstName ?? ""} ${row._patient.lastName ?? ""}`)}</b>
      </div>
      <div>${row._icp}</div>
      <div class="when"><small>${row.zp}</small> ${recordLink(row._id, row._time)} <b class="cancelled">${cancelled(row)}</b></div>
    </div>
    ${row._kontakty && html`<div><span class="caption">Kontakt:</span> ${row._kontakty}</div>`}
    ${
      (row._vd || row._vv) &&
      html`<div class="reported">
        <div>${row._vd && html`<span class="_hrsec-vd">Dg:</span> ${row._vd}`}</div>
        <div>${row._vv && html`<span class="_hrsec-vv">Výkony:</span> ${row._vv}`}</div>
      </div>`
    }
    ${
      row._dekurzSummary.markup &&
      html`<div class="detail"><span class="caption">Detail:</span> <div>${row._dekurzSummary}</div></div>`
    }
    ${row._content && html`<div><b>Dekurz:</b> ${recordBody(row._content)}</div>`}
  </div>`;

const nothing = ({ examinedFrom, examinedUntil }: VisitOptions): Markup =>
  html`<p>Žiadne dekurzy medzi ${dateSlovak(examinedFrom)} a ${dateSlovak(examinedUntil)}</p>`;

function archive(): void {
  // Without the desktop application there is nothing to make the PDF, so the doctor gets a message
  // and nothing is sent.
  if (!host) {
    uiDispatchUiMessage("Elektronická archivácia je možná len v desktopovej aplikácii.", "el-archivacia");
    return;
  }
  const border = { top: "1cm", right: "1cm", bottom: "1cm", left: "1cm" };
  // Sends the document as it stands at this moment, styles included, so the list has to be on the
  // page before.
  uiAsPdf(document.documentElement.outerHTML, { format: "A4", border, sign: true });
}

void defineList<VisitList>({
  css: recordStyles + css,
  async export({ src, data }) {
    const { show, filterSections } = data._options;
    // A column that depends on a choice is `false` when it was not chosen. The details depend on
    // the chosen sections, not on `show`. `cancelled` takes a row itself and gives the file the
    // same text as the printed list.
    return csv<Row>(
      src,
      [
        ["Dátum", (row) => row._date],
        ["Čas", (row) => row._time],
        ["IČP", (row) => row._icp],
        ["Meno", (row) => row._patient.firstName],
        ["Priezvisko", (row) => row._patient.lastName],
        show.includes("add") && ["Adresa", (row) => row._kontakty],
        ["ZP", (row) => row.zp],
        ["Kód lekára", (row) => row.ownerId],
        ["Meno lekára", (row) => row._ownerName],
        show.includes("vd") && ["VD", (row) => row._vd],
        show.includes("vv") && ["VV", (row) => row._vv],
        ["OBJ", cancelled],
        filterSections.length > 0 && ["Detaily", (row) => row._detail],
      ],
      await rowsOf(data),
      "Ambulantná kniha bola úspešne uložená.",
    );
  },
  async show({ data }) {
    // Groups by the date as it is printed, after the rows were sorted, so the rows of a day keep
    // their order under its heading.
    const days = groupBy(await rowsOf(data), ({ _date }) => _date);
    return html`<h1>Ambulantná kniha</h1>
      ${[...days].map(([day, rows]) => html`<h2>Záznamy zo dňa: ${day}</h2> ${rows.map(visit)}`)}
      ${!days.size && nothing(data._options)}`;
  },
  // Archiving waits for this hook because `archive` reads the finished page, which `show` has yet
  // to return.
  shown({ data }) {
    if (isOn(data._options.asPdf)) archive();
  },
});
