/*
 * Lists patients whose latest test isn't negative and says what became of it. The query takes the
 * newest entry among five codes for each patient; SQLite fills the bare `kod` from the row that
 * has the maximum. It adds the last check-up and the newest handout note without a done value, and
 * `evaluate` makes one text of them.
 */
import { formatDay } from "../../../shared/date-math.ts";
import { dayOf, monthsLater } from "../days.ts";
import { type CellFunction, calculated, field, type Report } from "../sheet.ts";
import { contactColumns, patientColumns } from "./columns.ts";
import { lastDone, oneOf } from "./queries.ts";

/** What became of a test that was not reported with a result. */
function unanswered(test: string | null, prevention: string | null, today: string): string {
  if (!test || !prevention) return "???";
  if (test < prevention) return "nevydané pri poslednej PP";
  // With a check-up on 2026-05-20 and today 2026-07-03, one month ends on 06-20 and has passed,
  // two end on 07-20: the second text applies. The last day itself no longer counts as within.
  const isWithin = (months: number) => today < monthsLater(prevention, months);
  if (isWithin(1)) return "nevrátené v 1. mesiaci od PP";
  return isWithin(2) ? "nevrátené v 2. mesiaci od PP" : "nevrátil a nevykázané";
}

const evaluate: CellFunction = (_value, _sheetRow, row, _column, generator) => {
  const test = dayOf(row["naposledy"]);
  let reminder = dayOf(row["pripomienka"]);
  // `kod` is a later column, so clearing it here also empties that cell. The code then has no
  // entry in `results`, and `unanswered` decides.
  if (row["kod"] === "159x" && reminder === test) {
    // Handed out on that day: nobody can have brought it back.
    row["kod"] = undefined;
    reminder = null;
  }
  const results: { [code: string]: string } = {
    "159x": "nevrátil",
    "159a": "pozitívny",
    "159z": "negatívny",
  };
  // Assigns false as well, which would undo the wish of an earlier column; the patient columns
  // before this one have none.
  generator.skip = row["kod"] === "159z";
  const state =
    results[String(row["kod"])] ?? unanswered(test, dayOf(row["poslednaPreventivka"]), generator.today);
  if (!reminder) return state;
  // Shortens a year of four digits at the end to two, 2026 to 26.
  const day = formatDay(reminder).replace(/\d\d(\d\d)$/, "$1");
  return `${state}, aktívna pripomienka zo dňa ${day}`;
};

/** Tests for hidden bleeding that need somebody's attention. */
export const fob: Report = () => ({
  name: "FOB",
  source: `
    WITH testy AS (
      SELECT p_, kod, max(naposledy) AS naposledy
      FROM _pvv
      WHERE kod ${oneOf("159", "90130X", "159z", "159a", "159x")}
      GROUP BY p_
    ),
    vydane AS (
      SELECT r.p_, max(r.time) AS pripomienka
      FROM p JOIN _r r ON r.id_ = p.r_
      WHERE coalesce(p.value_done_value, '') = '' AND text(p.value_text_value) LIKE 'FOB test vydaný%'
      GROUP BY r.p_
    )
    SELECT p.*, testy.naposledy, testy.kod, ${lastDone("160")} AS poslednaPreventivka, vydane.pripomienka
    FROM testy JOIN _p p ON p.id_ = testy.p_ LEFT JOIN vydane ON vydane.p_ = p.id_
    ORDER BY testy.naposledy DESC`,
  columns: {
    ...patientColumns,
    stav: field("Vyhodnotenie", "t", evaluate, (cell) => {
      cell.fill = calculated;
    }),
    naposledy: field("Naposledy FOB", "d"),
    kod: field("Výsledok"),
    poslednaPreventivka: field("Posledná PP", "d"),
    ...contactColumns,
  },
});
