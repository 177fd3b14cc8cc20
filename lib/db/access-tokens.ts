import type { OpenDatabase } from "./pouch.ts";
import { statusOf } from "./store-error.ts";
import type { ModelSource } from "./types.ts";
import { whileUnchanged } from "./unchanged.ts";

/** A login, stored under the token's own text. */
export interface AccessToken {
  userId: string;
  created: string;
  /** Seconds. */
  ttl: number;
}

export const accessTokenSource: ModelSource = {
  name: "AccessToken",
  database: "amb-users",
  tag: "access-token",
};

/** The token's record while it is valid. The REST layer and the database server judge by the same. */
export async function findAccessToken(
  open: OpenDatabase,
  token: string,
): Promise<(AccessToken & { id: string }) | undefined> {
  if (!token || token.startsWith("_")) return undefined;
  try {
    const db = open(accessTokenSource.database);
    const doc = await whileUnchanged(db, token, () => db.get(token));
    const { userId, created, ttl } = doc as unknown as AccessToken;
    const left = Date.parse(created) + ttl * 1000 - Date.now();
    if (doc.loopbackModel !== accessTokenSource.tag || !userId || !(left > 0)) return undefined;
    return { id: token, userId, created, ttl };
  } catch (error) {
    if (statusOf(error) === 404) return undefined;
    throw error;
  }
}
