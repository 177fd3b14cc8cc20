import { field, type Report } from "../sheet.ts";
import { contactColumns, patientColumns } from "./columns.ts";

/** Laboratory results that nobody has read yet. */
export const lv: Report = () => ({
  name: "Lab.výsledky",
  source: `
    WITH hodnotene AS (
      SELECT b.blv_, text(lv.value_id_value) AS test
      FROM _lv_b b JOIN lv ON lv.id_ = b.lv_
      WHERE lv.value_rank_value <> ''
    ),
    problematicke AS (
      SELECT blv_, group_concat(DISTINCT substr(test, 1, coalesce(nullif(instr(test, ' '), 0), length(test)))) AS pozitivne
      FROM hodnotene
      GROUP BY blv_
    )
    SELECT pr.*, problematicke.pozitivne
    FROM "b-lv" b JOIN _pr pr ON pr.r_ = b.r_ LEFT JOIN problematicke ON problematicke.blv_ = b.id_
    WHERE CAST(b.props_priority AS INTEGER) <> 0
    ORDER BY pr.rtime DESC, pr.code`,
  columns: {
    ...patientColumns,
    rtime: field("Zo dňa", "d"),
    pozitivne: field("Problematické"),
    ...contactColumns,
  },
});
