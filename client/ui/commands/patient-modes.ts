/*
 * Pairs each patient view of the reducer with the icon, the Slovak label and the key by which the
 * user reaches it.
 */
import { hotkeyMap } from "../configs/hotkey-map.ts";
import { patientModes } from "../reducers/patient.ts";

export interface PatientMode {
  /**
   * The type is a plain string, so the compiler doesn't check that it is one of `patientModes`.
   */
  name: string;
  icon: string;
  label: string;
  /**
   * Comes from the hotkey map rather than a literal, so a changed binding needs no edit here.
   */
  keyShortcut: string;
  /** Can't be the mode in which patients open. */
  special?: true;
}

/** The ways to look at a patient. */
export const MODES: readonly PatientMode[] = [
  {
    name: patientModes.MODE_SPLIT,
    icon: "chrome_reader_mode",
    label: "História & vyšetrenie",
    keyShortcut: hotkeyMap.pagePacientSplit,
  },
  {
    name: patientModes.MODE_SESSION,
    icon: "assignment",
    label: "Vyšetrenie",
    keyShortcut: hotkeyMap.pagePacientSession,
  },
  {
    name: patientModes.MODE_HISTORY,
    icon: "history",
    label: "História",
    keyShortcut: hotkeyMap.pagePacientHistory,
  },
  {
    name: patientModes.MODE_DEMOGRAPHICS,
    icon: "assignment_ind",
    label: "Údaje",
    keyShortcut: hotkeyMap.pagePacientDemographics,
  },
  {
    name: patientModes.MODE_REPORTING_PROPER,
    icon: "account_balance",
    label: "Výkazníctvo - riadne",
    keyShortcut: hotkeyMap.pagePacientReporting,
    special: true,
  },
];
