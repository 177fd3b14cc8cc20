import { isTempPatientId, isTempSessionId } from "../../../shared/clever-data.ts";

/** Names what is saved or what failed: the type, then the ids, as in "session_patientId|recordId". */
export interface RefKey {
  type: string;
  primId: string;
  secId?: string;
}

export const buildRefKey = (type: string, primId: string | null = "", secId?: string | null): string =>
  `${type}_${primId ?? ""}${secId ? `|${secId}` : ""}`;

export function reduxChangeKeyToRef(key: string): RefKey {
  const [type = "", ...rest] = key.split("_");
  // Server ids may hold "_" themselves, so only the first one separates.
  const ids = rest.join("_");
  const bar = ids.indexOf("|");
  return bar < 0 ? { type, primId: ids } : { type, primId: ids.slice(0, bar), secId: ids.slice(bar + 1) };
}

/** Keys of documents that were stored meanwhile: who holds the old key still finds them. */
const renamed = new Map<string, string>();
export const noteServerId = (key: string, id: string): void => {
  renamed.set(key, id);
};

/** The reference key under which a slice stands now; a temporary id in it may have given way to the server's. */
export function currentKey(key: string): string {
  const { type, primId, secId } = reduxChangeKeyToRef(key);
  const patientId = isTempPatientId(primId) ? (renamed.get(primId) ?? primId) : primId;
  const recordId = secId && isTempSessionId(secId) ? (renamed.get(secId) ?? secId) : secId;
  return buildRefKey(type, patientId, recordId);
}

/** A patient's key as it is now. */
export const currentPatientKey = (key: string | null): string | null =>
  key && reduxChangeKeyToRef(currentKey(buildRefKey("patient", key))).primId;
