/*
 * Bills the month's social-insurance batches with a single invoice and prepares a printable data
 * file of their rows. The base class collects the records; when it closes the month it calls
 * createFa, which sums the facts of the batches and has the invoice numbered and stored.
 * Afterwards toFiles adds the print data to what the base returns. Both take the customer from the
 * company's configuration: without one there is no invoice, but the print file is still made.
 */
import { escapeHtml } from "../../../shared/html-text.ts";
import { byText } from "../../lists.ts";
import { monthToString } from "../../utils.ts";
import { factGroups } from "../facts.ts";
import { postProcHtml2Pdf, preparePrintDataForDavka } from "../jobs.ts";
import type { DavkaSummaryEntry, FileMap, MonthHeader } from "../types.ts";
import { DavkaReportHrs, type Invoice } from "./records.ts";

/** The fields of a data line, as the printed document names them. */
const columns = [
  "id",
  "row",
  "rc",
  "name",
  "skratka",
  "ppn",
  "date",
  "dRequested",
  "lekar",
  "vv",
  "body",
  "hodnotaBodu",
  "suma",
  "sn",
];

type PrintedRow = { [column: string]: string };

/**
 * Position decides the name: "7|1" gives id "7", row "1" and empty text for the rest. Fields past
 * the last column are dropped.
 */
const rowOf = (line: string): PrintedRow => {
  const fields = line.split("|");
  return Object.fromEntries(columns.map((name, position) => [name, fields[position] ?? ""]));
};

/** The sick-leave paperwork of the month, with one invoice for all of it. */
export class DavkaSocPoistovna extends DavkaReportHrs {
  #invoice: Invoice | undefined;

  override getHeaderFromOpts(): MonthHeader {
    const { datumOdoslania, dniSplatnosti } = this.options;
    // A copy, because setDate changes the date in place and the sending date is still needed.
    const due = new Date(datumOdoslania);
    // Days past the end of the month carry over: 25 January and 20 days make day 45, which is 14
    // February. A term that is no number counts as 0.
    due.setDate(due.getDate() + (Number(dniSplatnosti) || 0));
    return {
      datumOdoslania: datumOdoslania.toISOString(),
      datumSplatnosti: due.toISOString(),
      dniSplatnosti,
    };
  }

  /** Shown as markup, so what the settings say is escaped. */
  #message({ contractId, contractDate }: { contractId?: string; contractDate?: string }): string {
    if (!contractId || !contractDate) return "";
    return `Na základe uzatvorenej zmluvy č.${escapeHtml(contractId)} zo dňa: ${escapeHtml(contractDate)} fakturujem Vám náklady <br/>za poskytovanie zdravotnej starostlivosti za mesiac ${monthToString(this.monthId)} nasledovne:`;
  }

  protected override async createFa(summary: DavkaSummaryEntry[]): Promise<Invoice[]> {
    const { configHelper, ico } = this.company;
    const { facts } = this.masterState;
    const customer = configHelper.getOdberatelSocPoist(ico);
    if (!customer) return [];
    // The empty index gives a group with a list of its own, so concat doesn't lengthen the lists
    // that the batch reports keep.
    const billed = facts.getFactGroup(factGroups.gSocPoist, {});
    for (const { _factIndex } of summary) billed.concat(facts.getFactGroup(factGroups.gSocPoist, _factIndex));
    const ref = { context: "davka-soc-poist", sp: "sp", month: this.monthId };
    const header = this.headerOf(customer, { message: this.#message(customer) });
    const { fn } = this.models.doklad.getPathInfo({ ref, header });
    // With a sum of 0 nothing is issued, and link doesn't run, so the facts get no target.
    this.#invoice = await this.issue(billed.total().sum, {
      ref,
      header,
      rows: [],
      needsFa: true,
      src: summary.map(({ reportKey }) => ({ context: this.contextId, reportKey })),
      link: () => billed.updateFacts({ target: { fn, rowId: null } }),
    });
    return this.#invoice ? [this.#invoice] : [];
  }

  override async toFiles(): Promise<FileMap> {
    const { files, postproc } = await super.toFiles();
    const { company, monthId } = this;
    const { reports, ...data } = this.bulkBuilder.toDataFile();
    // Data rows begin with the third line of a report.
    const allRows = reports.flatMap(({ content }) => content.slice(2).map(rowOf));
    // "DDMMYYYY" of one month: the text gives the order of the days.
    allRows.sort((a, b) => byText(a.date, b.date));
    const { datumOdoslania, datumSplatnosti } = this.getHeaderFromOpts();
    // With the empty fallback the recipient is printed without fields.
    const customer = company.configHelper.getOdberatelSocPoist(company.ico) ?? {};
    const { from, to } = this.headerOf(customer, { message: "" });
    const header = { month: monthId, datumOdoslania, datumSplatnosti, from, to };
    // The last report names the file; the fallback serves a month without reports.
    const fn = reports.at(-1)?.fileName ?? `davka-sp-${company.ico}.json`;
    const printed = preparePrintDataForDavka(company.pzsConfig, { ...data, allRows, header });
    files[fn] = JSON.stringify(printed, null, 2);
    postProcHtml2Pdf(postproc, fn, "sp", "davka-soc-poist");
    return { files, postproc };
  }
}
