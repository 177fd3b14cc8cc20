/** Other programs keep the number of a house apart from its street; a card has one address. */
import { escapeRegExp } from "../../shared/clever-sequence.ts";
import { removeAccents } from "../../shared/remove-accents.ts";
import { isPoorerSpelling } from "../../shared/same-person.ts";
import { asText } from "../../shared/scalar.ts";
import type { Patient } from "../../shared/types/record.ts";

/** The fields of a row that make one address. The numbers stand in the order in which people write them. */
export const houseNumbers = ["registerNumber", "houseNumber", "streetNumber"];
export const addressFields = new Set(["address", "city", "postcode", ...houseNumbers]);

export type Place = { [field: string]: string };

/** A number at the end of a street, or before what follows it: "29. augusta" has none. */
const ofHouse = (number: string): RegExp =>
  new RegExp(`(?<=^|[\\s/.])${escapeRegExp(number)}(?=\\s*(?:,|$))`, "iu");

/** "Hlavná 123/5", and "Lúčka 123" in a village without streets. Nothing for a number without a place. */
export function joinAddress({ address = "", city = "", ...place }: Place): string | undefined {
  const given = houseNumbers.map((field) => place[field] ?? "").filter((number) => /[1-9]/.test(number));
  // Some write both numbers into one column, and one of them once more.
  const isPart = (number: string, index: number) =>
    given.some(
      (other, at) => at !== index && other.split("/").includes(number) && (other !== number || at < index),
    );
  const numbers = given.filter((number, index) => !isPart(number, index));
  const house = numbers.join("/");
  if (!house) return address || undefined;
  if (!/\p{L}/u.test(address)) return city && joinAddress({ ...place, address: city });
  if (ofHouse(house).test(address)) return address;
  const known = numbers.map(ofHouse).find((number) => number.test(address));
  if (known) return address.replace(known, house);
  // The other one may stand behind the street.
  const isRegister = house === place["registerNumber"] && /\s\d+\p{L}?$/u.test(address);
  return isRegister ? address.replace(/(?=\d+\p{L}?$)/u, `${house}/`) : `${address} ${house}`;
}

/** The words of an address, without accents and in small letters; short forms keep their full stop. */
const wordsOf = (text: unknown): string[] =>
  removeAccents(asText(text))
    .toLowerCase()
    .replace(/(?<!\p{L})(ulica|ul\.?|c\.)(?![\p{L}.])/gu, " ")
    .match(/[\p{L}\d/]+\.?/gu) ?? [];

/** "5" is a part of "123/5", and "B." is short for Banská. */
const isPartOf = (word: string, known = ""): boolean =>
  known.split("/").includes(word) || (/^\p{L}+\.$/u.test(word) && known.startsWith(word.slice(0, -1)));
const begins = (words: string[], known: string[]): boolean =>
  words.length > 0 && words.every((word, place) => isPartOf(word, known[place]));

/** "ZVOLEN" says nothing new of Zvolen, nor does "B. Bystrica" of Banská Bystrica. */
function isPoorer(text: unknown, known: unknown): boolean {
  const [words, others] = [wordsOf(text), wordsOf(known)];
  if (words.join(" ") === others.join(" ")) return isPoorerSpelling(asText(text), asText(known));
  return words.length === others.length && begins(words, others);
}

function isSameTown({ city, postcode }: Partial<Patient>, card: Patient): boolean {
  const [town, former] = [wordsOf(city), wordsOf(card["city"])];
  const [code, known] = [postcode, card["postcode"]].map((text) => Number(asText(text).replace(/\D/g, "")));
  if (town.length > 0 && former.length > 0) return begins(town, former) || begins(former, town);
  return !code || !known || code === known;
}

/** "Hlavná" and "Zvolen 5" say nothing new of who lives at "Hlavná 123/5" there. */
function lacksPart(address: unknown, card: Patient): boolean {
  const [words, known, town] = [wordsOf(address), wordsOf(card["address"]), wordsOf(card["city"])];
  if (words.join(" ") === known.join(" ")) return isPoorer(address, card["address"]);
  if (begins(words, known)) return true;
  const isTown = town.length > 0 && known.length > 0 && town.every((word, place) => word === words[place]);
  return isTown && words.slice(town.length).every((word) => known.some((other) => isPartOf(word, other)));
}

/** The fields of an address that the card has better, unless somebody has moved to another town. */
export function poorerFields(said: Partial<Patient>, card: Patient): string[] {
  if (!isSameTown(said, card)) return [];
  return [
    ...(said["address"] && lacksPart(said["address"], card) ? ["address"] : []),
    ...(said["city"] && isPoorer(said["city"], card["city"]) ? ["city"] : []),
  ];
}
