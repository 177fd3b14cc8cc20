/*
 * Hands the patients of one doctor over to another from a given date. All stored infos are read
 * once, then patients pass in chunks through loading, info and capitation steps, and those
 * capitated by the old doctor in that month are kept. In a real run each chunk is written
 * completely before the next is read: print settings, new capitation records, owners of later
 * records, and finally rebuilt infos. Progress goes only to the window that asked.
 */
import { randomUUID } from "node:crypto";
import { hrStates } from "../../shared/cs.ts";
import { escapeHtml } from "../../shared/html-text.ts";
import type { DekurzJSON, Hr } from "../../shared/types/record.ts";
import type { ServerApp } from "../application.ts";
import { Notifier } from "../notifier.ts";
import { OneAfterAnother } from "../one-after-another.ts";
import { formatDateTime } from "../qzeditors/date-time.ts";
import type { Request } from "../rest/index.ts";
import { dateToMonthId, deliverTo, makeHxError } from "../utils.ts";
import { Progress } from "./full-rebuild.ts";
import type { PatientItem } from "./types.ts";

/**
 * The date serves three times: its month decides who capitates, it is the time of the new
 * capitation record, and records later than it change their owner.
 */
export interface Recapitation {
  fromLekar: string;
  toLekar: string;
  dFrom: Date;
  dryRun: boolean;
}

const PATIENTS = 200;
const EXAMPLES = 50;

/** Records move to another doctor: plugins and windows have nothing to do with it. */
const quietly = { skipChanged: true, bulkRun: true, keepsTimeStamp: true };

/** What two windows ask for at the same moment would move everybody twice. */
const turns = new OneAfterAnother();

/** Moves the patients whom one doctor capitates to another one. A dry run only counts them. */
export const recapitate = (...asked: Parameters<typeof moveInTurn>): ReturnType<typeof moveInTurn> =>
  turns.run("recapitation", () => moveInTurn(...asked));

/**
 * To be called through the queue alone. Its single key makes moves between different doctors wait
 * for each other as well, so every run starts from the finished result of the one before.
 */
async function moveInTurn(
  app: ServerApp,
  move: Recapitation,
  req?: Request,
): Promise<{ rekapitovanych: number }> {
  // Each would be capitated anew, and the insurers would hear of new patients.
  if (move.fromLekar === move.toLekar)
    throw makeHxError('V poli "Na lekára" vyberte iného lekára, než je pôvodný.');
  const { patient, patientInfo } = app.models;
  const notifier = new Notifier(app, "hx-rekap", req, deliverTo.onlyForEmitter);
  notifier.print({ text: "Analyzujem info...", severity: 0 });
  const reading = new Progress();
  // The callback gets the documents since its last call, not a total, hence the addition.
  const stored = await patientInfo.collectInfosForAll(null, (count) => {
    reading.count += count;
    notifier.print({ text: `Čítanie info: ${reading.text}`, severity: 0 });
  });

  const monthId = dateToMonthId(move.dFrom) ?? "";
  const codes: string[] = [];
  for await (const chunk of patient.streamAllPatientIds(PATIENTS, true)) {
    // The order matters: these steps fill the same items one after another with data, infos and
    // capitation, which the filter then reads. Items whose patient data are absent drop out there.
    await patient.batchLoadPatientData(chunk);
    patientInfo.batchAddPatientInfo(chunk, stored);
    await patientInfo.batchEnsurePatientInfo(chunk, null, null, { isDryRun: move.dryRun });
    const moved = patientInfo
      .batchGetKapitovany(chunk, monthId)
      .filter(({ data, _kap }) => data && _kap?.lekar === move.fromLekar);
    if (moved.length === 0) continue;
    codes.push(...moved.map(({ data }) => data?.code ?? ""));
    // Chunks finished before an error stay moved.
    if (!move.dryRun) await moveChunk(app, moved, move);
    const soFar = move.dryRun ? "Zatiaľ by bolo presunutých" : "Zatiaľ presunutých";
    notifier.print({ text: `${soFar}: ${codes.length}...`, severity: 0 });
  }

  if (move.dryRun) {
    // Escaped because the message is HTML. At most 50 codes are listed, while the count covers
    // all.
    const examples = codes.slice(0, EXAMPLES).map(escapeHtml).join(", ");
    const text = `Presunutých celkom by bolo: ${codes.length}...</br>na príklad: ${examples}`;
    notifier.print({ text, severity: 0 });
  } else {
    notifier.print({ text: `Presunutých celkom: ${codes.length}. Hotovo.`, severity: 1 });
  }
  return { rekapitovanych: codes.length };
}

