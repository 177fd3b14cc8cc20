/** Sends the requests that could not reach an insurer, the oldest first, as long as he answers. */
import { existsSync } from "node:fs";
import { readdir, readFile, rm, stat, utimes } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { ageOf } from "../../lib/file-age.ts";
import type { SafeIdentity } from "../../lib/practice/types.ts";
import type { PluginHandler } from "../../server/hxplugins/types.ts";
import { hrStates } from "../../shared/cs.ts";
import type { Hr } from "../../shared/types/record.ts";
import {
  type PrescriptionRef,
  readRecord,
  SentNote,
  UNDER_WAY,
  UNFINISHED,
  writeRecord,
  type ZpRecoveryRecord,
} from "./kept-requests.ts";
import type { PrescriptionNotice } from "./notices.ts";
import { getPredpisErrorMessage, type Output, reasonToWait } from "./predpis/answers.ts";
import { barcodeIn, cancellations, isMeantBy } from "./predpis/cancellation.ts";
import { endPromises } from "./predpis/changes.ts";
import { conclude, deliver } from "./predpis/delivery.ts";
import { currentRequest, REGISTRATION, sectionIn } from "./predpis/request.ts";
import { whoseCard } from "./sign.ts";
import type { SoapError } from "./soap/soap-error.ts";
import { insurerEvents, type ServiceKey, type ZpWs } from "./zp-ws.ts";

const PAUSE = 300_000;

/** A close writes what the insurer answered into the record a moment after the request was kept. */
const CLOSING = 60_000;

const services: { [action: string]: ServiceKey } = {
  UlozPreskripcnyZaznam: "erecept",
  StornujPreskripcnyZaznam: "erecept",
  ZneplatniPreskripcnyZaznam: "erecept",
  StornoSymbolovPreUhradu: "platby",
  AktualizujKontaktneUdajePoistenca: "poistenec",
};

/** Written before identities were looked up. */
type OldRecord = ZpRecoveryRecord & { identity?: SafeIdentity };

/** What the doctor's card signs, where an e-health gateway runs. */
const signed = [REGISTRATION, "StornujPreskripcnyZaznam"];

/**
 * "heldBack": nothing left, and nothing else that needs a signature would. "unanswered": silence, or what nobody can
 * read; the next one would fare no better.
 */
type Outcome = "done" | "failed" | "later" | "heldBack" | "unanswered";

class Recovery {
  readonly #ws: ZpWs;
  #isRunning = false;
  /** False until the next run once nobody has signed. */
  #canSign = true;
  #next: NodeJS.Timeout | undefined;

  constructor(ws: ZpWs) {
    this.#ws = ws;
    insurerEvents.on("stateChanged", (isOnline) => {
      if (isOnline) this.#schedule();
    });
  }

