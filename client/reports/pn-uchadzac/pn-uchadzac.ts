/** Confirms to the labour office that a job seeker is incapable of work. */
import { buildAddress } from "../runtime/format.ts";
import { day, defineForm, filled, html, roomForStamp, ruledCells } from "../runtime/index.ts";
import css from "./pn-uchadzac.css?inline";

// Registers a form of one sheet: a ruled table above two notes on when the papers must be handed
// in. The first pn section supplies the stay address, the start of the incapacity and the
// permitted walks, while the patient and the record's time fill the rest. That same section is
// passed to rec.before to find the diagnosis, so the certificate and its diagnosis are tied
// together.
defineForm({
  margin: 5,
  css,
  needs: ["pn", "dekurz neobsahuje sekciu pn: PN"],
  // The number closing a cell is its span. Rows add up to four when a cell without a number counts
  // as one: the name takes 3 and the birth number 1, a lone cell takes 4, and paired cells take 2
  // each. Keep that sum when adding a cell.
  sheets({ data: { p, s } }, rec) {
    // A record with several pn sections still gives one confirmation, from the first of them.
    const pn = rec.first("pn");
    // The 20mm goes to filled along with the value, and the unit h follows outside it.
    const hours = (field: "vychadzky_od" | "vychadzky_do") => html`${filled(pn.markup(field), "20mm")} h`;
    return [
      html`<header><h1>P o t v r d e n i e<br>o dočasnej pracovnej neschopnosti uchádzača o zamestnanie</h1></header>
        ${ruledCells([
          [
            ["Meno, priezvisko", html`${p.firstName} ${p.lastName}`, 3],
            ["Rodné číslo", p.rc],
          ],
          [["Adresa trvalého pobytu", buildAddress(p), 4]],
          [
            [
              "Adresa, kde sa bude poistenec zdržiavať v čase dočasnej pracovnej neschopnosti, vrátane poschodia",
              pn.markup("adresa_pocas_PN"),
              4,
            ],
          ],
          [["Diagnóza číslom podľa MKCH", rec.before("vd", pn, "").id("id"), 4]],
          [
            ["Dátum vystavenia potrvdenia o dočasnej PN", day(s.time), 2],
            [
              "Neschopný práce od*",
              html`${pn.markup("date")}<hr><label>Schopný práce od**</label><div></div>`,
              2,
            ],
          ],
          [
            ["Odtlačok pečiatky a podpis ošetrujúceho lekára", roomForStamp, 2],
            [
              "Povolené vychádzky uchádzača o zamestnanie",
              html`<small>odo dňa:</small> ${pn.markup("vychadzky_datum")}
                <p class="hours">
                  <span>od ${hours("vychadzky_od")}</span> <span>do ${hours("vychadzky_do")}</span>
                </p>`,
              2,
            ],
          ],
        ])}
        <div class="notes">
          <b>Poučenie</b>
          <p>* Uchádzač o zamestnanie odovzdá potvrdenie o začiatku dočasnej pracovnej neschopnosti úradu práce,
            sociálnych vecí a rodiny podľa miesta svojho trvalého pobytu do troch pracovných dní odo dňa vystavenia
            potvrdenia.</p>
          <p>** Potvrdenie o ukončení dočasnej pracovnej neschopnosti odovzdá uchádzač o zamestnanie tomuto úradu osobne
            v najbližší pracovný deň po jej skončení.</p>
        </div>`,
    ];
  },
});
