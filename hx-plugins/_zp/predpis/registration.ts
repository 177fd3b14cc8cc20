/*
 * Registers one prescription while a close waits for it, and turns what happens into an answer for
 * its section. A note in the recovery folder is read first, so that a request which may have
 * arrived isn't sent twice. The delivery then races against the close's patience; if it loses, it
 * goes on in the background and is kept or concluded there.
 */
import { receptStatuses } from "../../../shared/cs.ts";
import type { SectionHelper } from "../../../shared/hr-helper.ts";
import type { PredpisResult } from "../../../shared/types/plugin.ts";
import { keepRequest, SentNote } from "../kept-requests.ts";
import { abandoned, type Passage } from "../soap/transport.ts";
import type { ZpWs } from "../zp-ws.ts";
import { reasonToWait } from "./answers.ts";
import { conclude, deliver } from "./delivery.ts";
import type { PrescriptionKind } from "./dosage.ts";
import type { JobOutcome } from "./outcomes.ts";
import type { Close, PrescriptionContext } from "./prescription.ts";
import { requestOf } from "./request.ts";

const { sentNoBarcode, zpError } = receptStatuses;

/** Registers a prescription with the insurer; whatever comes of it is an answer. */
export async function register(
  ws: ZpWs,
  context: PrescriptionContext,
  section: SectionHelper,
  kind: PrescriptionKind,
  close: Close,
): Promise<JobOutcome> {
  const call = requestOf(ws, context, section, kind);
  const { sectionCode, sectionId } = call.prescription;
  const answer = (result: PredpisResult["result"]) => ({ sectionId, sectionCode, result });
  const unregistered = (status: number) => answer({ status, barcode: null, note_zp: null });
  const note = SentNote.of(ws.recoveryFolder, call);
  const concludeLater = () => ws.afterwards(() => conclude(ws, note.file, true));

  // A former close was never stored.
  const noted = note.read();
  // The insurer has given a barcode already, so it is handed out again instead of registering a
  // second prescription.
  if (noted?.answer?.barcode) {
    concludeLater();
    return { answer: answer(noted.answer) };
  }
  // A delivery that still runs needs its note. A note without an answer ends in "uncertain" below,
  // with nothing sent; one with an answer but no barcode lets a new delivery start.
  if (noted && !ws.underWay.has(note.file)) note.remove();
  if (noted && !noted.answer)
    return { answer: unregistered(sentNoBarcode.val), outcome: "uncertain", reason: lostAnswer };

  const passage: Passage = { ...close, hasLeft: false };
  const delivery = deliver(ws, note, context.identity, passage);
  const inTime = await Promise.race([delivery, abandoned(passage)]);
  if (!inTime) {
    // Losing the race doesn't stop the delivery, so the same promise is awaited again here.
    ws.afterwards(async () => {
      if ((await delivery).mayWait) keepRequest(ws.recoveryFolder, call);
      else await conclude(ws, note.file, true);
    });
    return { answer: unregistered(zpError.val), outcome: "uncertain" };
  }

  const { result, message, failure, mayWait } = inTime;
  if (mayWait) {
    const reason = failure && reasonToWait(failure);
    keepRequest(ws.recoveryFolder, { ...call, reason });
    return { answer: answer(result), outcome: "waits", reason };
  }
  if (result.status === sentNoBarcode.val) {
    // With the note gone, the next close starts afresh.
    note.remove();
    return { answer: answer(result), outcome: "refused", reason: message };
  }
  concludeLater();
  return { answer: answer(result), ...(result.status === zpError.val && { outcome: "uncertain" }) };
}

const lostAnswer = "Odpoveď poisťovne sa stratila";
