/** Proofs that an incapacity for work still lasts, onto the social insurer's paper. */
import { day, defineForm, html, place } from "../runtime/index.ts";
import css from "./preukaz-dpn.css?inline";

/**
 * Places the values of each t-preukaz-trvania-dpn section on a sheet of its own, at positions
 * fixed by the paper. The six reasons for the incapacity share one height and the larger type set
 * here, and differ only in how far across they stand.
 */
const mark = "font-size: 6mm";

defineForm({
  margin: 5,
  css,
  needs: [
    "t-preukaz-trvania-dpn",
    "dekurz neobsahuje sekciu t-preukaz-trvania-dpn: Preukaz o trvaní dočasnej PN",
  ],
  sheets: ({ data: { p, s } }, rec) =>
    rec.all("t-preukaz-trvania-dpn", "").map((proof) => {
      // Any text in the field gives a cross, not only "x"; an empty field passes its empty text
      // on. Each reason is tested by itself, so several can be crossed.
      const crossed = (field: Parameters<typeof proof.text>[0]) => proof.text(field) && "×";
      return place(
        [
          ["number", 70, 31],
          ["rc", 160, 31],
          ["patient", 20, 45],
          ["lastsOn", 52, 57],
          ["illness", 24, 79.5, mark],
          ["quarantine", 39.5, 79.5, mark],
          ["injury", 57, 79.5, mark],
          ["occupationalIllness", 71, 79.5, mark],
          ["workInjury", 85, 79.5, mark],
          ["injuryByOther", 104.5, 79.5, mark],
          ["changedOn", 150, 79.5],
          ["issued", 30, 96],
        ],
        {
          number: proof.markup("id"),
          rc: p.rc,
          patient: html`${p.firstName} ${p.lastName}`,
          lastsOn: proof.markup("praceneschopny_do"),
          illness: crossed("choroba"),
          quarantine: crossed("karantenne_opatrenie"),
          injury: crossed("uraz"),
          occupationalIllness: crossed("choroba_povolanie"),
          workInjury: crossed("uraz_pracovny"),
          injuryByOther: crossed("uraz_ina_osoba"),
          changedOn: proof.markup("zmena_od"),
          issued: day(s.time),
        },
      );
    }),
});
