/** The boxes of the request for a bacteriological examination. */
import { getAge } from "../../../shared/time-helper.ts";
import { day, defineForm, html, patientNumber, place } from "../runtime/index.ts";
import css from "./bakteriologia.css?inline";

/**
 * Diagnosis and material wrap within 80mm in small lines of 3.5mm, so a long text grows downwards
 * instead of running out to the right.
 */
const narrow = "font-size: 3.3mm; line-height: 3.5mm; width: 80mm; white-space: normal";
/**
 * Shared by antibiotics and notes. Antibiotics adds an indent, so its first line starts 40mm in
 * and the following lines return to the left edge.
 */
const area = "width: 90mm; line-height: 4mm; letter-spacing: 0.2mm; white-space: normal";

defineForm({
  margin: 5,
  css,
  needs: ["z-bakteriologicke-vysetrenie", "dekurz neobsahuje sekciu z-bakteriologicke-vysetrenie"],
  sheets({ data: { p, s } }, rec) {
    const request = rec.first("z-bakteriologicke-vysetrenie", "");
    // Boxes and values are joined by name, so a box that is added or renamed here needs the same
    // key in the object below. Without a birth date the age is 0 and getAge is not called.
    const values = place(
      [
        ["name", 28, 19],
        ["age", 83, 19],
        ["rc", 25, 29.5],
        ["insurer", 83, 29],
        ["city", 22, 37],
        ["diagnosis", 22, 44, narrow],
        ["material", 20, 51, narrow],
        ["antibiotics", 5, 58.5, `${area}; text-indent: 40mm`],
        ["notes", 5, 106, area],
        ["date", 18, 153],
      ],
      {
        name: html`${p.firstName} ${p.lastName}`,
        age: p.birthDate ? getAge(p.birthDate) : 0,
        rc: patientNumber(p),
        insurer: p.billTo,
        city: p.city,
        diagnosis: rec.first("vd", "").markup("id"),
        material: request.markup("material"),
        antibiotics: request.markup("atb"),
        notes: request.markup("comment"),
        date: day(s.time),
      },
    );
    return [html`<div class="request">${values}</div>`];
  },
});
