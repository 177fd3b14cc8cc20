/** Sends the requests that could not reach an insurer, the oldest first, as long as he answers. */
import { existsSync } from "node:fs";
import { readdir, readFile, rename, rm, stat, utimes } from "node:fs/promises";
import { join } from "node:path";
import type { SafeIdentity } from "../../lib/practice/types.ts";
import type { PluginHandler } from "../../server/hxplugins/types.ts";
import { hrStates, receptStatuses } from "../../shared/cs.ts";
import { asNumber, sameText } from "../../shared/scalar.ts";
import { type PrescriptionRef, UNDER_WAY, UNFINISHED, type ZpRecoveryRecord } from "./kept-requests.ts";
import type { PrescriptionNotice } from "./notices.ts";
import { getPredpisErrorMessage, type Output } from "./predpis/answers.ts";
import { barcodeIn } from "./predpis/cancellation.ts";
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

type Outcome = "done" | "failed" | "later" | "unanswered";

class Recovery {
  readonly #ws: ZpWs;
  #isRunning = false;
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
    }, this.#ws.settings.recoveryPause ?? PAUSE).unref();
  }

  async recover(): Promise<void> {
    const { log, recoveryFolder } = this.#ws;
    if (this.#isRunning || !this.#ws.isOnline) return;
    this.#isRunning = true;
    try {
      log.info("collecting recovery data");
      const files = await listByAge(recoveryFolder);
      log.info("going to process %d of %d recovery files", files.length, files.length);
      for (const file of files) {
        if (!this.#ws.isOnline) return;
        const outcome = await this.#handle(file).catch((error: Error) => {
          log.error(`${file} can't be handled and is left: ${error.message}`);
        });
        // The others would go into the same silence.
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
    const { log } = this.#ws;
    const record: OldRecord = JSON.parse(await readFile(file, "utf8"));
    const { action, expire } = record;
    if (file.endsWith(UNDER_WAY)) {
      log.error({ record }, `${action} was under way when the server stopped: not sent again`);
      await this.#tell(record, "uncertain");
      for (const name of [file, file.slice(0, -UNDER_WAY.length)]) await rm(name, { force: true });
      return "done";
    }
    const outcome = await this.#resend(file, record);
    const isExpired = outcome === "failed" && Date.now() >= Date.parse(expire);
    if (isExpired) {
      log.warn({ record }, "removing expired recovery record");
      await this.#tell(record, "expired");
    }
    if (isExpired || outcome === "done" || outcome === "unanswered")
      for (const name of [file, file + UNDER_WAY]) await rm(name, { force: true });
    else if (outcome === "failed") await utimes(file, new Date(), new Date());
    return outcome;
  }

  async #resend(file: string, record: OldRecord): Promise<Outcome> {
    const { log } = this.#ws;
    const { action, data, prescription } = record;
    const service = Object.hasOwn(services, action) ? services[action] : undefined;
    const identity = record.identity ?? this.#identityOf(record.identityKey);
    if (!service || !identity) {
      log.error(
        `${action} of ${record.identityKey} can't be sent: ${service ? "no login" : "unknown action"}`,
      );
      return "failed";
    }
    if (prescription) {
      const state = await this.#stateOf(prescription, file);
      if (state !== "waiting") return state;
    }
    const isPrescription = action === "UlozPreskripcnyZaznam";
    const barcode = barcodeIn(data);
    if (isPrescription) await rename(file, file + UNDER_WAY);
    try {
      const output = await this.#ws.send<Output>(service, action, identity, data);
      const refusal = getPredpisErrorMessage(undefined, output);
      if (barcode && !refusal) this.#ws.cancelled.add(barcode);
      log.info({ action, prescription, barcode: output?.CiarovyKod, refusal }, "recovery record sent");
      if (refusal) await this.#tell(record, "refused", refusal);
      else if (prescription) await this.#ws.notices.settle(prescription);
      return "done";
    } catch (error) {
      const { message, isUnanswered, fault } = error as SoapError;
      if (isPrescription && isUnanswered) {
        log.error({ prescription }, `${action} got no answer, and may be registered: not sent again`);
        await this.#tell(record, "uncertain");
        return "unanswered";
      }
      log.error(`${action} failed again: ${message}`);
      // He refuses what is done already.
      if (fault && barcode && this.#ws.cancelled.has(barcode)) return "done";
      if (isPrescription && existsSync(file)) {
        // The doctor has corrected it meanwhile.
        await rm(file + UNDER_WAY);
        return "later";
      }
      if (isPrescription) await rename(file + UNDER_WAY, file);
      return "failed";
    }
  }

  async #tell(
    { prescription, identityKey }: ZpRecoveryRecord,
    outcome: PrescriptionNotice["outcome"],
    reason?: string,
  ): Promise<void> {
    if (prescription) await this.#ws.notices.tell({ prescription, identityKey, outcome, reason });
  }

  /** With the login as it stands in the settings now. */
  #identityOf(key: string): SafeIdentity | undefined {
    const config = this.#ws.app.get("pzsConfig");
    const login = Object.hasOwn(config, key) ? config[key]?.config?.[this.#ws.key] : undefined;
    if (!login) return undefined;
    return { ...config.getSafeIdentity(key), config: { [this.#ws.key]: login } as SafeIdentity["config"] };
  }

  /** Whether a prescription still waits for its insurer: its record may have been cancelled meanwhile. */
  async #stateOf(
    { recordId, sectionCode, sectionId }: PrescriptionRef,
    file: string,
  ): Promise<"waiting" | Outcome> {
    const record = await this.#ws.app.models.hr.findById(recordId);
    const section = record?.data?.[sectionCode]?.find(({ id }) => sameText(id, sectionId));
    if (section && record?.state !== hrStates.canceled) {
      const isWaiting = asNumber(section.value["status"]?.value) === receptStatuses.zpError.val;
      if (isWaiting && record?.state !== hrStates.open) return "waiting";
      // Opened again, the record may be changed: its next close writes the request anew.
      if (isWaiting || Date.now() - (await stat(file)).mtimeMs < CLOSING) return "later";
    }
    this.#ws.log.warn(
      { recordId, sectionCode, sectionId },
      "prescription dropped: its record no longer waits for it",
    );
    await this.#ws.notices.settle({ recordId, sectionCode, sectionId });
    return "done";
  }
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
  return (msg, { identity, insurer, until }, response) => {
    if (msg === "APP_STARTED") void queue.recover();
    if (msg === "LOGIN_INFO_OPEN" && identity && !response.isLeftOver)
      void ws.notices.remind(identity, response);
    if (msg === "UI_ZP_NOTICES_READ" && identity && insurer === ws.key) void ws.notices.read(identity, until);
    return false;
  };
}
