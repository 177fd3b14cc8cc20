import { field, type Report } from "../sheet.ts";
import { byInsurer, contactColumns, patientColumns } from "./columns.ts";
import { byName, diagnosed, lastDone } from "./queries.ts";

/** Our patients whose blood clotting is measured in the surgery. */
export const poctInr: Report = () => ({
  name: "POCT-INR",
  source: `
    SELECT p.*, d.dg, d.odo_dna, ${lastDone("H0007")} AS h0007, ${lastDone("3842a")} AS a3842
    FROM _kapitovany k JOIN _p p ON p.id_ = k.p_ JOIN (${diagnosed("I48", "I26", "I47")}) d ON d.p_ = p.id_
    ORDER BY ${byName}`,
  columns: {
    ...patientColumns,
    ch0007: field("Budúce H0007", "d", byInsurer({ 25: "=IF(I,DATE(YEAR(I),MONTH(I)+2,DAY(I)),TODAY())" })),
    ca3842: field("Budúce 3842a", "d", byInsurer({ 27: "=IF(J,DATE(YEAR(J),MONTH(J)+1,DAY(J)),TODAY())" })),
    h0007: field("Naposledy H0007", "d"),
    a3842: field("Naposledy 3842a", "d"),
    dg: field("Diagnózy"),
    odo_dna: field("Odo dňa", "d"),
    ...contactColumns,
  },
});
