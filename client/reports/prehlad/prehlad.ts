/** What each doctor did for each insurer, what it is worth, and what the insurer would refuse. */
import { HrHelper } from "../../../shared/hr-helper.ts";
import { amountText, sumAmounts } from "../../../shared/money.ts";
import { fieldNumber } from "../../../shared/rule-helper.ts";
import { asText, isOn } from "../../../shared/scalar.ts";
import { dateSlovak, dateTimeSlovak } from "../../../shared/time-helper.ts";
import type { ListedVisit, VisitList, VisitOptions } from "../../../shared/types/print-lists.ts";
import { buildIcp } from "../runtime/format.ts";
import { cleanMarkup, html, type Markup } from "../runtime/html.ts";
import { defineList, recordLink, slowly } from "../runtime/list.ts";
import { DekurzSummary } from "../runtime/record-summary.ts";
import { byTime, cancelled, groupBy } from "../runtime/visits.ts";
import css from "./prehlad.css?inline";
import { faultsOf } from "./rules.ts";

/**
 * Lists visits in one table for each pair of doctor and insurer, with diagnoses, services and
 * their worth, and with details and faults when check is on. Visits are ordered and grouped first,
 * then toRow makes a row of each. The summary object is shared by all rows and holds one record at
 * a time, so useData has to come before its render methods.
 */
const summary = new DekurzSummary();

/** Reported services with what the insurer pays for them. */
function services(record: ListedVisit) {
  const sections = new HrHelper(record).getSectionsByType("vv") || [];
  return sections
    .filter((section) => section.print("id"))
    .map((section) => {
      const count = fieldNumber(section.data, "count");
      // A service without a price counts as 0 and is still listed. With a count of 2 and a price
      // of 3.5 it adds 7 to the row's sum.
      const amount = sumAmounts([count * Number(section.getPropertyFromField("cena", "id") || 0)]);
      return { amount, text: `${count}x${amount}€ (${section.getIdFromField("id", "id")})` };
    });
}

/**
 * Rows have to be built one at a time. The diagnoses are rendered after the wait for faultsOf, and
 * another row started meanwhile would have put its own record into the shared summary.
 */
async function toRow(record: ListedVisit, { filterSections, check }: VisitOptions): Promise<Markup> {
  const reported = services(record);
  summary.useData(record);
  const details = isOn(check) && summary.renderDekurzSummary(filterSections);
  // The rules run only when check is on. The same switch adds the sixth cell here and the sixth
  // heading in the table, so the two must change together.
  const faults = isOn(check) ? await faultsOf(record) : [];
  return html`<tr>
    <td></td>
    <td>${recordLink(record._id, dateTimeSlovak(record.time))} <b class="cancelled">${cancelled(record)}</b><br><small>${buildIcp(record._patient)}</small></td>
    <td>${summary.renderListVD()}</td>
    <td>${reported.map(({ text }) => text).join("+")}</td>
    <td>${amountText(sumAmounts(reported.map(({ amount }) => amount)))}</td>
    ${
      isOn(check) &&
      html`<td>${details} ${faults.length > 0 && html`<div class="faults">${cleanMarkup(faults.join("<br>"))}</div>`}</td>`
    }
  </tr>`;
}

/**
 * Serves as grouping key and as heading. The owner in brackets keeps two doctors of the same name
 * apart, and a missing name becomes empty text.
 */
const nameOf = ({ _ownerName, owner, billTo }: ListedVisit): string =>
  `${_ownerName ?? ""} (${asText(owner)}), pre ZP ${asText(billTo)}`;

void defineList<VisitList>({
  css,
  async show({ data: { hrs, _options } }) {
    const { examinedFrom, examinedUntil, check } = _options;
    // The key starts with the doctor, so sorting by it puts the tables of one doctor's insurers
    // next to each other.
    const groups = [...groupBy(byTime(hrs), nameOf)].sort(([a], [b]) => (a < b ? -1 : 1));
    const sections: Markup[] = [];
    for (const [name, records] of groups) {
      const rows = await slowly(records, (record) => toRow(record, _options));
      sections.push(html`<section>
        <h2>${name}, za obdobie ${dateSlovak(examinedFrom)} až ${dateSlovak(examinedUntil)}</h2>
        <table class="${isOn(check) ? "checked" : ""}">
          <thead><tr>
            <th>ID</th><th>Čas</th><th>Diagnózy</th><th>Výkony</th><th>Suma</th>
            ${isOn(check) && html`<th>Informácie</th>`}
          </tr></thead>
          <tbody>${rows}</tbody>
        </table>
      </section>`);
    }
    return html`${sections}`;
  },
});
