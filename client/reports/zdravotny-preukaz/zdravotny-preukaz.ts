/** The health card of somebody who works with food: its outer and its inner side. */
import { blank, day, defineForm, html, type Insertable, limited } from "../runtime/index.ts";
import css from "./zdravotny-preukaz.css?inline";

/**
 * The limit of 4.5 suits a single line; druh_prace, vysetrenie and rtg call limited themselves
 * because they get more room (9, 50 and 14). Without a value, as for "Bytom:" and
 * "Zamestnávateľ:", the caller supplies the label alone.
 */
const row = (label: string, value?: Insertable) => limited(4.5, html`${label} <b>${value}</b>`);
/**
 * The label may be a stamp or a date: the outer side uses it once for "Pečiatka" and three times
 * for "dňa:", one line for each repeated examination.
 */
const signedRow = (label: string) => html`<div class="signed"><span>${label}</span><span>podpis</span></div>`;

/** A card of two columns on its sheet. */
const spread = (left: Insertable, right: Insertable) =>
  blank(148, 250, html`<div class="column">${left}</div><div class="column">${right}</div>`, "spread");

// The section code in needs is the one that sheets reads, so a change to one has to reach the
// other.
defineForm({
  css,
  needs: ["t-zdravotny-preukaz", "dekurz neobsahuje zdravotný preukaz"],
  // Returns two spreads, the outer side first and the inner side second. On the outer one the
  // title stands in the right column, which becomes the front once the card is folded down the
  // middle, and the notes on the left become its back. Swapping the arguments of spread would turn
  // the card inside out.
  sheets({ data: { p } }, rec) {
    const card = rec.first("t-zdravotny-preukaz", "");
    // Only the exact choice "1" means a fixed term; another value, or none, counts as an
    // indefinite one.
    const isLimited = card.choice("doba_urcita") === "1";
    // Prints one of the two alternatives and gives it the class "crossed" when it does not apply,
    // which does the striking out that the card's footnote asks for. With doba_urcita "1", a)
    // stays plain and shows platny_do while b) is crossed; otherwise b) stays plain, a) is crossed
    // and its end date is withheld. The two calls must get opposite flags, or both lines would
    // stand or fall together.
    const term = (isValid: boolean, from: Insertable, to: Insertable) =>
      html`<div class="term ${!isValid && "crossed"}"><span>${from}</span><span>${to}</span></div>`;
    // Both alternatives show the same start date, so it is built once, also for the one that is
    // crossed out.
    const from = html`<b>${card.markup("platny_od")}</b>`;
    return [
      spread(
        html`<div>Poznámky o zmenách<br>(mena, bydliska, zamestnávateľa, atď.)</div>
          <div class="free"></div>
          <div>Skúška z hygienického minima vykonaná dňa:</div>
          <div class="free"></div>
          ${signedRow("Pečiatka")}
          <br>
          <div>Preskúšanie z hygienického minima vykonané</div>
          <br>
          ${signedRow("dňa:")}${signedRow("dňa:")}${signedRow("dňa:")}`,
        html`<h1><span class="capitals">Zdravotný preukaz</span><br>pracovníka v potravinárstve</h1>
          ${row("Meno:", html`${p.firstName} ${p.lastName}`)}
          ${row("Narodený dňa:", day(p.birthDate))}
          ${row("Číslo OP:", card.markup("op"))}
          ${row("Bytom:")}
          ${limited(9, html`Druh práce: <b>${card.markup("druh_prace")}</b>`)}
          ${row("Zamestnávateľ:")}
          <div>Tento preukaz platí na dobu*):</div>
          ${term(isLimited, html`a) od ${from}`, html`do <b>${isLimited && card.markup("platny_do")}</b>`)}
          ${term(!isLimited, html`b) od ${from}`, "na dobu neurčitú")}
          <br>
          <div class="small">*) Pozn.: Nehodiace sa prečiarknite, na dobu určitú<br>
            (sub. a) sa vydá zdravotný preukaz tým, ktorí pracujú v potravinárstve len sezónne alebo brigádne, nie trvale.</div>`,
      ),
      spread(
        html`<h1>I. Základné zdravotné vyšetrenie<br>pri nástupe do potravinárstva</h1>
          ${limited(50, html`<strong>${card.markup("vysetrenie")}</strong>`)}
          ${limited(14, html`RTG: <b>${card.markup("rtg")}</b>`)}
          <br>
          <div>Záver: Pracovník je spôsobilý na prácu v potravinárstve</div>
          <div class="free"></div>
          <div class="halves"><div>Pečiatka vyšetr.<br>zariadenia.</div><div>Menovka a podpis<br>lekára</div></div>`,
        html`<div class="small">
            <h1>II. Pracovník je povinný:</h1>
            <p>1. Zdravotný preukaz odovzdať vedúcemu prevádzky (pracoviska) a nosiť ho so sebou tam, kde sa to
              vyžaduje.</p>
            <p>2. Dodržiavať všetky zdravotnícke pokyny o hygiene, osobnej čistote a zaobchádzaní s potravinami.</p>
            <p>3. Ihneď hlásiť vedeniu prevádzky každé infekčné alebo horúčkovité ochorenie, hnačku alebo hnisavé
              ochorenie kože u seba alebo u člena svojej domácnosti, potom ihneď navštíviť svojho lekára, oznámiť mu,
              že je držiteľom zdravotného preukazu, podrobiť sa nariadeným vyšetreniam a dodržiavať dané pokyny.</p>
            <p>Vyhlásenie:</p>
            <p>Vyhlasujem, že som sa oboznámil s vyššie uvedenými povinnosťami
              a budem ich dodržiavať.</p>
            <br>
            <p class="right">Podpis pracovníka</p>
          </div>`,
      ),
    ];
  },
});
