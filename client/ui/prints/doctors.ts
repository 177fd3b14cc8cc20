/*
 * Collects the ids of recommending doctors from a record's sections and looks them all up with one
 * bulk request.
 */
import { buildCsLekarId } from "../../../shared/clever-data.ts";
import { HrHelper } from "../../../shared/hr-helper.ts";
import type { FormOptions, PrintRecord } from "../../../shared/types/print.ts";
import { Busy } from "../commands/busy.ts";
import { fetchCodesystemBulk } from "../sagas/apis/hx-report.ts";

/** The code list's entries of the doctors on whose recommendation something was prescribed. */
export async function fetchDoctors(record: PrintRecord): Promise<FormOptions["m"]> {
  // A section without a doctor's code gives an empty list, which flatMap drops; a missing practice
  // is passed on as null.
  const ids = new HrHelper(record).getSectionsByOrder().flatMap((section) => {
    const code = section.getIdFromField("id", "recommendedBy");
    const practice = section.getIdFromField("pzs", "recommendedBy");
    return code ? buildCsLekarId(String(code), practice ? String(practice) : null) : [];
  });
  // No ids means no request.
  if (!ids.length) return {};
  const found = await Busy.instance.whileReading(() => fetchCodesystemBulk(ids));
  return (found ?? {}) as FormOptions["m"];
}
