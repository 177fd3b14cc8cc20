/** Scores the patient's risk of a stroke. */
import { findingStyles } from "../runtime/finding.ts";
import { sum } from "../runtime/format.ts";
import { day, defineForm, filled, html, patientNumber, tickBox } from "../runtime/index.ts";
import css from "./stratifikacia-cmp.css?inline";

const alsoTreated = "(aj v anamnéze a v liečbe)";
/**
 * Shared by the four items that have a single answer worth one point; a change here changes all
 * four.
 */
const yes = [["áno", "1 bod", 1]] as const;

/**
 * Each item is the field of the record, the printed name, a note that may be empty, and the
 * options as answer, printed points and points as a number. The highest options add up to
 * 2+1+1+1+2+1+1 = 9, the maximum that is written as plain text under the table. Within an item the
 * points must differ, because the tick is found by comparing points.
 */
const items = [
  [
    "vek",
    "1. Vek",
    "",
    [
      [">=75 rokov", "2 body", 2],
      [">=65 rokov", "1 bod", 1],
      ["<=64 rokov", "0 bodov", 0],
    ],
  ],
  [
    "pohlavie",
    "2. Pohlavie",
    "",
    [
      ["žena", "1 bod", 1],
      ["muž", "0 bodov", 0],
    ],
  ],
  ["hypertenzia", "3. Hypertenzia", alsoTreated, yes],
  ["diabet", "4. Diabetik", "", yes],
  ["prekonana_cmp", "5. Prekonaná cievna mozgová príhoda", "", [["áno", "2 body", 2]]],
  ["srdcove_zlyhavanie", "6. Srdcové zlyhávanie", alsoTreated, yes],
  ["ateroskleroza", "7. Ateroskléria iných tepien", "(srdce, končatiny,aorta)", yes],
] as const;

defineForm({
  flow: true,
  css: findingStyles + css,
  needs: ["t-stratifikacia-cmp", "dekurz neobsahuje stratifikáciu CMP"],
  sheets({ data: { p, s } }, rec) {
    const answers = rec.first("t-stratifikacia-cmp", "");
    // The record stores the points themselves, not the position of the option: "2" for the age
    // gives 2. Whatever is not a number becomes 0, so the total cannot turn into NaN. A woman of
    // 75 with hypertension and nothing else gets 2+1+1 = 4.
    const pointsFor = (field: (typeof items)[number][0]) => Number(answers.choice(field)) || 0;
    const row = (label: string, value: string | undefined) =>
      html`<p class="row">${label} ${filled(value, "")}</p>`;
    return [
      html`<h1>Stratifikácia CMP</h1>
        <h2>Cieľ: včas diagnostikovať a zhodnotiť riziko cievnej mozgovej príhody</h2>
        <p class="task">Ak všeobecný lekár zití, že pacient má arytmiu srdca, následne spracuje krátky rizikový dotazník a pridelí adekvátny počet bodov</p>
        ${row("Priezvisko a meno:", `${p.firstName ?? ""} ${p.lastName ?? ""}`)}
        ${row("Rodné číslo:", patientNumber(p))}
        ${row("Dátum:", day(s.time))}
        <table>
          ${items.map(
            ([field, name, note, options]) =>
              html`<tr>
                <td><b>${name}</b>${note && html`<br>${note}`}</td>
                <td>${options.map(([answer]) => html`<div>${answer}</div>`)}</td>
                <td>${options.map(([, points]) => html`<div>${points}</div>`)}</td>
                <td>${options.map(([, , points]) => html`<div>${tickBox(points === pointsFor(field), "")}</div>`)}</td>
              </tr>`,
          )}
        </table>
        <div class="total">
          <b>Celkový možný počet bodov je 9</b>
          <div>SPOLU <b>${sum(items.map(([field]) => pointsFor(field)))}</b></div>
        </div>`,
    ];
  },
});
