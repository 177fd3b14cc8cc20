/** What the request of the laboratory Medirex asks for, on whichever of its papers. */
import { dateJustTwoDigits } from "../../../shared/time-helper.ts";
import type { Form } from "./form.ts";
import { diagnosisCodes } from "./format.ts";
import css from "./medirex.css?inline";
import type { PageJob } from "./page.ts";
import type { RecordReader } from "./record.ts";

export const medirexPaper = {
  margin: 0,
  css,
  needs: ["z-lab", "dekurz neobsahuje sekciu Žiadanka o laboratórne vyšetrenie:"],
  ownAutoprint: true,
} as const satisfies Partial<Form>;

/** `dateGap` stands between day, month and year. */
export function medirexValues({ data: { p, s, u } }: PageJob, rec: RecordReader, dateGap = "") {
  // The boxes of a diagnosis have no room for its full stop.
  const [firstDg, secondDg] = diagnosisCodes(rec, "vd").map((code) => code.replace(".", ""));
  const request = rec.first("z-lab", "");
  return {
    rc: p.rc,
    // The boxes are those of a birth number.
    code: !p.rc && p.code,
    lastName: p.lastName,
    firstName: p.firstName,
    address: [p.address && `${p.address},`, p.postcode, p.city].filter(Boolean).join(" "),
    firstDg,
    secondDg,
    date: s.time && dateJustTwoDigits(s.time, dateGap),
    insurer: p.billTo,
    practice: u.identity.pzs.code,
    doctor: u.identity.code,
    recommendingPractice: request.id("recommendedBy", "pzs"),
    recommendingDoctor: request.id("recommendedBy"),
  };
}
