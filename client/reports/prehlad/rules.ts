/** The rules of the claims, in the order in which their failures are read. */
import { HrHelper } from "../../../shared/hr-helper.ts";
import {
  type ValidationErrors,
  type Validator,
  validateBillTo,
  validateIsNotClosed,
  validateLSPPVykon,
  validatePD,
  validatePL,
  validateR,
  validateVdEmpty,
  validateVvBodovanie,
  validateVvEmpty,
  validateVvSoc,
  validateVvVdExists,
} from "../../../shared/hrval/index.ts";
import type { ListedVisit } from "../../../shared/types/print-lists.ts";

const rules: readonly Validator[] = [
  validateIsNotClosed,
  validateVvVdExists,
  validateVvEmpty,
  validateVvSoc,
  validateVdEmpty,
  validateBillTo,
  validatePD,
  validateR,
  validatePL,
  validateVvBodovanie,
  validateLSPPVykon,
];

/** As markup, for the rules mark words in their messages. */
export async function faultsOf(record: ListedVisit): Promise<string[]> {
  const helper = new HrHelper(record);
  const results = await Promise.allSettled(
    // A rule that can't read the record fails like any other.
    rules.map(async (rule) => rule(record._patient, record, helper)),
  );
  return results.flatMap((result) => {
    if (result.status === "fulfilled") return [];
    const { data, message } = result.reason as Partial<ValidationErrors>;
    return data ? data.map((error) => error.message) : [message ?? String(result.reason)];
  });
}
