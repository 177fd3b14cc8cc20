import { rcDigits } from "../../shared/clever-utils.ts";
import { removeAccents } from "../../shared/remove-accents.ts";
import { codeBeside, isSamePerson, type Named } from "../../shared/same-person.ts";
import { asText } from "../../shared/scalar.ts";
import type { ServerApp } from "../application.ts";
import { pQueryView } from "../model-helper.ts";

export interface Asked extends Named {
  /** Names the person, whatever he is called. */
  _id?: string;
  code?: string;
  /** By which he is looked for when nobody has the code, as laboratory results are. */
  rc?: string;
}

const nothing = /^(bez|nema|nemam|neuvedene|nezname|neviem|ziadny|ziadne)$/i;

/** What people write where somebody has no number: "0", "-", "nemá". */
export const isNobodys = (code: unknown): boolean =>
  !/[1-9\p{L}]/u.test(asText(code)) || nothing.test(removeAccents(asText(code)).trim());

/** Whom data from outside means. `other` has the number too, or alone: somebody with another first name. */
export async function findPerson({ models: { patient } }: ServerApp, { _id, code, rc, ...names }: Asked) {
  const named = _id && (await patient.findOne({ where: { id: _id } }));
  if (named) return { known: named };
  const holders = async (view: "byCode" | "byRc", key: string) => {
    const { rows } = key ? await pQueryView(patient, view, { key }) : { rows: [] };
    return rows.length > 0 ? patient.find({ where: { id: rows.map(({ id }) => id) } }) : [];
  };
  const byCode = await holders("byCode", asText(code).toLowerCase());
  const found = byCode.length > 0 ? byCode : await holders("byRc", rcDigits(rc));
  const known = found.find((one) => isSamePerson(one, names));
  const [other] = found;
  if (known || !other) return { known };
  const [beside] = await holders("byCode", codeBeside(other, names).toLowerCase());
  return { known: beside, other };
}
