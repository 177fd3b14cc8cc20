/*
 * Prints the forms with demo data and measures in the PDF whether page count, paper size, letter
 * height and chosen texts agree with the table `papers`. Each entry there becomes one test, which
 * opens the report once for each of `profiles` and hands the PDF to `faultsOf`; that shifts the
 * expected places by the profile and returns complaints, so an empty list means success. The tests
 * share one browser context. Two further tests keep the table in step with the form folders and
 * compare a report's refusal with the reason in the print list.
 */
import type { BrowserContext } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { demoPrintData } from "../../demo/print-data.ts";
import { getAge } from "../../shared/time-helper.ts";
import type { PrinterProfile, PrintPatient } from "../../shared/types/print.ts";
import { openPrinter, openReport, placesOf, toPdf, wordsOf } from "../../test/report-window.ts";
import { filledVisit, printJob } from "../ui/dev/form-jobs.ts";
import { listOfPrints } from "../ui/prints/index.ts";
import { formPages } from "./pages.config.ts";

/**
 * Assigned in `beforeAll`, so it can be used inside tests only, not while they are being listed.
 */
let context: BrowserContext;
/**
 * One fixed moment for the demo data and the filled visits. The dates in `papers` depend on it: it
 * is printed as 12.3.2026, 12.03.2026 or 120326, according to the form. Changing it means changing
 * those entries too.
 */
const time = new Date("2026-03-12T08:05:00.000Z");
/**
 * Made while the module loads and not in a hook, because `papers` looks up a patient as it is
 * built, and `it.each` needs `papers` before any hook has run.
 */
const { u, patients, forms } = demoPrintData(time);
/**
 * Compares the whole first name, so both names of "Ľubomíra Žofia" have to be given. The cast
 * hides that `find` gives undefined for a name which the demo data lack; a new entry must use one
 * that exists there.
 */
const patientCalled = (firstName: string) =>
  patients.find((one) => one.firstName === firstName) as PrintPatient;

// Opened once, since every paper is printed with four profiles and a browser for each would cost
// far more time.
beforeAll(async () => {
  context = await openPrinter();
});
// Closing the browser closes its context and any page that a failed test left open. The optional
// calls matter when `openPrinter` failed: the context is then undefined, and an error here would
// only add to the first one.
afterAll(() => context?.browser()?.close());

/**
 * One way of printing a form and what must come out of it. `options`, `patient` and `visit` choose
 * what is printed and stay in the test; the other fields are expectations and go on to `faultsOf`.
 * Lengths are in millimetres.
 */
interface Paper {
  /**
   * Width and height may differ from the PDF by half a millimetre in sum. That is narrow enough to
   * tell 210 × 296 from A4, which is one millimetre higher.
   */
  size: [width: number, height: number];
  /**
   * Counts the pages of the whole PDF, copies included: `prijmovy-doklad` with `copiesCount` 3 has
   * 3 pages here.
   */
  pages: number;
  /** Long text, which takes another number of pages with other margins. */
  flows?: true;
  /** The page's own margin, which a profile's offsets replace; none for a page that stays where it is. */
  margin?: number;
  /** Letters of this text are so high. All shrink when anything passes the paper's edge. */
  type: [text: string, height: number];
  /** Millimetres from the paper's left and upper edge, as its description has them. */
  at: [text: string, left: number, top: number][];
  /**
   * Handed to the report as they are. Places in `at` must already contain what the options move:
   * the second paper of `pn` has `offsetLeft` 1.5 and `offsetTop` -3, so the name that stands at
   * 40.75/58 in the first one is listed at 42.25/55. Only the printer's profile is added by
   * calculation.
   */
  options?: { [name: string]: unknown };
  /** First name of another patient than Milan Breza. */
  patient?: string;
  /** The visit that was written for the form, by its own patient, and not every section filled. */
  visit?: "own";
}

/**
 * The annotation makes this a pair; without it the type would be a plain list of numbers, which
 * `size` does not accept.
 */
