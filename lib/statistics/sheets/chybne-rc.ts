/*
 * Lists patients whose birth number fails the check, and skips the others. `check` must stay the
 * first column: through `propose` it adds the keys with "__" to the row, which later columns show
 * beside the stored values. Foreigners and empty numbers are listed with a remark but no proposal.
 */
import { verifyRC } from "../../../shared/clever-utils.ts";
import { type CellFunction, field, type Report } from "../sheet.ts";
import { gender } from "./columns.ts";

/** Given out before 1954, when birth numbers had no check digit. */
function isOldFormat(rc: string, today: string): boolean {
  const year = /^\s*(\d\d)\d{4}[\s/]*\d{3,4}\s*$/.exec(rc)?.[1];
  // Two digits can't tell the century. In 2026, "27" to "53" count as old, while "26" and below
  // may belong to this century and don't.
  return year !== undefined && year > today.slice(2, 4) && Number(year) < 54;
}

function describe(rc: string, today: string): string {
  const { isValid, isChecked } = verifyRC(rc);
  const sum = isOldFormat(rc, today) ? "starý formát" : isChecked ? "ok" : "zle";
  return `je to RČ: ${isValid ? "áno" : "nie"}, kontrolný súčet: ${sum}`;
}

const check: CellFunction = (_value, _sheetRow, row, _column, generator) => {
  const rc = String(row["rc"] ?? "");
  const { today } = generator;
  if (String(row["code"] ?? "").includes("-")) return "cudzinec";
  if (!rc) return "prázdne RČ";
  // A number with neither a right check digit nor the old format meets none of these branches and
  // stays listed without a proposal.
  if (verifyRC(rc).isChecked) generator.skip = true;
  else if (isOldFormat(rc, today)) {
    // Somebody filled the missing check digit up with a zero.
    if (rc.length === 11 && rc.endsWith("0")) propose(row, rc.slice(0, -1), today);
    else generator.skip = true;
  }
  return describe(rc, today);
};

/**
 * Gets the number already shortened: "450101/1230" arrives as "450101/123".
 */
function propose(row: { [key: string]: unknown }, rc: string, today: string): void {
  const { birthDate, gender: sex } = verifyRC(rc);
  Object.assign(row, {
    __rc: rc,
    __code: rc.replace("/", ""),
    __birthdate: birthDate?.toISOString(),
    __gender: sex === "female" ? "ž" : "m",
    __valid2: describe(rc, today),
  });
}

/** Birth numbers that can't be right, and what they probably should be. */
export const chybneRc: Report = () => ({
  name: "Problémové RC",
  source: "SELECT * FROM _p ORDER BY den(birthdate) DESC",
  columns: {
    __valid: field("Teraz Validné", "t", check),
    rc: field("Teraz RČ"),
    __rc: field("RČ"),
    code: field("Teraz Kód"),
    __code: field("Kód"),
    birthdate: field("Teraz dat.nar.", "d"),
    __birthdate: field("Dat.nar.", "d"),
    gender: field("Teraz pohlavie", "t", gender),
    __gender: field("Pohlavie"),
    __valid2: field("Validné"),
    id_: field("id_"),
  },
});
