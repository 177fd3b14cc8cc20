/**
 * The examination records of the national e-health system: closed visits are written there, and what other doctors
 * found is shown.
 */
import { codeOf, nzisCodes } from "../../lib/ezdravie/nzis-error.ts";
import { failureFor } from "../../lib/ezdravie/reasons.ts";
import { unverified, WaitingVisits, writes } from "../../lib/ezdravie/waiting.ts";
import type { PluginFactory } from "../../server/hxplugins/types.ts";
import { rcDigits } from "../../shared/clever-utils.ts";
import { escapeHtml } from "../../shared/html-text.ts";
import { isOnlyBooked } from "../../shared/national-visits.ts";
import { checkCard } from "./card.ts";
import { giveConsent, openPatient, search, searchByTicket, showXml } from "./deeds.ts";
import type { Deed, Job } from "./job.ts";
import { writeVisit } from "./write.ts";

/**
 * Messages that ask for something particular. A message that isn't named here ends in search,
 * unless it closes a visit or concerns the card.
 */
const deeds: { [msg: string]: Deed } = {
  UI_VYSETRENIE_XML: showXml,
  UI_DOC_CHANGE: searchByTicket,
  UI_PATIENT_SUHLAS: giveConsent,
  UI_PATIENT_ACTIVATED: openPatient,
};

/** Milliseconds. With the write itself it is less than a job may take. */
const LONGEST_LOOKUP = 4000;

const unregistered = "pacient nebol v NCZI nájdený";

function tellWho({ rc, response }: Omit<Job, "patientId">, patientId: string): void {
  response.send(`pacient ${escapeHtml(rc)} je v eZdravi ${escapeHtml(patientId)}`, `${rc}|ezid`);
}

/**
 * Three answers of the lookup lead three ways. False means unregistered: what was kept for the
 * visit is dropped and nothing is written. Null means that nobody could say: writeVisit still
 * runs, since it's the one that keeps the visit for later. A number is shown first and then
 * written with.
 */
async function write(job: Omit<Job, "patientId">, waiting: WaitingVisits): Promise<void> {
  const { rc, client, data, response } = job;
  response.start("zápis vyšetrenia", `${rc}zapisVysetrenia`);
  const patientId = await client.within(LONGEST_LOOKUP).patientRcToJruzId(rc, true);
  if (patientId === false) {
    // What waits for the visit was meant for another birth number.
    waiting.forget(data["session"].id);
    return response.end(unregistered);
  }
  if (patientId) tellWho(job, patientId);
  await writeVisit({ ...job, patientId }, waiting);
}

/**
 * Unlike a write, this stops when the registration is unverified, because a Deed needs a definite
 * patientId and nothing would be lost by asking again.
 */
async function show(job: Omit<Job, "patientId">, deed: Deed): Promise<void> {
  const { rc, client, data, response } = job;
  response.start("získanie informácií", `${rc}|eVysetrenia`);
  const patientId = await client.patientRcToJruzId(rc);
  if (patientId === false) return response.end(unregistered);
  if (patientId === null) return response.end(unverified);
  tellWho(job, patientId);
  // Settled one by one, so that a part that fails doesn't hide what the others found.
  const results = await Promise.allSettled(deed({ ...job, patientId }));
  for (const result of results) {
    if (result.status === "fulfilled") continue;
    // A refusal for want of consent isn't shown as an error but as an offer. Its button sends
    // UI_PATIENT_SUHLAS, which comes back through the table above to giveConsent.
    if (codeOf(result.reason) === nzisCodes.consentRequired) {
      const { patient, filter } = data;
      // The filter goes along only if there was one, so the message behind the button never
      // carries an empty key.
      const ask = { patient, ...(filter && { filter }) };
      response.send(
        (msg) =>
          msg.text("Vyžaduje sa súhlas pacienta").warn().action("UI_PATIENT_SUHLAS", "Vyžiadať súhlas", ask),
        `${rc}|patientZapisSuhlas`,
      );
    } else response.endWithError(false, failureFor(result.reason), `${rc}|chyba`);
  }
  // A failed part leaves undefined in its place, so the results keep the order of the deed's
  // promises: if the second of three fails, found is [first, undefined, third].
  const found = results.map((result) => (result.status === "fulfilled" ? result.value : undefined));
  response.end(found, false);
}

const vysetrenie: PluginFactory = ({ eZdravie, olvaPath }, _response, log) => {
  if (!eZdravie) {
    log.warn("plugin ezdravie-vysetrenie will not be enabled, because eZdravie is disabled");
    return false;
  }
  const waiting = new WaitingVisits(olvaPath("ez-recovery"));

  return (msg, data, response) => {
    const isWrite = msg === "DATA_SESSION_CLOSE_SUCCESS";
    // Nobody looks at that patient now. A visit arrives under the same number, also when it has been written already.
    if (response.isLeftOver && !isWrite) return false;
    const failed = (error: unknown) => {
      log.error({ err: error }, msg);
      response.end(error);
    };
    // Stands before the birth number is read, as these messages are about the doctor's card and
    // may come without a patient.
    if (msg === "LOGIN_INFO" || msg === "UI_IDENTITY_CHANGE") {
      checkCard(eZdravie, data.identity, response, log).catch(failed);
      return true;
    }
    const rc = rcDigits(data["patient"]?.rc);
    if (!rc) return false;
    const { identity, session } = data;
    if (isWrite && isOnlyBooked(session)) return false;
    const job = { rc, msg, data, client: eZdravie.forIdentity(identity), response, log };
    // The write is handed over as a function and not as a running promise, so writes decides when
    // it begins for this visit's id.
    const work = isWrite
      ? writes.run(session.id, () => write(job, waiting))
      : show(job, deeds[msg] ?? search);
    // The handler has already returned true by the time the work fails, so the rejection must be
    // caught here; otherwise it would be unhandled and the response would never end.
    work.catch(failed);
    return true;
  };
};

export default vysetrenie;