const a4: Paper["size"] = [210, 297];
/**
 * The text that a filled visit has in such a field, which must agree with it letter for letter.
 * Its brackets, ampersand and quotation marks have to reach the paper as they are: if `<material>`
 * were taken for markup, the words would not be found in the PDF and the test would fail.
 */
const quoted = (field: string) => `text <${field}> & "úvodzovky" 0`;

/**
 * The key is both the folder of the report and the name under which the test opens it. A form has
 * several entries where options change its layout, such as the four of `vymenny-poukaz`. Places
 * are those of a print without a profile, with the page's own margin included, and are measured on
 * the finished paper, also where a form is printed sideways. An entry without `visit` is printed
 * with a filled visit, which makes `nalez` and `opis` nine pages long.
 */
const papers: { [page: string]: Paper[] } = {
  bakteriologia: [
    {
      size: a4,
      pages: 1,
      margin: 5,
      type: ["Milan Breza", 3.98],
      at: [
        ["Milan Breza", 83, 24],
        [String(getAge(patientCalled("Milan").birthDate)), 138, 24],
        [quoted("material"), 75, 56],
        [quoted("atb"), 100, 63.5],
        ["12.3.2026", 73, 158],
      ],
    },
  ],
  nalez: [
    {
      size: a4,
      pages: 9,
      margin: 10,
      flows: true,
      type: ["Milan Breza", 4.22],
      at: [["Milan Breza", 21.7, 36.8]],
    },
  ],
  opis: [
    {
      size: a4,
      pages: 9,
      margin: 10,
      flows: true,
      type: ["810515/9084", 4.22],
      at: [["Milan Breza", 36.4, 21.2]],
    },
  ],
  poukaz: [
    {
      size: a4,
      pages: 2,
      margin: 0,
      visit: "own",
      type: ["12.3.2026", 4.69],
      at: [
        ["A90001020", 93, 21],
        ["25", 22, 26],
        ["Margita Borievková", 0, 39],
        ["Cvičná 28, Banská Bystrica, 97401", 0, 48],
        ["M17.1", 93, 48],
        ["A10002", 8, 62],
        ["Obväz elastický", 0, 69],
        ["Nestabilita", 0, 140],
        ["12.3.2026", 58, 140],
        ["x", 51, 149],
        ["Odporúčajúci lekár:", 20, 30],
      ],
    },
  ],
  recept: [
    {
      size: a4,
      pages: 8,
      margin: 10,
      visit: "own",
      type: ["Borievková", 4.69],
      at: [
        ["A90001020", 75, 19],
        ["P90001020101", 75, 22.5],
        ["25", 39, 29],
        ["Borievková Margita", 16, 38],
        ["Cvičná 28, Banská Bystrica, 97401", 16, 48],
        ["I10", 16, 57],
        ["0005", 42, 57],
        ["I10", 16, 117],
        ["0006", 42, 117],
        ["HRADÍ", 77, 55],
        ["MORFILIP 10", 10, 69],
        ["12.3.2026", 18, 122],
        ["Odporúčajúci lekár:", 16, 38],
      ],
    },
  ],
  potvrdenie: [
    {
      size: [210, 296],
      pages: 1,
      margin: 5,
      type: ["Breza Milan", 3.75],
      at: [
        ["POTVRDENIE", 42.8, 10],
        ["Breza Milan", 57.9, 22.6],
        ["A90001020", 70.2, 135.9],
      ],
    },
  ],
  "ct-vysetrenie": [
    {
      size: a4,
      pages: 1,
      margin: 5,
      flows: true,
      visit: "own",
      type: ["Ložisko?", 3.96],
      at: [["Ložisko?", 48.4, 97.6]],
    },
  ],
  pn: [
    {
      size: a4,
      pages: 1,
      margin: 5,
      visit: "own",
      type: ["Roman", 4.43],
      at: [
        ["Roman Javorina", 40.75, 58],
        ["Cvičná 18, Banská Bystrica, 97401", 40.75, 70],
        ["Cvičná 18, Banská Bystrica, 3. poschodie", 40.75, 83],
        ["Píla", 40.75, 93],
        ["12.03.2026", 115.75, 116],
        ["M51.1", 60.75, 138],
        ["12.03.2026", 60.75, 144],
        ["19.03.2026", 76.75, 170],
        ["10:00", 115.75, 170],
        ["12:00", 140.75, 170],
      ],
    },
    {
      size: a4,
      pages: 1,
      margin: 5,
      visit: "own",
      options: { ineRiadovanie: 1, offsetTop: -3, offsetLeft: 1.5 },
      type: ["Roman", 4.43],
      at: [
        ["Roman Javorina", 42.25, 55],
        ["Cvičná 18, Banská Bystrica, 97401", 42.25, 65],
        ["Cvičná 18, Banská Bystrica, 3. poschodie", 42.25, 74],
        ["Píla", 42.25, 82],
        ["12.03.2026", 114.25, 102],
        ["M51.1", 62.25, 117],
        ["12.03.2026", 62.25, 123],
        ["19.03.2026", 78.25, 157],
      ],
    },
  ],
  "pn-uchadzac": [
    {
      size: a4,
      pages: 1,
      margin: 5,
      visit: "own",
      type: ["M51.1", 3.96],
      at: [
        ["M51.1", 44.3, 69.6],
        ["Poučenie", 44.3, 127.4],
      ],
    },
  ],
  "preukaz-dpn": [
    {
      size: a4,
      pages: 1,
      margin: 5,
      visit: "own",
      type: ["Roman", 4.43],
      at: [
        ["A000102", 75, 36],
        ["Roman Javorina", 25, 50],
        ["31.03.2026", 57, 62],
        ["×", 62, 84.5],
        ["×", 90, 84.5],
        ["15.03.2026", 155, 84.5],
        ["12.3.2026", 35, 101],
      ],
    },
  ],
  "prikaz-na-prepravu": [
    {
      size: a4,
      pages: 8,
      margin: 5,
      visit: "own",
      options: { background: 1, horizontal: 1, copiesCount: 2 },
      type: ["25", 3],
      at: [
        ["Anna Lieskovcová", 43, 15],
        ["25", 111, 19],
        ["S72.0", 23, 32],
        ["nepočuje", 50, 36],
        ["Nemocnica Cvičná", 71, 40],
        ["Nemocnica Cvičná", 20, 40],
        ["jednorazový", 48, 49],
        ["12.03.2026", 18, 69],
      ],
    },
    {
      size: a4,
      pages: 2,
      margin: 5,
      visit: "own",
      options: { igaz: 1, horizontal: 1 },
      type: ["25", 3],
      at: [
        ["Anna Lieskovcová", 52, 14],
        ["25", 130, 19],
        ["S72.0", 41, 33],
        ["jednorazový", 74, 58],
        ["A90001020", 27, 81],
      ],
    },
    {
      size: a4,
      pages: 2,
      margin: 5,
      visit: "own",
      options: { horizontal: 1 },
      type: ["25", 3],
      at: [
        ["Anna Lieskovcová", 47, 11],
        ["25", 115, 16],
        ["S72.0", 30, 31.5],
        ["Nemocnica Cvičná", 79, 47],
        ["12.03.2026", 17, 66],
      ],
    },
    {
      size: a4,
      pages: 2,
      margin: 5,
      visit: "own",
      options: { igaz: 1 },
      type: ["25", 3.18],
      at: [
        ["25", 136.1, 130],
        ["S72.0", 122.1, 41],
      ],
    },
    {
      // Printed sideways: its left edge is the paper's upper one.
      size: a4,
      pages: 2,
      margin: 5,
      visit: "own",
      type: ["25", 3.18],
      at: [
        ["25", 134, 120],
        ["S72.0", 118.5, 35],
        ["nepočuje", 113, 59],
      ],
    },
  ],
  rtg: [
    {
      size: a4,
      pages: 1,
      margin: 10,
      flows: true,
      visit: "own",
      type: ["J44.9", 4.3],
      at: [["J44.9", 43.8, 50.2]],
    },
  ],
  "stratifikacia-cmp": [
    {
      size: a4,
      pages: 1,
      margin: 10,
      flows: true,
      visit: "own",
      type: ["muž", 4.69],
      at: [["Božena Klenová", 45.1, 45.2]],
    },
  ],
  hypertenzia: [
    {
      size: a4,
      pages: 3,
      margin: 10,
      flows: true,
      visit: "own",
      type: ["152", 4.4],
      at: [["Klenová Božena", 45.1, 81.2]],
    },
  ],
  dispenzarizacia: [
    {
      size: a4,
      pages: 2,
      margin: 10,
      flows: true,
      visit: "own",
      type: ["Emil", 4.69],
      at: [["Ambulancia Lipa s. r. o.", 11.1, 61.6]],
    },
  ],
  "posudzovaci-nalez": [
    {
      size: a4,
      pages: 3,
      margin: 10,
      flows: true,
      visit: "own",
      options: { type: "social" },
      type: ["Roman", 4.69],
      at: [
        ["Roman Javorina", 49.7, 57.1],
        ["181cm", 21.5, 23.2],
      ],
    },
  ],
  "posudzovaci-nalez-kratsi": [
    {
      size: a4,
      pages: 2,
      margin: 10,
      flows: true,
      visit: "own",
      options: { type: "social" },
      type: ["Roman", 4.69],
      at: [
        ["Roman Javorina", 49.7, 47.6],
        ["181cm", 21.5, 163.1],
      ],
    },
  ],
  "sp-prehliadky": [
    {
      size: a4,
      pages: 2,
      margin: 10,
      flows: true,
      visit: "own",
      type: ["Roman", 4.69],
      at: [
        ["Roman Javorina", 45.4, 34.6],
        ["181cm", 24.7, 241.5],
      ],
    },
  ],
  "poskytnutie-vykonu": [
    {
      size: a4,
      pages: 1,
      margin: 10,
      flows: true,
      visit: "own",
      type: ["Malinová", 4.69],
      at: [["12.3.2026", 18.2, 170.1]],
    },
  ],
  "sposobilost-vodica": [
    {
      size: [210, 296],
      pages: 1,
      margin: 0,
      visit: "own",
      type: ["Marek", 3.54],
      at: [
        ["Marek Jedľa", 57, 20.4],
        ["B, C, CE", 57, 28.4],
      ],
    },
  ],
  "sposobilost-vodica-a4": [
    {
      size: a4,
      pages: 1,
      margin: 10,
      flows: true,
      visit: "own",
      type: ["Marek", 4.69],
      at: [["Marek Jedľa", 79.8, 65.6]],
    },
  ],
  "sposobilost-vodica-vyhlasenie": [
    {
      size: a4,
      pages: 1,
      margin: 10,
      flows: true,
      visit: "own",
      type: ["Marek", 4.69],
      at: [["Marek Jedľa", 55.4, 34.3]],
    },
  ],
  "drzanie-zbrane": [
    {
      size: [105, 148],
      pages: 1,
      margin: 5,
      visit: "own",
      type: ["Emil", 3.37],
      at: [
        ["Emil Gaštan", 39.9, 52.6],
        ["202603-002", 54.8, 47.1],
        ["dňa 12.03.2026", 35.4, 98.9],
      ],
    },
  ],
  "zbrojny-preukaz-vyhlasenie": [
    {
      size: a4,
      pages: 1,
      margin: 10,
      flows: true,
      visit: "own",
      type: ["Emil", 4.69],
      at: [["Emil Gaštan", 107, 51.8]],
    },
  ],
  "zdravotny-preukaz": [
    {
      size: a4,
      pages: 2,
      margin: 10,
      visit: "own",
      type: ["Silvia", 3.52],
      at: [
        ["Silvia Lopúchová", 122.6, 24.7],
        ["06.01.2027", 151.3, 67.8],
      ],
    },
  ],
  "dohoda-starostlivost": [
    {
      size: a4,
      pages: 1,
      margin: 10,
      flows: true,
      visit: "own",
      type: ["Lipnická", 4.1],
      at: [["Katarína Lipnická", 70.2, 41.4]],
    },
  ],
  "dohoda-starostlivost-odstupenie": [
    {
      size: a4,
      pages: 1,
      margin: 10,
      flows: true,
      visit: "own",
      type: ["Zuzana", 4.1],
      at: [["Zuzana Tŕňová", 42.2, 40.9]],
    },
  ],
  "dohoda-starostlivost-odstupenie-karta": [
    {
      size: a4,
      pages: 1,
      margin: 10,
      flows: true,
      visit: "own",
      type: ["Lipnická", 4.1],
      at: [["Katarína Lipnická", 42.2, 40.9]],
    },
  ],
  "informovany-suhlas": [
    {
      size: a4,
      pages: 1,
      margin: 10,
      flows: true,
      visit: "own",
      type: ["vyšetrujúcemu", 3.78],
      at: [
        ["Ambulancia Lipa", 10, 14.4],
        ["Oto Topoľ", 10, 44.6],
      ],
    },
  ],
  "informovany-suhlas-jednoduchy": [
    {
      size: a4,
      pages: 2,
      margin: 10,
      flows: true,
      visit: "own",
      options: { copiesCount: 2 },
      type: ["vyšetrujúcemu", 3.78],
      at: [["Ambulancia Lipa", 10, 14.4]],
    },
  ],
  "poranenie-zvieratom": [
    {
      size: a4,
      pages: 2,
      margin: 10,
      flows: true,
      visit: "own",
      type: ["Irena", 4.69],
      at: [["odd. epidemiológie", 10, 19.5]],
    },
  ],
  "kupelna-starostlivost": [
    {
      size: a4,
      pages: 2,
      margin: 1,
      visit: "own",
      options: { copiesCount: 2 },
      type: ["M16.9", 3.6],
      at: [
        ["Margita Borievková", 40.7, 34.9],
        ["M16.9", 107.4, 66.6],
        ["Koxartróza", 137.3, 64.5],
        ["12.3.2026", 112.1, 84.3],
        ["138 / 82", 100.2, 159.5],
        ["Flexia", 8.9, 214],
        ["Pri obliekaní", 8.9, 248.9],
      ],
    },
  ],
  "umrtna-sprava": [
    {
      size: a4,
      pages: 1,
      margin: 0,
      visit: "own",
      type: ["Neznáma", 3.84],
      at: [
        ["Štefan Neznámy", 58, 35],
        ["Neznáma", 41, 40],
        ["svetločervené", 76, 153.5],
        ["Akútny infarkt", 49, 240.7],
      ],
    },
  ],
  "umrtny-list": [
    {
      size: a4,
      pages: 2,
      margin: 0,
      visit: "own",
      type: ["muž", 3.84],
      at: [
        ["Štefan Neznámy", 27, 90],
        ["muž", 125, 174],
        ["Banská Bystrica", 87, 221],
        ["I219", 165, 121],
        ["I10", 165, 133],
        ["X31", 165, 145],
        ["Akútny infarkt", 50, 119.8],
        ["Banská Bystrica", 8, 60],
      ],
    },
  ],
  "vykon-cinnosti": [
    {
      size: a4,
      pages: 1,
      margin: 10,
      flows: true,
      visit: "own",
      type: ["Píla", 4.1],
      at: [["Píla Zvolen, a. s.", 60.1, 54.4]],
    },
  ],
  "vymenny-poukaz": [
    {
      size: [210, 296],
      pages: 1,
      margin: 5,
      flows: true,
      visit: "own",
      options: { isPoukaz: true, background: 1 },
      type: ["HbA1c", 3.75],
      at: [["Cukor Ladislav", 36.2, 24.1]],
    },
    {
      size: [210, 296],
      pages: 1,
      margin: 5,
      visit: "own",
      options: { isPoukaz: true },
      type: ["eZdravie", 3.75],
      at: [
        ["[015] oftalmológia", 45, 20],
        ["Cukor Ladislav", 36, 24],
        ["Od leta", 25, 56.5],
        ["TK", 25, 71.5],
        ["E11.9, I10", 15, 94.6],
        // Below a therapy of two lines
        ["Dg.: E11.9, I10", 25, 109.3],
        ["12.3.2026", 17, 122],
        ["eZdravie ID:", 17, 127],
      ],
    },
    {
      size: [210, 296],
      pages: 1,
      margin: 5,
      visit: "own",
      options: { isPoukaz: true, igaz: 1 },
      type: ["eZdravie", 3.75],
      at: [
        ["[015] oftalmológia", 54, 18],
        ["12.3.2026", 20, 122],
        ["eZdravie ID:", 20, 127],
      ],
    },
    {
      // The other print of this page, without specialist and diagnoses.
      size: [210, 296],
      pages: 1,
      margin: 5,
      visit: "own",
      type: ["eZdravie", 3.75],
      at: [
        ["Cukor Ladislav", 36, 24],
        ["Od leta", 25, 56.5],
        ["12.3.2026", 17, 122],
      ],
    },
  ],
  "z-mr-vysetrenie": [
    {
      size: a4,
      pages: 1,
      margin: 5,
      flows: true,
      visit: "own",
      type: ["Neguje", 3.88],
      at: [["Neguje", 33.5, 72.5]],
    },
  ],
  "z-ultrazvukove-vysetrenie": [
    {
      size: a4,
      pages: 1,
      margin: 5,
      flows: true,
      visit: "own",
      type: ["Cholecystolitiáza?", 3.88],
      at: [["Cholecystolitiáza?", 65.5, 62.5]],
    },
    {
      size: a4,
      pages: 2,
      margin: 5,
      visit: "own",
      options: { version: 2, background: 1 },
      type: ["27", 3.3],
      at: [
        ["Lucia Malinová", 50, 28],
        ["27", 178, 28],
        ["MUDr. Katarína Lipová", 63, 35],
        ["+421900000101", 159, 35],
        ["[K80.2]", 73, 41],
        ["Tri mesiace", 46, 48],
        ["Horná polovica brucha", 60, 54],
        ["ALT", 83, 61],
        ["USG brucha", 60, 81],
        ["Cholecystolitiáza?", 83, 114],
        ["12.3.2026", 32, 127],
      ],
    },
    {
      size: a4,
      pages: 1,
      margin: 5,
      visit: "own",
      options: { version: 2 },
      type: ["27", 3.3],
      at: [
        ["Lucia Malinová", 50, 28],
        ["Horná polovica brucha", 60, 54],
        ["12.3.2026", 32, 127],
      ],
    },
  ],
  "ziadanka-sl": [
    {
      size: a4,
      pages: 2,
      margin: 10,
      flows: true,
      visit: "own",
      type: ["965801/9140", 4.69],
      at: [["12.3.2026", 20.4, 134.5]],
    },
  ],
  "prijmovy-doklad": [
    {
      size: a4,
      pages: 3,
      margin: 0,
      type: ["90001020", 3.84],
      at: [
        ["Ambulancia Lipa", 20, 17],
        ["text <cislo_dokladu>", 52, 75],
        ["29.02.2024", 119, 35],
        ["Milan Breza", 25, 40],
        ["jedno euro a (99 centov)", 30, 56],
      ],
      options: { copiesCount: 3 },
    },
  ],
  "stitok-lab": [
    {
      size: [56, 22],
      pages: 1,
      margin: 0,
      type: ["Žofia", 4.47],
      at: [["Žofia", 20, 5]],
      // Of a single name nothing would be left on a label that is printed 5 mm too far to the left.
      patient: "Ľubomíra Žofia",
    },
  ],
  "z-histologicky-material": [
    {
      size: a4,
      pages: 1,
      type: ["Breza", 4.69],
      at: [["Sprievodný list k zásielke histologického materiálu", 5, 5]],
    },
  ],
  "ziadanka-medirex": [
    {
      size: a4,
      pages: 1,
      margin: 0,
      type: ["Breza", 3.6],
      at: [
        ["810515/9084", 11, 13],
        ["Cvičná 9, 97401 Banská Bystrica", 11, 34],
        ["00", 116, 13],
        ["120326", 111, 49],
        ["24", 121, 42],
      ],
    },
    {
      size: a4,
      pages: 1,
      margin: 0,
      type: ["Breza", 3.6],
      at: [
        ["8105159084", 11, 13],
        ["12 03 26", 109, 47],
        ["24", 120, 40],
      ],
      options: { horizontalBarcode: "x" },
    },
  ],
  "ziadanka-medirex-horizontal": [
    {
      size: a4,
      pages: 1,
      margin: 0,
      type: ["P90001020101", 3.6],
      at: [
        ["P90001020101", 164, 21],
        ["120326", 108, 38],
        ["Breza Milan", 16, 265.5],
      ],
    },
  ],
};

