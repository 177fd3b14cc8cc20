import { billto2ZP, verifyRC } from "../../../shared/clever-utils.ts";
import { asNumber } from "../../../shared/scalar.ts";
import { giveWay } from "../../give-way.ts";
import type { Capitation, LogEntry } from "../../info/types.ts";
import { byText } from "../../lists.ts";
import { dateToMonthId, monthIdToObdobie } from "../../utils.ts";
import { logBatches } from "../batches/index.ts";
import type { FileMap, LogBulkBuilder, LogEvent, LogItem, ReportedPatient } from "../types.ts";
import { MonthContextBase } from "./base.ts";

const PATIENTS = 500;

/** Patients of one price group whom a doctor holds with one insurer. */
export interface GroupSummary {
  zp: string;
  lekar: string;
  ageGroup: string;
  /** Monthly, for each of them. */
  price: number;
  count: number;
  codes: string[];
}

/**
 * Batches that are made of what the records say of each patient over the years: who capitates him, which diagnoses are
 * followed. All patients are read, no records.
 */
export abstract class DavkaLogBased extends MonthContextBase {
  protected abstract readonly batch: string;
  protected abstract readonly infoKey: "kapLog" | "tdLog";
  /** Begins what the log records; with "x" before it, it ends it. */
  protected abstract readonly sectionId: string;
  readonly #groups = new Map<string, GroupSummary>();
  /** Patient codes whose card has come. */
  readonly #codes = new Set<string>();

  /** Reports one patient; `holder` has the log, and the doctor who holds the patient at the end of the month. */
  protected abstract report(item: LogItem, log: LogEntry[], holder: Capitation): Promise<void>;
  /** Gets what can't be read. */
  protected abstract readonly told: LogBulkBuilder;

  protected createBuilder(): LogBulkBuilder {
    const Builder = logBatches[this.batch];
    if (!Builder) throw new Error(`unknown report-script "${this.batch}"`);
    const { masterState, pzsId, options } = this;
    return new Builder({ ...options, masterState, pzsId });
  }

  /** In the order of insurer, doctor and group. */
  get total(): GroupSummary[] {
    return [...this.#groups].sort(([a], [b]) => byText(a, b)).map(([, group]) => group);
  }

  override async make(): Promise<void> {
    const { patient, patientInfo } = this.models;
    const { infoKey, sectionId, monthId } = this;
    await this.masterState.patients.read();
    let first = 1;
    for await (const chunk of patient.streamAllPatientIds(PATIENTS, true)) {
      try {
        await patient.batchLoadPatientData(chunk);
        await this.masterState.patients.addInfo(chunk);
        patientInfo.batchBuildInfoLog(chunk, monthId, { infoKey, sectionId });
      } catch (error) {
        this.drop(this.told, `pacienti ${first} až ${first + chunk.length - 1}`, error);
        continue;
      } finally {
        first += chunk.length;
      }
      for (const item of chunk) await this.#addPatient(item);
    }
  }

  async #addPatient(item: LogItem): Promise<void> {
    const holder = item[this.infoKey] as Capitation;
    const { code } = item.data ?? {};
    // What the doctors know of a patient goes by his code: another card of the same one would be reported again.
    if (item.data && code && this.#codes.has(code)) return this.leaveOut(item.data);
    if (code) this.#codes.add(code);
    if (item.data && holder.lekar && this.claims(holder.lekar))
      await this.#count({ ...item.data, billTo: await this.payerOf(item, holder) }, holder.lekar);
    if (item.data && holder.log) await this.report(item, holder.log, holder);
    await giveWay();
  }

  /** Gets the second card of a patient. */
  protected leaveOut(_patient: ReportedPatient): void {}

  protected async payerOf({ data }: LogItem, _holder: Capitation): Promise<Capitation["zp"]> {
    return data?.billTo;
  }

  /** Adds the patient to the price group in which his doctor is paid for him. */
  async #count(patient: ReportedPatient, lekar: string): Promise<void> {
    const zp = billto2ZP(patient.billTo);
    if (zp === false) return;
    const tell = (reason: string) => this.tell(patient, `pacient bez cenovej skupiny: ${reason}`);
    if (!zp) return tell("neznáma poisťovňa");
    const birthDate = patient.birthDate || verifyRC(patient.rc).birthDate?.toISOString();
    if (!birthDate) return tell("neznámy dátum narodenia");
    const builder = (await this.company.configHelper.getPriceBuilders(lekar))?.[zp];
    if (!builder) return tell(`neznámy cenník pre ZP ${zp} (lekár: ${lekar})`);
    const period = monthIdToObdobie(this.monthId);
    const { label, value } = await builder.cenaZaPacienta(period, { ...patient, birthDate }, true);
    // Lists without any such rules are those of doctors who are not paid monthly.
    if (!label)
      return builder.data.pacient?.length ? tell(`cenník pre ZP ${zp} preňho nemá pravidlo`) : undefined;
    if (value === false) return tell(`chybný vzorec v cenníku (${label})`);
    const key = JSON.stringify({ zp, lekar, ag: label });
    const group = this.#groups.get(key) ?? {
      zp,
      lekar,
      ageGroup: label,
      price: asNumber(value),
      count: 0,
      codes: [],
    };
    this.#groups.set(key, group);
    group.count += 1;
  }

  protected tell({ lastName, firstName, code }: ReportedPatient, message: string, hrId?: string): void {
    this.told.addError(message, hrId, `${lastName ?? ""} ${firstName ?? ""}, kód ${code ?? ""}`);
  }

  protected monthOf(date: string | undefined): string {
    return dateToMonthId(date) ?? "";
  }

  /** Whether the company claims what the doctor has done. */
  protected claims(lekar: string | undefined): boolean {
    return this.company.owns(lekar);
  }

  protected own(events: LogEvent[]): LogEvent[] {
    return events.filter(({ ownerId }) => this.claims(ownerId));
  }

  override async toFiles(): Promise<FileMap> {
    const stats: { [zpAndDoctor: string]: { groups: GroupSummary[]; total: number } } = {};
    for (const group of this.total) {
      const key = `${group.zp}/${group.lekar}`;
      stats[key] ??= { groups: [], total: 0 };
      stats[key].groups.push(group);
      stats[key].total += group.count;
    }
    const fn = `stats-${this.contextId}-${this.monthId}.json`;
    this.masterState.filesIndex.push({ type: "stat", fn });
    return { files: { [fn]: JSON.stringify(stats, null, 2) }, postproc: [] };
  }
}
