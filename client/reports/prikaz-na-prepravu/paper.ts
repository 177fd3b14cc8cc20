/**
 * The official order, front and back, with its frame where every printer still prints. A practice may put a scan of its
 * own here (`scan`).
 */
import { drawing } from "../runtime/drawing.ts";
import { fullPaper, words } from "./places.ts";

/**
 * Front and back share this heading, so a change here moves it on both. With `as const` it stays a
 * tuple of text, left, top, size and style.
 */
const title = ["PRÍKAZ NA DOPRAVU OSOBY ZO ZDRAVOTNÝCH DÔVODOV", 10, 3, 3.4, "font-weight: bold"] as const;
const small = 2.4;

/**
 * Labels and dotted lines go by the same coordinates as `fullPaper`, since the form lays the
 * values over this drawing. The name, for one, goes to 43, 10, between its label at 5.5 and the
 * end of the dots at 119, so a label that moves needs its row moved too.
 */
export const front = drawing({
  size: [123, 81.8],
  boxes: [[4.5, 1, 122, 80.8]],
  labels: [
    title,
    ["Meno a priezvisko", 5.5, 10],
    ["Rodné číslo", 5.5, 14],
    ["Poisťovňa", 97, 14],
    ["Bydlisko", 5.5, 18],
    ["Deň, hodina a miesto pristavenia vozidla", 5.5, 22],
    ["Diagnóza", 5.5, 27],
    ["osoba je", 39.5, 27],
    ["Odôvodnenie dopravy sprievodcu", 5.5, 31],
    ["doprava z", 5.5, 35],
    ["do", 66, 35],
    ["Druh vozidla:", 5.5, 39.6, small],
    ["Typ prevozu (v zmysle zmluvy)", 5.5, 44],
    ["Z dôvodu (uviesť slovné odôvodnenie)", 5.5, 48],
    ["Dátum", 5.5, 64],
    ["pečiatka lekára", 84, 76],
  ],
  choices: Object.entries(words).map(([mark, [text, width]]) => {
    // Taking the position from `fullPaper` puts a printed word exactly under the cross that may
    // strike it out: "sediaca" stands at 65, 27 and is 9 wide. The fallback satisfies the type of
    // `find`, as each key of `words` has its row.
    const [, left, top] = fullPaper.find(([key]) => key === mark) ?? [mark, 0, 0];
    return [text, left, top, width] as const;
  }),
  dotted: [
    [42, 13.2, 119],
    [42, 17.2, 95],
    [110, 17.2, 119],
    [19, 21.2, 119],
    [57, 25.2, 119],
    [22, 30.2, 38],
    [49, 34.2, 119],
    [19, 38.2, 65],
    [70, 38.2, 119],
    [47, 47.2, 119],
    [5.5, 55.2, 119],
    [5.5, 58.2, 119],
    [17, 67.2, 45],
    [70, 75.5, 119],
  ],
});

/** For the driver's notes */
export const back = drawing({
  size: [122.5, 79.6],
  boxes: [[4.5, 1, 121.5, 78.6]],
  labels: [title],
  dotted: Array.from({ length: 8 }, (_, line) => [5.5, 16 + line * 8, 118] as const),
});
