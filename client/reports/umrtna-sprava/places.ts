/** Where the report on a dead body has its fields, and the words of which some are struck out. Millimetres. */
import type { FieldOf } from "../../../shared/types/record.ts";

type Field = FieldOf<"u-umrtie">;
/** Text of the paper, and the line that strikes it out. */
export type Word = readonly [text: string, left: number, top: number, width: number];

/** A finding is there or not: with the first answer the second word is struck out, otherwise the first one. */
export const findings: readonly (readonly [field: Field, yes: Word, no: Word, name: string])[] = [
  ["policia", ["prítomná", 23, 79, 17], ["neprítomná", 41, 79, 20], "Polícia"],
  ["odoslane_pitva", ["áno", 53, 124, 5], ["nie", 63, 124, 5], "Odoslané na pitvu"],
  ["posmrtne_skvrny", ["prítomné", 23, 155.5, 17], ["neprítomné", 41, 155.5, 20], "Posmrtné škvrny"],
  ["posmrtna_stuhnutost", ["prítomná", 23, 176.5, 17], ["neprítomná", 41, 176.5, 20], "Posmrtná stuhnutosť"],
  ["hnilobne_zmeny", ["prítomné", 23, 197, 17], ["neprítomné", 41, 197, 20], "Hnilobné zmeny"],
  ["znamky_zranenia", ["prítomné", 23, 222, 17], ["neprítomné", 41, 222, 20], "Známky zranenia"],
];

const rigor = (top: number): Word[] => [
  ["slabo vyvinutá", 95, top, 24],
  ["plne vyvinutá", 121, top, 24],
  ["vymiznutá", 147, top, 18],
];

/** Of a finding that is there: all words but the chosen one are struck out. */
export const lists: readonly (readonly [finding: Field, field: Field, words: readonly Word[]])[] = [
  [
    "posmrtne_skvrny",
    "posmrtne_skvrny_vzhlad",
    [
      ["ostrovčekovité", 89, 160.5, 24],
      ["začínajú splývať", 116, 160.5, 27],
      ["difúzne splývajú", 146, 160.5, 27],
    ],
  ],
  [
    "posmrtne_skvrny",
    "posmrtne_skvrny_vytlacitelnost",
    [
      ["ľahko", 89, 165, 10],
      ["ťažšie", 102, 165, 10],
      ["veľmi ťažko", 116, 165, 21],
      ["nevytlačiteľné", 139, 165, 27],
    ],
  ],
  ["posmrtna_stuhnutost", "posmrtna_stuhnutost_zuvacie", rigor(176.5)],
  ["posmrtna_stuhnutost", "posmrtna_stuhnutost_horne", rigor(181)],
  ["posmrtna_stuhnutost", "posmrtna_stuhnutost_dolne", rigor(185.5)],
];

const regions = (top: number) =>
  [
    ["hlava", ["hlava", 65, top, 10]],
    ["krk", ["krk", 77, top, 7]],
    ["hrudnik", ["hrudník", 87, top, 11]],
    ["brucho", ["brucho", 103, top, 11]],
    ["chrbat", ["chrbát", 118, top, 11]],
    ["HK", ["HK", 132, top, 6]],
    ["DK", ["DK", 142, top, 6]],
  ] as const;

/** Of a finding that is there: what was not crossed is struck out. A long text has two lines. */
export const signs: readonly (readonly [finding: Field, field: Field, ...words: Word[]])[] = [
  ...regions(197).map(([item, word]) => ["hnilobne_zmeny", `hnilobne_zmeny_${item}`, word] as const),
  ["hnilobne_zmeny", "hnilobne_zmeny_zelene_sfarbenie_koze", ["zelené sfarbenie kože", 65, 201.5, 37]],
  ["hnilobne_zmeny", "hnilobne_zmeny_vyznacena_cievna_kresba", ["vyznačená cievna kresba", 103, 201.5, 39]],
  ["hnilobne_zmeny", "hnilobne_zmeny_pluzgiere", ["pľuzgiere", 146, 201.5, 19]],
  ["hnilobne_zmeny", "hnilobne_zmeny_odlucovanie_pokozky", ["odlučovanie pokožky", 23, 206, 38]],
  [
    "hnilobne_zmeny",
    "hnilobne_zmeny_vytok_hnilobnej_tekutiny",
    ["výtok hnilobnej tekutiny z\u00a0úst a\u00a0nosa", 66, 206, 68],
  ],
  [
    "hnilobne_zmeny",
    "hnilobne_zmeny_uvonovanie_vlasov",
    ["uvoľňovanie vlasov,", 139, 206, 33],
    ["ochlpenia, nechtov", 23, 211, 30],
  ],
  ["hnilobne_zmeny", "hnilobne_zmeny_pritomnost_vajicok", ["prítomnosť vajíčok, lariev hmyzu", 58, 211, 52]],
  ["hnilobne_zmeny", "hnilobne_zmeny_mumifikacia", ["mumifikácia", 114, 211, 19]],
  ["hnilobne_zmeny", "hnilobne_zmeny_zmydlovatenie", ["zmydlovatenie", 138, 211, 25]],
  ...regions(222).map(([item, word]) => ["znamky_zranenia", `znamky_zranenia_${item}`, word] as const),
];
