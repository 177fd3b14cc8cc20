/*
 * Demands a reason in each "xtd" section that ends a diagnosis still being followed. The patient's
 * log tells whether it is followed; with an empty log nothing is checked.
 */
import { getFieldValue } from "../hr-helper.ts";
import { sameText } from "../scalar.ts";
import { getTdDispState } from "../td-disp-state.ts";
import { codeOf, sectionsOf } from "./sections.ts";
import { failWithAll, type Validator } from "./validator.ts";

export const xtdWithoutReason =
  'XTD: pre úspešné vytvorenie dispenzarizačnej dávky musíte uviesť "dôvod vyradenia".';

export const validateXTDDisperzacia: Validator = async (_patient, hr, hrHelper, _options, patientInfo) => {
  const tdLog = patientInfo?.tdLog ?? [];
  if (tdLog.length === 0) return;
  const isFollowed = (id: string): boolean | null => {
    const ending = tdLog.findIndex(
      ({ s, section, dHr }) => s === "xtd" && dHr === hr.time && sameText(section.id, id),
    );
    // The state is asked for at the position of the ending itself. If this record's ending isn't
    // logged yet, one is appended and asked for at the same kind of position, tdLog.length.
    if (ending >= 0) return getTdDispState(id, ending, tdLog).state;
    // Whoever closes the record at once is faster than the log: what the doctor last said of the diagnosis holds.
    const own = { ownerId: hr.ownerId ?? "", s: "xtd", section: { id }, dHr: hr.time ?? "" };
    return getTdDispState(id, tdLog.length, [...tdLog, own]).state;
  };
  const withoutReason = sectionsOf(hrHelper, "xtd").filter(
    (xtd) => codeOf(xtd) && isFollowed(codeOf(xtd)) && !getFieldValue(xtd.data.value.vyradenie),
  );
  failWithAll(withoutReason.map(() => xtdWithoutReason));
};
