/** Every report page, filled for a patient of the demo cast. Not part of the built interface. */
import "./forms.css";
import type { PrinterProfile, PrintPatient, PrintRecord, PrintUser } from "../../../shared/types/print.ts";
import { environment } from "../libs/environment.ts";
import { filledVisit, printJob } from "./form-jobs.ts";

interface Cast {
  u: PrintUser;
  patients: PrintPatient[];
  /** Visits that were written for single forms. */
  forms: { [src: string]: { s: PrintRecord } };
}
/**
 * The rest of the module waits for this answer; if it fails, no patient is listed and no frame is
 * made.
 */
const { u, patients, forms }: Cast = await (await fetch("/dev/cast.json")).json();

const form = document.querySelector("form") as HTMLFormElement;
const select = form.querySelector("select") as HTMLSelectElement;
// The option's value is the patient's place in the array, which `show` turns back into a number.
for (const [place, { lastName, firstName, comment }] of patients.entries()) {
  select.add(new Option(`${lastName} ${firstName} ${comment}`, String(place)));
}

const frames = environment.reportPages.map((src) => {
  const heading = document.createElement("h2");
  heading.textContent = src;
  const frame = document.createElement("iframe");
  const part = document.createElement("div");
  part.append(heading, frame);
  document.querySelector("main")?.append(part);
  return { src, frame };
});

/** An empty offset leaves the page its own margins, as a printer profile without offsets does. */
function chosenProfile(choice: FormData): PrinterProfile | false {
  const [x, y] = [choice.get("x"), choice.get("y")];
  // The values are texts, so a typed "0" counts as an offset and gives `{ x: 0, y: 0 }`. With only
  // x filled in as 5, y becomes 0.
  return x || y ? { x: Number(x), y: Number(y) } : false;
}

function show(): void {
  const choice = new FormData(form);
  const patient = patients[Number(choice.get("patient"))] as PrintPatient;
  const filled = filledVisit(patient, new Date());
  const options = { copiesCount: Number(choice.get("copies")), printerProfile: chosenProfile(choice) };
  for (const { src, frame } of frames) {
    // A visit written for this form replaces only the `data`; the code, payer, times and `content`
    // stay those of the filled one. Without such a visit the spread adds nothing.
    const visit = { ...filled, ...(forms[src] && { data: forms[src].s.data }) };
    const job = JSON.stringify(printJob(src, u, patient, visit, options)).replaceAll("<", "\\u003c");
    // Setting `srcdoc` loads the frame anew. The job has to stand before the report script, which
    // runs after it in the same page.
    frame.srcdoc = `<!doctype html><meta charset="utf-8"><body>
      <script>var qzprint = ${job}</script><script src="/data/reports/${src}.report.js"></script>`;
  }
}

form.addEventListener("change", show);
show();
