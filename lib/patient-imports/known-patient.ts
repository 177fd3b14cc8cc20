import { rcDigits } from "../../shared/clever-utils.ts";
import { areBornApart, codeBeside, isNamesake, isSamePerson, type Person } from "../../shared/same-person.ts";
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
type Card = Awaited<ReturnType<Patients["findById"]>>;

export interface Found {
  known: Card;
  /** Somebody else who has the number, too or alone. */
  other?: Card;
  /** The code that he gets beside the other one. */
  codeBeside?: string;
}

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
  if (named) return { known: named };
  const isMeant = (one: Person) => isSamePerson(one, person);
  const own = await byCode(patient, code);
  // Other programs have codes of their own, which may be anybody's here.
  const found = own.some(isMeant) ? own : [...own, ...(await byNumber(patient, rcDigits(rc)))];
  const known = found.find(isMeant);
  const [other] = found;
  return known || !other ? { known } : { other, ...(await findBeside(patient, other, person)) };
}

/** The card of somebody whose number another patient has, and the code that he gets without one. */
async function findBeside(patients: Patients, other: Patient, person: Person): Promise<Found> {
  const code = codeBeside(other, person);
  const [beside] = await byCode(patients, code);
  // A number for all who have none may have several people of one name.
  if (beside && areBornApart(beside, person)) return findBeside(patients, beside, person);
  if (beside || !person.birthDate) return { known: beside, codeBeside: code };
  const family = await patients.find({ where: { lastName: person.lastName ?? "" } });
  return { known: family.find((one) => isNamesake(one, person)), codeBeside: code };
}
