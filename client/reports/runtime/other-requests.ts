import { problem } from "./form.ts";
import type { RecordReader } from "./record.ts";

/** What a request is called beside others, and the fields with its region, or else its question. */
const imaging = {
  "z-ct-vysetrenie": ["CT", "oblast", "otazka"],
  "z-mr-vysetrenie": ["MR", "oblast", "otazka"],
  "z-rtg": ["RTG", "predmet", "ocakavanie"],
  "z-ultrazvukove-vysetrenie": ["USG", "predmet", "ocakavanie"],
} as const;

/** A paper has room for the first request of these kinds. Whoever prints is told of the others: "RTG zápästie". */
export function otherRequests(rec: RecordReader, ...codes: (keyof typeof imaging)[]) {
  const [first, ...others] = codes.flatMap((code) => {
    const [kind, subject, question] = imaging[code];
    return rec.all<string>(code, "").map((request) => {
      const region = request.text(subject) || request.text(question);
      return { region, name: `${kind} ${region}` };
    });
  });
  const missing = others.flatMap(({ region, name }) => (region && region !== first?.region ? name : []));
  return missing.length
    ? [problem(`Na žiadanke je oblasť a otázka len jednej žiadosti. Chýba: ${missing.join(", ")}.`)]
    : [];
}
