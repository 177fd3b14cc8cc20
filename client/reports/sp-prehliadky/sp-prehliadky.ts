/** The treating doctor's finding for a check-up of the social insurer. */
import { findingStyles, measurements, written } from "../runtime/finding.ts";
import { buildAddress } from "../runtime/format.ts";
import { day, defineForm, entry, html, type Markup } from "../runtime/index.ts";
import css from "./sp-prehliadky.css?inline";

/** Blocks of one line, each with its share of the width. */
const line = (...blocks: readonly (readonly [share: number, block: Markup])[]): Markup =>
  html`<div class="line">${blocks.map(([share, block]) => html`<div style="width: ${share}%">${block}</div>`)}</div>`;

// The code in `needs` is the one that `sheets` reads with `first`, and the text beside it says
// that the record has no such section; both have to change together. The form's own css is joined
// behind `findingStyles`, so where two rules are equally specific its own one wins.
defineForm({
  flow: true,
  css: findingStyles + css,
  needs: [
    "t-sp-prehliadky",
    "dekurz neobsahuje sekciu sociálna poisťovňa - kontrolné a zisťovacie prehliadky",
  ],
  // Builds two sheets from one section, the patient's data and the measurements. The shares given
  // to `line` stay just under the full width, 70 + 29, 70 + 28 or 40 + 30 + 28, so the blocks of a
  // line fit beside each other. Two entries, for the employer and for the benefit drawn, get a
  // label and no value, as nothing here is read for them.
  sheets({ data: { p, s } }, rec) {
    // The empty text as second argument says what a missing field counts as: it prints as nothing
    // and doesn't mark the record as incomplete. Without it each absent field would set
    // `isIncomplete`. Fields read with `markup` are also noted as printed, so that `leftOut` can
    // tell what further sections of this code say in them. `typ` is read with `choice` and isn't
    // noted.
    const checkUp = rec.first("t-sp-prehliadky", "");
    // The section is read with the same default, so a visit without measurements leaves height,
    // weight and pressure empty and raises no report. Further `zfp` sections don't show up in
    // `leftOut` either, because that code is among `NEVER_MISSED`.
    const measured = measurements(rec.first("zfp", ""));
    // Each element of the array is a sheet, and their order is the order of the paper. The first
    // ends with the measurements, in the middle of part B, and the second takes part B up again
    // under "pokračovanie", so a block moved from one to the other has to keep that sequence. In
    // the opinion at the end the `pen` elements stay empty, for the insurer's doctor to write on;
    // only the number of attachments there comes from the record.
    return [
      html`<h2>SOCIÁLNA POISŤOVŇA</h2>
        ${line([70, entry("Prehliadka:", checkUp.choice("typ"))], [29, entry("rodné číslo:", p.rc)])}
        ${entry("Žiadosť o dávku sociálneho poistenia, dňa:", checkUp.markup("datum"))}
        ${line(
          [70, entry("Meno a priezvisko:", html`${p.firstName} ${p.lastName}`)],
          [28, entry("nar.", day(p.birthDate))],
        )}
        ${entry("Adresa trvalého (prechodného) pobytu:", buildAddress(p))}
        ${entry("Zamestnávateľ:")}
        ${entry("Poistný vzťah**:", checkUp.markup("vztah"))}
        ${entry("Druh zárobkovej činnosti:", checkUp.markup("druh_cinnosti"))}
        ${line(
          [40, entry("Dočasne práceneschopný od", checkUp.markup("praceneschopny_od"))],
          [30, entry("do", checkUp.markup("praceneschopny_do"))],
          [28, entry("pre", checkUp.markup("praceneschopny_pre"))],
        )}
        ${entry("Podporné obdobie končí:", checkUp.markup("podpora_do"))}
        ${entry("Kód zdravotnej poisťovne:", p.billTo)}
        ${entry("Poberateľ dávky sociálneho poistenia, druh dávky:")}
        <div class="boxes">
          <div class="label heading">Lekársky nález</div>
          <div class="history">
            <div class="label">A Anamnéza (Pracovná a sociálna, rodinná, osobná, súčasné zdravotné ťažkosti, súčasná liečba)</div>
            ${written(checkUp.markup("anamneza"))}
          </div>
          <div class="findings">
            <div class="label">B Výsledky lekárskych nálezov</div>
            <div class="label">Objektívny nález:</div>
            <div class="hint">(celkový stav, podrobný popis príznakov chorôb, prípadne výsledok nutných odborných a laboratórnych vyšetrení podľa druhu ochorenia - ak nie je priložené)</div>
            ${written(checkUp.markup("vysledky_nalezov"))}
          </div>
        </div>
        ${line(
          [40, entry("Výška:", measured.height)],
          [30, entry("Hmotnosť:", measured.weight)],
          [28, entry("Krvný tlak:", measured.pressure)],
        )}`,
      html`<div class="boxes">
          <div class="functions">
            <div class="label">B (pokračovanie)</div>
            <div class="label">Výsledky funkčných vyšetrení</div>
            <div class="hint">(štádium a dynamizmus chorobných zmien s ohodnotením funkčných porúch)</div>
            ${written(checkUp.markup("vysledky_vesetreni"))}
          </div>
          <div>
            <div class="label">C Druh zdravotného postihnutia, rozhodujúca diagnóza</div>
            ${written(checkUp.markup("diagnoza"))}
            <div class="label">Ostatné zdravotné postihnutia, ostatné diagnózy</div>
            ${written(checkUp.markup("ostatne_diagnozy"))}
          </div>
        </div>
        <div class="signed">
          ${entry("Dátum:", day(s.time))}
          <div class="doctor">Odtlačok pečiatky zdravotníckeho zariadenia<br>a podpis ošetrujúceho lekára</div>
          <div class="end-of-finding"></div>
        </div>
        <div class="opinion">
          <div>Odborné vyjadrenie posudkového lekára sociálneho poistenia (kópia "Záznamu o prerokovaní vývoja obnovy pracovnej schopnosti", kópia tlačiva Potvrdenia o dočasnej pracovnej neschopnosti III. diel):</div>
          <div class="pen"></div>
          <div class="pen"></div>
          <div class="halves">
            <div>
              Dátum prerokovania posudkovým lekárom a
              <div class="discussed">ošetrujúcim lekárom: <span class="pen"></span></div>
              (§154 ods. 3 písm. g) a h) zákona č. 461/2003 Z.z.)
            </div>
            <div class="signer"><div class="pen"></div>odtlačok pečiatky a podpis<br>posudkového lekára sociálneho poistenia</div>
          </div>
          ${entry("Počet príloh:", checkUp.markup("pocet_priloh"))}
        </div>`,
    ];
  },
});
