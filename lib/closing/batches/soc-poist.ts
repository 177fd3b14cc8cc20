/*
 * Collects the sick-leave services of a company's visits into one report per month and hands them
 * out as a single XML document. For each visit the report picks the vv sections meant for the
 * social insurance, looks up certificate number, points and price, and records a line even when
 * some of these are missing; the gaps become findings. A service with a price also becomes a fact
 * in gSocPoist. The format lays the lines out as text, while toFiles passes the same lines to
 * socPoistXml, so a change to SocPoistLine concerns both outputs.
 */
import { rcDigits } from "../../../shared/clever-utils.ts";
import { vvTypes } from "../../../shared/cs.ts";
import { HrHelper, type SectionHelper } from "../../../shared/hr-helper.ts";
import { validateCisloPN } from "../../../shared/hrval/hrval-cislo-pn.ts";
import { codeOf, isForSocPoist, sectionsOf } from "../../../shared/hrval/sections.ts";
import type { ValidationErrors } from "../../../shared/hrval/validator.ts";
import { htmlToText } from "../../../shared/html-text.ts";
import { sumAmounts } from "../../../shared/money.ts";
import type { PriceBuilder } from "../../../shared/price-builder.ts";
import { asNumber, asText } from "../../../shared/scalar.ts";
import type { PostProcJob } from "../../../shared/types/closing-bundle.ts";
import { giveWay } from "../../give-way.ts";
import type { PosudkovyLekar } from "../../practice/types.ts";
import { dateToMonthId } from "../../utils.ts";
import { factGroups } from "../facts.ts";
import { postProcCopy } from "../jobs.ts";
import type { FileMap, ReportedPatient } from "../types.ts";
import {
  type BatchFormat,
  code,
  column,
  date,
  type Field,
  type Lekar,
  number,
  rowNumber,
  string,
} from "./fields.ts";
import { BulkBuilderHr, type ClaimedVisit, type HrReport } from "./hr-bulk-builder.ts";
import * as insurer from "./insurer-lines.ts";
import { performance, priceOf } from "./pricing.ts";
import { ReportBuilderBase, type ReportRef } from "./report-builder.ts";
import { socPoistXml } from "./soc-poist-xml.ts";

/** Sick-leave paperwork, for which the social insurance pays: one file for all doctors of the company. */

export interface SocPoistLine {
  patient: ReportedPatient;
  /** The claiming doctor. */
  lekar: Lekar;
  /** "71.DPN" is the performance 71 with the abbreviation DPN. */
  vv: string;
  skratka: string;
  /** Number of the sick-leave certificate. */
  ppn: string;
  time: string | undefined;
  /**
   * Kept as the PN section has it, or empty, since the text and the XML format it differently.
   */
  vyziadane: string;
  posudkovyLekar: PosudkovyLekar;
  /**
   * Empty when no points are known.
   */
  body: Field;
  /** Nothing without a price. */
  suma: Field;
}

/**
 * Columns of data are counted from zero by columnDef and by the report's sortedBy, so 1 is the
 * birth number only while rowNumber alone stands before it. The branch is a fixed 00: insurer 25
 * gives 2500.
 */
const format: BatchFormat<SocPoistLine> = {
  identity: [
    column("ičo", ({ ico }) => string(ico, 8), "ičo"),
    column("dátum odoslania", () => date(new Date()), "odoslane"),
    column("číslo dávky", ({ fileNumber }) => number(fileNumber), "cislo"),
    column("dokladov", ({ rowCount }) => number(rowCount), "dokladov"),
    column("poisťovňa-pobočka", ({ poistovna }) => `${poistovna}00`, "zp"),
  ],
  header: [...insurer.doctor.slice(0, 2), column("obdobie", ({ month }) => code(month, 6), "obdobie")],
  data: [
    rowNumber,
    column(["r.č.", "rodné číslo poistenca, bič"], ({ patient }) => string(rcDigits(patient.rc), 10)),
    column("poistenec", ({ patient }) => string(`${patient.lastName ?? ""}, ${patient.firstName ?? ""}`, 50)),
    column(["SKRATKA", "skratka názvu výkonu"], ({ skratka }) => string(skratka, 24)),
    column(["PPN", "číslo PPN"], ({ ppn }) => string(ppn, 24)),
    column(["dátum", "dátum výkonu"], ({ time }) => date(time, "DDMMYYYY")),
    column(["vyžiadanie", "dátum vyžiadania"], ({ vyziadane }) => date(vyziadane, "DDMMYYYY")),
    column(["lekár", "identifikátor posudkového lekára"], ({ posudkovyLekar }) => string(posudkovyLekar.kod)),
    column(["VV kód", "kód výkonu"], ({ vv }) => string(vv)),
    column(["body", "počet bodov"], ({ body }) => number(body)),
    column(["hodnota bodu", "hodnota bodu v EUR"], ({ posudkovyLekar }) => number(posudkovyLekar.cenaBodu)),
    column(["suma", "suma v EUR"], ({ suma }) => number(suma)),
    column(["S/N", "S/N posudkového lekára"], ({ posudkovyLekar }) => string(posudkovyLekar.sn)),
  ],
  groupBy: [],
  columnDef: { patientCode: 1 },
};

class ReportSocPoist extends ReportBuilderBase<SocPoistLine> implements HrReport {
  override readonly format = format;
  /** By birth number. */
  protected override readonly sortedBy = [1];
  /**
   * Narrows the type only. Without declare this could become a real field, set to undefined after
   * the base constructor has run.
   */
  declare protected visit: ClaimedVisit;