  /** Whatever asks for a run, there is one chain of them. */
  #schedule(): void {
    this.#next ??= setTimeout(() => {
      this.#next = undefined;
      void this.recover();
    }, this.#pause).unref();
  }

  get #pause(): number {
    return this.#ws.settings.recoveryPause ?? PAUSE;
  }

  async recover(): Promise<void> {
    const { log, recoveryFolder } = this.#ws;
    if (this.#isRunning || !this.#ws.isOnline) return;
    this.#isRunning = true;
    this.#canSign = true;
    try {
      log.info("collecting recovery data");
      const files = await listByAge(recoveryFolder);
      log.info("going to process %d of %d recovery files", files.length, files.length);
      for (const file of files) {
        if (!this.#ws.isOnline) return;
        const outcome = await this.#handle(file).catch((error: Error) => {
          log.error(`${file} can't be handled and is left: ${error.message}`);
        });
        if (outcome === "heldBack") this.#canSign = false;
        if (outcome === "unanswered") break;
      }
      this.#schedule();
    } catch (error) {
      log.error({ err: error }, "the recovery run broke off");
      this.#schedule();
    } finally {
      this.#isRunning = false;
    }
  }

  async #handle(file: string): Promise<Outcome> {
    const { log, underWay } = this.#ws;
    if (file.endsWith(UNDER_WAY)) {
      await conclude(this.#ws, file);
      return "done";
    }
    // An answer is awaited, or has ended what waited.
    if (underWay.has(file + UNDER_WAY) || existsSync(file + UNDER_WAY) || !existsSync(file)) return "later";
    const record: OldRecord = JSON.parse(await readFile(file, "utf8"));
    const outcome = await this.#resend(file, record);
    // A prescription whose answer was lost is never sent again.
    const hasFailed = outcome !== "done" && outcome !== "later" && existsSync(file);
    const isExpired = hasFailed && Date.now() >= Date.parse(record.expire);
    if (isExpired) {
      const { identity: _login, data: _data, ...shown } = record;
      log.warn({ record: shown }, "removing expired recovery record");
      await this.#tell(record, "expired");
    }
    if (isExpired || outcome === "done") await rm(file, { force: true });
    else if (hasFailed) await utimes(file, new Date(), new Date());
    return outcome;
  }

  async #resend(file: string, record: OldRecord): Promise<Outcome> {
    const { log, cancelled } = this.#ws;
    const { action, prescription } = record;
    const service = Object.hasOwn(services, action) ? services[action] : undefined;
    const identity = record.identity ?? this.#ws.identityOf(record.identityKey);
    if (!service || !identity) {
      log.error(
        `${action} of ${record.identityKey} can't be sent: ${service ? "no login" : "unknown action"}`,
      );
      return "failed";
    }
    if (signed.includes(action)) {
      if (!this.#canSign) return "later";
      const card = await whoseCard(this.#ws, identity);
      if (card !== "own") return card === "other" ? "failed" : "heldBack";
    }
    // Read last: it may be corrected or taken back while the card is asked for.
    const stored = prescription && (await this.#ws.app.models.hr.findById(prescription.recordId));
    const state = prescription && (await this.#stateOf(stored, record, prescription, file));
    if (state && state !== "waiting") return state;
    if (action === REGISTRATION) return this.#register(file, record, identity, stored);
    const barcode = barcodeIn(record.data);
    const wasAsked = barcode !== undefined && cancelled.mayBeDone(barcode);
    const passage = { hasLeft: false, onLeave: () => barcode && cancelled.ask(barcode) };
    try {
      let refusal: string | undefined;
      if (!barcode || !cancelled.has(barcode)) {
        const output = await this.#ws.send<Output>(service, action, identity, record.data, passage);
        refusal = getPredpisErrorMessage(undefined, output);
        log.info({ action, prescription, refusal }, "recovery record sent");
        if (barcode && !refusal) cancelled.add(barcode);
        else if (barcode && !wasAsked) cancelled.refuse(barcode);
      }
      if (barcode && !refusal) await this.#ws.notices.settleCancelled(barcode);
      if (refusal && !otherWay(file, action))
        await this.#tell({ ...record, reason: refusal }, wasAsked ? "uncertain" : "refused");
      else if (prescription && !refusal) await this.#ws.notices.settle(prescription);
      return "done";
    } catch (error) {
      const failure = error as SoapError;
      const isDoneNowhere = failure.isUnreachable || failure.isHeldBack || failure.fault;
      if (barcode && !wasAsked && isDoneNowhere) cancelled.refuse(barcode);
      return this.#fail(file, record, failure, wasAsked);
    }
  }

  /** The insurer is asked again until the request expires. The doctor hears each new reason. */
  async #fail(file: string, record: OldRecord, failure: SoapError, mayBeDone = false): Promise<Outcome> {
    this.#ws.log.error(`${record.action} failed again: ${failure.message}`);
    const refusal = getPredpisErrorMessage(failure, null);
    const other = otherWay(file, record.action);
    if (refusal && mayBeDone) {
      if (!other) await this.#tell({ ...record, reason: refusal }, "uncertain");
      return "done";
    }
    const isCancellation = cancellations.includes(record.action);
    const reason = refusal ?? reasonToWait(failure) ?? record.reason;
    const isNews = reason !== record.reason;
    if (isNews) writeRecord(file, { ...record, ...(reason && { reason }) });
    if (isNews && (!other || other.reason)) {
      const reasons = [other?.reason, reason].filter(Boolean).join("<br>");
      await this.#tell({ ...record, reason: reasons }, isCancellation ? "notCancelled" : "waits");
    }
    if (failure.isHeldBack) return "heldBack";
    return refusal || failure.isUnreachable ? "failed" : "unanswered";
  }

  async #tell(
    { prescription, identityKey, reason }: ZpRecoveryRecord,
    outcome: PrescriptionNotice["outcome"],
  ): Promise<void> {
    if (prescription) await this.#ws.notices.tell({ prescription, identityKey, outcome, reason });
  }

  async #register(
    file: string,
    kept: OldRecord,
    identity: SafeIdentity,
    stored: Hr | undefined,
  ): Promise<Outcome> {
    const { identity: _login, prescription, ...record } = kept;
    if (prescription) {
      const request = await currentRequest(this.#ws, { ...record, prescription }, stored);
      if (!request) {
        await this.#ws.notices.settle(prescription);
        return "done";
      }
      Object.assign(record, { data: request.data, prescription });
    }
    const note = new SentNote(file, record);
    const { failure, mayWait } = await deliver(this.#ws, note, identity, { hasLeft: false });
    if (failure && (mayWait || failure.fault)) {
      note.remove();
      return this.#fail(file, kept, failure);
    }
    await conclude(this.#ws, note.file);
    return failure ? "unanswered" : "done";
  }

  /** Whether a prescription, or a cancellation, still waits for its insurer: it may have been taken back meanwhile. */
  async #stateOf(
    record: Hr | undefined,
    request: OldRecord,
    prescription: PrescriptionRef,
    file: string,
  ): Promise<"waiting" | Outcome> {
    const section = sectionIn(record, prescription);
    const barcode = barcodeIn(request.data);
    const age = ageOf(await stat(file));
    if (record && record.state !== hrStates.canceled) {
      const isWaiting = section !== undefined && isMeantBy(request, section);
      // A closed record is saved every few seconds while somebody corrects it: half a dose is no prescription.
      const rest = this.#pause / 5;
      // Opened again, a prescription may be changed until the next close; a cancellation stands as it was confirmed.
      const isFinal = record.state !== hrStates.open || barcode !== undefined;
      if (isWaiting && isFinal) return age < rest ? "later" : "waiting";
      if (isWaiting || age < CLOSING) return "later";
    }
    this.#ws.log.warn(prescription, "request dropped: its record no longer waits for it");
    await this.#ws.notices.takeBack(prescription, barcode);
    return "done";
  }
}

/** The same cancellation in the insurer's other list, while it waits: one of the two is always refused. */
function otherWay(file: string, action: string): ZpRecoveryRecord | undefined {
  const other = cancellations.find((name) => name !== action) ?? "";
  const path = join(dirname(file), basename(file).replace(action, other));
  return cancellations.includes(action) ? readRecord(path) : undefined;
}

async function listByAge(folder: string): Promise<string[]> {
  if (!existsSync(folder)) return [];
  const names = (await readdir(folder)).filter((name) => !name.endsWith(UNFINISHED));
  const files = names.map((name) => join(folder, name));
  const aged = await Promise.all(files.map(async (file) => ({ file, age: (await stat(file)).mtimeMs })));
  return aged.sort((one, other) => one.age - other.age).map(({ file }) => file);
}

/** Begins when the server has started: the records can be read then. */
export function recovery(ws: ZpWs): PluginHandler {
  const queue = new Recovery(ws);
  return (msg, { session, identity, insurer, identityKey, until }, response) => {
    if (msg === "APP_STARTED") void queue.recover();
    if (msg === "DATA_SESSION_CANCEL" || msg === "DATA_SESSION_DELETED")
      ws.afterwards(() => endPromises(ws, session, {}));
    if (!identity) return false;
    if (msg === "LOGIN_INFO_OPEN" && !response.isLeftOver) {
      void ws.notices.remind(identity, response);
      ws.tellOpenCancellations(response);
    }
    if (msg === "UI_ZP_NOTICES_READ" && insurer === ws.key)
      void ws.notices.read(identity, identityKey, until);
    return false;
  };
}
