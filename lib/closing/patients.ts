import { billto2ZP } from "../../shared/clever-utils.ts";
import { sameText } from "../../shared/scalar.ts";
import { toDate } from "../../shared/time-helper.ts";
import type { Hr } from "../../shared/types/record.ts";
import { batchAddPatientInfo } from "../info/batch.ts";
import type { Capitation, InfosByCode, PatientItem } from "../info/types.ts";
import { dateToMonthId } from "../utils.ts";
import type { Company } from "./types.ts";

/** What the doctors know of all patients: read once a run, for all contexts. */
export class KnownPatients {
  readonly #company: Company;
  #stored: Promise<InfosByCode> | undefined;

  constructor(company: Company) {
    this.#company = company;
  }

  /** A context begins with it: without this information no claim would be right. */
  async read(): Promise<void> {
    this.#stored ??= this.#company.app.models.patientInfo.collectInfosForAll();
    await this.#stored;
  }

  /** Adds what the company's doctors know of these patients; what is missing is built and stored. */
  async addInfo(chunk: PatientItem[]): Promise<void> {
    const { app } = this.#company;
    const stored = (await this.#stored) ?? new Map();
    const missing = batchAddPatientInfo(app, chunk, stored).filter(
      ({ data, _infoStatus }) => data?.code && !_infoStatus,
    );
    if (missing.length === 0) return;
    // A patient of several visits comes as often.
    const patients = new Map(missing.map((item) => [item.data?.code ?? "", item]));
    await app.models.patientInfo.batchEnsurePatientInfo([...patients.values()], null, stored);
    for (const [code, { _info }] of patients) if (_info) stored.set(code, _info);
    batchAddPatientInfo(app, missing, stored);
  }

  /**
   * Who pays for a capitated patient in the month. Insurers change on 1 January, when December is not claimed yet: once
   * he is capitated with the new one, his last record up to the month's end tells who had him then.
   */
  async payerIn(
    monthId: string,
    { id, data }: PatientItem,
    { log = [], zp }: Capitation,
  ): Promise<Hr["billTo"]> {
    const isUpTo = (date: string | undefined): boolean => (dateToMonthId(date) ?? "") <= monthId;
    const isHeldAnew = log.some(({ d, s }) => s === "kp" && !isUpTo(d));
    if (!isHeldAnew || sameText(zp, data?.billTo)) return data?.billTo;
    const where = { patientId: id };
    const records = await this.#company.app.models.hr.find({ where, fields: ["time", "billTo"] });
    const last = records
      .filter(({ time, billTo }) => time && isUpTo(time) && billto2ZP(billTo))
      .sort((a, b) => toDate(a.time).getTime() - toDate(b.time).getTime())
      .at(-1);
    return last?.billTo ?? data?.billTo;
  }
}
