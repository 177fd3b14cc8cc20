/** Head and foot that all requests for an examination share; their style is `requestStyles`. */
import { day, patientNumber, qzGetPhone } from "./format.ts";
import { html, type Insertable, type Markup } from "./html.ts";
import type { PageJob } from "./page.ts";

export { default as requestStyles } from "./request-sheet.css?inline";

/**
 * One `<col>` per width, in the order given. The number of widths has to match the cells of a row,
 * counting each `colspan`: the header passes six, which add up to 100%, and its second row fills
 * them as 1 + 3 + 1 + 1.
 */
const columns = (...widths: string[]): Markup =>
  html`<colgroup>${widths.map((width) => html`<col style="width: ${width}">`)}</colgroup>`;

/**
 * Without a title the heading is left out and the table stands alone. Both rows share one grid, so
 * the doctor's cell spans three columns to bring the phone number under the insurer's column.
 */
export function qzRenderHeader({ p, u }: PageJob["data"], title = ""): Markup {
  const { identity } = u;
  return html`<div class="qzheader">
    ${title && html`<h2>${title}</h2>`}
    <table>
      ${columns("15%", "38%", "5%", "22%", "6%", "14%")}
      <tr>
        <th>Pacient:</th><td>${p.firstName} ${p.lastName}</td>
        <th>RČ:</th><td>${patientNumber(p)}</td>
        <th>ZP:</th><td>${p.billTo}</td>
      </tr>
      <tr>
        <th>Odosielajúci lekár:</th>
        <td colspan="3">${identity.name} <small>(${identity.code})</small>,
          ${identity.pzs.name} <small>(${identity.pzs.code})</small></td>
        <th>Tel.:</th><td>${qzGetPhone(u)}</td>
      </tr>
    </table>
  </div>`;
}

/**
 * The date comes from `s.time`, not from the clock at printing. The doctor's name stands in the
 * fixed third column, right above the label for the stamp.
 */
export const qzRenderFooter = ({ s, u }: PageJob["data"]): Markup =>
  html`<div class="qzfooter">
    <table>
      ${columns("7em", "auto", "17em")}
      <tr><th>Dátum:</th><td>${day(s.time)}</td><td class="name">${u.identity.name}</td></tr>
      <tr><td></td><td></td><th class="name">pečiatka lekára</th></tr>
    </table>
  </div>`;

/** What the doctor asks, row by row. */
export const requestRows = (rows: readonly (readonly [label: string, value?: Insertable])[]): Markup =>
  html`${rows.map(([label, value]) => html`<div class="v"><label>${label}</label>${value}</div>`)}`;
