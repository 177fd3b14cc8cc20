import { billto2ZP } from "../../shared/clever-utils.ts";
import { sameText } from "../../shared/scalar.ts";
import { toDate } from "../../shared/time-helper.ts";
import type { Hr, Patient } from "../../shared/types/record.ts";
import { batchAddPatientInfo } from "../info/batch.ts";
import type { Capitation, InfosByCode, PatientItem } from "../info/types.ts";
import { dateToMonthId } from "../utils.ts";
import type { Company } from "./types.ts";

const yearOf = (date: string | undefined): number => toDate(date).getFullYear();

/**
 * Whether a visit got its insurer from a card of later: written only after New Year, when insurers change, it has that of
 * the new year, whatever day it was given.
 */
export const hasLaterPayer = ({ time, ts, billTo, hasOwnPayer }: Hr, card: Patient | undefined): boolean =>
  !hasOwnPayer && yearOf(ts) > yearOf(time) && sameText(billTo, card?.billTo);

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
    const last = await this.#lastPayer(id, data, isUpTo);
    return last ?? data?.billTo;
  }

  /** Who paid for the patient in the year of a visit, as far as other visits tell. */
  payerInYearOf({ patientId = "", time }: Hr, card: Patient): Promise<Hr["billTo"]> {
    return this.#lastPayer(patientId, card, (date) => yearOf(date) === yearOf(time));
  }

  /** The insurer of the patient's last record of these days. */
  async #lastPayer(
    patientId: string,
    card: Patient | undefined,
    isMeant: (time: string) => boolean,
  ): Promise<Hr["billTo"]> {
    const fields = ["time", "ts", "billTo", "hasOwnPayer"];
    const records = await this.#company.app.models.hr.find({ where: { patientId }, fields });
    return records
      .filter((hr) => hr.time && isMeant(hr.time) && billto2ZP(hr.billTo) && !hasLaterPayer(hr, card))
      .sort((a, b) => toDate(a.time).getTime() - toDate(b.time).getTime())
      .at(-1)?.billTo;
  }
}
