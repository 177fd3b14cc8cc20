/** What somebody who is examined as a driver declares on his own health. */
import { DRIVER_GROUPS, NO_SPACE } from "../../../shared/official-wording.ts";
import { buildAddress } from "../runtime/format.ts";
import {
  day,
  defineForm,
  entry,
  filled,
  html,
  type Insertable,
  signatureLine,
  struckUnless,
} from "../runtime/index.ts";
import css from "./sposobilost-vodica-vyhlasenie.css?inline";

/**
 * The numbers point to the four footnotes at the end of the sheet. Whoever reorders those has to
 * change the calls, too.
 */
const note = (number: number) => html`<sup>${number})</sup>`;

/**
 * The wording is printed whether the item is chosen or not; only the letter gets the class
 * `circled`. That way the person can still mark another item by hand.
 */
const item = (letter: string, isChosen: boolean, text: Insertable) =>
  html`<div class="item"><span class="letter ${isChosen && "circled"}">${letter})</span> ${text}</div>`;

/** `use` is 2 for now, 1 for once; without any the person marks the words himself, and so he does on an empty form. */
function habit(letter: string, use: string, isRegular: boolean, what: Insertable) {
  // Any other value, the empty one included, leaves all four words unstruck. For "2" and regular
  // use "užíval som" and "nepravidelne" are struck; for "1" and irregular use "užívam" and
  // "pravidelne" are.
  const isUser = use === "1" || use === "2";
  // The letter is circled for past use as well as for present use. How regular it was matters only
  // with `isUser`: otherwise both conditions of the second pair hold and neither word is struck.
  return item(
    letter,
    isUser,
    html`${struckUnless(use !== "1", "užívam")} / ${struckUnless(use !== "2", "užíval som")}${note(2)}
      ${struckUnless(!isUser || isRegular, "pravidelne")} / ${struckUnless(!(isUser && isRegular), "nepravidelne")}${note(2)}
      ${what}`,
  );
}

defineForm({
  flow: true,
  css,
  needs: ["t-sposobilost-vodica", "dekurz neobsahuje sekciu o spôsobilosti vodica"],
  sheets({ data: { p, u } }, rec) {
    // Nothing is said about missing fields, so each one that is read and absent prints as empty
    // and marks the record as incomplete.
    const own = rec.first("t-sposobilost-vodica");
    // `choice` gives an empty string, not `undefined`, where nothing was chosen, hence `||`. Such
    // a record counts as "0" and circles a). The values don't follow the letters: "0" is a), "2"
    // is b) and "1" is c).
    const health = own.choice("zdravotny_stav") || "0";
    // Read once for both b) and c), of which at most one shows it. As it is read here, the field
    // is noted as printed and its absence reported even when the answer is a).
    const illness = own.markup("choroby");
    // Used twice below: it steers the struck words of f), and it decides whether the substances
    // are named. They are read only for "1" or "2", so for any other value that field is neither
    // printed nor noted as printed.
    const substances = own.choice("navykove_latky_pouzivanie");
    // The adjectives in a), b) and c) have to agree with the person. Any gender but "female", a
    // missing one too, gets the masculine forms.
    const [healthy, aware] = p.gender === "female" ? ["zdravá", "vedomá"] : ["zdravý", "vedomý"];
    // One sheet, with the footnotes last. Item d) is circled by what its field holds, as there is
    // no separate choice for it: `text` strips the formatting and the outer blanks, so a field
    // with nothing but blanks doesn't count as medicines, while `markup` prints the same field as
    // it was written.
    return [
      html`<header><h1 class="capitals">Čestné vyhlásenie<br>posudzovanej osoby vo vzťahu k jej zdravotnej spôsobilosti
          na vedenie motorových vozidiel</h1></header>
        <main>
          ${entry("1. Meno, priezvisko, titul:", html`${p.firstName} ${p.lastName}`)}
          ${entry("2. Dátum narodenia:", day(p.birthDate))}
          ${entry("3. Adresa pobytu:", buildAddress(p))}
          <div>4. Žiadam:</div>
          <div class="item">${entry(html`a) o udelenie vodičského oprávnenia skupiny${note(4)}:`, own.markup("ziadana_skupina"))}</div>
          <div class="item">${entry(html`b) som držiteľom vodičského oprávnenia skupiny${note(4)}:`, own.markup("drzitel_opravnenia_skupiny"))}</div>
          <div class="item">${entry("c) som vodič skupiny:", own.markup("vodic_skupiny"))}</div>
          <div>5. Vyhlasujem, že${note(1)}:</div>
          ${item(
            "a",
            health === "0",
            `sa cítim ${healthy} a že nie som si ${aware}, že mám stav poruchu alebo chorobu, ktoré by negatívne ovplyvňovali alebo vylučovali moju zdravotnú spôsobilosť na vedenie motorového vozidla`,
          )}
          ${item(
            "b",
            health === "2",
            html`sa necítim ${healthy}, mám nasledujúce zdravotné problémy${note(3)}: ${health === "2" && html`<b>${illness}</b>`}`,
          )}
          ${item(
            "c",
            health === "1",
            html`sa cítim ${healthy}, ale mám tento stav, poruchu alebo chorobu${note(3)}: ${health === "1" && illness}`,
          )}
          ${item(
            "d",
            own.text("lieky") !== "",
            html`užívam pravidelne tieto lieky${note(3)}: <b>${own.markup("lieky")}</b>`,
          )}
          ${habit("e", own.choice("alkohol_pouzivanie"), own.choice("akohol_pravidelne") === "1", "alkohol")}
          ${habit(
            "f",
            substances,
            own.choice("navykove_latky_pravidelne") === "1",
            html`tieto návykové látky${note(3)}: <b>${["1", "2"].includes(substances) && own.markup("navykove_latky")}</b>`,
          )}
          <div class="closing">Vyhlasujem, že uvedené údaje sú úplné a pravdivé.</div>
          <div class="signed">
            <div>V ${filled(u.identity.pzs.city, "20%")} dňa ${filled(own.markup("datum"), "15%")}</div>
            ${signatureLine("podpis posudzovanej osoby")}
          </div>
          <div class="footnotes">
            <p>1) Zakrúžkujte možnosť, ktorá sa Vás týka, text v bode, ktorý sa Vás netýka, prečiarknite.</p>
            <p>2) Nehodiace sa prečiarknite.</p>
            <p>3) ${NO_SPACE}</p>
            <p>4) ${DRIVER_GROUPS.join(" ")}</p>
          </div>
        </main>`,
    ];
  },
});
