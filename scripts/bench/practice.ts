/*
 * Generates an invented practice document by document, so that a large one needn't be held in
 * memory by whoever reads it. practice yields all patients first and then the records, each of
 * which points to one of these patients. Its random choices all come from one sequence of
 * randomNumbers: the same sizes and seed give the same documents, and a draw added, dropped or
 * moved changes what follows it. busyDay is reckoned from the same first day and length, and so
 * falls within the records' span.
 */
import type { DekurzJSON, Hr, Patient, SectionEntry } from "../../shared/types/record.ts";

/** A practice of invented patients, the same one for a seed: benchmarks of different days can be compared. */
export interface PracticeSize {
  patients: number;
  /**
   * Counts visits, not patients. With 0, only patients are yielded; above 0, there must be at
   * least one patient to choose from.
   */
  records: number;
  seed?: number;
}

type Stored<T> = T & { _id: string; loopbackModel: string };

const firstNames = [
  "Ján",
  "Mária",
  "Peter",
  "Zuzana",
  "Ľubomír",
  "Eva",
  "Štefan",
  "Anna",
  "Jozef",
  "Katarína",
];
const lastNames = [
  "Novák",
  "Kováč",
  "Horváth",
  "Varga",
  "Tóth",
  "Nagy",
  "Baláž",
  "Molnár",
  "Szabó",
  "Lukáč",
  "Ďurica",
];
const drugs = [
  "Paralen 500",
  "Ibalgin 400",
  "Prestarium Neo",
  "Euthyrox 50",
  "Amoksiklav 1 g",
  "Omnic Tocas",
  "Detralex",
];
const diagnoses = ["I10", "E11.9", "J06.9", "M54.5", "E03.9", "K21.0", "N30.0", "J45.9"];
const procedures = ["1", "60", "62", "63", "159b", "250", "5702"];
const phrases = [
  "Pacient prichádza na kontrolu, subjektívne bez ťažkostí.",
  "Tlak krvi doma v norme, lieky užíva pravidelne.",
  "Sťažuje sa na bolesti v krížoch pri záťaži, bez vyžarovania.",
  "Dýchanie čisté, vezikulárne, akcia srdca pravidelná, ozvy ohraničené.",
  "Brucho mäkké, priehmatné, nebolestivé, dolné končatiny bez opuchov.",
  "Odporúčam dostatok tekutín, kľudový režim, kontrola pri zhoršení stavu.",
  "Výsledky laboratórnych vyšetrení prebraté s pacientom.",
];

const doctor = { id: "A12345001@P12345001201", name: "MUDr. Jana Vzorová" };
const FIRST_DAY = Date.UTC(2006, 0, 2);
/**
 * 7300 days, without leap days. The number is even, so that busyDay, at half of it, begins at
 * midnight UTC.
 */
const DAYS = 20 * 365;

/** Small and fast; good enough to spread test data. */
export function randomNumbers(seed: number): () => number {
  let state = seed >>> 0;
  return () => {
    // The step is odd, so the state takes all 2^32 values before it repeats.
    state = (state + 0x6d2b79f5) >>> 0;
    // Math.imul keeps the low 32 bits exactly; an ordinary product could pass 2^53 and be rounded.
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    // The bit operations give signed numbers. The shift by 0 makes them unsigned, so the result is
    // at least 0 and less than 1, and an index drawn from it stays within its list.
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

export function* practice({ patients, records, seed = 1 }: PracticeSize): Generator<Stored<Patient | Hr>> {
  const random = randomNumbers(seed);
  const below = (count: number) => Math.floor(random() * count);
  const one = <T>(list: readonly T[]): T => list[below(list.length)]!;
  const uuid = () => {
    // Padding keeps small numbers at eight digits, so that there are always 32 to cut from.
    const hex = Array.from({ length: 4 }, () =>
      Math.floor(random() * 2 ** 32)
        .toString(16)
        .padStart(8, "0"),
    ).join("");
    // The digits at 12 and 16 give way to a fixed 4 and a, which mark a random UUID of the usual
    // variant.
    return [
      hex.slice(0, 8),
      hex.slice(8, 12),
      `4${hex.slice(13, 16)}`,
      `a${hex.slice(17, 20)}`,
      hex.slice(20),
    ].join("-");
  };

  const section = (id: number, type: string, value: { [field: string]: string }): SectionEntry => ({
    id,
    order: id,
    props: { type },
    value: Object.fromEntries(Object.entries(value).map(([field, text]) => [field, { value: text }])),
  });
  const text = () => Array.from({ length: 2 + below(5) }, () => one(phrases)).join("<br>");
  const content = (): DekurzJSON => {
    // Ids are unique within a record: "to" has 1, "vd" at most 10 and 11, "r" at most 20 to 22.
    const data: DekurzJSON = {
      to: [section(1, "to", { text: text() })],
      vd: Array.from({ length: 1 + below(2) }, (_, i) =>
        section(10 + i, "vd", { diagnoza: one(diagnoses), vykon: one(procedures), mnozstvo: "1" }),
      ),
    };
    // From 0 to 3. With 0, the key "r" is left out instead of holding an empty list.
    const prescribed = below(4);
    if (prescribed > 0) {
      data["r"] = Array.from({ length: prescribed }, (_, i) =>
        section(20 + i, "r", {
          liek: one(drugs),
          davkovanie: "1-0-1",
          mnozstvo: String(1 + below(3)),
          diagnoza: one(diagnoses),
          note: "",
        }),
      );
    }
    return data;
  };

  const cast: Stored<Patient>[] = [];
  for (let i = 0; i < patients; i++) {
    // Days end at 28, so that the date exists in any month.
    const born = new Date(Date.UTC(1935 + below(85), below(12), 1 + below(28)));
    // Born on 7 March 1950 and with 42 drawn, this gives 5003070042.
    const rc = `${born.toISOString().slice(2, 10).replaceAll("-", "")}${String(below(10_000)).padStart(4, "0")}`;
    const lastName = one(lastNames);
    const patient: Stored<Patient> = {
      _id: uuid(),
      loopbackModel: "patient",
      code: `${lastName}${i}`,
      firstName: one(firstNames),
      lastName,
      birthDate: born.toISOString(),
      rc,
      rcClean: rc,
      billTo: one(["24", "25", "27"]),
    };
    cast.push(patient);
    yield patient;
  }

  for (let i = 0; i < records; i++) {
    const patient = one(cast);
    // Twenty years in the order in which they were written, as a real database holds them.
    const time =
      FIRST_DAY +
      Math.floor((i / records) * DAYS) * 86_400_000 +
      (7 + below(8)) * 3_600_000 +
      below(3600) * 1000;
    // Record 50,000 of 200,000 falls on day 1825, a quarter of 7300. Days never go back, but times
    // within a day, from 7:00 to 14:59:59 UTC, are in random order. The code and billTo repeat
    // those of the patient.
    yield {
      _id: uuid(),
      loopbackModel: "hr",
      patientId: patient._id,
      code: patient.code!,
      time: new Date(time).toISOString(),
      type: "examination",
      state: 1,
      summary: one(phrases),
      billTo: patient.billTo!,
      owner: doctor.name,
      ownerId: doctor.id,
      data: content(),
    };
  }
}

/** A day of the middle of the practice's life. */
export const busyDay = {
  from: FIRST_DAY + (DAYS / 2) * 86_400_000,
  until: FIRST_DAY + (DAYS / 2 + 1) * 86_400_000,
};
