/** Other programs keep the number of a house apart from its street; a card has one address. */
import { removeAccents } from "../../shared/remove-accents.ts";
import { asText } from "../../shared/scalar.ts";
import type { Patient } from "../../shared/types/record.ts";

/** The fields of a row that make one address. The numbers stand in the order in which people write them. */
export const houseNumbers = ["registerNumber", "houseNumber", "streetNumber"];
export const addressFields = new Set(["address", "city", "postcode", ...houseNumbers]);

export type Place = { [field: string]: string };

/** A number at the end of a street, or before what follows it: "29. augusta" has none. */
const ofHouse = (number: string): RegExp => {
  const plain = number.replace(/[^\p{L}\d]/gu, "\\$&");
  return new RegExp(`(?<=^|[\\s/])${plain}(?=\\s*(?:,|$))`, "iu");
};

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
  if (!/\p{L}/u.test(address)) return city ? `${city} ${house}` : undefined;
  if (ofHouse(house).test(address)) return address;
  const known = numbers.map(ofHouse).find((number) => number.test(address));
  return known ? address.replace(known, house) : `${address} ${house}`;
}

const lettersOf = (text: unknown): string =>
  removeAccents(asText(text)).toLowerCase().trim().replace(/\s+/g, " ");
const begins = (short: string, long: string): boolean =>
  long.startsWith(short) && !/^[a-z\d]/.test(long.slice(short.length));

/** "Hlavná" says nothing new of who lives at "Hlavná 5", unless he has moved to another town. */
export function lacksOnlyEnd({ address, city }: Partial<Patient>, card: Patient): boolean {
  const [street, known] = [lettersOf(address), lettersOf(card["address"])];
  const [town, former] = [lettersOf(city), lettersOf(card["city"])];
  const isSameTown = !town || !former || begins(town, former) || begins(former, town);
  return street !== "" && street !== known && begins(street, known) && isSameTown;
}
