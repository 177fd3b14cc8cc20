/** Certifies that somebody is fit to drive, on a whole page. */
import { practiceAddress } from "../runtime/format.ts";
import { day, defineForm, entry, html, type Markup } from "../runtime/index.ts";
import { driverGroups, licenceGroups } from "../runtime/licence.ts";
import css from "./sposobilost-vodica-a4.css?inline";

/**
 * The order is that of the table's columns. The names are compared as they are written here,
 * capitals included, so a group spelled otherwise counts as unknown.
 */
const GROUPS = "AM A1 A2 A B1 B BE C1 C1E C CE D1 D1E D DE T".split(" ");

/**
 * The drawing is one unit wide and high, and `preserveAspectRatio="none"` lets it stretch to
 * whatever box it gets, so both diagonals run from corner to corner even in a cell that isn't
 * square.
 */
const cross = html`<svg viewBox="0 0 1 1" preserveAspectRatio="none"><path d="M0 0 1 1M1 0 0 1"/></svg>`;

/** Crosses out the groups that are not in the list. One that says something else, too, is left to the doctor. */
function groupTable(list: string): Markup {
  const named = licenceGroups(list);
  // The length has to be asked first: `every` is true for an empty array, and an empty field would
  // then cross out all the groups. One unknown name is enough to make this false.
  const isList = named.length > 0 && named.every((group) => GROUPS.includes(group));
  // If `named` holds B and BE, the other fourteen groups are crossed out. If it holds B and a word
  // that isn't in `GROUPS`, nothing is crossed and each group stays bold.
  const isCrossed = (group: string) => isList && !named.includes(group);
  return html`<table class="groups">
    <tr>${GROUPS.map((group) =>
      isCrossed(group) ? html`<td class="crossed">${group}${cross}</td>` : html`<td><b>${group}</b></td>`,
    )}</tr>
  </table>`;
}

defineForm({
  flow: true,
  css,
  needs: ["t-sposobilost-vodica", "dekurz neobsahuje doklad o spôsobilosti vodica"],
  sheets({ data: { p, u } }, rec) {
    // No default is given, so a field that is absent prints as empty and marks the record as
    // incomplete, for somebody to look at before it goes out.
    const certificate = rec.first("t-sposobilost-vodica");
    const { name, pzs } = u.identity;
    // Decides which of the two paragraphs under a) gets the class `struck`: the one whose number
    // isn't in here. With only "2" found, item 1 is struck; with neither, both are.
    const groups = driverGroups(certificate.text("posudzovany"));
    // All three results are printed, each with its own field, and none is struck; the one that
    // applies is told by the groups behind it. The type of `field` is taken from the reader's own
    // `markup`, so it follows the field names which that section allows.
    const result = (number: string, lead: string, field: Parameters<typeof certificate.markup>[0]) =>
      html`<div class="item">${number} <b>${lead}</b> na vedenie motorových vozidiel skupiny: <b>${certificate.markup(field)}</b></div>`;
    // A single sheet. The two group tables are read with `text`, since the names have to be
    // compared, while the results, the number and the dates go through `markup` and keep the
    // doctor's formatting.
    return [
      html`<header>
          <h1><span class="capitals">Doklad o zdravotnej spôsobilosti</span><br>
            žiadateľa o udelenie vodičského oprávnenia/vodiča,<br>
            ktorý sa podrobuje preskúmaniu zdravotnej spôsobilosti</h1>
          <h1>I.</h1>
        </header>
        <main>
          <div class="framed issuer">
            <div>
              Meno a priezvisko, adresa (sídlo) posudzujúceho lekára<br>
              (aj vo forme pečiatky, ak táto obsahuje požadovane údaje)<br>
              <b>${name}<br>${practiceAddress(pzs)}</b>
            </div>
            <div>Evidenčné číslo:<br><b>${certificate.markup("EC")}</b></div>
          </div>
          ${entry("Meno a priezvisko posudzovanej osoby:", html`${p.firstName} ${p.lastName}`)}
          ${entry("Dátum narodenia posudzovanej osoby:", day(p.birthDate))}
          <div>Skupiny vodičských oprávnení, ktorých je posudzovaná osoba držiteľom:</div>
          ${groupTable(certificate.text("drzitel_opravnenia_skupiny"))}
          <div>Skupiny vodičských oprávnení, o ktorých udelenie posudzovaná osoba žiada:</div>
          ${groupTable(certificate.text("ziadana_skupina"))}
          <div class="framed">
            <h2>ZÁVER</h2>
            <div>a) menovaný bol posudzovaný</div>
            <div class="item ${!groups.includes("1") && "struck"}">1. podľa § 87 ods. 7 písm. a) zákona č. 8/2009 Z. z.
              (vodičské oprávnenie skupiny AM, A1, A2, A, B1, B, BE a T) ako vodič <b>skupiny 1*</b></div>
            <div class="item ${!groups.includes("2") && "struck"}">2. podľa § 87 ods. 7 písm. b) zákona č. 8/2009 Z. z.
              (vodičské oprávnenie skupiny C1, C1E, C, CE, D1, D1E, D a DE ako vodič <b>skupiny 2*</b></div>
            <div>b) s týmto výsledkom:</div>
            ${result("1.", "spôsobilý bez obmedzenia", "sposobily")}
            ${result("2.", "nespôsobilý", "nesposobily")}
            ${result("3.", "spôsobilý s podmienkou", "obmedzene_sposobily")}
            ${entry("Dátum uplynutia platnosti dokladu, ak je zdravotná spôsobilosť osoby podmienená:", certificate.markup("platny"))}
            <div class="signed">
              ${entry("Miesto a dátum vykonania lekárskej prehliadky:", html`${pzs.city}, ${certificate.markup("datum")}`)}
              <div>Odtlačok pečiatky a podpis posudzujúceho lekára:</div>
            </div>
          </div>
          <div class="note">*Nehodiace sa prečiarknuť</div>
        </main>`,
    ];
  },
});
