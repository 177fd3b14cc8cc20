import { join } from "node:path";
import { makeBundles, readTables } from "../scripts/make-bundles.ts";
import { allCountries } from "../shared/cs-countries.ts";

/** Puts the demo practice's code lists where a download would have put the national ones. */
export function installCodeLists(target: string): void {
  const stat = allCountries.map(({ code, v }) => ({ id: code, displayName: v }));
  makeBundles({ ...readTables(join(import.meta.dirname, "ciselniky")), stat }, target);
}
