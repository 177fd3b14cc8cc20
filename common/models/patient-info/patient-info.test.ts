import { setTimeout as wait } from "node:timers/promises";
import { afterAll, beforeAll, beforeEach, describe, expect, it } from "vitest";
import type { PatientInfo } from "../../../lib/info/types.ts";
import type { Hr } from "../../../shared/types/record.ts";
import { hr, section, td, vd } from "../../../test/builders.ts";
import {
  type ClinicalApp,
  colleague,
  doctor,
  specialist,
  startClinicalApp,
} from "../../../test/clinical-app.ts";
import { startWindows, type WorkingWindow } from "../../../test/windows.ts";

let rest: ClinicalApp;
let windows: Awaited<ReturnType<typeof startWindows>>;
let own: WorkingWindow;
let patientId: string;
let code: string;
let count = 0;

beforeAll(async () => {
  rest = await startClinicalApp({ withAccounts: true });
  await rest.loginAs("lekar");
  windows = await startWindows(rest);
  own = await windows.open(doctor);
});
afterAll(async () => {
  await windows.close();
  await rest.close();
});
beforeEach(async () => {
  code = `P${++count}`;
  const { body } = await own.post("/patients", { code, lastName: "Novák", firstName: "Ján" });
  patientId = body.id;
  own.frames.length = 0;
});

const record = (extra: Partial<Hr>, ...sections: Parameters<typeof hr>): Partial<Hr> => {
  const { id: _id, ...draft } = hr(...sections);
  return { ...draft, patientId, code, ownerId: doctor, ...extra };
};
const date = (day: string): [string, { propValue: string }] => [day, { propValue: `${day}T00:00:00.000Z` }];
const kp = (day: string) => section("kp", { date: date(day) });
const xkp = (day: string) => section("xkp", { date: date(day) });
/** Stores records without a word, then builds the information of everybody. */
async function build(...records: Partial<Hr>[]): Promise<{ [identity: string]: PatientInfo }> {
  for (const one of records) await rest.models.hr.create(one, { bulkRun: true });
  await rest.models.patientInfo.buildByPatientCode(code, doctor, true);
  return (await rest.models.patientInfo.collectInfoByCodes([code], [doctor, colleague, specialist])).get(
    code,
  )!;
}
const changes = () => own.frames.filter(({ type }) => type === "PATIENT_INFO_CHANGED");

describe("background rebuild", () => {
  it("serves a burst of saves with one rebuild and one message", async () => {
    const { body } = await own.post(`/patients/${patientId}/hrs`, record({}, vd("I10")));
    for (let i = 0; i < 5; i++) {
      await own.put(`/patients/${patientId}/hrs/${body.id}`, { ...body, summary: `${i}` });
      await wait(100);
    }
    const { payload } = await own.next("PATIENT_INFO_CHANGED");
    expect(payload).toMatchObject({ identity: doctor, patientCode: code, data: { lastHr: body.time } });
    await wait(1200);
    expect(changes()).toHaveLength(1);
  });

  it("follows a change that comes while it reads", async () => {
    const { patientInfo, patient } = rest.models;
    const { findById } = patient;
    const later = "2030-01-01T10:00:00.000Z";
    patient.findById = async (id) => {
      patient.findById = findById;
      const found = await findById.call(patient, id);
      await rest.models.hr.create(record({ time: later }), { identity: doctor });
      return found;
    };
    patientInfo.debouncedRebuildInfo(patientId, doctor);
    await own.next("PATIENT_INFO_CHANGED");
    expect((await own.next("PATIENT_INFO_CHANGED")).payload.data.lastHr).toBe(later);
  });
});
