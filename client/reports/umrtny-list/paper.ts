/** The official certificate, two pages. A practice may put scans of its own here (`scan`). */
import { drawing } from "../runtime/drawing.ts";

/** A word, and the line that strikes it out. */
type Word = readonly [text: string, left: number, top: number, width: number];

/** "sa povoľuje", "sa nepovoľuje": permitted strikes out the second one. */
export const permits: { readonly [field in "spopolnenie" | "prevoz"]: { yes: Word; no: Word } } = {
  spopolnenie: { yes: ["povoľuje", 33, 41, 10], no: ["nepovoľuje", 45, 41, 16] },
  prevoz: { yes: ["povoľuje", 35, 55.8, 10], no: ["nepovoľuje", 47, 55.8, 16] },
};

/** External causes in the order of their list. The second one goes on in the next line. */
export const externalCauses: readonly (readonly Word[])[] = [
  [["pracovný úraz", 22, 146.4, 17]],
  [
    ["náhodný", 39.5, 146.4, 10],
    ["úraz", 15, 150, 4.5],
  ],
  [["vraždu", 20.5, 150, 7.5]],
  [["samovraždu", 29, 150, 15]],
];

const size = [210, 297] as const;
/**
 * Font size of the minor labels on the second page, handed over as the fourth item of a label.
 */
const small = 2.2;
/**
 * The same border for both pages.
 */
const frame = [4, 4, 205, 293] as const;

/** Boxes for values of four millimetres, which begin there. */
const letters = (left: number, top: number, count: number, width = 6.2) =>
  [left - (width - 2.4) / 2, top - 0.5, width, 5.6, count] as const;
/**
 * Lifts the text by 1.3, because the top of a Word is the height of its striking line. This also
 * brings the word level with the label before it: 41 becomes 39.7, the top of "Pohreb spopolnením
 * sa", and 146.4 becomes 145.1, the top of "III. Išlo o".
 */
const throughTheMiddle = ([text, left, top, width]: Word) => [text, left, top - 1.3, width] as const;

/**
 * The combs repeat the left and top of the matching values in firstPage, so both have to be moved
 * together. letters(32, 126, 8) starts its boxes at 32 - (6.2 - 2.4) / 2 = 30.1 and 125.5, which
 * leaves a character 2.4 wide in the middle of each box. The counts follow the values: two digits
 * for the year and the month, eight for a date, ten for the number without its slash. The year and
 * the month use wider boxes of 7.4.
 */
export const first = drawing({
  size,
  boxes: [frame],
  combs: [
    letters(87, 34, 2, 7.4),
    letters(102, 34, 2, 7.4),
    letters(32, 126, 8),
    letters(7, 146, 8),
    letters(7, 162, 10),
    letters(7, 177, 1),
    letters(75, 188, 1),
  ],
  labels: [
    ["Úmrtný list", 85, 12, 6, "font-weight: bold"],
    ["Hlásenie pre ŠÚ SR", 138, 28.5],
    ["Rok, mesiac prehliadky", 55, 35],
    ["Úmrtie na nebezpečnú chorobu", 127, 34.5],
    ["Meno a priezvisko", 7, 85],
    ["Štát, okres a obec úmrtia (nájdenia mŕtvoly)", 92, 103.5],
    ["Čas úmrtia", 7, 110],
    ["Miesto úmrtia", 92, 119.5],
    ["Dátum úmrtia", 7, 121.5],
    ["Dátum narodenia", 7, 141.5],
    ["Miesto narodenia", 92, 147.5],
    ["Rodné číslo", 7, 157.5],
    ["Pohlavie", 112, 174.5],
    ["Pohlavie", 7, 172.5],
    ["Dosiahnuté vzdelanie", 48, 188.5],
    ["Zamestnávateľ/Zamestnanie", 7, 191],
    ["Štátne občianstvo", 90, 197],
    ["Okres", 76, 213.5],
    ["Obec", 76, 221.5],
    ["Národnosť", 8, 221.5],
    ["Ulica a číslo", 70, 229.5],
    ["Štát", 87, 238.5],
  ],
  dotted: [
    [167, 32, 185],
    [167, 38, 185],
    [26, 94.6, 185],
    [92, 156, 185],
    [7, 199, 88],
    [113, 200.5, 185],
    [87, 217, 185],
    [87, 225, 185],
    [8, 230, 68],
    [87, 233, 185],
    [109, 242, 185],
  ],
});

/**
 * The five combs at the right edge, 6 apart from 121 to 145, take the codes of the four diagnoses
 * and of the external cause. The words that can be struck out are drawn from permits and
 * externalCauses, the constants from which the form also takes its striking lines, so a word and
 * its line cannot drift apart. flat() is needed because a cause is a list of words, two of them
 * for the accident that goes on in the next line.
 */
export const second = drawing({
  size,
  boxes: [frame],
  combs: [
    letters(7, 104.5, 1),
    letters(30, 104.5, 10),
    letters(92, 104.5, 2),
    letters(118, 104.5, 1),
    letters(138.5, 104.5, 4),
    letters(163.3, 104.5, 1),
    ...[121, 127, 133, 139, 145].map((top) => letters(165, top, 5)),
  ],
  labels: [
    ["Pohreb spopolnením sa", 5, 39.7],
    ["V (mesto)", 8, 49.5, small],
    ["Dňa", 68, 49.5, small],
    ["Prevoz na pochovanie sa", 5, 54.5],
    ["V (mesto)", 8, 64.5, small],
    ["Dňa", 68, 64.5, small],
    ["Stav", 7, 100],
    ["Rodné číslo manžela(-ky)", 30, 100],
    ["Dĺžka života", 92, 100],
    ["Kde", 118, 100],
    ["Hmotnosť (g)", 138.5, 100],
    ["Otec manželom matky", 163, 100],
    ["Príčina smrti podľa klinického nálezu", 5, 113, 2.8, "font-weight: bold"],
    ["I. a) choroba (stav), ktorá priamo", 5, 119.5, small],
    ["privodila smrť", 5, 122, small],
    ["b) predchádzajúce príčiny", 7, 127, small],
    ["c) prvotná príčina", 7, 133, small],
    ["II. iné závažné chorobné stavy", 5, 139, small],
    ["III. Išlo o", 5, 145.1],
    ["Miesto prehliadky", 5, 158.5],
    ["Deň, mesiac, rok a hodina prehliadky", 65, 158.5],
    ["Návrh prehliadajúceho lekára", 5, 180],
    ["Odtlačok pečiatky a podpis lekára", 125, 222],
  ],
  dotted: [
    [8, 49, 64],
    [68, 49, 100],
    [8, 64, 64],
    [68, 64, 100],
    [5, 167, 62],
    [65, 167, 120],
    [115, 221, 185],
  ],
  choices: [...Object.values(permits).flatMap(({ yes, no }) => [yes, no]), ...externalCauses.flat()].map(
    throughTheMiddle,
  ),
});
