/** Requests that never reached an insurer wait as files, one each, until the recovery sends them. */
import { createHash, randomBytes } from "node:crypto";
import { existsSync, mkdirSync, readFileSync, renameSync, rmSync, utimesSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import type { SafeIdentity } from "../../lib/practice/types.ts";
import type { PredpisResult } from "../../shared/types/plugin.ts";

/** The prescription that a request is about: it may have been changed or cancelled before the request is sent. */
export interface PrescriptionRef {
  recordId: string;
  sectionCode: string;
  sectionId: string;
}

export interface ZpRecoveryRecord {
  /** His key in the configuration: his login is looked up when the request is sent. */
  identityKey: string;
  action: string;
  /** The whole argument of the call, without any password. */
  data: object;
  expire: string;
  /** Minutes. */
  ttl: number;
  prescription?: PrescriptionRef;
  /** What the insurer said to a request that has left. */
  answer?: PredpisResult["result"];
  /** Why it still waits or was refused, as the doctor was told: markup. */
  reason?: string;
}

export interface KeptCall extends Pick<ZpRecoveryRecord, "action" | "data" | "ttl"> {
  identity: SafeIdentity;
  prescription?: PrescriptionRef | undefined;
  reason?: string | undefined;
}

export const identityKeyOf = ({ key, code, pzs }: SafeIdentity): string => key ?? `${code}@${pzs.code}`;

/** A prescription has one file, whatever becomes of its record: two would register it twice. */
function fileOf(folder: string, { action, prescription }: Pick<KeptCall, "action" | "prescription">): string {
  const { recordId, sectionCode, sectionId } = prescription ?? {};
  const id = prescription
    ? createHash("sha256").update(`${recordId}/${sectionCode}/${sectionId}`).digest("hex").slice(0, 8)
    : randomBytes(4).toString("hex");
  return join(folder, `${action}-${id}`);
}

/**
 * Behind the name of a prescription's file from the moment when its request leaves until its record knows the answer.
 * What the server left so when it stopped may be registered.
 */
export const UNDER_WAY = ".sent";

/** Behind the name of a file that is not whole yet. */
export const UNFINISHED = ".new";

export function writeRecord(file: string, record: object): void {
  writeFileSync(file + UNFINISHED, JSON.stringify(record), { mode: 0o600, flush: true });
  renameSync(file + UNFINISHED, file);
}

export const readRecord = (file: string): ZpRecoveryRecord | undefined =>
  existsSync(file) ? JSON.parse(readFileSync(file, "utf8")) : undefined;

function recordOf(call: KeptCall): ZpRecoveryRecord {
  const { identity, action, data, ttl, prescription, reason } = call;
  return {
    identityKey: identityKeyOf(identity),
    action,
    data,
    expire: new Date(Date.now() + ttl * 60_000).toISOString(),
    ttl,
    ...(prescription && { prescription }),
    ...(reason && { reason }),
  };
}

/** On the disk when this returns; in the place of what waited for the same prescription, which stays until then. */
export function keepRequest(folder: string, call: KeptCall): void {
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  writeRecord(fileOf(folder, call), recordOf(call));
}

/** What waits for a prescription or its cancellation. */
export const keptRequest = (folder: string, action: string, prescription: PrescriptionRef) =>
  readRecord(fileOf(folder, { action, prescription }));

/** Puts what waits for a prescription at the end of the queue; false when nothing waits, and no answer is awaited. */
export function postpone(folder: string, action: string, prescription: PrescriptionRef): boolean {
  const file = fileOf(folder, { action, prescription });
  if (!existsSync(file)) return existsSync(file + UNDER_WAY);
  utimesSync(file, new Date(), new Date());
  return true;
}

/** The note about a prescription whose request leaves: by it the next run of the server knows of it. */
export class SentNote {
  readonly file: string;
  readonly record: ZpRecoveryRecord;

  /** `file`: where the request waits, or would. */
  constructor(file: string, record: ZpRecoveryRecord) {
    this.file = file + UNDER_WAY;
    this.record = record;
  }

  static of(folder: string, call: KeptCall): SentNote {
    return new SentNote(fileOf(folder, call), recordOf(call));
  }

  /** As an earlier close left it. */
  read(): ZpRecoveryRecord | undefined {
    return readRecord(this.file);
  }

  write(answer?: PredpisResult["result"], reason?: string): void {
    const { reason: _whyItWaited, ...rest } = this.record;
    mkdirSync(dirname(this.file), { recursive: true, mode: 0o700 });
    writeRecord(this.file, { ...rest, ...(answer && { answer }), ...(reason && { reason }) });
  }

  remove(): void {
    rmSync(this.file, { force: true });
  }
}