async function moveChunk(app: ServerApp, patients: PatientItem[], move: Recapitation): Promise<void> {
  const { hr, patientInfo } = app.models;
  // Before the rebuild below, as this deletes the old doctor's info documents.
  for (const item of patients) await moveInfo(app, item, move);
  await hr.applyCmd(
    { operation: "update", data: patients.map((item) => newCapitation(item, move)) },
    quietly,
  );

  // UTC ISO texts of one format compare like times. A record at exactly this moment stays with the
  // old doctor; with 2026-03-01T00:00:00.000Z, one of 2026-04-01 moves and one of 2025-01-10
  // doesn't.
  const since = move.dFrom.toISOString();
  // The capitation records just written aren't among these, as they already belong to the new
  // doctor.
  const records = await hr.find({
    where: { patientId: patients.map(({ id }) => id), ownerId: move.fromLekar },
    fields: ["time"],
  });
  for (const { id, time } of records) {
    if (time && time > since) await hr.updateAttributes(id, { ownerId: move.toLekar, xrekap: true }, quietly);
  }
  // Claims go by the logs, so these must know the new capitation.
  await patientInfo.batchEnsurePatientInfo(
    patients.map(({ id, data }) => ({ id, ...(data && { data }) })),
    null,
    null,
    { forceRebuild: true },
  );
}

/** What the old doctor's windows kept about prints serves the new one on. */
async function moveInfo(
  app: ServerApp,
  item: PatientItem,
  { fromLekar, toLekar }: Recapitation,
): Promise<void> {
  const { patientInfo } = app.models;
  const code = item.data?.code ?? "";
  const old = item._info?.[fromLekar];
  if (old?.print) {
    const { print } = old;
    // The new doctor's own settings win by name: old {a: 1, b: 2} and own {b: 3} give {a: 1, b:
    // 3}.
    await patientInfo.doUpsertInfoPerIdentity(toLekar, code, (own) => ({
      ...own,
      print: { ...print, ...own.print },
    }));
  }
  // Only after the copy above, or the print settings would be lost.
  await patientInfo.deleteById(patientInfo.makeIdPerIdentity(fromLekar, code));
}

/**
 * Time and time stamp are both the date of the move, not the present, so the record sorts between
 * the old doctor's work and the records that change hands.
 */
function newCapitation({ id, data }: PatientItem, { fromLekar, toLekar, dFrom }: Recapitation): Hr {
  const time = dFrom.toISOString();
  // The part of the identity before "@".
  const previous = { idClassid: "lekar", id: fromLekar.split("@")[0] };
  const section = {
    id: 2,
    order: 0,
    props: { type: "kp" },
    value: {
      date: { value: formatDateTime(dFrom, "DD.MM.YYYY"), props: { propValue: time } },
      comment: { value: "rekapitácia" },
      prev_lekar: { value: fromLekar, props: previous },
    },
  };
  return {
    id: `$${randomUUID()}`,
    state: hrStates.closed,
    type: "session",
    summary: "Presun kapitácie",
    time,
    ts: time,
    owner: toLekar,
    ownerId: toLekar,
    patientId: id,
    code: data?.code,
    billTo: data?.billTo,
    xrekap: true,
    data: { kp: [section] } as unknown as DekurzJSON,
  };
}
