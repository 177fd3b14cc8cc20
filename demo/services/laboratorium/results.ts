import { localIso } from "../../../shared/time-helper.ts";
import type { DemoPatient } from "../../cast.ts";
import type { Measured, Report } from "./message.ts";

const range = (min: string, max: string, unit: string) => ({ min, max, unit });

/** What was measured today, by the patient's name. */
const measured: { [name: string]: Measured[] } = {
  "Oto Topoľ": [
    { code: "CRP", name: "C-reaktívny proteín", value: "112", max: "5,0", unit: "mg/l" },
    { code: "HGB", name: "Hemoglobín", value: "91", ...range("135", "175", "g/l") },
    { code: "FOB", name: "Okultné krvácanie", value: "pozitívne" },
  ],
  "Ladislav Cukor": [
    { code: "GLU", name: "Glukóza", value: "11,4", ...range("3,9", "5,6", "mmol/l"), note: "nalačno" },
    { code: "HBA1C", name: "Glykovaný hemoglobín", value: "8,1", ...range("4,0", "6,0", "%") },
    { code: "KREA", name: "Kreatinín", value: "84", ...range("62", "106", "µmol/l") },
  ],
  "Helena Šípková": [{ code: "INR", name: "INR", value: "4,6", ...range("2,0", "3,0", "") }],
};

/** Somebody for whom another doctor had asked. */
const stranger: Report = {
  patientCode: "6001019999",
  lastName: "Cudzia",
  taken: "",
  values: [{ code: "TSH", name: "Tyreotropín", value: "2,1", ...range("0,27", "4,2", "mU/l") }],
};

/** The reports that lie ready, by file: for three patients of the cast, and for one whom the practice doesn't know. */
export function demoReports(cast: DemoPatient[], now = new Date()): { [file: string]: Report } {
  // Samples of this morning, in a time without a zone.
  const day = localIso(now).slice(0, 10);
  const times = { taken: `${day}T06:40:00`, reported: `${day}T10:05:00` };
  const known = cast.flatMap(({ code, firstName, lastName }) => {
    const values = measured[`${firstName} ${lastName}`];
    return values ? [{ patientCode: code, lastName, values }] : [];
  });
  return Object.fromEntries(
    [...known, stranger].map((report, place) => [
      `${day.replaceAll("-", "")}-${41_207 + place}.xml`,
      { ...report, ...times, request: String(8800 + place) },
    ]),
  );
}