/**
 * Undefined leaves the page its own margin. Zero offsets are not the same: they replace that
 * margin, so everything moves left and up by its width. The third has different numbers for x and
 * y, so that exchanged axes would be noticed. The last pushes some texts over the paper's edge.
 */
const profiles: (PrinterProfile | undefined)[] = [
  undefined,
  { x: 0, y: 0 },
  { x: 3, y: 4 },
  { x: -5, y: -5 },
];

// A new form fails here until it has an entry in `papers`, and so does an entry whose folder is
// gone or no longer defines a form.
it("knows the papers of all forms", () => {
  // `formPages` is already sorted, and filtering keeps that order. The keys are sorted by the same
  // default rule, so the order in which papers are written above does not matter.
  expect(Object.keys(papers).sort()).toEqual(formPages);
});

/** What is wrong with the printed paper; nothing when all is in its place. */
function faultsOf(paper: Paper, pdf: Buffer, profile: PrinterProfile | undefined): string[] {
  const { size, pages: count, flows, margin, type, at } = paper;
  const { pages, words } = wordsOf(pdf);
  // Faults are collected instead of thrown, so one run tells everything that is wrong with a
  // paper.
  const faults: string[] = [];
  // A profile changes the margins and thereby where long text breaks, so the count of a flowing
  // paper holds only without one. Zero offsets count as a profile as well. Papers that do not flow
  // must keep their number of pages under every profile.
  if (pages.length !== count && !(flows && profile)) faults.push(`${pages.length} pages`);
  // Both differences are added before they are compared: a page of 210.2 × 297.2 mm passes for A4
  // with 0.4, one of 210 × 296 mm does not.
  const isOther = (page: { width: number; height: number }) =>
    Math.abs(page.width - size[0]) + Math.abs(page.height - size[1]) > 0.5;
  // One wrong page is enough, so a later page of another size is noticed too.
  if (pages.some(isOther)) faults.push(`the paper has ${pages[0]?.width} × ${pages[0]?.height} mm`);

  // The first place where the text occurs stands for the whole paper, because shrinking affects
  // all letters alike. Text that is not found gets height 0 and is reported as a fault, not passed
  // over.
  const sample = placesOf(words, type[0])[0];
  const height = sample ? sample.bottom - sample.top : 0;
  // The tolerance is tight in order to notice a slight shrinking: letters of 3.98 mm reduced by
  // two per cent are 3.90 mm high, which is 0.08 off and therefore a fault.
  if (Math.abs(height - type[1]) > 0.05) faults.push(`"${type[0]}" is ${height} mm high`);

  // Finds the offset that is in force. With a margin and a profile it is the profile's; with a
  // margin alone it is that margin, which the next step takes off again. Without a margin both
  // values are undefined and become 0, so the profile is ignored. The comparison with undefined is
  // needed because a margin of 0 also gives way to a profile.
  const { x = 0, y = 0 } = (margin !== undefined && profile) || { x: margin, y: margin };
  for (const [text, left, top] of at) {
    // The page's own margin is taken off and the offset in force put in its place. "Milan Breza"
    // on `nalez` is listed at 21.7/36.8 with margin 10: without a profile it stays there, with 3/4
    // it is expected at 14.7/30.8, with -5/-5 at 6.7/21.8. On `poukaz`, with margin 0, a text
    // listed at left 0 gets -5 under the last profile and is skipped below.
    const wanted = { left: left + x - (margin ?? 0), top: top + y - (margin ?? 0) };
    // What a profile moves off the paper is not printed.
    if (wanted.left < 0) continue;
    // A text may stand on the paper more than once, like "I10" on `recept` at 16/57 and 16/117.
    // All its places are gathered, and one near the wanted place is enough.
    const found = placesOf(words, text);
    // Both distances must hold for the same occurrence, otherwise the left edge of one and the
    // upper edge of another could together pass for a match.
    const isThere = found.some(
      (word) => Math.abs(word.left - wanted.left) < 0.3 && Math.abs(word.top - wanted.top) < 0.3,
    );
    // Listed for the message only, so that a failure shows where the text went. The comparison
    // above uses the unrounded numbers.
    const places = found.map((word) => `${word.left.toFixed(2)}/${word.top.toFixed(2)}`).join(", ");
    if (!isThere)
      faults.push(`"${text}" stands at ${places || "no place"}, not ${wanted.left}/${wanted.top}`);
  }
  return faults;
}

