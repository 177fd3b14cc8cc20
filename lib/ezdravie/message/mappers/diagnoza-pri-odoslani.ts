import { diagnosis, firstOf, type Mapper } from "../content.ts";
import { cluster, DIAG, ENTRY, element, value } from "../items.ts";

/** Why the patient is sent on: the diagnosis above the exchange ticket. */
export const diagnozaPriOdoslani: Mapper = (record) => {
  const ticket = firstOf(record, "vl");
  const vd = ticket && (record.findBefore("vd", ticket) || firstOf(record, "vd"));
  if (!vd) return [];
  return [
    cluster("Diagnóza pri odoslaní", `${ENTRY}/at0111`, [
      element("Kód diagnózy", `${DIAG}/at0112`, value.code(diagnosis(vd))),
    ]),
  ];
};
