import { monthsLater } from "../days.ts";
import { field, type Report } from "../sheet.ts";

/** What each user reported on the days of the last month. */
export const userPerformance: Report = ({ today }) => ({
  name: "Výkon užívateľa",
  source: `
    SELECT substr(pr.rtime, 9, 2) || '.' || substr(pr.rtime, 6, 2) || '.' || substr(pr.rtime, 1, 4) AS dd,
      pr.rowner AS owner, text(max(vv.value_id_value)) AS vvKod, count(*) AS count
    FROM vv JOIN _pr pr ON pr.r_ = vv.r_
    WHERE substr(pr.rtime, 1, 7) = '${monthsLater(today, -1).slice(0, 7)}'
    GROUP BY pr.rowner, dd, CAST(vv.value_id_props_id AS TEXT)`,
  columns: {
    dd: field("Deň", "s"),
    owner: field("Vytvoril", "s"),
    vvKod: field("Nabodoval výkon", "s"),
    count: field("Počet pacientov"),
  },
});
