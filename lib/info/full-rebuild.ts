/*
 * Rebuilds the derived information of all patients in three passes whose order matters. First the
 * stored information is read, then all records are boiled down to one `RecordFacts` per patient
 * id, and last the patients are streamed in pages and each page is joined with both maps and
 * stored. The two maps stay in memory for the whole run, while patients and appointments are held
 * by page. `Progress` is shared by the passes as counter and clock, one instance for each.
 */
import type { Hr } from "../../shared/types/record.ts";
import type { ServerApp } from "../application.ts";
import { type StreamedDoc, streamModels } from "../model-helper.ts";
import { Notifier } from "../notifier.ts";
import type { Request } from "../rest/index.ts";
import { deliverTo, humanDuration } from "../utils.ts";
import { batchAddPatientInfo, batchEnsurePatientInfo } from "./batch.ts";
import { addRecord, noFacts, type RecordFacts } from "./facts.ts";
import { batchLoadPatientAppos, batchLoadPatientData } from "./load.ts";
import { collectInfosForAll } from "./store.ts";
import type { PatientItem } from "./types.ts";

const RECORDS = 1000;
const PATIENTS = 500;
/** Records between two lines of progress. */
const REPORTED = 10_000;

/** Counts what is done and says it as " spracovaných" with the time that it took. */
export class Progress {
  readonly #began = Date.now();
  count = 0;

  get times(): string {
    const elapsed = Date.now() - this.#began;
    // With nothing counted yet the divisor is 1, so the average equals the elapsed time instead of
    // becoming Infinity or NaN.
    return `${humanDuration(elapsed)}, avg: ${humanDuration(elapsed / Math.max(this.count, 1))}`;
  }

  get text(): string {
    return `${this.count} spracovaných (${this.times})`;
  }
}

/** Builds the information of all patients for all doctors. Of the records only what they say is kept in memory. */
export async function buildAllOverwrite(app: ServerApp, speakToUi: boolean, req?: Request): Promise<void> {
  const notifier = new Notifier(
    speakToUi ? app : undefined,
    "buildPatientInfo",
    req,
    deliverTo.onlyForEmitter,
  );
  notifier.print({ text: "Obnovujem info na pacientoch...", severity: 0 });
  // The opening text above went out under `onlyForEmitter`; the texts from here on go out under
  // `toAll`.
  notifier.setLimitTo(deliverTo.toAll);

  const reading = new Progress();
  const stored = await collectInfosForAll(app.models.patientInfo, null, (count) => {
    // The count that comes in is taken as an increment and added up here, not as a running total.
    reading.count += count;
    notifier.print({ text: `Čítanie info: ${reading.text}`, severity: 0 });
  });

  const facts = await factsOfAll(app, (text) =>
    notifier.print({ text: `Čítanie dekurzov: ${text}`, severity: 0 }),
  );

  const building = new Progress();
  for await (const page of app.models.patient.streamAllPatientIds(PATIENTS, true)) {
    const chunk = page as PatientItem[];
    // Must come first: the next steps find stored information by `data.code`, and a patient
    // without a code is passed over.
    await batchLoadPatientData(app, chunk);
    await batchLoadPatientAppos(app, chunk);
    batchAddPatientInfo(app, chunk, stored);
    // `forceRebuild` includes patients whose information already counts as complete. As `facts` is
    // given, no records are read again; a patient who is not in the map has no records and gets
    // empty facts.
    await batchEnsurePatientInfo(app, chunk, facts, stored, { forceRebuild: true });
    building.count += chunk.length;
    notifier.print({ text: `Obnovujem info: ${building.text}`, severity: 0 });
  }
  const end = `${building.count} spracovaných. Hotovo (${building.times}).`;
  notifier.print({ text: `Obnovujem info: ${end}`, severity: 1 });
}

async function factsOfAll(app: ServerApp, report: (text: string) => void): Promise<Map<string, RecordFacts>> {
  const all = new Map<string, RecordFacts>();
  // One moment for the whole pass: if the month turns while it runs, the visits of all patients
  // are still counted for the same month.
  const now = new Date();
  const progress = new Progress();
  for await (const page of streamModels<Hr>(app.models.hr, RECORDS, true)) {
    for (const { id, data } of page as StreamedDoc<Hr>[]) {
      // A record without a patient is neither used nor counted in the progress.
      if (!data.patientId) continue;
      const facts = all.get(data.patientId) ?? noFacts();
      all.set(data.patientId, facts);
      addRecord(facts, { ...data, _id: id }, now);
      progress.count++;
      // With 25,000 records this reports at 10,000 and 20,000; the call after the loop gives the
      // final 25,000.
      if (progress.count % REPORTED === 0) report(progress.text);
    }
  }
  report(progress.text);
  return all;
}