// Flattens the table into one test per paper, each carrying the name of its form. The options in
// the title tell apart the papers of one form.
it.each(Object.entries(papers).flatMap(([src, list]) => list.map((paper) => ({ src, ...paper }))))(
  "$src $options puts every value on its place, whatever the printer's profile",
  async ({ src, options, patient = "Milan", visit: own, ...paper }) => {
    // Looked up even when the form brings its own patient, and then not used.
    const anybody = patientCalled(patient);
    // Patient and visit are taken together, since a form's own visit belongs to its own patient.
    // The filled visit serves papers without `visit`, and also a form for which the demo data have
    // no record.
    const { p, s } = (own && forms[src]) || { p: anybody, s: filledVisit(anybody, time) };
    // The four prints of a paper run at the same time in the shared context. Each has its own
    // page, so they do not disturb one another.
    const faults = profiles.map(async (printerProfile) => {
      // Options are spread after the profile, so one named `printerProfile` would replace it, and
      // the expected places would no longer fit. None of the papers has such an option.
      const page = await openReport(context, printJob(src, u, p, s, { printerProfile, ...options }));
      const pdf = await toPdf(page);
      // The page can go before the check, which needs only the finished PDF.
      await page.close();
      // The profile goes along with its faults, so that a failed comparison shows under which
      // offsets the paper went wrong.
      return [printerProfile, faultsOf(paper, pdf, printerProfile)];
    });
    // `Promise.all` keeps the order of `profiles`, whichever print is finished first, so the pairs
    // can be compared one by one. Every profile must come with an empty list.
    expect(await Promise.all(faults)).toEqual(profiles.map((profile) => [profile, []]));
  },
);

