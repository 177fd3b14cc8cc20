/** The patient asks for a procedure that his insurance would cover elsewhere. */
import { findingStyles } from "../runtime/finding.ts";
import { buildAddress, postalAddress } from "../runtime/format.ts";
import { day, defineForm, html, type Insertable, patientNumber } from "../runtime/index.ts";
import css from "./poskytnutie-vykonu.css?inline";

/**
 * Fills a one-sheet request that the patient signs, naming the provider, the patient, the doctor
 * and the procedure. The helper lays out a label beside its value in bold and serves the three
 * patient lines. Only the procedure comes from the record's t-poskytnutie-vykonu section; the
 * declarations are fixed text, and the remaining values come from the patient, the user's identity
 * and the record's time.
 */
const row = (label: string, value: Insertable) =>
  html`<div class="row"><span>${label}</span><b>${value}</b></div>`;

// The form's own css follows findingStyles, so where rules of equal weight clash, its own win.
// Swapping the two would reverse that.
defineForm({
  flow: true,
  css: findingStyles + css,
  needs: ["t-poskytnutie-vykonu", "dekurz neobsahuje Žiadosť o Poskytnutie Zdravotného Výkonu"],
  sheets({ data: { p, s, u } }, rec) {
    // The request is addressed to the doctor by name, while pzs gives the provider's line at the
    // top and the town beside the date of signing.
    const { name, pzs } = u.identity;
    return [
      html`<h1>Žiadosť o poskytnutie zdravotného výkonu<br>u poskytovateľa zdravotnej starostlivosti</h1>
        <p class="provider">${pzs.name}, ${postalAddress(pzs)}, IČO: ${pzs.ico}</p>
        <div class="patient">
          Pacient:
          ${row("Meno a priezvisko:", html`${p.firstName} ${p.lastName}`)}
          ${row("Rodné číslo:", patientNumber(p))}
          ${row("Trvalé bydlisko:", buildAddress(p))}
        </div>
        <div class="request">Týmto žiadam <b>${name}</b><br>o poskytnutie výkonu:</div>
        <div class="procedure"><b>${rec.first("t-poskytnutie-vykonu", "").markup("vykon")}</b></div>
        <div class="declaration first">O poskytnutie výkonu žiadam uvedeného lekára na vlastnú žiadosť. Lekár ma poučil, že podľa § 44 ods. 1 a 2 zákona o rozsahu zdravotnej starostlivosti ide o výkon, ktorý je u iného poskytovateľa zdravotnej starostlivosti plne uhrádzaný z môjho zdravotného poistenia. Žiadosť podávam na základe svojho práva na slobodný výber poskytovateľa zdravotnej starostlivosti.</div>
        <div class="declaration">Vyhlasujem, že od svojej zdravotnej poisťovne nebudem žiadať úhradu tohto výkonu.</div>
        <div class="declaration">Žiadosť podpisujem na základe vlastného rozhodnutia, bez podmienok a nátlaku.</div>
        <div class="halves signed">
          <div>Dňa <b>${day(s.time)}</b><br><br>V <b>${pzs.city}</b></div>
          <div class="signer"><div class="pen"></div>podpis poistenca</div>
        </div>`,
    ];
  },
});
