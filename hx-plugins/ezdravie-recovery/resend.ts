import { existsSync, readFileSync, renameSync, rmSync } from "node:fs";
import { basename } from "node:path";
import type { ServerApp } from "../../lib/application.ts";
import { type EzdravieClient, recordIdOf } from "../../lib/ezdravie/client.ts";
import { codeOf, grpcStatus } from "../../lib/ezdravie/nzis-error.ts";
import {
  type EzRecoveryRecord,
  type Failure,
  type KeptIdentity,
  unverified,
  type WaitingVisits,
  writes,
} from "../../lib/ezdravie/waiting.ts";
import type { Logger } from "../../lib/logger.ts";
import { hrStates } from "../../shared/cs.ts";
import { asText, sameText } from "../../shared/scalar.ts";

const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;

/** The more often a visit was refused, the longer it is left alone. */
const PACE = 30 * MINUTE;

/** Whole days after which a visit that is refused once more is given up. */
const LONGEST_WAIT = 14;

/** Milliseconds for each call: a silent gateway would hold the run for ever. */
const PATIENCE = 25_000;

/** Milliseconds; 0 as long as nobody has tried. */
export const nextTry = ({ retry, repeated }: Pick<EzRecoveryRecord, "retry" | "repeated">): number =>
  retry ? Date.parse(retry) + PACE * (repeated + 1) : 0;

interface Run {
  client: EzdravieClient;
  /** Whose card is inserted. */
  professional: string;
  waiting: WaitingVisits;
  app: ServerApp;
  log: Logger;
}

/** Sends what waits for the inserted card, one after the other. Fails when card or gateway are gone. */
export async function resendVisits(
  shared: EzdravieClient,
  waiting: WaitingVisits,
  app: ServerApp,
  log: Logger,
): Promise<void> {
  const client = shared.within(PATIENCE);
  const professional = await client.przsId();
  const settings = Object.values(app.get("pzsConfig"));
  // Of a doctor whose national number was missing they wait under his code.
  const codes = settings.filter((one) => isHis(one, professional)).map(({ code }) => asText(code));
  for (const file of [...new Set([professional, ...codes])].flatMap((name) => waiting.filesOf(name))) {
    const holder = await client.przsId();
    if (holder !== professional) throw new Error(`the card of ${professional} gave way to that of ${holder}`);
    await writes.run(basename(file, ".json"), () =>
      resend(file, { client, professional, waiting, app, log }),
    );
  }
}

export const isHis = ({ eZdravie }: Pick<KeptIdentity, "eZdravie">, professional: string): boolean =>
  sameText(eZdravie?.zdravotnyPracovnik, professional);

async function resend(file: string, { client, professional, waiting, app, log }: Run): Promise<void> {
  let text: string;
  let record: EzRecoveryRecord;
  try {
    text = readFileSync(file, "utf8");
    record = JSON.parse(text);
  } catch (error) {
    log.error({ err: error }, `skipping ${file}`);
    return;
  }
  const { id, ownerId = "" } = record.session;
  const visit = await app.models.hr.findById(id);
  if (!visit || visit.state === hrStates.canceled) {
    log.info(`visit ${id} is gone: nothing of it is written`);
    rmSync(file, { force: true });
    return;
  }
  if (Date.now() < nextTry(record)) return;

  // He may have filled in what the visit was refused for.
  const doctor = app.get("pzsConfig").getSafeIdentity(ownerId);
  const identity: KeptIdentity = isHis(doctor, professional) ? doctor : record.identity;
  const outcome = await send(record, client.forIdentity(identity));
  // Changed while it was under way: the new content waits for the next run.
  if (!existsSync(file) || readFileSync(file, "utf8") !== text) return;
  if (outcome === "written" || outcome === "unregistered") {
    log.info(`visit ${id}: ${outcome}`);
    rmSync(file);
    return;
  }
  const { failure, isUnanswered } = outcome;
  const { repeated, created } = record;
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
  const { session, rc = "" } = record;
  const patientId = record.ezIdPatient ?? (rc !== "" && (await client.patientRcToJruzId(rc, true)));
  if (patientId === false) return "unregistered";
  if (patientId === null) {
    // Without a gateway it was no try.
    await client.przsId();
    return { failure: unverified };
  }
  try {
    return recordIdOf(await client.zapisVysetrenie(patientId, session)) ? "written" : { failure: null };
  } catch (error) {
    const status = codeOf(error);
    if (status === grpcStatus.cancelled || status === grpcStatus.unavailable) throw error;
    return { failure: String(error), isUnanswered: status === grpcStatus.deadlineExceeded };
  }
}
