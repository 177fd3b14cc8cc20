import { diagnosis, type Mapper, sectionsOf } from "../content.ts";
import { cluster, DIAG, ENTRY, element, value } from "../items.ts";

/** The diagnoses of the visit, the first of which is the main one. */
export const diagnostickyZaver: Mapper = (record) =>
  sectionsOf(record, "vd").map((vd, index) =>
    cluster("Diagnostický záver", `${ENTRY}/at0103.6`, [
      element("Hlavná diagnóza", `${ENTRY}/at0108`, value.is(index === 0)),
      cluster("Diagnóza", `${ENTRY}/at0104`, [
        element("Kód diagnózy", `${DIAG}/at0112`, value.code(diagnosis(vd))),
      ]),
    ]),
  );
