/*
 * Sorts patients by birth number and compares each with the one before, kept in `previous`, which
 * starts empty for each build and relies on the query's order.
 */
import { field, type Report } from "../sheet.ts";
import { gender } from "./columns.ts";

/** Everybody by his birth number, so that who was entered twice stands below himself. */
export const duplicitnyPacient: Report = () => {
  let previous: { rc: string; id: unknown } | undefined;
  return {
    name: "Duplicitný pacienti",
    source: "SELECT * FROM _p ORDER BY replace(rc, '/', ''), ts",
    columns: {
      rc: field("Teraz RČ"),
      code: field("Teraz Kód"),
      birthdate: field("Teraz dat.nar.", "d"),
      gender: field("Teraz pohlavie", "t", gender),
      __action: field("Akcia: nič", "t", (_value, _sheetRow, row) => {
        const rc = String(row["rc"] ?? "").replace("/", "");
        // Ids 1, 2 and 3 with one number give nothing, "spoj: 1" and "spoj: 2". Empty numbers
        // never match.
        const action = rc && rc === previous?.rc ? `spoj: ${previous.id}` : undefined;
        previous = { rc, id: row["id_"] };
        return action;
      }),
      id_: field("id_"),
    },
  };
};
