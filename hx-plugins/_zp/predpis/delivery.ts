/** Sends prescriptions, and brings the answers into their records, whenever they come. */
import { existsSync } from "node:fs";
import { readFile, rm } from "node:fs/promises";
import { isDeepStrictEqual } from "node:util";
import type { SafeIdentity } from "../../../lib/practice/types.ts";
import { hrStates, receptStatuses } from "../../../shared/cs.ts";
import { asNumber } from "../../../shared/scalar.ts";
import type { PredpisResult } from "../../../shared/types/plugin.ts";
import type { Hr } from "../../../shared/types/record.ts";
import { type PrescriptionRef, type SentNote, UNDER_WAY, type ZpRecoveryRecord } from "../kept-requests.ts";
import { itemOf } from "../notices.ts";
import type { SoapError } from "../soap/soap-error.ts";
import type { Passage } from "../soap/transport.ts";
import type { ZpWs } from "../zp-ws.ts";
import { getPredpisStatus, type Output } from "./answers.ts";
import { currentRequest, kindOf, prescriptionIn, sectionIn } from "./request.ts";

export interface Delivery {
  result: PredpisResult["result"];
  /** Why the insurer refused, ready to be shown. */
  message: string | undefined;
  failure: SoapError | undefined;
  /** The request never left, so it may be sent later. */
  mayWait: boolean;
}

/** Sends a prescription; whatever comes of it is an answer. The note stays on the disk until `conclude`. */
export async function deliver(
  ws: ZpWs,
  note: SentNote,
  identity: SafeIdentity,
  passage: Passage,
): Promise<Delivery> {
  const { action, data, prescription } = note.record;
  let output: Output | null | undefined;
  let failure: SoapError | undefined;
  passage.onLeave = () => note.write();
  ws.underWay.add(note.file);
  try {
    output = await ws.send<Output>("erecept", action, identity, data, passage);
  } catch (error) {
    failure = error as SoapError;
  }
  const { status, message } = getPredpisStatus(failure, output);
  const result = { status, barcode: output?.CiarovyKod ?? null, note_zp: output?.PoznamkaZP ?? null };
  const mayWait = Boolean(failure?.isUnreachable || failure?.isHeldBack);
  try {
    if (mayWait) note.remove();
    else if (status !== receptStatuses.zpError.val) note.write(result, message);
  } catch (error) {
    // The insurer has answered: whoever waits for it must hear it.
    ws.log.error({ err: error }, `the answer can't be written into ${note.file}`);
  }
  ws.underWay.delete(note.file);
  ws.log.info(
    { sectionId: prescription?.sectionId, vystup: output ?? null, err: failure?.message ?? null },
    `${action}:${kindOf(prescription?.sectionCode ?? "")}`,
  );
  return { result, message, failure, mayWait };
}

/** What was prescribed, as a file has it. */
const plain = (data: object): unknown => JSON.parse(JSON.stringify(prescriptionIn(data)));

/** The close was never stored: the next one finds the note. */
const isStillToSend = (record: Hr | undefined, prescription: PrescriptionRef): boolean => {
  const section = sectionIn(record, prescription);
  const isOpen = record?.state === hrStates.open;
  return (
    isOpen && section !== undefined && asNumber(section.print("status")) < 1 && !section.print("barcode")
  );
};

/**
 * Ends what `deliver` began: behind every save that is under way, the answer goes into the record, and the doctor hears
 * what he does not see there. `isTold`: he knows already that no answer came.
 */
export async function conclude(ws: ZpWs, file: string, isTold = false): Promise<void> {
  if (ws.underWay.has(file) || !existsSync(file)) return;
  const sent: ZpRecoveryRecord = JSON.parse(await readFile(file, "utf8"));
  const { prescription, answer } = sent;
  if (prescription) {
    const { recordId, ...section } = prescription;
    const results = answer ? [{ ...section, result: answer }] : [];
    const record = await ws.app.models.hr.takeAnswers(recordId, results);
    if (!answer && isStillToSend(record, prescription)) return;
    if (answer || !isTold) await tell(ws, { ...sent, prescription }, record);
  }
  for (const name of [file, file.slice(0, -UNDER_WAY.length)]) await rm(name, { force: true });
}

async function tell(
  ws: ZpWs,
  sent: ZpRecoveryRecord & { prescription: PrescriptionRef },
  record: Hr | undefined,
): Promise<void> {
  const { prescription, identityKey, answer, reason } = sent;
  const notice = { prescription, identityKey };
  if (!answer) return ws.notices.tell({ ...notice, outcome: "uncertain" });
  const { barcode } = answer;
  // Refused in an open record, it goes out again with the next close.
  if (!barcode && record?.state !== hrStates.open)
    return ws.notices.tell({ ...notice, outcome: "refused", reason });
  const known = ws.notices.about(prescription.recordId);
  const told = known.find((one) => isDeepStrictEqual(one.prescription, prescription));
  await ws.notices.settle(prescription);
  const current = barcode && (await currentRequest(ws, sent, record));
  if (!barcode || (current && isDeepStrictEqual(plain(current.data), plain(sent.data)))) return;
  const section = sectionIn(record, prescription);
  await ws.notices.tell({
    identityKey,
    // A new section may get the id of one that is gone.
    prescription: { ...prescription, sectionId: barcode },
    outcome: current ? "changed" : "removed",
    barcode,
    item: section ? itemOf(section) : (told?.item ?? ""),
  });
}
