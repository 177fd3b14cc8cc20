/** The official request, half a sheet, front and back. A practice may put a scan of its own here (`scan`). */
import { drawing } from "../runtime/drawing.ts";

/**
 * The form passes the same 210 by 148 to `blank`; change both together.
 */
const size = [210, 148] as const;
/**
 * Stands at the same spot on both sides.
 */
const title = ["Sprievodný list na ultrazvukové vyšetrenie", 60, 9, 5, "font-weight: bold"] as const;

/**
 * `official` in the form lays the values over this drawing by positions of its own, so a label
 * moved here needs its value moved there: "Meno a priezvisko:" stands at 22, 23 and the patient's
 * name at 50, 23.
 */
export const front = drawing({
  size,
  labels: [
    title,
    ["Meno a priezvisko:", 22, 23],
    ["Rodné číslo:", 112, 23],
    ["Poisťovňa:", 163, 23],
    ["Odosielajúci lekár:", 22, 30],
    ["Tel.:", 152, 30],
    ["Diagnóza podstatná pre vyšetrenie:", 22, 36],
    ["Anamnéza:", 22, 43],
    ["Požadované ultrazvukové vyšetrenie:", 22, 49.2, 2.4],
    ["Výsledky laboratórnych, resp. iných vyšetrení:", 22, 56],
    ["Výsledky predchádzajúcich ultrazvukových (resp. angio, ERCP, PTC, CT, RTG) vyšetrení:", 22, 71.5],
    ["Čo očakávate od ultrazvukového vyšetrenia:", 22, 109],
    ["Dátum:", 22, 122],
    ["pečiatka lekára", 148, 137],
  ],
  dotted: [
    [49, 26.6, 110],
    [127, 26.6, 161],
    [177, 26.6, 192],
    [62, 33.6, 150],
    [158, 33.6, 192],
    [72, 39.6, 192],
    [31, 125.6, 60],
    [128, 136, 190],
  ],
});

/** For the findings */
export const back = drawing({
  size,
  labels: [title],
  dotted: Array.from({ length: 14 }, (_, line) => [22, 27 + line * 8, 190] as const),
});
