/*
 * Pairs functions with rows of arguments and the result each row must give. The small functions
 * turn the code tables into calls, since a row can state only arguments and an outcome, while
 * removeAccents is listed as it is. A changed list entry therefore shows up as a row that no
 * longer agrees.
 */
import { normalizeKod } from "./codesystems.ts";
import { csCountries } from "./cs-countries.ts";
import { cs799 } from "./cs799.ts";
import { removeAccents } from "./remove-accents.ts";
import type { CaseTable } from "./vocabulary.cases.ts";

const { allCountries, codesEU, dialCodes } = csCountries;

function selectedDisease(diagnosis: string) {
  // Only the listed form finds a number: "E11.90" becomes "e1190" and gives 45, while "E11.9"
  // becomes "e119" and gives undefined.
  return cs799[normalizeKod(diagnosis)];
}

function countryOfDialCode(dialCode: string) {
  return dialCodes[dialCode];
}

/**
 * Object.keys yields integer-like keys in ascending order, however the list is written, so "1" is
 * met long before "1939".
 */
function dialCodeWalk() {
  const keys = Object.keys(dialCodes);
  return [keys.length, ...keys.slice(0, 5), ...keys.slice(-3)];
}

/**
 * The counts in its rows add up to 250, the list length that countryOrder expects, so moving a
 * country between continents changes two rows.
 */
function countriesOn(continent: string) {
  return allCountries.filter((country) => country.continent === continent).length;
}

function countryName(code: string) {
  return allCountries.find((country) => country.code === code)?.v;
}

/**
 * Membership is held twice, in codesEU and as a flag of the country, and returning both makes a
 * disagreement visible.
 */
function inEU(code: string) {
  return [codesEU.includes(code), allCountries.find((country) => country.code === code)?.EU];
}

function countryOrder() {
  return [allCountries.length, allCountries[0].code, allCountries.at(-1)?.code, codesEU.length, codesEU[0]];
}

export const codeListCases: CaseTable = [
  [
    selectedDisease,
    [["I20.0"], 74],
    [["I25.10"], 74],
    [["I20"], undefined],
    [["E11.9"], undefined],
    [["E11.90"], 45],
    [["x60"], 52],
    [["J60"], 142],
    [["Z11.1"], 1],
    [["T88.9"], 147],
  ],
  [
    countryOfDialCode,
    [["1"], "US"],
    [["7"], "RU"],
    [["44"], "GB"],
    [["61"], "CC"],
    [["64"], "PN"],
    [["212"], "EH"],
    [["262"], "RE"],
    [["358"], "FI"],
    [["420"], "CZ"],
    [["421"], "SK"],
    [["500"], "GS"],
    [["590"], "MF"],
    [["672"], "NF"],
    [["0"], undefined],
    [[""], undefined],
  ],
  // Readers take the first code that a phone number begins with.
  [dialCodeWalk, [[], [236, "1", "7", "20", "27", "30", "1939", "4779", "5997"]]],
  [
    countriesOn,
    [["Africa"], 60],
    [["Americas"], 57],
    [["Europe"], 53],
    [["Asia"], 50],
    [["Oceania"], 27],
    [["Polar"], 1],
    [[""], 2],
  ],
  [
    countryName,
    [["SK"], "Slovensko"],
    [["SJ"], "Špicbergy\u00a0a\u00a0Jan Mayen"],
    [["BQ"], "Bonaire,\u00a0Svätý Eustach\u00a0a\u00a0Saba"],
  ],
  [inEU, [["SK"], [true, true]], [["CH"], [true, true]], [["IS"], [false, false]], [["XK"], [false, false]]],
  [countryOrder, [[], [250, "AF", "ZW", 38, "AX"]]],
  [
    removeAccents,
    [["Ľubomír Žiačik, äôŕĺ"], "Lubomir Ziacik, aorl"],
    [["Řezníčková Łukasz Đoković Işıl"], "Reznickova Lukasz Dokovic Isil"],
    [["z\u030cena"], "zena"],
    [["50 µg ½ ß"], "50 µg ½ ß"],
  ],
];
