/** Requests that never reached an insurer wait as files, one each, until the recovery sends them. */
import { randomBytes } from "node:crypto";
import { mkdirSync, writeFileSync } from "node:fs";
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

/** On the disk when this returns. */
export function keepRequest(folder: string, { identity, ttl, prescription, ...call }: KeptCall): void {
  const record: ZpRecoveryRecord = {
    identityKey: `${identity.code}@${identity.pzs.code}`,
    ...call,
    expire: new Date(Date.now() + ttl * 60_000).toISOString(),
    ttl,
    ...(prescription && { prescription }),
  };
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  const path = join(folder, `${call.action}-${randomBytes(4).toString("hex")}`);
  writeFileSync(path, JSON.stringify(record), { mode: 0o600, flag: "wx", flush: true });
}
