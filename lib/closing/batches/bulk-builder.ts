/*
 * Keeps the reports of one batch kind during a run and hands out their results. As records come,
 * getLekar finds the doctor and prepareReport opens a report for each new key, made by the
 * ReportBuilder of the subclass. finito finishes the reports; toMonthSummary, toDataFile and
 * toFiles read them in the order of opening. Errors given to addError are kept apart from those of
 * the reports.
 */
import { starostlivost } from "../../../shared/cs.ts";
import { asText } from "../../../shared/scalar.ts";
import { createLogger } from "../../logger.ts";
import type { Lekar as LekarSource } from "../../sources/lists/lekar.ts";
import type { Vykon } from "../../sources/lists/vykon.ts";
import type { PatientSource } from "../../sources/patient.ts";
import type { FactStore } from "../facts.ts";
import { postProcCopy } from "../jobs.ts";
import type {
  BatchError,
  BatchRun,
  BulkBuilder,
  Company,
  DavkaData,
  DavkaSummaryEntry,
  FileMap,
} from "../types.ts";
import { columnLabels, type Lekar } from "./fields.ts";
import type { AnyReport, ReportRef, ReportStart } from "./report-builder.ts";

const log = createLogger("uzavierka");

export const unknownDoctor = (identity = ""): Error =>
  new Error(`neznámy vyšetrujúci lekár (kód "${identity.replace("@", "/")}")`);

/** All files of one batch kind in one run, numbered for each insurer in the order in which they are opened. */
export abstract class BulkBuilderBase<Report extends AnyReport = AnyReport> implements BulkBuilder {
  abstract readonly contextId: string;
  /** In the claims viewer. */
  abstract readonly title: string;
  /**
   * Not to be used in the constructor: the fields of a subclass are set after it has run, so this
   * would still be undefined there.
   */
  protected abstract readonly ReportBuilder: new (
    bulkBuilder: BulkBuilderBase,
    start: ReportStart,
  ) => Report;

  readonly run: BatchRun;
  readonly ctlPatient: PatientSource;
  readonly ctlLekar: LekarSource;
  readonly ctlVykon: Vykon;
  /**
   * A Map keeps the order of insertion, which sets the order of files and summaries.
   */
  readonly #reports = new Map<string, Report>();
  readonly #fileCounts = new Map<string, number>();
  readonly #errors: BatchError[] = [];
  /**
   * Holds promises instead of doctors, so calls that come while a search is running share it. An
   * unknown doctor is remembered, too.
   */
  readonly #lekari = new Map<string, Promise<Lekar | undefined>>();

  constructor(run: BatchRun) {
    // Must come first, because the company getter reads it.
    this.run = run;
    const sources = this.company.app.get("qzSources");
    this.ctlPatient = sources.getSourceCtlBySourceId("pacient");
    this.ctlLekar = sources.getSourceCtlBySourceId("lekar");
    this.ctlVykon = sources.getSourceCtlBySourceId("vykon");
  }

  get company(): Company {
    return this.run.masterState.company;
  }

  get facts(): FactStore {
    return this.run.masterState.facts;
  }

