import { field, type Report } from "../sheet.ts";
import { contactColumns, patientColumns } from "./columns.ts";
import { byName } from "./queries.ts";

/** When our patients are due for their next vaccination against tetanus. */
export const tetanus: Report = () => ({
  name: "Tetanus",
  source: `
    SELECT p.*, o.kedy
    FROM _kapitovany k JOIN _p p ON p.id_ = k.p_ LEFT JOIN _poc o ON o.p_ = p.id_ AND o.ockovanieKod = 'T'
    ORDER BY ${byName}`,
  columns: {
    ...patientColumns,
    kedy: field("Naposledy očkovaný", "d"),
    buduce: field("Najbližšie", "d", () => ["=IF(G,DATE(YEAR(G),MONTH(G)+180,DAY(G)),TODAY())"]),
    ...contactColumns,
  },
});
