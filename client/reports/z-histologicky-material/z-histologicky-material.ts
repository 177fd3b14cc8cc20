/** The letter that goes with a tissue sample. */
import { dateSlovak, timeSlovak } from "../../../shared/time-helper.ts";
import { defineForm, html, type Insertable, isOn, patientNumber } from "../runtime/index.ts";
import css from "./z-histologicky-material.css?inline";

/**
 * A table with one row for each pair. The row and its label stay even where the value is missing
 * or `false`, so the letter has the same lines whatever is filled in.
 */
const block = (...rows: [label: string, value: Insertable][]) =>
  html`<table>${rows.map(([label, value]) => html`<tr><th>${label}</th><td>${value}</td></tr>`)}</table>`;

defineForm({
  margin: 5,
  flow: true,
  css,
  needs: ["z-histologicky-material", "dekurz neobsahuje sekciu z-histologicky-material"],
  ignoresOffset: true,
  // One letter from the first section of the record; further sections of the same name are not
  // printed.
  sheets({ data: { p, s, u, odosielatel } }, rec) {
    const letter = rec.first("z-histologicky-material", "");
    const { identity } = u;
    const { pzs } = identity;
    // The option works in the negative: switched on, it leaves out the doctor, the workplace, the
    // representative, the time of sending and the name under the dashes. Their labels stay.
    const isNamed = !isOn(odosielatel);
    // The date written in the section goes first, and the time of the record stands in for a
    // missing one. If both are missing, the check of `sent` below keeps the formatting functions
    // from being called without a time.
    const sent = letter.date("odoslane") ?? s.time;
    return [
      html`<h4>Sprievodný list k zásielke histologického materiálu</h4>
        ${block(
          ["Odosielateľ: ", isNamed && html`${identity.name} (${identity.code})`],
          ["", isNamed && html`${pzs.name} (${pzs.code})`],
          ["Odborný zástupca:", isNamed && pzs.odborny_zastupca_name],
        )}
        ${block(
          ["Meno a priezvisko:", html`${p.firstName} ${p.lastName}`],
          ["Rodné číslo:", patientNumber(p)],
          ["Adresa:", [p.address, p.city, p.country].join(", ")],
          ["Zdravotná poisťovňa:", p.billTo],
        )}
        ${block(
          ["Predošlé ožarovanie:", letter.markup("pred_ozarovanie")],
          ["Trvanie chroby:", letter.markup("trvanie")],
          ["Predošlé hist. vyšetrenie:", letter.markup("pred_vysetrenie")],
          ["Fixačná tekutina:", letter.markup("fixacia")],
          ["Čislo dg.:", letter.id("dg")],
          ["Klinická diagnóza:", letter.markup("dg_text")],
          ["Predmet vyšetrenia a lokalizácia:", letter.markup("predmet")],
          ["Odoslané dňa:", isNamed && sent && `${dateSlovak(sent)} ${timeSlovak(sent)}`],
        )}
        ${block(["", html`${"-".repeat(34)}<br>${isNamed && identity.name}`])}`,
    ];
  },
});
