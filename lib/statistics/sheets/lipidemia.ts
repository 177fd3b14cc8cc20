import { field, type Report } from "../sheet.ts";
import { contactColumns, patientColumns } from "./columns.ts";
import { byName } from "./queries.ts";

/** Patients with a disorder of blood fats, ours or not, and their LDL cholesterol. */
export const lipidemia: Report = () => ({
  name: "Lipidémia",
  source: `
    WITH merania AS (
      SELECT r.p_, r.time, text(lv.value_id_value) AS test, coalesce(text(lv.value_value_value), '') AS hodnota
      FROM lv JOIN _r r ON r.id_ = lv.r_
      WHERE lv.value_id_value LIKE '%LDL%'
      ORDER BY r.time DESC
    ),
    ldl AS (
      SELECT p_, max(time) AS testKedy, group_concat(test) AS testNazov, group_concat(hodnota) AS testVysledok
      FROM merania
      GROUP BY p_
    )
    SELECT p.*, d.dg, d.odo_dna AS tdOd, k.odo_dna AS kapitovanyOd, ldl.testKedy, ldl.testNazov, ldl.testVysledok
    FROM _ptd d JOIN _p p ON p.id_ = d.p_
      LEFT JOIN _kapitovany k ON k.p_ = p.id_
      LEFT JOIN ldl ON ldl.p_ = p.id_
    WHERE d.plati IN (1, 2) AND substr(d.dg, 1, 3) = 'E78'
    ORDER BY ${byName}, d.dg`,
  columns: {
    ...patientColumns,
    testKedy: field("Naposledy test", "d"),
    buduce: field("Najbližši test", "d", () => ["=IF(G,DATE(YEAR(G),MONTH(G)+6,DAY(G)),TODAY())"]),
    testNazov: field("Názvy testov"),
    testVysledok: field("Výsledky testov"),
    dg: field("Dg."),
    tdOd: field("Dg. dňa", "d"),
    kapitovanyOd: field("Kapitovaný od", "d"),
    ...contactColumns,
  },
});
