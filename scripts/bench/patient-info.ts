import { monitorEventLoopDelay } from "node:perf_hooks";
import { setFlagsFromString } from "node:v8";
import { runInNewContext } from "node:vm";
import { pBulkDocs, pQueryView } from "../../lib/model-helper.ts";
import { type ClinicalApp, doctor, startClinicalApp } from "../../test/clinical-app.ts";
import { practice } from "./practice.ts";

const DOCS_AT_A_TIME = 5000;
const MB = 1024 * 1024;

setFlagsFromString("--expose-gc");
const collectGarbage = runInNewContext("gc") as () => void;

function memoryInUse(): number {
  collectGarbage();
  return process.memoryUsage().heapUsed / MB;
}

/** Measures something in the midst of the work without counting the time that this takes. */
type Aside = (look: () => void) => void;

/** How long the work took, and the longest time in which nobody else was answered. */
async function watch(work: (aside: Aside) => Promise<unknown>): Promise<{ ms: number; blockedMs: number }> {
  const delay = monitorEventLoopDelay({ resolution: 1 });
  let longest = 0;
  const began = performance.now();
  delay.enable();
  await work((look) => {
    longest = Math.max(longest, delay.max);
    delay.disable();
    look();
    delay.reset();
    delay.enable();
  });
  delay.disable();
  longest = Math.max(longest, delay.max);
  return { ms: Math.round(performance.now() - began), blockedMs: Math.round(longest / 1e6) };
}

/** Takes the answer as it comes and does nothing with it: what a window does is not the server's. */
async function fetchAll(url: string): Promise<void> {
  const { body } = await fetch(url);
  for await (const _part of body ?? []);
}

async function fill(rest: ClinicalApp, patients: number, records: number): Promise<void> {
  let docs: object[] = [];
  for (const doc of practice({ patients, records })) {
    if (docs.push({ ...doc, ...(doc.loopbackModel === "hr" && { ownerId: doctor }) }) < DOCS_AT_A_TIME)
      continue;
    await pBulkDocs(rest.models.hr, docs);
    docs = [];
  }
  await pBulkDocs(rest.models.hr, docs);
}

/**
 * Patient information over a practice of twenty years: the rebuild of all patients, and that of one with 2,000
 * records, during which every other window must be answered within 50 ms.
 */
export async function benchPatientInfo({ patients = 15_000, records = 200_000 } = {}): Promise<{
  [figure: string]: number;
}> {
  const rest = await startClinicalApp();
  try {
    const { patient, patientInfo, hr } = rest.models;
    const big = { id: "big", code: "BIG" };
    await patient.create({ ...big, lastName: "Veľký" });
    const visits = [...practice({ patients: 1, records: 2000, seed: 2 })].slice(1);
    await pBulkDocs(
      hr,
      visits.map((visit) => ({ ...visit, patientId: big.id, code: big.code })),
    );
    await fill(rest, patients, records);
    // The first query brings the indexes up to date.
    await hr.find({ where: { patientId: "nobody" } });
    await pQueryView(hr, "byPatientId", { key: "nobody" });
    await rest.get("/patients/query?examinedFrom=2100-01-01");

    const one = await watch(() => patientInfo.buildByPatientCode(big.code, doctor, true));
    const opened = await watch(() => fetchAll(`${rest.url}/patients/${big.id}/hrs`));
    const before = memoryInUse();
    let kept = 0;
    const { streamAllPatientIds } = patient;
    const all = await watch((aside) => {
      // The walk through the patients begins when all records have been read.
      patient.streamAllPatientIds = (...args) => {
        aside(() => {
          kept = memoryInUse() - before;
        });
        return streamAllPatientIds(...args);
      };
      return patientInfo.buildAllOverwrite(false);
    });
    return {
      "one patient with 2,000 records: ms": one.ms,
      "one patient with 2,000 records: longest block, ms": one.blockedMs,
      "his records over REST: ms": opened.ms,
      "his records over REST: longest block, ms": opened.blockedMs,
      "all patients: s": Math.round(all.ms / 1000),
      "all patients: longest block, ms": all.blockedMs,
      "all patients: kept in memory of all records, MB": Math.round(kept),
    };
  } finally {
    await rest.close();
  }
}
