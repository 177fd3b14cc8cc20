/** Wording of official forms that the record editor shows as a hint and the printed form bears. */

export const WORK_CATEGORIES =
  "§ 31 ods. 1 až 5 zákona č. 355/2007 Z. z. o ochrane, podpore a rozvoji verejného zdravia a o zmene a doplnení niektorých zákonov v znení neskorších predpisov.";

/**
 * In single quotes, as the text itself carries double quotes around the words to be written.
 */
export const NO_SPACE =
  'Pri nedostatku miesta uveďte tieto slová : "pozri príloha" a pokračujte na osobitnom liste.';

/**
 * The position is the group less one: index 0 holds the text of group 1, index 1 that of group 2.
 * `as const` makes this a read-only pair, so an index beyond it is a type error.
 */
export const DRIVER_GROUPS = [
  "Žiadatelia o udelenie vodičského oprávnenia skupiny AM, A1, A2, A, B1, B, BE a T a držitelia vodičského oprávnenia skupiny AM, A1, A2, A, B1, B, BE a T patria do skupiny 1.",
  "Žiadatelia o udelenie vodičského oprávnenia skupiny C1, C1E, C, CE, D1, D1E, D a DE a držitelia vodičského oprávnenia skupiny C1, C1E, C, CE, D1, D1E, D a DE patria do skupiny 2.",
] as const;

/**
 * Ends without punctuation because the next constant continues the sentence; a change here changes
 * both texts.
 */
export const ONLY_THE_HANDICAP = "Lekár vyplní len tie časti, ktoré sa týkajú zdravotného postihnutia";
export const ONLY_THE_PERSONS_HANDICAP = `${ONLY_THE_HANDICAP} fyzickej osoby, nevypisuje sa fyziologický nález`;

/**
 * One line of the form per entry, with its own dash in front and its punctuation behind. The last
 * one closes the list with a full stop, so an entry added after it needs the comma and the full
 * stop moved.
 */
export const INTERNAL_FINDINGS = [
  "– pri kardiologických ochoreniach funkčné štádium NYHA,",
  "– pri cievnych ochoreniach končatín funkčné štádium podľa Fontainea,",
  "– pri hypertenzii stupeň podľa WHO,",
  "– pri pľúcnych ochoreniach funkčné pľúcne vyšetrenie (spirometria),",
  "– pri zažívacích ochoreniach (sonografia, gastrofibroskopia, kolonoskopia a ďalšie),",
  "– pri reumatických ochoreniach séropozitivita, funkčné štádium,",
  "– pri diabete dokumentovať komplikácie (angiopatia, neuropatia, diabetická noha),",
  "– pri zmyslových ochoreniach korigovateľnosť, visus, perimeter, slovná alebo objektívna  audiometria,",
  "– pri psychiatrických ochoreniach priložiť odborný nález,",
  "– pri mentálnej retardácii psychologický nález s vyšetrením IQ,",
  "– pri urologických ochoreniach priložiť odborný nález,",
  "– pri gynekologických ochoreniach priložiť odborný nález,",
  "– pri onkologických ochoreniach priložiť odborný nález s onkomarkermi, TNM klasifikácia,",
  "– pri fenylketonúrii a podobných raritných ochoreniach priložiť odborný nález.",
];

/**
 * The letters "a)" and "b)" are part of the texts, so entries can't be reordered or inserted
 * without relettering. The array is shared by all who import it: sorting or changing it in place
 * would show everywhere.
 */
export const MOVEMENT_FINDINGS = [
  "a) popísať hybnosť v postihnutej časti s funkčným vyjadrením (goniometria v porovnaní s druhou stranou),",
  "b) priložiť ortopedický, neurologický, fyziatricko-rehabilitačný nález (FBLR nález), röntgenologický nález (RTg nález), elektromyografické vyšetrenie (EMG), elektroencefalografické vyšetrenie ( EEG), výsledok počítačovej tomografie (CT), nukleárnej magnetickej rezonancie (NMR), denzitometrické vyšetrenie, ak nie sú uvedené v priloženom odbornom náleze",
];
