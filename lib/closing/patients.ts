import { batchAddPatientInfo } from "../info/batch.ts";
import type { Capitation, InfosByCode, PatientItem } from "../info/types.ts";
import { dateToMonthId } from "../utils.ts";
import type { Company } from "./types.ts";

/**
 * Who pays for a capitated patient. Insurers change on 1 January, when December is not claimed yet: a capitation that
 * was written for a later month means that the patient's present insurer is not the one of this month.
 */
export function payerIn(
  monthId: string,
  { billTo }: { billTo?: Capitation["zp"] },
  { log = [], zp }: Capitation,
): Capitation["zp"] {
  const isHeldAnew = log.some(({ d, s }) => s === "kp" && (dateToMonthId(d) ?? "") > monthId);
  return (isHeldAnew && zp) || billTo;
}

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
}
