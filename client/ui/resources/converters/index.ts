/** How values are shown: plain functions for templates. Those whose name ends in "Html", or that say so, give markup. */
export { type DisplayRow, type DisplayRows, formBuilder, type ValueTriple } from "./form-builder.ts";
export { highliteHotkey } from "./highlite-hotkey.ts";
export { sessionStates, sessionTypes, templateTypes } from "./records.ts";
export { classToIcon, classToIconStyle, secClassToIcon } from "./search-items.ts";
export {
  billtoLabel,
  boolToString,
  dateToDuration,
  dateToString,
  filter,
  formValFlat,
  hrContent,
  insuranceCompany,
  iterable,
  truncate,
  valToIcon,
} from "./values.ts";
