import { field, type Report, type SourceRow } from "../sheet.ts";
import { ageOn, byInsurer, contactColumns, insurerOf, patientColumns } from "./columns.ts";
import { byName, diagnosed, lastDone, oneOf } from "./queries.ts";

/**
 * Without a last date the examination is due today. DATE carries surplus months over: 2025-03-10
 * with MONTH(M)+24 is month 27 of 2025, so 2027-03-10.
 */
const next = (last: string, date: string): string => `=IF(${last},DATE(${date}),TODAY())`;
/**
 * Keeps the age empty where the due date beside it has no formula, so both must name the same
 * insurer.
 */
const insuredBy =
  (insurer: string) =>
  (row: SourceRow): boolean =>
    insurerOf(row) === insurer;

/** Our patients with high blood pressure, and what their insurers want to be done for them. */
export const hypertonici: Report = () => ({
  name: "Hypertonici",
  source: `
    SELECT p.*, d.dg, d.odo_dna, d.plati, ${lastDone("H0003")} AS h0003, ${lastDone("H0004")} AS h0004,
      CASE WHEN EXISTS (
        SELECT 1 FROM _vv_vd WHERE vv_ = rozhovor.id_ AND substr(value_id_props_id, 1, 3) IN ('I10', 'I11')
      ) THEN rozhovor.naposledy END AS v10
    FROM _kapitovany k JOIN _p p ON p.id_ = k.p_ JOIN (${diagnosed("I10", "I11")}) d ON d.p_ = p.id_
      LEFT JOIN (
        SELECT p_, id_, max(naposledy) AS naposledy FROM _pvv WHERE kod ${oneOf("10")} GROUP BY p_
      ) rozhovor ON rozhovor.p_ = p.id_
    ORDER BY ${byName}`,
  columns: {
    ...patientColumns,
    ch0003: field("Budúce H0003", "d", byInsurer({ 25: next("M", "YEAR(M),MONTH(M)+24,DAY(M)") })),
    ch0003vek: field("Vek pri H0003", "0.00", ageOn("G", insuredBy("25"))),
    ch0004: field("Budúce H0004", "d", byInsurer({ 25: next("N", "YEAR(N),MONTH(N)+12,DAY(N)") })),
    ch0004vek: field("Vek pri H0004", "0.00", ageOn("I", insuredBy("25"))),
    cv10: field("Budúce 10", "d", byInsurer({ 24: next("O", "YEAR(O)+1,MONTH(O),DAY(O)") })),
    cv10vek: field("Vek pri 10", "0.00", ageOn("K", insuredBy("24"))),
    h0003: field("Naposledy H0003", "d"),
    h0004: field("Naposledy H0004", "d"),
    v10: field("Naposledy 10", "d"),
    dg: field("Diagnózy"),
    odo_dna: field("Odo dňa", "d"),
    plati: field("TD/VD"),
    ...contactColumns,
  },
});
