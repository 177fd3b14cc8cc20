import { readFileSync } from "node:fs";
import { join } from "node:path";
import type { PrintIdentity, PrintPatient, PrintRecord, PrintUser } from "../shared/types/print.ts";
import { buildCast } from "./cast.ts";
import { formVisits } from "./forms.ts";
import { content } from "./records.ts";
import { staff } from "./staff.ts";

const config = (name: string): PrintIdentity =>
  JSON.parse(readFileSync(join(import.meta.dirname, "config-pzs", `${name}.json`), "utf8"));

/** A stamp as practices have it: blue, and larger than its place. */
const stamp = `data:image/svg+xml,${encodeURIComponent(
  `<svg xmlns="http://www.w3.org/2000/svg" width="230" height="90" fill="none" stroke="#22a" font-family="sans-serif">
    <rect x="2" y="2" width="226" height="86" stroke-width="2"/>
    <g fill="#22a" stroke="none" font-size="14" text-anchor="middle">
      <text x="115" y="26">Ambulancia Lipa s. r. o.</text>
      <text x="115" y="48">P90001020101</text>
      <text x="115" y="70">MUDr. Katarína Lipová</text>
    </g>
  </svg>`,
)}`;

/** What one form prints: a visit that was written for it, and whose it is. */
export interface FormData {
  p: PrintPatient;
  s: PrintRecord;
}

export interface DemoPrintData {
  /** Who prints: the practice's general doctor. */
  u: PrintUser;
  /** The whole cast. */
  patients: PrintPatient[];
  forms: { [src: string]: FormData };
}

export function demoPrintData(today = new Date()): DemoPrintData {
  const [practice, doctor] = ["P90001020101", "A90001020"];
  const own = config(`${practice}-${doctor}`);
  // The server hands a doctor's settings out with those of his practice.
  const identity = { ...own, config: { ...config(practice).config, ...own.config }, code: doctor, stamp };
  const u = {
    display: staff[0].display,
    telephone: "+421900000111",
    ci: `${doctor}@${practice}`,
    ispzsInstallId: "90001",
    identity: { ...identity, pzs: { ...config(practice), code: practice } },
  };
  const patients: PrintPatient[] = buildCast(today).map(({ __, ...patient }) => patient);
  const time = today.toISOString();
  const forms = formVisits(today).flatMap(({ forms, patient, sections }) => {
    const p = patients.find(({ lastName }) => lastName === patient);
    if (!p) throw new Error(`${patient} is not in the cast`);
    const { code = "", billTo = "" } = p;
    const s: PrintRecord = { code, billTo, time, ts: time, data: content(sections) };
    return forms.map((src) => [src, { p, s }] as const);
  });
  return { u, patients, forms: Object.fromEntries(forms) };
}
