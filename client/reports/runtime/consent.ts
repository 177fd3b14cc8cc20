/** What both informed consents say; their style is `consentStyles`. */
import { html, type Insertable, type Markup } from "./html.ts";

export { default as consentStyles } from "./consent.css?inline";

/** Cells of one line; `widths` are their shares of it. */
export const cells = (widths: string, contents: readonly Insertable[], kind = ""): Markup =>
  html`<div class="cells ${kind}" style="grid-template-columns: ${widths}">
    ${contents.map((content) => html`<div>${content}</div>`)}
  </div>`;

/**
 * Holds nothing about the patient, so it is a constant and not a function. The hard spaces keep
 * the one-letter words "a", "v" and "o" on the same line as the word that follows them.
 */
export const consentTitle: Markup = html`<h1>Poučenie a&nbsp;písomný informovaný súhlas pacienta v&nbsp;zmysle
  § 6 zákona č. 576/2004 Z. z. o&nbsp;zdravotnej starostlivosti</h1>`;

/**
 * `who` stands in the middle of a sentence, between "Dolu podpísaný(á)" and "vyhlasujem", so it
 * has to read on from the one and into the other; a name with a birth date would do. The sentence
 * has no full stop and no paragraph around it: the caller decides how it goes on, adds the
 * punctuation and places it in an element.
 */
export const declaration = (who: Insertable): Markup =>
  html`Dolu podpísaný(á) ${who} vyhlasujem, že som vyšetrujúcemu lekárovi pri odoberaní anamnézy nezamlčal(a) žiadne
    závažné ochorenie`;

/** What the patient was told, and the places for date and signatures. */
export const confirmation = (city?: Insertable, date?: Insertable, time?: Insertable): Markup =>
  html`<p>Potvrdzujem, že som bol(a) pri dnešnom vyšetrení informovaný(á) o povahe ochorenia, o dôvode, účele, spôsobe
      a možnostiach navrhovanej zdravotnej starostlivosti vrátane diagnostických a liečebných postupov a potrebných
      zákrokov, ako aj o ich možných následkoch a rizikách.</p>
    <p>Potvrdzujem tiež, že som bol(a) poučený(á) o možnosti voľby navrhovaných postupov a o rizikách odmietnutia
      zdravotnej starostlivosti, a to zrozumiteľne, ohľaduplne, bez nátlaku, s možnosťou a dostatočným časom slobodne
      sa rozhodnúť.</p>
    <div class="signed">
      ${cells("40% 25% 25%", [html`v ${city}`, html`dňa ${date}`, html`čas ${time}`], "dated")}
      ${cells(
        "40% 40%",
        [
          html`podpis a&nbsp;pečiatka lekára`,
          "podpis osoby, ktorej sa poskytuje zdravotná starostlivosť (prípadne osoby ňou určenej alebo jej zákonného zástupcu)",
        ],
        "signatures",
      )}
    </div>`;