  protected override required(lekar: Lekar): { [message: string]: string } {
    // The key is the text of the message, so it has to match the wording in the base class;
    // otherwise a doctor without a code would be reported again.
    const { "chýba kód lekára": _, ...required } = super.required(lekar);
    return required;
  }

  override getFilename(): string {
    return `davka-${this.ref.ico}-${this.head.contextId}.json`;
  }

  /**
   * Leaves before any lookup when the visit has no service for this insurance, so other visits get
   * no findings about its price lists. What concerns the whole visit is told once here, not for
   * each service.
   */
  async buildRecordsFromDekurz(): Promise<void> {
    const { hr } = this.visit;
    const reader = new HrHelper(hr);
    const services = sectionsOf(reader, "vv").filter(isForSocPoist);
    if (services.length === 0) return;
    const { configHelper } = this.bulkBuilder.company;
    const cenniky = await configHelper.getPriceBuilders(hr.ownerId ?? "");
    const posudkovyLekar = configHelper.getPosudkovyLekar(this.bulkBuilder.run.pzsId);
    if (!posudkovyLekar) this.addError("neznámy posudkový lekár");
    // A point value of zero counts as unknown too.
    if (!asNumber(posudkovyLekar?.cenaBodu)) {
      this.addError("neznáma hodnota bodu (pozri posudkový lekár)");
    }
    // One after another, so that lines and findings keep the order of the services in the visit.
    for (const service of services) {
      await this.#addService(service, reader, posudkovyLekar ?? {}, cenniky?.["soc"]);
      await giveWay();
    }
  }

  async #addService(
    service: SectionHelper,
    reader: HrHelper,
    posudkovyLekar: PosudkovyLekar,
    cennik: PriceBuilder | undefined,
  ): Promise<void> {
    const { hr, patient, lekar, poistovna } = this.visit;
    const [pn] = sectionsOf(reader, "pn");
    const tdpn = reader.findBefore("t-preukaz-trvania-dpn", service);
    const numberIn = (section?: SectionHelper): string => htmlToText(section?.getValueFromField("id")).trim();
    // The number of the TDPN found before the service comes first, and the PN's serves when that
    // is absent or blank. With C2 in the TDPN and B1 in the PN the line gets C2.
    const ppn = numberIn(tdpn || undefined) || numberIn(pn);
    if (pn) {
      // A rejection is turned into findings and doesn't stop the line from being recorded.
      await validateCisloPN(patient, hr, reader).catch(({ data }: ValidationErrors) => {
        for (const { message } of data) this.addError(message);
      });
    }
    if (!ppn) this.addError("chýba PN");

    const [vv = "", skratka = ""] = codeOf(service).split(".");
    const known = asNumber(service.getPropertyFromField("body", "id"));
    // Points written on the service win. Otherwise, or when they are zero, they are loaded by the
    // full code with its abbreviation: 71.TDPN gives 70 in the tests.
    const body = known || (await this.bulkBuilder.loadVykonBody(codeOf(service), poistovna)) || "";
    if (!body) this.addError(`neznáme body pre výkon ${vv}`);
    if (!skratka) this.addError("chýba skratka");
    if (!cennik) this.addError(`neznámy cenník pre Soc.Poisťovňu (lekár: ${hr.ownerId})`);

    // Priced under the bare code, without the abbreviation: 71.DPN is looked up as 71.
    const section = performance(vv, { id: vv, idEzid: "_", propBody: body, propType: vvTypes.soc });
    const asked = { month: this.ref.month, visit: this.visit, tell: this.addError };
    const priced = cennik && (await priceOf(section, { cennik, ...asked }));
    // Not rounded: the insurance does that with the whole.
    const suma = priced ? sumAmounts([priced.price]) : "";
    // Told only when list and points are both there, as the lack of either has its own finding
    // above.
    if (cennik && body && !suma) this.addError(`cenník Soc.Poisťovne nedáva cenu výkonu ${vv}`);
    if (priced) {
      const r = { ...priced, id: "socp", price: Number(suma), count: 1, code: vv, body: Number(body) };
      this.addFact2Group(factGroups.gSocPoist, r);
    }
    // Taken from the PN alone, even when the certificate number comes from the TDPN.
    const vyziadane = asText(pn?.getPropertyValueFromField("vyziadane_datum"));
    const line = { patient, lekar, vv, skratka, ppn, time: hr.time, vyziadane, posudkovyLekar, body, suma };
    this.addRecord(line);
  }
}

const xmlFile = "soc-poist-xml.xml";

export class BulkSocPoistBuilder extends BulkBuilderHr<ReportSocPoist> {
  readonly contextId = "sp";
  readonly title = "Sociálna poisťovňa";
  protected readonly ReportBuilder = ReportSocPoist;

  /**
   * Visits with the same reference share a report. The doctor is not part of it, so all doctors of
   * the company meet in one, with a key such as "2026/03|90001020||sp|*".
   */
  protected override refOf({ hr }: ClaimedVisit): ReportRef {
    return { month: dateToMonthId(hr.time) ?? "", ico: this.company.ico, zp: "", sp: "sp", ch: "*" };
  }

  /** The insurance reads XML; the lines are there to be looked at and printed. */
  override toFiles(): FileMap {
    this.addToIndex("davka-xml", xmlFile);
    // Gathered now, while the XML is written only when the file's function is called. Without
    // reports the list is empty and the document still comes out, with a count of 0.
    const lines = this.reports.flatMap((report) => report.lines);
    const postproc: PostProcJob[] = [];
    postProcCopy(postproc, xmlFile, "sp");
    return { files: { [xmlFile]: () => socPoistXml(this.run, lines) }, postproc };
  }
}
