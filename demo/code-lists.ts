import { join } from "node:path";
import { itemOf, makeBundles, readTables } from "../scripts/make-bundles.ts";

const folder = join(import.meta.dirname, "ciselniky");

/** The rows of one table. */
export const demoRows = (list: string) => readTables(folder)[list] ?? [];
/** The items of one list. */
export const demoItems = (list: string) => demoRows(list).map((row) => itemOf(list, row));

/** Puts the demo practice's code lists where a download would have put the national ones. */
export function installCodeLists(target: string): void {
  makeBundles(readTables(folder), target);
}
