/*
 * Counts the services of the calendar month before today's, in one row per owner, day and service.
 * The query is put together from today's date at each call.
 */
import { monthsLater } from "../days.ts";
import { field, type Report } from "../sheet.ts";
import { recordsWithin } from "./queries.ts";

/** What each user reported on the days of the last month. */
export const userPerformance: Report = ({ today }) => {
  // On 2026-03-15 this is "2026-02", so the bounds are 2026-02-01 and 2026-02-31, whatever the
  // month's length.
  const month = monthsLater(today, -1).slice(0, 7);
  return {
    name: "Výkon užívateľa",
    source: `
      WITH zaznamy AS MATERIALIZED (${recordsWithin(`${month}-01`, `${month}-31`)})
      SELECT substr(r.den, 9, 2) || '.' || substr(r.den, 6, 2) || '.' || substr(r.den, 1, 4) AS dd,
        r.owner, text(max(vv.value_id_value)) AS vvKod, count(*) AS count
      FROM vv JOIN zaznamy r ON r.id_ = vv.r_ JOIN _p p ON p.id_ = r.p_
      GROUP BY r.owner, r.den, CAST(vv.value_id_props_id AS TEXT)`,
    columns: {
      dd: field("Deň", "s"),
      owner: field("Vytvoril", "s"),
      vvKod: field("Nabodoval výkon", "s"),
      count: field("Počet pacientov"),
    },
  };
};
