/** Confirms to employer or school that the patient was examined. */
import { defineForm, filled, html, signature } from "../runtime/index.ts";
import css from "./potvrdenie.css?inline";

// Fills one slip from the first pot section, with the patient's surname before the first name and
// the town and signature from the user's identity.
defineForm({
  page: [210, 296],
  margin: 5,
  css,
  needs: ["pot", "dekurz neobsahuje sekciu potvrdenie"],
  copies: true,
  sheets({ data: { p, u } }, rec) {
    // The date beside the town is the section's own datum field, not the record's time, so it can
    // differ from the day of the visit.
    const pot = rec.first("pot", "");
    return [
      html`<header><p></p><h1>POTVRDENIE</h1><p></p></header>
        <section>
          <p>Týmto potvrdzujem  že ${filled(html`${p.lastName} ${p.firstName}`, "55mm")}</p>
          <p>v čase od ${filled(pot.markup("od"), "31.4mm")} do ${filled(pot.markup("do"), "31.4mm")}</p>
          <p>absolvoval lekárske vyšetrenie.</p>
          <p></p>
          <p>${pot.markup("poznamka")}</p>
        </section>
        <footer>
          <p>V ${u.identity.pzs.city}<br>dňa ${pot.markup("datum")}</p>
          ${signature(u.identity)}
        </footer>`,
    ];
  },
});
