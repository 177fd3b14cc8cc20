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
