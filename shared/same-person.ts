/** Birth numbers are mistyped, shared and lent: a child may stand under its mother's. The first name tells who is meant. */
import { rcDigits, verifyRC } from "./clever-utils.ts";
import { removeAccents } from "./remove-accents.ts";
import { asText, sameText } from "./scalar.ts";
import { type DateValue, toDate } from "./time-helper.ts";
import type { Patient } from "./types/record.ts";

export type Named = Pick<Patient, "firstName" | "lastName">;
export type Person = Named & { birthDate?: DateValue | null };

/** "Dubový Jozef 1955": father and son may have one name. */
export const patientText = ({ lastName, firstName, birthDate }: Person): string =>
  [lastName, firstName, toDate(birthDate).getFullYear()].filter(Boolean).join(" ");

/** What stands beside names and is none. "P." in capitals may be Peter. */
const SHORT_TITLES = /(?<!\p{L})(?:p\.|[Pp]h\.? ?[Dd]\.?(?!\p{L}))/gu;
const TITLES = new Set(
  "ing arch art artd mgr mga msc bc mudr mddr mvdr judr rndr rsdr phdr phmr pharmdr paeddr thdr dr doc prof phd csc drsc dis mba mph thlic dipl hc llm".split(
    " ",
  ),
);
/** Without a full stop, these are names as well. */
const maybeNames = new Set(["ing", "arch", "art", "dis", "doc", "prof", "dipl", "hc"]);
/** "Neznáme" is what we write ourselves; "Thi" and "Van" only tell the sex of a Vietnamese. */
const noNames = new Set([...TITLES, "ml", "st", "jr", "sr", "pan", "pani", "nezname", "thi", "van"]);

const isTitle = (word: string): boolean => {
  const letters = word.toLowerCase().replace(/[^a-z]/g, "");
  return TITLES.has(letters) && (word.endsWith(".") || !maybeNames.has(letters));
};

/** "PhD." follows "MUDr.", whatever column each came from. */
export const standsBehindName = (title: string): boolean =>
  /^(ph\.? ?d|csc|drsc|artd|dis|mba|mph|m\.?sc|ll\.? ?m)(?!\p{L})/iu.test(title);

/** Whether all of these titles are written there, whatever stands beside them. */
export function hasTitles(text: string, titles: string): boolean {
  const [known, words] = [text, titles].map((all) =>
    all
      .toLowerCase()
      .split(/[\s,]+/)
      .map((word) => word.replace(/\P{L}/gu, "")),
  );
  return words!.every((word) => known!.includes(word));
}

/** "MUDr. Novák, PhD." as the name and its titles. Who has no other name keeps what looks like one. */
export function partTitles(text: string): { name: string; titles: string[] } {
  const titles: string[] = [];
  const rest = text.replace(/(?:ph\.? ?d|h\. ?c|m\.sc|ll\. ?m)(?!\p{L})\.?|\p{L}+\.?/giu, (word) => {
    if (!isTitle(word)) return word;
    titles.push(word);
    return " ";
  });
  if (titles.length === 0 || !/\p{L}/u.test(rest)) return { name: text, titles: [] };
  const parts = rest.replace(/\(\s*\)/g, " ").split(",");
  const words = parts.map((part) => part.trim().replace(/\s+/g, " "));
  return { name: words.filter(Boolean).join(", "), titles };
}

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

/** "Nová", "Malá": no first name ends so. */
const WOMENS_SURNAMES = /\p{L}+á(?!\p{L})/giu;

/** The first names. Who has none may have his whole name in one place: then what is no surname there. */
function firstNamesOf({ firstName, lastName }: Named, other: Named): string[] {
  const [first, surnames] = [wordsOf(firstName), wordsOf(other.lastName)];
  if (first.length > 0 || wordsOf(lastName).length < 2) return first;
  const words = wordsOf(asText(lastName).replace(WOMENS_SURNAMES, " "));
  return words.filter((word) => !surnames.includes(word) && !word.endsWith("ova"));
}

/**
 * Whether the days of birth speak for two people: a father and his son, or a number that is given to everybody without one.
 * A mistake in one of the days, or in its century, makes nobody else of him.
 */
export function areBornApart(one: Person, other: Person): boolean {
  const [born, others] = [toDate(one.birthDate), toDate(other.birthDate)];
  const years = Math.abs(born.getFullYear() - others.getFullYear());
  if (Number.isNaN(years) || born.toDateString() === others.toDateString()) return false;
  return (years >= 15 && years < 70) || !hasSameSurname(one.lastName, other.lastName);
}

/**
 * Whether two people who came with one number are one person: a first name of his is the same. Surnames change. Where one
 * side has no first name, the number is all that is known.
 */
export function isSamePerson(one: Person, other: Person): boolean {
  if (areBornApart(one, other)) return false;
  const [first, others] = [firstNamesOf(one, other), firstNamesOf(other, one)];
  if (first.length === 0 || others.length === 0 || agree(first, others)) return true;
  // In some lists, the two columns are exchanged.
  return agree(first, wordsOf(other.lastName)) && agree(wordsOf(one.lastName), others);
}

/**
 * All names alike for "Ján", "Novák", for "JAN", "NOVAK, PhD.", and for "Novák Ján" in one column. Nothing where there is
 * but one. Somebody may be called Ing.
 */
