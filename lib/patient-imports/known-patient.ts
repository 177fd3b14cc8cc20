import { rcDigits } from "../../shared/clever-utils.ts";
import {
  areBornApart,
  codeBeside,
  isMistyped,
  isNamesake,
  isSamePerson,
  type Named,
  namesKey,
  type Person,
  partTitles,
} from "../../shared/same-person.ts";
import { asText } from "../../shared/scalar.ts";
import type { Patient } from "../../shared/types/record.ts";
import type { ServerApp } from "../application.ts";
import { pQueryView } from "../model-helper.ts";

/** The day of birth tells a father from his son, and who it is when a temporary code was mended by hand. */
export interface Asked extends Person {
  /** Names the person, whatever he is called. */
  _id?: string;
  code?: string;
  /** By which he is looked for when nobody has the code, as laboratory results are. */
  rc?: string;
}

type Patients = ServerApp["models"]["patient"];
type Card = NonNullable<Awaited<ReturnType<Patients["findById"]>>>;

/** How somebody was found, and whose card that is. */
export type Found =
  /** By the id of his card. */
  | { how: "named"; known: Card; other?: undefined }
  /** By his code or number. */
  | { how: "own"; known: Card; other?: undefined }
  /** He has a card beside that of another patient with his number. */
  | { how: "beside"; known: Card; other: Card }
  /** His number is another patient's, and he has no card; it would get this code. */
  | { how: "taken"; known?: undefined; other: Card; codeBeside: string }
  /** Nobody knows him, nor his number. */
  | { how: "new"; known?: undefined; other?: undefined };

async function holders(patients: Patients, view: "byCode" | "byRc", startkey: string, endkey = startkey) {
  const { rows } = startkey ? await pQueryView(patients, view, { startkey, endkey }) : { rows: [] };
  return rows.length > 0 ? patients.find({ where: { id: rows.map(({ id }) => id) } }) : [];
}

const byCode = (patients: Patients, code: unknown) => holders(patients, "byCode", asText(code).toLowerCase());

async function byNumber(patients: Patients, digits: string) {
  const own = await holders(patients, "byRc", digits);
  // That of a foreigner may only stand in his code, before his country.
  return own.length > 0 || !digits ? own : holders(patients, "byCode", `${digits}-`, `${digits}-zz`);
}

/** Whom data from outside means. */
export async function findPerson(
  { models: { patient } }: ServerApp,
  { _id, code, rc, ...person }: Asked,
): Promise<Found> {
  const named = _id && (await patient.findOne({ where: { id: _id } }));
  if (named) return { how: "named", known: named };
  const isMeant = (one: Person) => isSamePerson(one, person);
  const own = await byCode(patient, code);
  // Other programs have codes of their own, which may be anybody's here.
  const found = own.some(isMeant) ? own : [...own, ...(await byNumber(patient, rcDigits(rc)))];
  const known = found.find(isMeant);
  if (known) return { how: "own", known };
  const [other] = found;
  if (!other) return { how: "new" };
  const beside = await findBeside(patient, other, person);
  return typeof beside === "string"
    ? { how: "taken", other, codeBeside: beside }
    : { how: "beside", known: beside, other };
}

/** The card of somebody whose number another patient has, or the code that he gets without one. */
async function findBeside(patients: Patients, other: Patient, person: Person): Promise<Card | string> {
  const code = codeBeside(other, person);
  const [beside] = await byCode(patients, code);
  // A number for all who have none may have several people of one name.
  if (beside && areBornApart(beside, person)) return findBeside(patients, beside, person);
  if (beside || !person.birthDate) return beside ?? code;
  const lastName = asText(person.lastName);
  // Other programs write titles there.
  const family = await patients.find({ where: { lastName: [lastName, partTitles(lastName).name] } });
  return family.find((one) => isNamesake(one, person)) ?? code;
}

/** Finds who has his card under another number. The names are read once for a whole list. */
export class OtherNumbers {
  readonly #patients: Patients;
  /** Ids of cards by name. */
  #namesakes: Promise<Map<string, Set<string>>> | undefined;

  constructor({ models: { patient } }: ServerApp) {
    this.#patients = patient;
  }

  async #read(): Promise<Map<string, Set<string>>> {
    const namesakes = new Map<string, Set<string>>();
    for (const card of await this.#patients.find({ fields: ["firstName", "lastName"] }))
      addTo(namesakes, card);
    return namesakes;
  }

  async holder(person: Asked): Promise<Card | undefined> {
    this.#namesakes ??= this.#read();
    const id = [...((await this.#namesakes).get(namesKey(person)) ?? [])];
    const cards = id.length > 0 ? await this.#patients.find({ where: { id } }) : [];
    return cards.find((card) => isMistyped(card, person));
  }

  /** The list itself may have somebody twice. */
  async add(card: Pick<Card, "id"> & Named): Promise<void> {
    if (this.#namesakes) addTo(await this.#namesakes, card);
  }
}

function addTo(namesakes: Map<string, Set<string>>, { id, ...card }: Pick<Card, "id"> & Named): void {
  const names = namesKey(card);
  if (names) namesakes.set(names, (namesakes.get(names) ?? new Set()).add(id));
}
