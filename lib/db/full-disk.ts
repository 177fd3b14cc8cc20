import { basename, dirname } from "node:path";
import { freeSpace } from "../free-space.ts";
import { isIndex } from "./index-check.ts";
import { StoreError } from "./store-error.ts";

const MB = 2 ** 20;
/** LevelDB rearranges its files in the background. Once it has no room for that, it writes nothing until the next start. */
const LEAST_FREE = 50 * MB;
/** Less than for documents: what was saved last must still be found, and a login, which is stored too, must still read it. */
export const LEAST_FREE_FOR_READING = 25 * MB;
const usersDatabase = /^(db-)?amb-users$/;
/** The library writes a rule into its own databases at each start. Refused once, it answers no program until the next. */
const ofLibrary = /^(db-)?_/;

/** Before each write to the database or index in this place. */
export function refuseWhenFull(location: string): void {
  const name = basename(location);
  if (ofLibrary.test(name)) return;
  const servesReading = isIndex(location) || usersDatabase.test(name);
  const free = freeSpace(dirname(location));
  if (free >= (servesReading ? LEAST_FREE_FOR_READING : LEAST_FREE)) return;
  throw new StoreError(
    507,
    "DiskFull",
    `Na disku servera je voľných len ${Math.floor(free / MB)} MB. Kým ich nebude aspoň ${LEAST_FREE / MB}, nič sa neuloží.`,
  );
}