export function namesKey({ firstName, lastName }: Named): string {
  const surnames = wordsOf(lastName);
  const words = [
    ...wordsOf(firstName),
    ...(surnames.length > 0 ? surnames : [asText(lastName).toLowerCase()]),
  ];
  return words.length > 1 ? words.sort().join(" ") : "";
}

function areBornTogether(one: Person, other: Person): boolean {
  const [born, others] = [toDate(one.birthDate), toDate(other.birthDate)];
  return born.toDateString() === others.toDateString() && !Number.isNaN(born.getTime());
}

/** Whether they have the same names and day of birth, whatever their numbers. */
export function isNamesake(one: Person, other: Person): boolean {
  const first = wordsOf(one.firstName);
  return (
    first.length > 0 &&
    sameText(first, wordsOf(other.firstName)) &&
    sameText(wordsOf(one.lastName), wordsOf(other.lastName)) &&
    areBornTogether(one, other)
  );
}

type Numbered = Person & Pick<Patient, "code" | "rc">;

/** With the day of birth that his number tells where nothing else does. */
function withBirthday(person: Numbered): Person {
  const { birthDate } = verifyRC(person.rc || person.code);
  return { ...person, birthDate: person.birthDate || birthDate };
}

/** Whether two birth numbers are one with a wrong digit, or with two that changed places. */
function areAlike(one: string, other: string): boolean {
  const areWhole = [one, other].every((number) => /^\d{9,10}$/.test(number));
  const wrong = [...one].filter((digit, place) => digit !== other[place]);
  return areWhole && one.length === other.length && wrong.length <= 2;
}

/** Whether somebody of another number is the same person all the same: one of the two was mistyped. */
export function isMistyped(one: Numbered, other: Numbered): boolean {
  const names = namesKey(one);
  if (!names || names !== namesKey(other)) return false;
  const people = [withBirthday(one), withBirthday(other)] as const;
  const numbers = [rcDigits(one.rc || one.code), rcDigits(other.rc || other.code)] as const;
  return areBornTogether(...people) || (areAlike(...numbers) && !areBornApart(...people));
}

/** "NOVAK" and "Novak" for Novák. */
export const isPoorerSpelling = (text: string, known: string): boolean =>
  [removeAccents, (full: string) => full.toUpperCase()].some(
    (strip) => strip(text) === text && strip(known) !== known,
  );

/** "NOVAK" says nothing new of Novák, nor does a title: it has its own place on the card. */
function saysMore(name: string | undefined, known: string | null | undefined): boolean {
  const [text, old] = [asText(name), asText(known)];
  if (!sameText(wordsOf(text), wordsOf(old))) return true;
  const isSpelling = removeAccents(text).toLowerCase() === removeAccents(old).toLowerCase();
  return isSpelling && !isPoorerSpelling(text, old);
}

/** The names that a list brings for a card, without what the card says better: "J.", or all names in one column. */
export function newNames(card: Named, { firstName, lastName }: Named): Named {
  const [known, surnames] = [wordsOf(card.firstName), wordsOf(card.lastName)];
  const [first, last] = [wordsOf(firstName), wordsOf(lastName)];
  const isWhole = first.length === 0 && last.length > 1 && last.some((word) => known.includes(word));
  if (isWhole || (known.length > 0 && first.some((word) => surnames.includes(word)))) return {};
  const isFuller = known.length === 0 || !first.every(isShort);
  return {
    ...(firstName && isFuller && saysMore(firstName, card.firstName) && { firstName }),
    ...(lastName && saysMore(lastName, card.lastName) && { lastName }),
  };
}

/** Whether the surnames have a word in common: "Nováková-Malá" is still "NOVAKOVA". */
export function hasSameSurname(one: string | undefined, other: string | undefined): boolean {
  const [words, others] = [wordsOf(one), wordsOf(other)];
  return words.length === 0 || others.length === 0 || agree(words, others);
}

/** Made of what is known of somebody who has no code of his own. Letters of other scripts tell people apart, too. */
const temporaryCode = (...parts: unknown[]): string =>
  `TMP${removeAccents(parts.join(""))}`
    .toUpperCase()
    .replace(/[^A-Z0-9]/gu, (sign) => (/\p{L}/u.test(sign) ? sign.codePointAt(0)!.toString(16) : ""))
    .toUpperCase();

const nothing = /^(bez|nema|nemam|neuvedene|nezname|neviem|ziadny|ziadne)$/i;

/** What people write where somebody has no number: "0", "-", "nemá". */
export const isNobodys = (code: unknown): boolean =>
  !/[1-9\p{L}]/u.test(asText(code)) || nothing.test(removeAccents(asText(code)).trim());

/** The code that came, or one made of all that is known of him: people without a number are told apart by that. */
export const ownCode = ({ code, firstName, lastName, birthDate }: Person & { code?: string }): string =>
  isNobodys(code) ? temporaryCode(firstName, lastName, birthDate) : asText(code);

/** The code of somebody whose number another patient has: the same each time that he comes. */
export function codeBeside({ code }: Pick<Patient, "code">, { firstName, lastName }: Named): string {
  const [name = ""] = [...wordsOf(firstName), wordsOf(lastName).join("")];
  return temporaryCode(code, name);
}
