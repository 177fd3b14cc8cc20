import {
  type CodeListRow,
  csLiekoveFormyJednotkyDavkVazba,
} from "../../../../lib/qzeditors/erecept-ciselniky.ts";

const rowsOf = (formId: string) =>
  csLiekoveFormyJednotkyDavkVazba.filter(({ kodZakladnaLiekovaForma }) => kodZakladnaLiekovaForma === formId);

/** Which units a drug of a form is dosed in. */
export const vazbaJednotkaDavkovania = {
  /** Without a form there is only the empty choice. */
  toView(units: readonly CodeListRow[], formId: string): CodeListRow[] {
    const allowed = formId ? rowsOf(formId).map(({ kodJednotkaDavkovania }) => kodJednotkaDavkovania) : [""];
    // By character codes, which puts the empty choice first.
    return units.filter(({ id }) => allowed.includes(id)).sort((a, b) => (a.label < b.label ? -1 : 1));
  },
  /** The unit with which a form begins; empty when it has none. */
  getDefaultOption: (formId: string): string =>
    rowsOf(formId).findLast((row) => row.default)?.kodJednotkaDavkovania ?? "",
};
