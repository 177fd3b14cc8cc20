/** Birth numbers are mistyped, shared and lent: a child may stand under its mother's. The first name tells who is meant. */
import { removeAccents } from "./remove-accents.ts";
import { asText } from "./scalar.ts";
import type { Patient } from "./types/record.ts";

export type Named = Pick<Patient, "firstName" | "lastName">;

/** What stands beside names and is none. "P." in capitals may be Peter. */
const SHORT_TITLES = /(?<!\p{L})(?:p\.|[Pp]h\.? ?[Dd]\.?(?!\p{L}))/gu;
const TITLES =
  "ing arch mgr mga bc mudr mddr mvdr judr rndr phdr pharmdr paeddr thdr dr doc prof phd csc drsc dis mba mph ml st jr sr";
/** "Neznáme" is what we write ourselves; "Thi" and "Van" only tell the sex of a Vietnamese. */
const noNames = new Set([...TITLES.split(" "), "pan", "pani", "nezname", "thi", "van"]);

/** The words of a name, without accents and in small letters; short forms keep their full stop. */
function wordsOf(name: string | null | undefined): string[] {
  const text = removeAccents(asText(name).replace(SHORT_TITLES, " ")).toLowerCase();
  return (text.match(/[\p{L}'’]+\.?/gu) ?? []).filter((word) => !noNames.has(word.replace(".", "")));
}

/** "J." and "Joz." stand for Jozef; "Jan" doesn't stand for Jana. */
const isShort = (word: string): boolean => word.length === 1 || word.endsWith(".");
const isShortFor = (short: string, name: string): boolean =>
  isShort(short) && name.startsWith(short.replace(".", ""));
const agree = (one: readonly string[], other: readonly string[]): boolean =>
  one.some((a) => other.some((b) => a === b || isShortFor(a, b) || isShortFor(b, a)));

/** The first names. Who has none may have his whole name in one place: then what is no surname there. */
function firstNamesOf({ firstName, lastName }: Named, other: Named): string[] {
  const [first, last, surnames] = [wordsOf(firstName), wordsOf(lastName), wordsOf(other.lastName)];
  if (first.length > 0 || last.length < 2) return first;
  return last.filter((word) => !surnames.includes(word) && !word.endsWith("ova"));
}

/**
 * Whether two names that came with one number are those of one person: a first name of his is the same. Surnames change.
 * Where one side has no first name, the number is all that is known.
 */
export function isSamePerson(one: Named, other: Named): boolean {
  const [first, others] = [firstNamesOf(one, other), firstNamesOf(other, one)];
  if (first.length === 0 || others.length === 0 || agree(first, others)) return true;
  // In some lists, the two columns are exchanged.
  return agree(first, wordsOf(other.lastName)) && agree(wordsOf(one.lastName), others);
}

/** The names that a list brings for a card, without what the card says better: "J.", or all names in one column. */
export function newNames(card: Named, { firstName, lastName }: Named): Named {
  const [known, surnames] = [wordsOf(card.firstName), wordsOf(card.lastName)];
  const [first, last] = [wordsOf(firstName), wordsOf(lastName)];
  const isWhole = first.length === 0 && last.length > 1 && last.some((word) => known.includes(word));
  if (isWhole || (known.length > 0 && first.some((word) => surnames.includes(word)))) return {};
  const isFuller = known.length === 0 || !first.every(isShort);
  return { ...(firstName && isFuller && { firstName }), ...(lastName && { lastName }) };
}

/** Whether the surnames have a word in common: "Nováková-Malá" is still "NOVAKOVA". */
export function hasSameSurname(one: string | undefined, other: string | undefined): boolean {
  const [words, others] = [wordsOf(one), wordsOf(other)];
  return words.length === 0 || others.length === 0 || agree(words, others);
}

/** Made of what is known of somebody who has no code of his own. */
export const temporaryCode = (...parts: (string | undefined)[]): string =>
  `TMP${removeAccents(parts.join(""))}`.toUpperCase().replace(/[^A-Z0-9]/g, "");

/** The code of somebody whose number another patient has: the same each time that he comes. */
export function codeBeside({ code }: Pick<Patient, "code">, { firstName, lastName }: Named): string {
  const [name = ""] = [...wordsOf(firstName), wordsOf(lastName).join("")];
  return temporaryCode(code, name);
}
