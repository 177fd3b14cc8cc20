/** By what number pharmacies, laboratories and insurers know the patient, on every paper that they get. */
import type { BrowserContext } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { demoPrintData } from "../../demo/print-data.ts";
import type { PrintPatient } from "../../shared/types/print.ts";
import { openPrinter, openReport, toPdf, wordsOf } from "../../test/report-window.ts";
import { filledVisit, printJob, variants } from "../ui/dev/form-jobs.ts";

let context: BrowserContext;
beforeAll(async () => {
  context = await openPrinter();
});
afterAll(() => context?.browser()?.close());

const time = new Date("2026-03-12T08:05:00.000Z");
const { u, patients } = demoPrintData(time);
const { rc: _, ...anybody } = patients.find(({ lastName }) => lastName === "Breza") as PrintPatient;
/** As long as codes of EU citizens get. */
const code = "ABCD1234567890123456-CZ";
const foreigner: PrintPatient = { ...anybody, code, birthDate: "1988-05-12" };

/** Everything that the paper says, without gaps. What is cut off is not printed. */
async function printed(src: string, options: object): Promise<string> {
  const page = await openReport(
    context,
    printJob(src, u, foreigner, filledVisit(foreigner, time), { ...options }),
  );
  const { words } = wordsOf(await toPdf(page));
  await page.close();
  return words.map(({ text }) => text).join("");
}

it.each([
  "bakteriologia",
  "ct-vysetrenie",
  "dispenzarizacia",
  "dohoda-starostlivost",
  "hypertenzia",
  "informovany-suhlas-jednoduchy",
  "kupelna-starostlivost",
  "opis",
  "poskytnutie-vykonu",
  "poukaz",
  "prikaz-na-prepravu",
  "recept",
  "rtg",
  "stitok-lab",
  "stratifikacia-cmp",
  "vymenny-poukaz",
  "z-histologicky-material",
  "z-mr-vysetrenie",
  "z-ultrazvukove-vysetrenie",
  "ziadanka-medirex",
  "ziadanka-medirex-horizontal",
  "ziadanka-sl",
])("%s names a patient without a birth number by his whole code", async (src) => {
  for (const options of variants[src] ?? [{}]) expect(await printed(src, options)).toContain(code);
});

// Offices have numbers of their own for foreigners, which the doctor writes by hand.
it.each([
  ["pn", ""],
  ["pn-uchadzac", ""],
  ["preukaz-dpn", ""],
  ["sp-prehliadky", ""],
  ["poranenie-zvieratom", ""],
  ["umrtny-list", ""],
  ["umrtna-sprava", ""],
  ["drzanie-zbrane", "NARODENIA:12.5.1988"],
  ["sposobilost-vodica", "3.12.5.1988"],
])("%s keeps that code to the practice", async (src, instead) => {
  const text = await printed(src, {});
  expect(text).toContain(instead);
  expect(text).not.toContain(code);
});
