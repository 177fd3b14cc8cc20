import { field, type Report } from "../sheet.ts";
import { recordsWithin } from "./queries.ts";

/** What was reported on each day of this year, for each insurer. */
export const vykony: Report = ({ today }) => ({
  name: "Výkony po dňoch",
  source: `
    WITH zaznamy AS MATERIALIZED (${recordsWithin(`${today.slice(0, 4)}-01-01`, `${today.slice(0, 4)}-12-31`)}),
    tohtorocne AS (
      SELECT r.den,
        coalesce(nullif(CAST(r.billto AS TEXT), ''), '0') AS zp,
        CAST(vv.value_id_props_id AS TEXT) AS kodVykonu,
        vv.value_count_value AS pocet,
        CAST(replace(vv.value_id_props_propbody, ',', '.') AS REAL) AS body,
        vv.value_id_value AS vykon
      FROM vv JOIN zaznamy r ON r.id_ = vv.r_
      WHERE vv.value_id_props_id <> ''
    ),
    bodovane AS (SELECT kodVykonu, max(body) AS maxBodyZaVykon FROM tohtorocne GROUP BY kodVykonu)
    SELECT den, zp, kodVykonu, total(pocet) AS pocet, maxBodyZaVykon, text(max(vykon)) AS vykon
    FROM tohtorocne JOIN bodovane USING (kodVykonu)
    GROUP BY den, zp, kodVykonu
    ORDER BY den, zp, kodVykonu`,
  columns: {
    den: field("Zo dňa", "d"),
    cday: field("Deň", "0", () => ["=DAY(A)"]),
    cmonth: field("Mesiac", "0", () => ["=MONTH(A)"]),
    cyear: field("Rok", "0", () => ["=YEAR(A)"]),
    zp: field("ZP"),
    kodVykonu: field("Kód v.", "t", (code) => String(code).replace(/\.0$/, "")),
    pocet: field("Počet", "0"),
    maxBodyZaVykon: field("Body/výkon", "0"),
    cbody: field("Body celkom", "0", () => ["=G*H"]),
    vykon: field("Názov výkonu"),
  },
  range: { name: "vykony", until: "I" },
});
