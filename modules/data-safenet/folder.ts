import { existsSync, lstatSync } from "node:fs";
import { dirname, join } from "node:path";

/** Where an administrator switches the journal on by making this folder. */
export const journalFolder = process.platform === "win32" ? "c:\\olvaSafeNet" : "/tmp/olvaSafeNet/local";

const isOwn = (uid: number): boolean => uid === 0 || uid === process.getuid?.();
const sticky = 0o1000;

/**
 * Nobody but this user and root may write there, nor put something else in its place: he would read patients' data,
 * and run what he likes in this program. In a folder like /tmp everybody may write, but not touch what is another's.
 */
export function isTrusted(path: string): boolean {
  if (process.platform === "win32") return true;
  const { uid, mode } = lstatSync(path);
  if (!isOwn(uid) || mode & 0o022) return false;
  for (let above = dirname(path); ; above = dirname(above)) {
    const { uid, mode } = lstatSync(above);
    if (!isOwn(uid) || (mode & 0o022 && !(mode & sticky))) return false;
    if (above === dirname(above)) return true;
  }
}

/** A journal of somebody's own in place of the usual one: its default export is a class like `SafeNet`. */
export const replacementIn = (folder: string): string | undefined =>
  ["safenet.mjs", "safenet.js"].map((name) => join(folder, name)).find((path) => existsSync(path));
