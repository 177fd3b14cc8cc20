import { normalizePhoneNumber } from "../../shared/clever-utils.ts";
import { removeAccents } from "../../shared/remove-accents.ts";

/** Names and queries meet without diacritics and case. */
export const fold = (text: string): string => removeAccents(text).toLowerCase();

/** Codes are also typed without their dots, slashes and blanks: "J45.0" and "j450", "841 01" and "84101". */
export const foldCode = (text: string): string => fold(text).replace(/[./\s]/g, "");

/** Each keyboard has another one, and many names come without theirs: "O'Neil", "Mar’jana", "L'ubica". */
const APOSTROPHES = /(?<=\p{L})['’ʼ`´](?=\p{L})/gu;

/** A typed word as words of items are kept: without the punctuation around it and with a decimal point. */
export const foldWord = (text: string): string =>
  fold(text)
    .replace(APOSTROPHES, "")
    .replace(/(\d),(?=\d)/g, "$1.")
    .replace(/^[^\p{L}\p{N}]+|[^\p{L}\p{N}]+$/gu, "");

/** The words of a text, those with a hyphen, an apostrophe or the like also in their parts. */
export function wordsOf(text: string): string[] {
  return text.split(/\s+/).flatMap((typed) => {
    const word = foldWord(typed);
    const [, ...behind] = typed.split(APOSTROPHES);
    const own = /^[a-z0-9]*$/.test(word) ? [] : (word.match(/[\p{L}\p{N}]+(?:(?<=\d)\.\d+)*/gu) ?? []);
    return word ? [word, ...own, ...behind.flatMap(wordsOf)] : [];
  });
}

/** Hints that name an item itself. */
export const codeHints: readonly string[] = ["kod", "rc", "psc"];

/** The values of a hint in the form in which they are compared. */
export function foldHint(hint: string, value: string): string {
  if (hint === "tel") return normalizePhoneNumber(value);
  return codeHints.includes(hint) ? foldCode(value) : fold(value).trim();
}

const ownPlaces: [letter: RegExp, place: string][] = [
  [/ä/g, "a~"],
  [/č/g, "c~"],
  [/ch/g, "h~"],
  [/ô/g, "o~"],
  [/ř/g, "r~"],
  [/š/g, "s~"],
  [/ž/g, "z~"],
];

/** A text by whose plain comparison names stand in Slovak order, which costs a hundredth of a collator's. */
export function orderOf(name: string): string {
  let key = name.toLowerCase().normalize("NFC");
  for (const [letter, place] of ownPlaces) key = key.replace(letter, place);
  return removeAccents(key);
}
