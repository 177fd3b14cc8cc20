/*
 * Sends a closed visit to the national system and tells the doctor how it went. An inner step
 * turns each outcome, including a thrown error, into either a record number or a failure; the
 * outer one then drops the visit from the waiting ones or keeps it there. The offer to print
 * follows in both cases.
 */
import { recordIdOf } from "../../lib/ezdravie/client.ts";
import { reasonOf } from "../../lib/ezdravie/reasons.ts";
import { type Failure, unverified, type WaitingVisits } from "../../lib/ezdravie/waiting.ts";
import { escapeHtml } from "../../shared/html-text.ts";
import type { Job } from "./job.ts";

/** Null when nobody could say whether the patient is registered. */
type WriteJob = Omit<Job, "patientId"> & { patientId: string | null };

/** The record's national number, or why there is none. */
async function send({
  client,
  patientId,
  data,
  log,
}: WriteJob): Promise<{ id: string } | { failure: Failure }> {
  if (!patientId) return { failure: unverified };
  try {
    const answer = await client.zapisVysetrenie(patientId, data["session"]);
    const id = recordIdOf(answer);
    // An answer without a record number counts as a failure, and is itself kept as the reason.
    return id ? { id } : { failure: answer };
  } catch (error) {
    log.error({ err: error }, `the write of visit ${data["session"].id}`);
    return { failure: String(error) };
  }
}

/** Writes a closed visit; what can't be written now waits. */
export async function writeVisit(job: WriteJob, waiting: WaitingVisits): Promise<void> {
  const { rc, patientId, response } = job;
  const { identity, session } = job.data;
  try {
    const outcome = await send(job);
    if ("id" in outcome) {
      waiting.forget(session.id);
      response.send(`Zápis bol úspešný: ${escapeHtml(outcome.id)}`);
    } else {
      // The birth number is kept only while the national one is unknown: { ezIdPatient: null, rc }
      // against { ezIdPatient: patientId }.
      const patient = { ezIdPatient: patientId, ...(!patientId && { rc }) };
      waiting.keep(identity, session, patient, outcome.failure);
      const reason = escapeHtml(reasonOf(outcome.failure));
      response.send((msg) =>
        msg
          .text("Nepodarilo sa zapísať záznam z vyšetrenia, skúsime to neskôr")
          .html(`<p>${reason}</p>`)
          .warn(),
      );
    }
    response.end();
  } catch (error) {
    response.end(error);
  }
  response.send((msg) => msg.text("Želáte si tlačiť ?").search("@tlac "));
}
