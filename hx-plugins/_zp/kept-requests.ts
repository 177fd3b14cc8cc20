/** Requests that never reached an insurer wait as files, one each, until the recovery sends them. */
import { createHash, randomBytes } from "node:crypto";
import { existsSync, mkdirSync, renameSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { SafeIdentity } from "../../lib/practice/types.ts";

/** The prescription that a request is about: it may have been cancelled before the request is sent. */
export interface PrescriptionRef {
  recordId: string;
  sectionCode: string;
  sectionId: string;
}

export interface ZpRecoveryRecord {
  /** "<doctor code>@<practice code>": his login is looked up when the request is sent. */
  identityKey: string;
  action: string;
  /** The whole argument of the call, without any password. */
  data: object;
  expire: string;
  /** Minutes. */
  ttl: number;
  prescription?: PrescriptionRef;
}

export interface KeptCall extends Pick<ZpRecoveryRecord, "action" | "data" | "ttl"> {
  identity: SafeIdentity;
  prescription?: PrescriptionRef | undefined;
}

/** A prescription has one file, whatever becomes of its record: two would register it twice. */
function fileOf(folder: string, { action, prescription }: Pick<KeptCall, "action" | "prescription">): string {
  const { recordId, sectionCode, sectionId } = prescription ?? {};
  const id = prescription
    ? createHash("sha256").update(`${recordId}/${sectionCode}/${sectionId}`).digest("hex").slice(0, 8)
    : randomBytes(4).toString("hex");
  return join(folder, `${action}-${id}`);
}

/**
 * Behind the name of a prescription's file while it is being sent. One that is found so was under way when the server
 * stopped: the insurer may have registered it.
 */
export const UNDER_WAY = ".sent";

/** Whether a prescription still waits to be sent, or is on its way, which may be in vain. */
export const isKept = (folder: string, call: KeptCall): boolean =>
  ["", UNDER_WAY].some((ending) => existsSync(fileOf(folder, call) + ending));

/** Behind the name of a file that is not whole yet. */
export const UNFINISHED = ".new";

/** On the disk when this returns; in the place of what waited for the same prescription, which stays until then. */
export function keepRequest(folder: string, call: KeptCall): void {
  const { identity, action, data, ttl, prescription } = call;
  const record: ZpRecoveryRecord = {
    identityKey: `${identity.code}@${identity.pzs.code}`,
    action,
    data,
    expire: new Date(Date.now() + ttl * 60_000).toISOString(),
    ttl,
    ...(prescription && { prescription }),
  };
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const file = fileOf(folder, call);
  writeFileSync(file + UNFINISHED, JSON.stringify(record), { mode: 0o600, flush: true });
  renameSync(file + UNFINISHED, file);
}