  get reports(): Report[] {
    return [...this.#reports.values()];
  }

  addError(error: unknown, sessionId?: string, comment?: string, severity?: 0): void {
    const message = error instanceof Error ? error.message : String(error);
    this.#errors.push({
      message,
      sessionId,
      comment,
      row: null,
      ...(severity !== undefined && { severity }),
    });
  }

  /** The report of the key, opened when its first record comes. */
  protected prepareReport(ref: ReportRef, poistovna: string, lekar: Lekar): Report {
    // The key follows the order of the properties, so refs must be built alike: the same values in
    // another order would open a second report.
    const reportKey = Object.values(ref).join("|");
    const known = this.#reports.get(reportKey);
    if (known) return known;
    const fileNumber = (this.#fileCounts.get(poistovna) ?? 0) + 1;
    const report = new this.ReportBuilder(this, { ref, reportKey, poistovna, fileNumber, lekar });
    report.checkHeader();
    // Counted only after the header check, so a report whose check throws neither takes a number
    // nor stays in the map. After two files for "25", the next one gets 3.
    this.#fileCounts.set(poistovna, fileNumber);
    this.#reports.set(reportKey, report);
    return report;
  }

  /** The doctor of an identity; nothing when neither the settings nor the code list know him. */
  protected getLekar(identity: string): Promise<Lekar | undefined> {
    const known = this.#lekari.get(identity) ?? this.#findLekar(identity);
    this.#lekari.set(identity, known);
    return known;
  }

  async #findLekar(identity: string): Promise<Lekar | undefined> {
    const { ctlLekar, company } = this;
    const { pzsConfig, configHelper } = company;
    // Own keys alone count, so an identity such as "constructor" doesn't find something inherited.
    const own = Object.hasOwn(pzsConfig, identity) ? pzsConfig[identity] : undefined;
    // The settings go before the code list. Their entry is shaped like an item of the list, so
    // that the getters below can read both.
    const item = own
      ? {
          displayCode1: own.code,
          payloadSlim: { ids: { pzs: own.pzs || "XXXXXX", id: own.code }, props: null },
        }
      : await ctlLekar.getItemById(identity.replace("@", "/")).catch((error) => {
          // A code list that can't be read leaves the doctor unknown, and each of his records says so.
          log.debug("%s: %s", identity, error.message);
          return undefined;
        });
    if (!item) return undefined;
    const typ = ctlLekar.getTypStarostlivosti(item, own?.care ?? configHelper.getCare());
    const isSpecialist = configHelper.jeLekarSecialista(identity);
    return {
      identifikatorPzs: ctlLekar.getIdentifikatorPzs(item) || "",
      kodPzs: ctlLekar.getKodPzs(item) || "",
      kodLekara: ctlLekar.getKodLekara(item) || "",
      uvazok: ctlLekar.getUvazokLekara(),
      typStarostlivosti: typ || (isSpecialist ? starostlivost.specialista.code : ""),
    };
  }

  /** The points of a performance; nothing when the code list has none. */
  async loadVykonBody(kod: string, poistovna: string): Promise<number | undefined> {
    const { ctlVykon } = this;
    // A failed read is logged and then looks like a code that isn't found, so the search goes on.
    const find = (id: string) =>
      ctlVykon.getItemByIdCached(id).catch((error) => {
        log.error({ err: error }, "the points of %s can't be read", id);
      });
    // The code is tried as it was typed, then in upper case: "a1", then "A1".
    const item = (await find(kod)) ?? (await find(kod.toUpperCase()));
    const body = asText(item && ctlVykon.getBody(item, poistovna, true));
    // The empty text is sorted out first because Number("") is 0 and would pass for a performance
    // worth no points. A "0" from the list stays 0.
    return body === "" || Number.isNaN(Number(body)) ? undefined : Number(body);
  }

  async finito(): Promise<void> {
    // The facts of all reports are updated before the first report is finished. Finishing goes one
    // by one, and an error in one stops the rest.
    for (const report of this.reports) {
      const src = { fn: report.getFilename(), ref: report.ref };
      this.facts.updateFact(null, { type: "report", src });
    }
    for (const report of this.reports) await report.finish();
  }

  toMonthSummary(): DavkaSummaryEntry[] {
    return this.reports.map((report) => ({
      reportKey: report.start.reportKey,
      ref: report.ref,
      _factIndex: report.factIndex,
      ...(report.ref.charakterDavky && {
        zp: report.ref.zp.slice(0, 2) || false,
        charakterDavky: report.ref.charakterDavky,
      }),
    }));
  }

  toDataFile(): DavkaData {
    // The labels are taken from the first report, so the reports of one builder must share a
    // format. Without reports there are no labels.
    const [first] = this.reports;
    return {
      title: this.title,
      globalErrors: this.#errors,
      reports: this.reports.map((report) => ({
        reportKey: report.start.reportKey,
        ref: report.ref,
        fileName: report.getFilename(),
        errors: report.getErrors(),
        content: report.toDataFile(),
        _factIndex: report.factIndex,
      })),
      ...(first && { columnLabels: columnLabels(first.format) }),
    };
  }

  toFiles(): FileMap {
    const map: FileMap = { files: {}, postproc: [] };
    for (const report of this.reports) {
      // A report without rows gives no file, though toDataFile still lists it with its errors.
      if (report.rowCount === 0) continue;
      const fn = report.getFilename();
      // The text is made when the function is called, not while the map is built.
      map.files[fn] = () => report.toText();
      const { poistovna } = report.start;
      if (poistovna) postProcCopy(map.postproc, fn, poistovna);
      this.addToIndex("davka", fn);
    }
    return map;
  }

  /** Contexts ask for their files more than once. */
  protected addToIndex(type: "davka" | "davka-xml", fn: string): void {
    const { filesIndex } = this.run.masterState;
    if (!filesIndex.some((entry) => entry.fn === fn)) filesIndex.push({ type, fn });
  }
}
