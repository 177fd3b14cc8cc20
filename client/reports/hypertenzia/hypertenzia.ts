/** Protocol on the diagnosis and treatment of high blood pressure. */
import { findingStyles, measurements, written } from "../runtime/finding.ts";
import { buildAddress, postalAddress } from "../runtime/format.ts";
import { day, defineForm, entry, html, patientNumber } from "../runtime/index.ts";
import css from "./hypertenzia.css?inline";

/**
 * Ties a one-letter word to the next one, so that no line ends with it: "v rodine" and "u
 * poistencov" stay whole. The name makes the space visible in the template, where a typed one
 * would look ordinary.
 */
const nbsp = "\u00A0";
/**
 * Prints prompts alone, with no value after them: the laboratory rows of the protocol take nothing
 * from the record. One call makes one row, so "Urea:", "Kreatinin:", "Glykémia:" and "TSH:" share
 * a div.
 */
const labels = (...texts: string[]) =>
  html`<div class="labels">${texts.map((text) => html`<span>${text}</span>`)}</div>`;

// The form's own rules follow the shared ones, so at equal specificity they win. Swapping the two
// would let `findingStyles` override the protocol.
defineForm({
  flow: true,
  css: findingStyles + css,
  needs: [
    "t-hypertenzia",
    "dekurz neobsahuje sekciu t-hypertenzia: Protokol o Diagnostike a Liečbe Hypertenzie",
  ],
  // Doctor and practice come from `u`, the patient from `p`, the written parts from the record's
  // sections through `rec`. One template holds it all, so the returned list has a single entry.
  sheets({ data: { p, s, u } }, rec) {
    const { identity } = u;
    const { pzs } = identity;
    const protocol = rec.first("t-hypertenzia", "");
    // The measurements come from the "zfp" section, not from the protocol. Five of them fill the
    // table of the clinical state; its last two cells, for the goitre and for other findings, are
    // printed empty.
    const measured = measurements(rec.first("zfp", ""));
    // The type of `field` is taken from `protocol.markup` itself, so this helper accepts exactly
    // the field names which that method accepts.
    const textOf = (field: Parameters<typeof protocol.markup>[0]) => written(protocol.markup(field));
    // The prompt is printed without looking at the field, so a section with nothing written still
    // shows its label. Fields under an h2 of their own, such as "ra" and "zaver", go through
    // `textOf` directly.
    const section = (label: string, field: Parameters<typeof protocol.markup>[0]) =>
      html`<p class="prompt">${label}</p>${textOf(field)}`;
    // The four date prompts of the personal history get no value; the text of "oa" follows them.
    // The date by the signature is the record's `s.time`, so a later reprint bears the same day.
    return [
      html`<h1>PROTOKOL O DIAGNOSTIKE A LIEČBE HYPERTENZIE U VŠEOBECNÉHO LEKÁRA PRE DOSPELÝCH</h1>
        <div class="box">
          <div>${entry("Meno priezvisko VšLD:", identity.name)}${entry("Kód lekára:", identity.code)}</div>
          <div>
            ${entry(`Názov a${nbsp}adresa zdravotníckeho zariadenia:`)}
            <div class="entry"><b>${pzs.name}</b></div>
            <div class="entry"><b>${postalAddress(pzs)}</b></div>
          </div>
          <div>
            <div class="halves">${entry("Telefónne číslo:", pzs.tel)}${entry("číslo faxu:", pzs.fax)}</div>
            ${entry("e-mailová adresa VšLD:", pzs.email)}
          </div>
          <div>${entry("Priezvisko, meno:", html`${p.lastName} ${p.firstName}`)}</div>
          <div>
            <div class="halves">${entry("Rodné číslo:", patientNumber(p))}${entry("Kód zdravotnej poisťovne:", p.billTo)}</div>
          </div>
          <div>
            ${entry("Adresa trvalého (prechodného) pobytu:", buildAddress(p))}
            ${entry("Telefónne číslo:", p.telephone)}
          </div>
        </div>

        <h2>Rodinná anamnéza</h2>
        <p class="hint">(výskyt hypertenzie, ochorení srdco-cievneho aparátu, predčasné úmrtia v${nbsp}rodine, výskyt IM, obezity, dyslipoproteinémie, metabol. sy, DM, iné ...;):</p>
        ${textOf("ra")}

        <h2>Osobná anamnéza</h2>
        <p>Dátum ostatnej preventívnej prehliadky u${nbsp}všeobecného lekára pre dospelých:</p>
        <p>Dátum ostatného testu na OK u${nbsp}poistencov 40r. a${nbsp}starších, ev. u${nbsp}poistencov s${nbsp}pozitívnou RA:</p>
        <p>Dátum ostatnej gynekologickej*/urologickej* preventívnej prehliadky:</p>
        <p>Dátum gastroenterologickej preventívnej prehliadky:</p>
        ${textOf("oa")}

        <h2>Celkový klinický stav:</h2>
        <table>
          <tr>
            <th>Telesná hmotnosť/kg</th><th>Telesná výška/cm</th><th>BMI</th><th>TK</th><th>Pulz/min.</th>
            <th>Prítomnosť strumy</th><th>INÉ</th>
          </tr>
          <tr>
            <td>${measured.weight}</td><td>${measured.height}</td><td>${measured.bmi}</td>
            <td>${measured.pressure}</td><td>${measured.pulse}</td><td></td><td></td>
          </tr>
        </table>
        ${section("Popis EKG:", "ekg")}
        ${section("Prítomnosť rizikových faktorov:", "rizikove_faktory")}
        ${section("Pridružené komplikácie:", "komplikacie")}

        <h2>Výsledky laboratórnych vyšetrení:</h2>
        ${labels("Krvný obraz:")}
        ${labels("AST:")}
        ${labels("Urea:", "Kreatinin:", "Glykémia:", "TSH:")}
        ${labels("TAG:", "celk.cholesterol:", "HDL:", "LDL:")}
        ${labels("Kyselina močová:")}
        ${labels("Moč chemicky:", "Močový sediment:")}
        ${labels("FW:")}
        ${labels("Iné:")}
        ${section("Vyhodnotenie laboratórnych výsledkov:", "vyhodnotenie_lab")}

        <h2>Záver vyšetrenia:</h2>
        ${textOf("zaver")}
        ${section("Doterajšia liečba:", "doterajsia_liecba")}
        ${section("Odporúčanie ďalšej liečby:", "odporucenie")}
        ${section("Zásady stravovania:", "stravovanie")}
        ${section("Pohybová aktivita:", "pohyb")}
        ${section("Behaviorálne odporúčania:", "behaviouralne")}
        ${section("INÉ:", "ine")}
        <div class="signed">
          <p>Informatívny súhlas poistenca</p>
          <div class="halves">
            <div><div class="pen half"></div><br>Dátum: ${day(s.time)}</div>
            <div class="signer"><div class="pen"></div>odtlačok pečiatky a podpis<br>všeobecného lekára pre dospelých</div>
          </div>
        </div>`,
    ];
  },
});
