import { existsSync, readFileSync, renameSync, rmSync } from "node:fs";
import { basename } from "node:path";
import { type EzdravieClient, recordIdOf } from "../../lib/ezdravie/client.ts";
import { codeOf, grpcStatus } from "../../lib/ezdravie/nzis-error.ts";
import {
  type EzRecoveryRecord,
  type Failure,
  unverified,
  type WaitingVisits,
  writes,
} from "../../lib/ezdravie/waiting.ts";
import type { Logger } from "../../lib/logger.ts";

const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;

/** The more often a visit was refused, the longer it is left alone. */
const PACE = 30 * MINUTE;

/** Whole days after which a visit that is refused once more is given up. */
const LONGEST_WAIT = 14;

/** Milliseconds for each call: a silent gateway would hold the run for ever. */
const PATIENCE = 25_000;

/** Sends what waits for the inserted card, one after the other. Fails when card or gateway are gone. */
export async function resendVisits(
  shared: EzdravieClient,
  waiting: WaitingVisits,
  log: Logger,
): Promise<void> {
  const client = shared.within(PATIENCE);
  const professional = await client.przsId();
  for (const file of waiting.filesOf(professional)) {
    const holder = await client.przsId();
    if (holder !== professional) throw new Error(`the card of ${professional} gave way to that of ${holder}`);
    await writes.run(basename(file, ".json"), () => resend(file, client, waiting, log));
  }
}

async function resend(
  file: string,
  client: EzdravieClient,
  waiting: WaitingVisits,
  log: Logger,
): Promise<void> {
  let text: string;
  let record: EzRecoveryRecord;
  try {
    text = readFileSync(file, "utf8");
    record = JSON.parse(text);
  } catch (error) {
    log.error({ err: error }, `skipping ${file}`);
    return;
  }
  const { retry, repeated, created } = record;
  if (retry && Date.now() - Date.parse(retry) < PACE * (repeated + 1)) return;

  const outcome = await send(record, client);
  // Changed while it was under way: the new content waits for the next run.
  if (!existsSync(file) || readFileSync(file, "utf8") !== text) return;
  if (outcome === "written" || outcome === "unregistered") {
    log.info(`visit ${record.session.id}: ${outcome}`);
    rmSync(file);
    return;
  }
  const { failure, isUnanswered } = outcome;
  const now = new Date().toISOString();
  waiting.write(file, {
    ...record,
    retry: now,
    repeated: repeated + 1,
    msg: failure,
    log: failure === record.msg ? record.log : [...record.log, { retry: now, msg: failure }],
  });
  if (Math.floor((Date.now() - Date.parse(created)) / DAY) > LONGEST_WAIT) renameSync(file, `${file}.bak`);
  if (isUnanswered) throw new Error("no answer: the other visits would go into the same silence");
}

type Outcome = "written" | "unregistered" | { failure: Failure; isUnanswered?: boolean };

async function send(record: EzRecoveryRecord, client: EzdravieClient): Promise<Outcome> {
  const { identity, session, rc = "" } = record;
  const view = client.forIdentity(identity);
  const patientId = record.ezIdPatient ?? (rc !== "" && (await view.patientRcToJruzId(rc, true)));
  if (patientId === false) return "unregistered";
  if (patientId === null) {
    // Without a gateway it was no try.
    await client.przsId();
    return { failure: unverified };
  }
  try {
    return recordIdOf(await view.zapisVysetrenie(patientId, session)) ? "written" : { failure: null };
  } catch (error) {
    const status = codeOf(error);
    if (status === grpcStatus.cancelled || status === grpcStatus.unavailable) throw error;
    return { failure: String(error), isUnanswered: status === grpcStatus.deadlineExceeded };
  }
}
