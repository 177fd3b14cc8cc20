import { pAllDocs, pBulkDocs } from "../../lib/model-helper.ts";
import type { Hr, Patient } from "../../shared/types/record.ts";
import { content, section, vd, vv } from "../../test/builders.ts";
import { lipova } from "../../test/claims.ts";
import { type ClosingApp, startClosing } from "../../test/closing.ts";
import { withOtherWindow } from "./other-window.ts";
import { practice, randomNumbers } from "./practice.ts";
import { seconds, slices } from "./tools.ts";

const DOCS_AT_A_TIME = 5000;
const month = "2026/03";
const diagnoses = ["I10", "E11.9", "J06.9", "M54.5"];
const procedures = ["1", "60", "62", "63", "160", "5702", "250"];

const record = (_id: string, patient: Patient, time: Date, data: Hr["data"]): Hr => ({
  _id,
  loopbackModel: "hr",
  patientId: String(patient["_id"]),
  code: String(patient.code),
  billTo: String(patient.billTo),
  time: time.toISOString(),
  type: "examination",
  state: 1,
  summary: "Kontrola",
  ownerId: lipova,
  ...(data && { data }),
});

/** Everybody is capitated; in March 2026 some came, each for three performances. */
function* documents(patients: number, visits: number): Generator<object> {
  const random = randomNumbers(3);
  const one = <T>(list: readonly T[]): T => list[Math.floor(random() * list.length)] as T;
  const cast = [...practice({ patients, records: 0 })].map(
    (patient, i): Patient => ({ ...patient, code: String(10 ** 9 + i), gender: "male" }),
  );
  yield* cast;
  const capitation = content(section("kp"));
  for (const [i, patient] of cast.entries())
    yield record(`kp${i}`, patient, new Date(2020, 0, 15, 9), capitation);
  for (let i = 0; i < visits; i++) {
    const time = new Date(2026, 2, 1 + Math.floor((31 * i) / visits), 8, i % 600);
    const performances = Array.from({ length: 3 }, () => vv(one(procedures), {}, 1));
    yield record(`visit${i}`, one(cast), time, content(vd(one(diagnoses)), ...performances));
  }
}

/** Reads what a closing reads, and does nothing with it. */
async function readAll({ models }: ClosingApp): Promise<void> {
  const { hr, patient, patientInfo } = models;
  for await (const chunk of hr.streamFind({ where: { month } }, 1000)) await hr.batchLoadHrReporting(chunk);
  for await (const chunk of patient.streamAllPatientIds(500, true))
    await pAllDocs(patient, { keys: chunk.map(({ id }: { id: string }) => id), include_docs: true });
  await patientInfo.collectInfosForAll();
}

/** A month's closing beside merely reading its documents, and how long other windows wait meanwhile. */
export async function benchClosing({ patients = 30_000, visits = 5000 } = {}): Promise<{
  [figure: string]: number;
}> {
  const rest = await startClosing();
  try {
    for (const docs of slices(documents(patients, visits), DOCS_AT_A_TIME))
      await pBulkDocs(rest.models.hr, docs);
    await rest.models.patientInfo.buildAllOverwrite(false);
    const [first] = await rest.models.patient.find({ limit: 1 });
    // The first queries bring the indexes up to date.
    await readAll(rest);

    const url = `${rest.url}/patients/${first?.id}`;
    const [reading, besideReading] = await withOtherWindow(url, () => seconds(() => readAll(rest)));
    const asked = { contextId: "auto", refDate: month, reset: true, close: true, serveBundle: true };
    let status = 0;
    const [closing, besideClosing] = await withOtherWindow(url, () =>
      seconds(async () => {
        status = (await rest.post("/months/finishContext", asked)).status;
      }),
    );
    if (status !== 200) throw new Error(`the closing answers ${status}`);
    return {
      "reading the same documents: s": Number(reading.toFixed(1)),
      "closing: s": Number(closing.toFixed(1)),
      "closing / reading": Number((closing / reading).toFixed(1)),
      "longest wait of another window while reading: ms": besideReading.longestMs,
      "longest wait of another window while closing: ms": besideClosing.longestMs,
    };
  } finally {
    await rest.close();
  }
}
