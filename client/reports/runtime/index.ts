/** What forms need; a page takes of it what it names. */
export { defineForm, problem, separator } from "./form.ts";
export { day, diagnosisCodes, isOn, patientNumber, requestedDiagnosis } from "./format.ts";
export { html, type Insertable, type Markup } from "./html.ts";
export {
  type Cell,
  entries,
  entry,
  filled,
  fillInLine,
  limited,
  roomForStamp,
  ruledCells,
  signature,
  signatureLine,
  struckUnless,
  tickBox,
} from "./pieces.ts";
export { area, blank, monospaced, type Place, place, spaced } from "./place.ts";