it("refuses a record without the form's section by the words of the print list", async () => {
  // A visit that has a time but no sections at all, so that a form which needs one has a reason to
  // refuse.
  const [p, s] = [patientCalled("Milan"), { time: time.toISOString(), data: {} }];
  // Gathers pairs of form and reason from the print list itself, so that its wording is not
  // repeated here. The inner brackets are needed because `flatMap` removes one level: a pair stays
  // a pair, and an empty list leaves the print out.
  const refusals = listOfPrints.flatMap(({ payloadSlim, isDisabled }) => {
    const src = payloadSlim?.src ?? "";
    // Prints that lead to no form page drop out before they are asked. Those without `isDisabled`,
    // or with nothing against this visit, give no reason and drop out as well.
    const reason = formPages.includes(src) && isDisabled?.({ u, p, s });
    return reason ? [[src, reason] as const] : [];
  });
  // Without this the loop would have nothing to check if no print refused, and the test would pass
  // all the same.
  expect(refusals.length).toBeGreaterThan(0);
  for (const [src, reason] of refusals) {
    const page = await openReport(context, printJob(src, u, p, s));
    // The reason must be the entire text of the window: a report that shows it beside a
    // half-filled form fails too. The form's name is added to the message, as all forms share this
    // one test.
    expect(await page.innerText("body"), src).toBe(reason);
    await page.close();
  }
});
