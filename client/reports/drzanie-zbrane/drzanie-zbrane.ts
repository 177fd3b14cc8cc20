/** The opinion whether somebody may hold a firearm, on a card. */
import { practiceAddress } from "../runtime/format.ts";
import { blank, day, defineForm, html, type Insertable, limited, struckUnless } from "../runtime/index.ts";
import css from "./drzanie-zbrane.css?inline";

/**
 * Fills one card from three sources: the doctor and provider in u.identity, the patient in p, and
 * the opinion section of the record. The row helper pairs a label with its value and hands both to
 * limited with a height of their own, and the rows together make up the upper panel. The lower
 * panel prints the verdict, whose two words get opposite conditions, so they are not treated
 * alike.
 */
const row = (height: number, label: string, value: Insertable) =>
  limited(height, html`<label>${label}</label> <b>${value}</b>`);

// The page less its margins, 105 - 2 × 5 by 148 - 2 × 5, gives the 95 by 138 passed to blank
// below, so these numbers have to change together.
defineForm({
  page: [105, 148],
  margin: 5,
  css,
  needs: ["t-drzanie-zbrane", "dekurz neobsahuje preukaz pre držanie zbrane"],
  sheets({ data: { p, u } }, rec) {
    const opinion = rec.first("t-drzanie-zbrane", "");
    const { name, pzs } = u.identity;
    const { address, city, postcode } = p;
    // Without a verdict nobody may carry a weapon.
    const isFit = opinion.choice("sposobily") === "1";
    // An empty birth number gives way to the birth date. A residence written in the opinion wins
    // over the patient's address; otherwise the comma is printed just when there is a street, as
    // in "Lipová 1, Zvolen 96001" against "Zvolen 96001".
    return [
      blank(
        95,
        138,
        html`<div class="panel">
            <h1>Lekársky posudok o zdravotnej spôsobilosti<br>na držanie alebo nosenie strelnej zbrane a streliva</h1>
            ${row(6.8, "Meno a priezvisko posudzujúceho lekára:", html`<span class="whole">${name}</span>`)}
            ${row(
              6.8,
              "Názov alebo obchodné meno poskytovateľa zdravotnej starostlivosti:",
              html`<span class="whole">${pzs.name}</span>`,
            )}
            ${row(
              10.2,
              "miesto prevádzkovania zdravotníckeho zariadenia/sídlo poskytovateľa zdravotnej starostlivosti:",
              html`<br>${practiceAddress(pzs)}`,
            )}
            ${row(3.5, "IČO:", pzs.ico)}
            ${row(4.5, "Evidenčné číslo posudku:", html`<span class="number">${opinion.markup("EC")}</span>`)}
            ${row(3.5, "Meno a priezvisko:", html`${p.firstName} ${p.lastName}`)}
            ${row(3.5, "Rodné číslo alebo dátum narodenia:", p.rc || day(p.birthDate))}
            ${row(
              6.8,
              "Miesto pobytu:",
              opinion.text("pobyt")
                ? opinion.markup("pobyt")
                : html`${address && `${address}, `}${city} ${postcode}`,
            )}
          </div>
          <div class="panel">
            <div>Menovaný bol posúdený s týmto záverom:</div>
            <div>
              Je zdravotne ${struckUnless(isFit, "spôsobilý")} / ${struckUnless(!isFit, "nespôsobilý")}<br>
              na držanie alebo nosenie strelnej zbrane a streliva.
            </div>
            <div class="issued"><span>${pzs.city}</span><span>dňa ${opinion.markup("datum")}</span></div>
          </div>`,
      ),
    ];
  },
});
