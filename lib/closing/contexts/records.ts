import { createHash } from "node:crypto";
import { mergeHrReporting } from "../../../shared/clever-data.ts";
import { hrModes, hrStates } from "../../../shared/cs.ts";
import { formatDay } from "../../../shared/date-math.ts";
import { HrHelper } from "../../../shared/hr-helper.ts";
import { amountText } from "../../../shared/money.ts";
import { sameText } from "../../../shared/scalar.ts";
import type { Hr, HrReporting } from "../../../shared/types/record.ts";
import { giveWay } from "../../give-way.ts";
import type { Payer } from "../../practice/types.ts";
import type { Instance } from "../../rest/index.ts";
import { makeHxError } from "../../utils.ts";
import { recordBatches } from "../batches/index.ts";
import { postProcHtml2Pdf, preparePrintDataForDoklad } from "../jobs.ts";
import type {
  DavkaSummaryEntry,
  Doklad,
  FileMap,
  RecordBulkBuilder,
  RecordItem,
  ReportedHr,
} from "../types.ts";
import { MonthContextBase } from "./base.ts";

const RECORDS = 1000;

export type Invoice = Instance<Doklad>;

/** An invoice that is to get a number. */
interface Draft {
  ref: Doklad["ref"];
  header: Doklad["header"];
  rows: Doklad["rows"];
  /** False for a payer who takes claims without one. */
  needsFa: boolean;
  /** The batches that it bills. */
  src: object[];
  /** Ties the billed facts to the invoice. */
  link(): void;
}

const customerKeys = ["name", "address", "city", "psc", "ico", "dic", "icdph", "contractId", "contractDate"];

/** Whoever was claimed before is claimed once more when he was amended. */
const modeOf = (hr: Hr) => (hr["timeReportProper"] ? hrModes.rAmend : hrModes.rProper);

/** The first copy that is claimed in place of the record. It must be a fresh one: the merge renumbers its sections. */
export const copyFor = (hr: Hr, hrRep: Instance<HrReporting>[] = []) =>
  hrRep.find(({ mode }) => mode === modeOf(hr));

/** What is claimed of a record; nothing when it was claimed before and has not been amended. */
function toBeClaimed({ hr, hrRep, ...item }: RecordItem): RecordItem | undefined {
  const mode = modeOf(hr);
  const copy = copyFor(hr, hrRep);
  if (!copy) return mode === hrModes.rAmend ? undefined : { ...item, hr: { ...hr, _reportingMode: mode } };
  const { data } = mergeHrReporting(mode, hr, copy, new HrHelper(hr).getMaxOrder());
  const reported: ReportedHr = {
    ...hr,
    ...(data && { data }),
    _reportingMode: mode,
    ...(mode === hrModes.rProper && { _reportingId: copy.id }),
  };
  return { ...item, hr: reported };
}

/** Batches that are made of the month's records, with the invoices for them. */
export abstract class DavkaReportHrs extends MonthContextBase {
  /** Stores the invoices. */
  protected abstract createFa(summary: DavkaSummaryEntry[]): Promise<Invoice[]>;

  protected bulkBuilder!: RecordBulkBuilder;
  #invoices: Invoice[] = [];

  override async prepare(): Promise<void> {
    await super.prepare();
    if (!this.practice?.ico) throw makeHxError("nezname ICO");
    const Builder = recordBatches[this.contextId];
    if (!Builder) throw makeHxError(`neznama davka '${this.contextId}'`);
    const { masterState, pzsId, options } = this;
    this.bulkBuilder = new Builder({ ...options, masterState, pzsId });
  }

  override async make(): Promise<void> {
    const { hr } = this.models;
    await this.masterState.patients.read();
    for await (const chunk of hr.streamFind({ where: { month: this.monthId } }, RECORDS)) {
      for (const item of await this.#prepareHrs(chunk)) {
        await this.bulkBuilder.addHr(item);
        await giveWay();
      }
    }
    await this.bulkBuilder.finito();
  }

  /** Records that can't be completed are left out, and the month can't be closed then. */
  async #prepareHrs(chunk: RecordItem[]): Promise<RecordItem[]> {
    const { patient, patientInfo, hr } = this.models;
    const elsewhere = await this.masterState.closed.visits();
    // One that was amended is claimed once more, but also that only once, whatever company it belongs to since.
    const isElsewhere = ({ hr }: RecordItem) =>
      elsewhere.has(hr.id) && (!hr["timeReportProper"] || elsewhere.get(hr.id) === this.monthId);
    const billed = chunk.filter((item) => this.#isBilled(item.hr));
    const claimed = billed.filter((item) => item.hr.state === hrStates.closed && !isElsewhere(item));
    try {
      await patient.batchLoadPatientData(billed);
      for (const item of billed) {
        const { id, state } = item.hr;
        if (isElsewhere(item)) this.leaveClaimed(item, elsewhere.get(id) ?? "");
        // Some that come from another program have a state that is unknown here, or none.
        else if (state !== hrStates.closed) this.leaveOpen(item);
      }
      await this.masterState.patients.addInfo(claimed);
      patientInfo.batchGetKapitovany(claimed, this.monthId);
      await hr.batchLoadHrReporting(claimed);
      return claimed.flatMap((item) => toBeClaimed(item) ?? []);
    } catch (error) {
      const days = claimed.map(({ hr }) => hr.time ?? "").sort();
      const from = formatDay(days[0] ?? "");
      const to = formatDay(days.at(-1) ?? "");
      this.drop(this.bulkBuilder, `dekurzy od ${from} do ${to} (${claimed.length})`, error);
      return [];
    }
  }

