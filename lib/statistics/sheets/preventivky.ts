/*
 * Lists our patients with the day from which the next preventive check is due and the procedures
 * it will include. Both depend on the insurer and are written as spreadsheet formulas, which refer
 * to other columns by letter: G is the last 160 and J the age next time. Moving a column means
 * changing those letters.
 */
import { field, type Report } from "../sheet.ts";
import { ageOn, byInsurer, contactColumns, patientColumns } from "./columns.ts";
import { byName, lastDone } from "./queries.ts";

/**
 * A last check on 2023-03-10 gives 2025-01-01 with "1,1" and 2025-03-01 with "MONTH(G),1".
 */
const from = (day: string): string => `=IF(G,DATE(YEAR(G)+2,${day}),TODAY())`;
const byAge = (young: string, middle: string, old: string): string =>
  `=IF(J<40,"${young}",IF(J<50,"${middle}","${old}"))`;

/** When each of our patients may come for his preventive check, and what is done then. */
export const preventivky: Report = () => ({
  name: "Preventívky",
  source: `
    SELECT p.*, ${lastDone("160")} AS v160
    FROM _kapitovany k JOIN _p p ON p.id_ = k.p_
    ORDER BY ${byName}`,
  columns: {
    ...patientColumns,
    v160: field("Naposledy 160", "d"),
    cv160: field(
      "Nárok od",
      "d",
      byInsurer({ 24: from("1,1"), 25: from("1,1"), 27: from("MONTH(G),1") }, from("MONTH(G),DAY(G)")),
    ),
    cv160vv: field(
      "Nárok na",
      "t",
      byInsurer({
        24: byAge("160", "160,5702", "160,5702,655,159z"),
        25: byAge("160", "160,5702P,159z H0006", "160,5702,159z,H0006, H0008"),
        27: byAge("160,3671", "160,3671,5702,159z,159b", "160,3671,5702,159z,159b"),
      }),
    ),
    cv160vek: field("Vek nabudúce", "0.00", ageOn("H")),
    ...contactColumns,
  },
});
