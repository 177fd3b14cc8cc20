import { createHash } from "node:crypto";
import { hrStates } from "../../shared/cs.ts";
import type { Hr, Patient } from "../../shared/types/record.ts";
import { giveWay } from "../give-way.ts";
import type { PatientItem } from "../info/types.ts";
import type { Instance } from "../rest/index.ts";
import type { Company, MasterState, RecordItem } from "./types.ts";

/** Sections of which the logs of the patients consist. They count as soon as they are written. */
const logSections = ["kp", "xkp", "td", "xtd"];
const CHUNK = 1000;
const PATIENTS = 500;

/** What the claims take of a record, as a text that changes with it; nothing when they take nothing. */
function claimedOf({ _id, _rev, state, data, time, billTo, ownerId }: Instance<Hr>): string | undefined {
  if (state === hrStates.closed) return `${_id} ${_rev}`;
  const logged = logSections.filter((code) => data?.[code]?.length);
  if (state === hrStates.canceled || logged.length === 0) return undefined;
  return JSON.stringify([_id, time, billTo, ownerId, logged.map((code) => data?.[code])]);
}

/** What the lines say of a patient. */
const personOf = ({ code, rc, lastName, firstName, birthDate, billTo, gender, country }: Patient): string =>
  JSON.stringify([code, rc, lastName, firstName, birthDate, billTo, gender, country]);

/** What batches and invoices take of the settings: codes of doctors, agreements with payers, prices, the supplier. */
const settingsOf = ({ ico, pzsConfig, configHelper }: Company): string =>
  JSON.stringify([
    configHelper.getDodavatel(ico),
    Object.entries(pzsConfig).map(([key, { code, pzs, care, config }]) => [
      key,
      code,
      pzs,
      care,
      config?.zp,
      config?.cenniky,
    ]),
  ]);

/** The price lists as they are at present: the insurers publish new ones. */
async function pricesOf({ pzsConfig, configHelper }: Company): Promise<string[]> {
  const lines: string[] = [];
  for (const identity of Object.keys(pzsConfig).filter((key) => key.includes("@"))) {
    const { _hasError, _info, ...builders } = { ...(await configHelper.getPriceBuilders(identity)) };
    for (const [payer, { data }] of Object.entries(builders)) {
      // Builders write down that a service rule without a condition holds for every service.
      const rules = JSON.stringify(data, (key, value) => (key === "if" ? value || "1" : value));
      lines.push(`${identity} ${payer} ${createHash("sha256").update(rules).digest("hex")}`);
      await giveWay();
    }
  }
  return lines;
}

/** For whom the company's doctors are paid monthly, also when he did not come, and what the insurers are told of him. */
async function capitatedIn({ company, monthId, patients }: MasterState): Promise<string[]> {
  if (!company.configHelper.faNeedsKap()) return [];
  const { patient, patientInfo } = company.app.models;
  const lines: string[] = [];
  await patients.read();
  for await (const chunk of patient.streamAllPatientIds(PATIENTS, true)) {
    await patient.batchLoadPatientData(chunk);
    await patients.addInfo(chunk);
    patientInfo.batchGetKapitovany(chunk, monthId);
    for (const item of chunk as PatientItem[]) {
      const { data, _kap } = item;
      if (!data || !_kap?.lekar) continue;
      const payer = await patients.payerIn(monthId, item, _kap);
      lines.push(JSON.stringify([personOf(data), _kap.lekar, _kap.d, _kap.zp, payer]));
    }
    await giveWay();
  }
  return lines;
}

/**
 * A digest of what the month's claims are made of: its records with their reporting copies, their patients, those who
 * are paid for monthly, the settings and the price lists. Another one means that the doctor has mended something, or
 * that prices have changed, and the claims have to be built anew.
 */
export async function digestRecords(masterState: MasterState): Promise<string> {
  const { company, monthId } = masterState;
  const { hr, patient } = company.app.models;
  const lines = [settingsOf(company), ...(await pricesOf(company))];
  for await (const chunk of hr.streamFind({ where: { month: monthId } }, CHUNK)) {
    const own: RecordItem[] = chunk.filter(({ hr }: RecordItem) => company.owns(hr.ownerId));
    await patient.batchLoadPatientData(own);
    await hr.batchLoadHrReporting(own);
    for (const { hr: record, data = {}, hrRep = [] } of own) {
      const claimed = claimedOf(record);
      if (claimed) lines.push(claimed, personOf(data), ...hrRep.map(({ _id, _rev }) => `${_id} ${_rev}`));
      await giveWay();
    }
  }
  for (const line of await capitatedIn(masterState)) lines.push(line);
  return createHash("sha256").update(lines.sort().join("\n")).digest("hex");
}
