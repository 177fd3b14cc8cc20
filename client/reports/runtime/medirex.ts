/** What the request of the laboratory Medirex asks for, on whichever of its papers. */
import { diagnosisCodes } from "./format.ts";
import type { PageJob } from "./page.ts";
import type { RecordReader } from "./record.ts";

export function medirexValues({ data: { p, u } }: PageJob, rec: RecordReader) {
  // The boxes of a diagnosis have no room for its full stop.
  const [firstDg, secondDg] = diagnosisCodes(rec, "vd").map((code) => code.replace(".", ""));
  const request = rec.first("z-lab", "");
  return {
    rc: p.rc,
    lastName: p.lastName,
    firstName: p.firstName,
    address: [p.address && `${p.address},`, p.postcode, p.city].filter(Boolean).join(" "),
    firstDg,
    secondDg,
    insurer: p.billTo,
    practice: u.identity.pzs.code,
    doctor: u.identity.code,
    recommendingPractice: request.id("recommendedBy", "pzs"),
    recommendingDoctor: request.id("recommendedBy"),
  };
}