  /** Gets a record that is not claimed because the doctor has not closed it. */
  protected leaveOpen(_item: RecordItem): void {}

  /** Gets a record that another month has claimed: it has had another date since. */
  protected leaveClaimed(_item: RecordItem, _monthId: string): void {}

  #isBilled(hr: ReportedHr): boolean {
    return (
      this.company.owns(hr.ownerId) &&
      !sameText(hr.state, hrStates.canceled) &&
      Boolean(this.company.app.get("qzUnifyDekurzType")(hr)) &&
      !(hr["timeReportProper"] && hr["timeReportAmended"])
    );
  }

  override async close(): Promise<void> {
    const { bulkBuilder, masterState } = this;
    const summary = bulkBuilder.toMonthSummary();
    this.#invoices = await this.createFa(summary);
    for (const entry of summary) {
      const invoice = this.#invoices.find(({ ref }) => agree(ref, this.refOf(entry)));
      if (invoice?.header.cisloFa) entry.cisloFa = invoice.header.cisloFa;
    }
    bulkBuilder.updateCislaFaInOwnReports(summary);
    for (const { ref, header } of this.#invoices) {
      const { fn } = this.models.doklad.getPathInfo({ ref, header });
      masterState.facts.updateFact(null, { type: "doklad", src: { fn, ref } });
    }
    this.addPrintData(bulkBuilder);
  }

  /** By which the invoice of a batch is found. */
  protected refOf({ ref }: DavkaSummaryEntry): object {
    return ref;
  }

  protected headerOf(customer: Payer, more: { message: string; pzsCodes?: string[] }): Doklad["header"] {
    const { company, options } = this;
    const supplier = company.configHelper.getDodavatel(company.ico);
    return {
      datumOdoslania: options.datumOdoslania,
      dniSplatnosti: options.dniSplatnosti,
      from: { ...supplier },
      to: Object.fromEntries(Object.entries(customer).filter(([key]) => customerKeys.includes(key))),
      authority: supplier?.["authority"],
      ...more,
      cisloFa: null,
    };
  }

  /** Registers an invoice for its number and stores it; one without an amount is none. */
  protected async issue(amount: number, draft: Draft): Promise<Invoice | undefined> {
    if (amount === 0) return undefined;
    const { pzsId, masterState, contextId } = this;
    const { ico, configHelper } = this.company;
    const { doklad } = this.models;
    const { ref, rows, needsFa, src, link } = draft;
    const key = {
      contextId,
      sequence:
        configHelper.getSequencePattern(pzsId, "fa0") ?? configHelper.getSequencePatternForIco(ico, "fa0"),
      d: this.options.datumOdoslania.toISOString(),
      zp: ref.zp ?? "sp",
      ch: ref.charakterDavky,
      pzsIcoPart: ref.pzsIcoPart,
    };
    const val = createHash("md5").update(JSON.stringify(key)).digest("hex");
    masterState.sequenceRegister.list.push({ ...key, val, pzsId, needsFa });

    const total = amountText(amount);
    const header = { ...draft.header, cisloFa: val };
    const invoice = await doklad.create(doklad.initDoc({ ref, header, rows, footer: { total } }));
    link();
    const target = { fn: doklad.getPathInfo(invoice).fn, ...ref };
    const r = { total, sequence: val };
    masterState.facts.updateFact(null, { type: "money", src, r, target });
    return invoice;
  }

  override async toFiles(): Promise<FileMap> {
    const { files, postproc } = this.bulkBuilder.toFiles();
    for (const { loopbackModel: _, id: _id, _id: _docId, _rev, ...invoice } of this.#invoices) {
      const { fn, folder } = this.models.doklad.getPathInfo(invoice);
      files[fn] = JSON.stringify(preparePrintDataForDoklad(invoice), null, 2);
      this.masterState.filesIndex.push({ type: "doklad", fn });
      postProcHtml2Pdf(postproc, fn, folder, "doklady");
    }
    return { files, postproc };
  }
}

/** Whether both have some property in common, and none in which they differ. */
function agree(ref: object, other: object): boolean {
  const shared = Object.entries(ref).filter(([key]) => key in other);
  return (
    shared.length > 0 && shared.every(([key, value]) => value === (other as { [key: string]: unknown })[key])
  );
}
