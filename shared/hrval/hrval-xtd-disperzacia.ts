import { getFieldValue } from "../hr-helper.ts";
import { getTdDispState } from "../td-disp-state.ts";
import { codeOf, sectionsOf } from "./sections.ts";
import { failWithAll, type Validator } from "./validator.ts";

export const validateXTDDisperzacia: Validator = async (_patient, hr, hrHelper, _options, patientInfo) => {
  const tdLog = patientInfo?.tdLog ?? [];
  if (tdLog.length === 0) return;
  const logIndex = tdLog.findIndex(({ dHr }) => dHr === hr.time);
  const withoutReason = sectionsOf(hrHelper, "xtd").filter(
    (xtd) =>
      codeOf(xtd) &&
      getTdDispState(codeOf(xtd), logIndex, tdLog).state &&
      !getFieldValue(xtd.data.value.vyradenie),
  );
  failWithAll(
    withoutReason.map(
      () => 'XTD: pre úspešné vytvorenie dispenzarizačnej dávky musíte uviesť "dôvod vyradenia".',
    ),
  );
};
