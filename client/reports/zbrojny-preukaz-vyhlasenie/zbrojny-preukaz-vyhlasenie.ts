/** What somebody who holds a firearm, or wants to, declares on his own health. */
import { NO_SPACE } from "../../../shared/official-wording.ts";
import { buildAddress } from "../runtime/format.ts";
import { day, defineForm, entry, filled, html } from "../runtime/index.ts";
import css from "./zbrojny-preukaz-vyhlasenie.css?inline";

// Section t-drzanie-zbrane supplies the answers printed below, so needs names it along with the
// Slovak message that the record lacks it. The same code is read again in sheets; both have to
// change together.
defineForm({
  flow: true,
  css,
  needs: ["t-drzanie-zbrane", "dekurz neobsahuje sekciu držanie zbrane"],
  // The whole declaration is one piece of markup in an array of one. Name, birth date and address
  // come from p, the town from u.identity.pzs, and the rest from the section. Statements a), d)
  // and e) are fixed text, whatever the record says: footnote 1 has the signer circle what applies
  // and strike out what does not. The superscript numbers have to keep matching the footnotes.
  sheets({ data: { p, u } }, rec) {
    // Values are looked up by field name, so EC, ochorenia, lieky and datum must be spelt as in
    // the section. The date after "dňa" is the section's own datum and not the time of printing,
    // so printing an unchanged section again gives the same date.
    const own = rec.first("t-drzanie-zbrane", "");
    return [
      html`<div class="mono">${entry("Evidenčné číslo:", own.markup("EC"))}</div>
        <header>
          <h1 class="capitals">Čestné vyhlásenie</h1>
          <p>žiadateľa o vydanie zbrojného preukazu alebo držiteľa zbrojného preukazu vo vzťahu k jeho zdravotnej
            spôsobilosti na držanie alebo nosenie strelnej zbrane a streliva</p>
        </header>
        <main>
          ${entry(
            html`1. Meno a priezvisko žiadateľa o vydanie zbrojného preukazu (ďalej len „žiadateľ“)<br>
              alebo držiteľa zbrojného preukazu (ďalej len „držiteľ“):`,
            html`${p.firstName} ${p.lastName}`,
          )}
          ${entry("2. Dátum narodenia žiadateľa alebo držiteľa:", day(p.birthDate))}
          ${entry("3. Miesto pobytu žiadateľa alebo držiteľa:", buildAddress(p))}
          <div>4. Žiadam o lekárske vyšetrenie mojej zdravotnej spôsobilosti na držanie alebo nosenie strelnej zbrane
            a streliva.</div>
          <div>5. Vyhlasujem, že <sup>1)</sup></div>
          <div class="item">a) sa cítim zdravý/á a nie som si vedomý/á stavu, poruchy alebo choroby, ktoré by
            obmedzovali alebo vylučovali moju zdravotnú spôsobilosť na držanie alebo nosenie strelnej zbrane
            a streliva,</div>
          <div class="item">b) prekonal/a som alebo mám tieto ochorenia (uveďte):<sup>2)</sup>
            <div class="answer">${own.markup("ochorenia")}</div></div>
          <div class="item">c) užívam pravidelne tieto lieky (uveďte):<sup>2)</sup>
            <div class="answer">${own.markup("lieky")}</div></div>
          <div class="item">d) nepožívam a v posledných troch rokoch som nepožíval/a nadmerne alkohol ani neužívam
            a neužíval/a som iné návykové látky,<sup>3)</sup></div>
          <div class="item">e) bezprostredne pred vyšetrením som nepožil/a alkohol ani neužil/a inú návykovú látku.</div>
          <div class="closing">Vyhlasujem, že uvedené údaje sú úplné a pravdivé.</div>
          <div class="signed">
            <div class="issued">
              ${entry("6. V", u.identity.pzs.city)}
              ${entry("dňa", own.markup("datum"))}
            </div>
            <div>7. Podpis žiadateľa alebo držiteľa podávajúceho čestné vyhlásenie ${filled("", "30%")}</div>
          </div>
          <div class="footnotes">
            <p>1) Zakrúžkujte možnosť, ktorá sa Vás týka; text v bode, ktorý sa Vás netýka, prečiarknite</p>
            <p>2) ${NO_SPACE}</p>
            <p>3) Návykovou látkou sa rozumie alkohol, omamné látky, psychotropné látky a iné látky spôsobilé
              nepriaznivo ovplyvniť psychiku človeka alebo jeho ovládacie alebo rozpoznávacie schopnosti alebo
              sociálne správanie.</p>
          </div>
        </main>`,
    ];
  },
});
