import { rcDigits } from "../../shared/clever-utils.ts";
import { codeBeside, isNamesake, isSamePerson, type Named, type Person } from "../../shared/same-person.ts";
import { asText } from "../../shared/scalar.ts";
import type { ServerApp } from "../application.ts";
import { pQueryView } from "../model-helper.ts";

export interface Asked extends Named {
  /** Names the person, whatever he is called. */
  _id?: string;
  code?: string;
  /** By which he is looked for when nobody has the code, as laboratory results are. */
  rc?: string;
  /** Tells a father from his son, and who it is when a temporary code was mended by hand. */
  birthDate?: string;
}

/** Whom data from outside means. `other` has the number too, or alone: somebody with another first name. */
export async function findPerson(
  { models: { patient } }: ServerApp,
  { _id, code, rc, birthDate, ...names }: Asked,
) {
  const named = _id && (await patient.findOne({ where: { id: _id } }));
  if (named) return { known: named };
  const holders = async (view: "byCode" | "byRc", startkey: string, endkey = startkey) => {
    const { rows } = startkey ? await pQueryView(patient, view, { startkey, endkey }) : { rows: [] };
    return rows.length > 0 ? patient.find({ where: { id: rows.map(({ id }) => id) } }) : [];
  };
  const byNumber = async (digits: string) => {
    const own = await holders("byRc", digits);
    // That of a foreigner may only stand in his code, before his country.
    return own.length > 0 || !digits ? own : holders("byCode", `${digits}-`, `${digits}-zz`);
  };
  const isMeant = (one: Person) => isSamePerson(one, { ...names, birthDate });
  const byCode = await holders("byCode", asText(code).toLowerCase());
  // Other programs have codes of their own, which may be anybody's here.
  const found = byCode.some(isMeant) ? byCode : [...byCode, ...(await byNumber(rcDigits(rc)))];
  const known = found.find(isMeant);
  const [other] = found;
  if (known || !other) return { known };
  const [beside] = await holders("byCode", codeBeside(other, names).toLowerCase());
  if (beside || !birthDate) return { known: beside, other };
  const family = await patient.find({ where: { lastName: names.lastName ?? "" } });
  return { known: family.find((one) => isNamesake(one, { ...names, birthDate })), other };
}
