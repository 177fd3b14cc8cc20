/*
 * Lists the aids prescribed under diagnoses that begin with U99, one line for a patient, aid and
 * diagnosis. The query puts a patient's rows together with the newest record first, and the cell
 * function of the name column relies on that order: it keeps the first row of an aid and marks the
 * later ones through generator.skip.
 */
import { type CellFunction, field, type Report } from "../sheet.ts";
import { patientColumns, withoutCode } from "./columns.ts";
import { byName } from "./queries.ts";

/** Each aid of a patient once, from its newest prescription; his rows have one colour mark. */
function newestOfEach(): CellFunction {
  let patient: unknown;
  let mark = "b";
  const seen = new Set<string>();
  return (name, sheetRow, row, column, generator) => {
    // Works because pr.code in the ORDER BY keeps two patients of one name apart. The mark starts
    // at b and flips before use, so the first patient gets a.
    if (row["code"] !== patient) {
      patient = row["code"];
      mark = mark === "a" ? "b" : "a";
      seen.clear();
    }
    row["__z"] = mark;
    const aid = JSON.stringify([row["id"], row["vd"]]);
    // Set on each row, to false as well, so that a skipped row does not take the next one with it.
    generator.skip = seen.has(aid);
    seen.add(aid);
    return withoutCode(name, sheetRow, row, column, generator);
  };
}

/** Medical aids that are prescribed again and again, to be made ready. */
export const pomocky: Report = () => ({
  name: "Pomôcky - príprava",
  source: `
    SELECT pr.*, d.value_id_props_id AS vd, pp.id, text(pp.name) AS name, CAST(pp.qty AS REAL) AS qty, text(pp.need) AS need,
      text(pp.reason) AS reason, text(pp.recommendedBy) AS recommendedBy, pp.recommendedDate, pp.untilDate, pp.priority
    FROM pp JOIN _pp_vd d ON d.r_ = pp.id_ JOIN _pr pr ON pr.r_ = pp.r_
    WHERE substr(d.value_id_props_id, 1, 3) = 'U99'
    ORDER BY ${byName}, pr.code, pr.rtime DESC`,
  columns: {
    ...patientColumns,
    priority: field("Priorita"),
    rtime: field("Zo dňa", "d"),
    vd: field("Dg."),
    id: field("Kód pom."),
    qty: field("Kusov", "0"),
    name: field("Názov", "t", newestOfEach()),
    reason: field("Dôvod"),
    recommendedDate: field("Dát.odpor.", "d"),
    untilDate: field("Platnosť", "d"),
    recommendedBy: field("Odporúčajúci lekár"),
    need: field("Typ pom."),
    __z: field("Farba"),
  },
});
