/** Reports to both authorities that a patient was injured by an animal. */
import { buildAddress, postalAddress } from "../runtime/format.ts";
import {
  day,
  defineForm,
  entries,
  entry,
  html,
  type Insertable,
  signatureLine,
  tickBox,
} from "../runtime/index.ts";
import css from "./poranenie-zvieratom.css?inline";

/**
 * Writes two letters about one injury, each a sheet of its own, from the first
 * t-poranenie-zvieratom section. The three lists pair a field of that section with its printed
 * label, and boxes turns a list into a line of tick boxes. Passages common to both letters are
 * built once and inserted twice, so a change to one of them shows in both.
 */
const manners = [
  ["pohryzenie", "pohryzenie"],
  ["poskriabanie", "poškriabanie"],
  ["poslintanie", "poslintanie"],
  ["infekcny_material", "manipulácia s infekč. materiálom"],
] as const;
const places = [
  ["vlasata", "vlasatá časť hlavy"],
  ["tvar", "tvár"],
  ["krk", "krk"],
  ["trup", "trup"],
  ["brucho", "brucho"],
  ["predlaktie", "predlaktie"],
  ["rameno", "rameno"],
  ["predkolenie", "predkolenie"],
  ["stehno", "stehno"],
] as const;
/**
 * The keys must match the section's fields, whereas the labels are free to change. The const
 * assertion keeps the keys as exact names instead of widening them to plain strings.
 */
const states = [
  ["uhynulo", "uhynulo"],
  ["utratene", "bolo utratené"],
  ["zije", "žije"],
  ["nezistene", "nezistené"],
] as const;

const block = (...content: Insertable[]) => html`<div class="block">${content}</div>`;

defineForm({
  flow: true,
  css,
  needs: ["t-poranenie-zvieratom", "dekurz neobsahuje sekciu Hlásenie o poranení zvieraťom"],
  sheets({ data: { p, s, u } }, rec) {
    const report = rec.first("t-poranenie-zvieratom", "");
    const { name, pzs } = u.identity;
    // Stands under both letters as the date of signing, and in the first also as the day the
    // injury was notified to the RVPS.
    const date = day(s.time);
    // A box is ticked only when its field holds exactly "x"; an empty field or any other text
    // leaves it open. Several boxes of one list can be ticked, since each has its own field.
    const boxes = (list: typeof manners | typeof places | typeof states) =>
      html`<div>${list.map(([field, label]) => html`${tickBox(report.text(field) === "x", label)}&nbsp;&nbsp; `)}</div>`;
    // The field's type is taken from report.markup itself, so this helper accepts just what that
    // method accepts.
    const italic = (label: string, field: Parameters<typeof report.markup>[0]) =>
      entry(html`<i>${label}</i>`, report.markup(field));

    const injured = html`<h1>Vec: Hlásenie o poranení zvieraťom</h1>
      ${block(
        html`<b>Údaje o exponovanej osobe</b>`,
        entries("30%", [
          ["Meno a priezvisko:", html`${p.firstName} ${p.lastName}`],
          ["Rodné číslo:", p.rc],
          ["Adresa:", buildAddress(p)],
          ["Deň a hodina poranenia:", report.markup("datetime_poranenia")],
        ]),
      )}`;
    const kind = block(html`<b>Druh zvieraťa, ktoré poranenie spôsobilo:</b> ${report.markup("druh")}`);
    // Joins the animal's fate with its owner. The kind of animal stays separate because the second
    // letter puts colour, breed, size and marks between the two.
    const animal = html`${block(html`<b>Údaje o zvierati, ktoré spôsobilo zranenie:</b>`, boxes(states))}
      ${block(italic("Meno majiteľa zvieraťa:", "majitel_meno"), italic("Adresa majiteľa zvieraťa:", "majitel_adresa"))}`;
    const signed = html`<div class="signed">
      <div>Dňa <b>${date}</b><br><br>V <b>${pzs.city}</b></div>
      ${signatureLine("Ošetrenie vykonal:", name)}
    </div>`;

    // The first letter alone tells how and where the patient was hurt. The second alone describes
    // the animal's looks and gives the doctor's address and telephone, to which the result of the
    // animal's examination should go.
    return [
      html`<div>Titl.<br>RÚVZ so sídlom v ${report.markup("ruvz")}<br>odd. epidemiológie</div>
        ${injured}
        ${block(html`<b>Spôsob poranenia:</b>`, boxes(manners))}
        ${block(html`<b>Lokalizácia poranenia:</b>`, boxes(places))}
        ${kind}
        ${animal}
        ${block("Dátum nahlásenia poranenia na RVPS: ", html`<b>${date}</b>`)}
        ${signed}`,
      html`<div>Titl.<br>RVPS ${report.markup("rvps")}</div>
        ${injured}
        ${kind}
        ${block(italic("Farba:", "druh_farba"))}
        ${block(italic("Rasa:", "druh_rasa"))}
        ${block(italic("Veľkosť:", "druh_velkost"))}
        ${block(italic("Identifikačné znaky:", "druh_identifikacne_znaky"))}
        ${animal}
        ${block(
          "Meno a sídlo lekára, ktorý preberá ďalšiu starostlivosť a ktorému je potrebné oznámiť výsledok vyšetrenia zvieraťa + tel. č.:",
        )}
        ${block(html`<b>${name}</b>, ${postalAddress(pzs)}, ${pzs.tel}`)}
        ${signed}`,
    ];
  },
});
