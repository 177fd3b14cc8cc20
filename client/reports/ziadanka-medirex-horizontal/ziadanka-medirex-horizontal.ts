/** Medirex's request with lying stickers, on which the patient is named, too. */
import { defineForm, html, patientNumber, place, spaced } from "../runtime/index.ts";
import { medirexPaper, medirexValues } from "../runtime/medirex.ts";
import css from "./ziadanka-medirex-horizontal.css?inline";

const box = spaced(1.7);
const dg = spaced(1.9);
/**
 * The result of spaced is CSS text, so further declarations can be joined to it after a semicolon.
 */
const date = `${spaced(2.4)}; font: 11px Arial, sans-serif`;

// The css property has to follow the spread and repeat medirexPaper.css, since a later property
// replaces an earlier one of the same name.
defineForm({
  ...medirexPaper,
  css: medirexPaper.css + css,
  sheets(job, rec) {
    const { p, offsetLeftBarcode, offsetTopBarcode } = job.data;
    // Its length sets the font size: 20 characters give 10px, 25 give 8px, and an empty number
    // gives Infinity, which Math.min brings back to 10.
    const number = patientNumber(p);
    // Twenty letters have room, and a longer code gets smaller: cut, it would be another one.
    const size = Math.min(10, 200 / number.length);
    const sticker = html`<div><p>${p.lastName} ${p.firstName}</p><span style="font-size: ${size}px">${number}</span></div>`;
    // The offset moves the row of stickers in millimetres: "2.5" gives 11.5, and a missing or
    // unreadable one becomes NaN and then 0, which leaves 9.
    const left = 9 + (Number(offsetLeftBarcode) || 0);
    const top = 265.5 + (Number(offsetTopBarcode) || 0);
    return [
      html`${place(
        [
          ["rc", 20, 21, box],
          ["code", 20, 21],
          ["lastName", 20, 27, box],
          ["firstName", 20, 33, box],
          ["address", 20, 39],
          ["firstDg", 114, 21, dg],
          ["secondDg", 114, 27, dg],
          ["date", 108, 38, date],
          ["date", 108, 50, date],
          ["insurer", 118, 45, spaced(2)],
          ["practice", 164, 21, box],
          ["doctor", 171, 27, box],
          ["recommendingPractice", 164, 33, box],
          ["recommendingDoctor", 171, 39, box],
        ],
        medirexValues(job, rec),
      )}
      <div class="stickers" style="left: ${left}mm; top: ${top}mm">
        ${Array.from({ length: 5 }, () => sticker)}
      </div>`,
    ];
  },
});
