/*
 * Sums up prescriptions by month and drug code, with counts of distinct records and patients. The
 * order of the columns is fixed by the named range, which ends at L, the highest price, unless the
 * template's own reaches another column. Patients are counted within a month, so adding up months
 * counts some of them repeatedly.
 */
import { field, type Report } from "../sheet.ts";
import { withoutCode } from "./columns.ts";
import { recordsWithin } from "./queries.ts";

/**
 * Gives 1 or 0, and 0 for NULL. Joined with DISTINCT over a group, that shows "0", "1", or both
 * with a comma where the prescriptions differ.
 */
const isFilled = (column: string): string => `trim(coalesce(${column}, '')) <> ''`;
/**
 * Turns "12,50" into 12.5. As text, max would rank "9" above "10".
 */
const amount = (column: string): string => `CAST(replace(${column}, ',', '.') AS REAL)`;

/** The drugs prescribed in each month of this year and the last one. */
export const lieky: Report = ({ today }) => {
  // Taken from the day of the build: on 2026-07-03 the records from 2025-01-01 to 2026-12-31 are
  // asked for.
  const year = Number(today.slice(0, 4));
  return {
    name: "Predp.lieky",
    source: `
      WITH zaznamy AS MATERIALIZED (${recordsWithin(`${year - 1}-01-01`, `${year}-12-31`)})
      SELECT substr(rec.den, 1, 4) AS year, substr(rec.den, 6, 2) AS month,
        CAST(r.value_id_props_id AS TEXT) AS code,
        text(max(r.value_id_value)) AS name,
        max(r.value_id_props_idatc) AS atcCode,
        text(max(r.value_id_props_propatcname)) AS atcName,
        total(r.value_qty_value) AS qty,
        count(DISTINCT rec.id_) AS dekurzov,
        count(DISTINCT rec.p_) AS pacientov,
        max(${amount("r.value_id_props_propdpl")}) AS maxDoplatok,
        max(${amount("r.value_id_props_propcena")}) AS maxCena,
        group_concat(DISTINCT ${isFilled("r.value_id_props_propio")}) AS indikacneObmedzenie,
        group_concat(DISTINCT ${isFilled("r.value_id_props_proppo_0")}) AS preskripcneObm,
        group_concat(DISTINCT ${isFilled("r.value_recommendedby_value")}) AS odporucene
      FROM r JOIN zaznamy rec ON rec.id_ = r.r_
      WHERE r.value_id_props_id <> ''
      GROUP BY 1, 2, 3`,
    columns: {
      year: field("Rok", "0"),
      month: field("Mesiac", "0"),
      code: field("Kód"),
      // Empty: the rows are not split by insurer, and formulas of practices count on the places behind it.
      zp: field("ZP"),
      name: field("Názov", "t", withoutCode),
      atcCode: field("ATC Kód"),
      atcName: field("ATC Názov"),
      qty: field("Kusov", "0"),
      dekurzov: field("Dekurzov", "0"),
      pacientov: field("Pacientov", "0"),
      maxDoplatok: field("Doplatok", "0.00"),
      maxCena: field("Max.cena", "0.00"),
      indikacneObmedzenie: field("Ind.obm.", "0"),
      preskripcneObm: field("Preskr.obm.", "0"),
      odporucene: field("Na odpor.", "0"),
    },
    range: { name: "lieky", until: "L" },
  };
};
