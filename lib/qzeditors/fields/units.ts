/** Units that may be written behind a measured number. */
import type { DurationUnit } from "../date-time.ts";
import { MAP_SK } from "../stringtoduration.ts";

/** Spellings in small letters without blanks, and how many of the field's own unit one of them is. */
export type Units = { [spelling: string]: number };

/** Also "mm Hg", "/ min" and "kg.". */
export function inUnit(units: Units, typed: string): number | undefined {
  const spelling = typed.toLowerCase().replace(/\s|\.$/g, "");
  return Object.hasOwn(units, spelling) ? units[spelling] : undefined;
}

/** What the table of durations lacks: "1,5 roka", "2 minúty". */
const ALSO_SPOKEN: Partial<Record<DurationUnit, string>> = {
  minutes: "m minúty minuty",
  days: "dňa dna",
  weeks: "týždňa tyzdna",
  months: "mesiaca",
  years: "roka roku",
};

export const KILOGRAMS: Units = { kg: 1, g: 0.001 };
export const GRAMS: Units = { g: 1, kg: 1000 };
export const CENTIMETRES: Units = { cm: 1, m: 100, mm: 0.1 };

/** The words for each given unit of time. */
export function unitsOfTime(counts: Partial<Record<DurationUnit, number>>): Units {
  const words = (unit: DurationUnit) => [MAP_SK[unit], ALSO_SPOKEN[unit] ?? []].flat().join(" ").split(" ");
  return Object.fromEntries(
    Object.entries(counts).flatMap(([unit, count]) =>
      words(unit as DurationUnit).map((word) => [word, count]),
    ),
  );
}

/** What is counted in procedures: "3x", "2 ks", "2 oči". */
export const TIMES: Units = Object.fromEntries(
  (
    "x × krát krat razy ks kus kusy kusov výkon výkony výkonov vykon vykony vykonov odber odbery odberov " +
    "test testy testov vzorka vzorky vzoriek dávka dávky dávok davka davky davok amp ampulka ampulky ampuliek inj " +
    "injekcia injekcie injekcií injekcii strana strany strán stran oko oči oci zub zuby zubov"
  )
    .split(" ")
    .map((word) => [word, 1]),
);

/**
 * What follows the number of a sentence, which many type right behind a choice: "3 dni kašle", "2 deti doma", "2x vracal".
 * Of several words, those with a package or a dose are none: "1 predplnená striekačka", "6 kvapiek denne".
 */
export const SENTENCE =
  /^(?:de[nň]|dn[ií]|t[yý][zž]|mes|rok|hod|min)|^(?!.*(?:amp|bal|d[aá]v[ko]|f[lľ]a[sš]|inj|jedn|kaps|kus|kvap|[lľ]ahv|p[aá]r|strieka|tab|tbl|tub))(?:[x×]|\p{L}{3,}),?\s+\p{L}{3}/iu;

/** Between two events, as from an invoice to its payment. */
export const DAYS: Units = unitsOfTime({ days: 1, weeks: 7, months: 30 });
