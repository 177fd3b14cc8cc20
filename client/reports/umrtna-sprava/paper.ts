/** The official report. A practice may put a scan of its own here (`scan`). */
import { drawing } from "../runtime/drawing.ts";
import { findings, lists, signs } from "./places.ts";

/**
 * Collects both words of each finding, the words of the lists and those of the signs, where the
 * rest pattern also takes a text split over two lines. The form strikes words out of the same
 * tables, so a position changed in places.ts moves the printed word and its line together.
 */
const words = [
  ...findings.flatMap(([, yes, no]) => [yes, no]),
  ...lists.flatMap(([, , words]) => words),
  ...signs.flatMap(([, , ...words]) => words),
];

/**
 * The top of a word in places.ts is the height of its striking line, not of its letters. A word
 * with top 79 therefore gets a box from 77.1 that is 3.6 high, which puts 79 almost exactly at its
 * centre, 78.9.
 */
export const paper = drawing({
  size: [210, 297],
  boxes: [[4, 4, 205, 293]],
  labels: [
    ["Správa o prehliadke mŕtveho tela", 62, 18, 5, "font-weight: bold"],
    ["Meno a priezvisko", 24, 35.5],
    ["Rodné číslo", 119, 35.5],
    ["Bydlisko", 24, 40.5],
    ["Anamnéza a okolnosti smrti", 24, 46.5],
    ["Polícia", 24, 72.5],
    ["Útvar", 84, 76.5],
    ["Meno", 84, 81.5],
    ["Kontakt", 134, 81.5],
    ["Popis miesta nálezu mŕtvoly", 24, 87],
    ["Predmety nájdené pri mŕtvole", 24, 107.5],
    ["Odoslané na pitvu", 24, 122.5],
    ["Odovzdané (komu)", 100, 122.5],
    ["Popis šatstva, obsah vreciek", 24, 127.5],
    ["Cennosti", 24, 143.5],
    ["Odovzdané (komu)", 100, 143.5],
    ["Posmrtné škvrny", 24, 149.5],
    ["Farba", 65, 154],
    ["Lokalizácia", 119, 154],
    ["Vzhľad", 65, 159],
    ["Vytlačiteľnosť", 65, 163.5],
    ["Posmrtná stuhnutosť", 24, 170.5],
    ["Žuvacie svalstvo", 65, 175],
    ["Horné končatiny", 65, 179.5],
    ["Dolné končatiny", 65, 184],
    ["Hnilobné zmeny", 24, 191],
    ["Známky zranenia", 24, 216],
    ["Stručný popis", 24, 225, 2.4],
    ["Miesto a čas prehliadky", 24, 235.5],
    ["Príčina smrti", 24, 241],
    ["Prehliadajúci lekár", 24, 247],
    ["Odtlačok pečiatky a podpis lekára", 125, 276],
  ],
  dotted: [
    [57, 39, 118],
    [134, 39, 186],
    [40, 44, 186],
    [95, 80, 186],
    [95, 85, 133],
    [145, 85, 186],
    [125, 126, 186],
    [38, 147, 99],
    [125, 147, 186],
    [75, 157.5, 118],
    [135, 157.5, 186],
    [115, 275, 186],
  ],
  // The line runs through the middle of the letters.
  choices: words.map(([text, left, top, width]) => [text, left, top - 1.9, width, 3.6] as const),
});
