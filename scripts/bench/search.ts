/*
 * Compares three ways to answer the same typed lines: the search within the server, the same over
 * REST, and a MiniSearch index in memory. benchSearch first fills an app with invented drugs,
 * diagnoses and patients, and times two loads of the sources and the memory they take. It then
 * cuts lines from the very names and codes it stored, and queryOf turns each beginning of a line
 * into a query. measure runs all of them through one way before the next begins. Order matters:
 * data must be imported before loading, and memory read before a second set of sources exists.
 */
import { setFlagsFromString } from "node:v8";
import { runInNewContext } from "node:vm";
import MiniSearch from "minisearch";
import { search } from "../../common/models/search/model.ts";
import { pBulkDocs } from "../../lib/db/client.ts";
import { importOlvaBundles } from "../../lib/sources/import-bundles.ts";
import { Sources } from "../../lib/sources/index.ts";
import { fold } from "../../lib/sources/text.ts";
import { startClinicalApp } from "../../test/clinical-app.ts";
import { makeBundles, type Row } from "../make-bundles.ts";
import { practice, randomNumbers } from "./practice.ts";
import { percentile, slices } from "./tools.ts";

const syllables =
  "al be ca di en fo gli he ib ja ko lo me ni ox pra qui ro sta tri um va xy zo pen lin dol mol".split(" ");
const forms = ["tbl", "tbl flm", "cps", "sir", "sol inj", "ung", "gtt opo"];
const parts = ["kolena", "ramena", "pľúc", "srdca", "žalúdka", "obličky", "oka", "ucha", "kože", "chrbtice"];
const kinds = [
  "Akútny zápal",
  "Chronický zápal",
  "Nádor",
  "Poranenie",
  "Alergia",
  "Vred",
  "Porucha",
  "Bolesť",
];

/** As windows turn a typed line into a query: long words, and the first word with a digit as a code too. */
function queryOf(list: string, typed: string): string | undefined {
  const all = typed.split(" ").filter(Boolean);
  const words = all.filter((word) => word.length > 2);
  const code = all.find((word) => /\d/.test(word) && word.length > 1);
  if (words.length === 0 && !code) return undefined;
  const hints = (list === "pacient" ? ["kod", "rc"] : ["kod"]).map((hint) => `${hint}="${code}*"`);
  // Without a code the hints hold the text "undefined", so they must be left out here.
  return `@${list} ${words.join(" ")} ${code ? hints.join(" ") : ""}`;
}

/**
 * The half and the 99 of 100, in this order, to two decimals. Sorts the caller's array in place.
 */
const figures = (times: number[]) => {
  times.sort((a, b) => a - b);
  return [0.5, 0.99].map((share) => Number(percentile(times, share).toFixed(2)));
};

/** What is in use once everything else was thrown away, in MB. */
function usedMemory(): number {
  // The flag affects contexts made after it is set, which is why gc is taken from a new one.
  setFlagsFromString("--expose-gc");
  runInNewContext("gc")();
  // External memory counts too, as the contents of buffers lie outside the heap.
  const { heapUsed, external } = process.memoryUsage();
  return (heapUsed + external) / 2 ** 20;
}

/**
 * A practice's whole search, typed letter by letter: 1,000 lines over 40,000 drugs, 15,000 diagnoses and 30,000
 * patients, beside a bare full-text index in memory.
 */
export async function benchSearch({
  drugs = 40_000,
  diagnoses = 15_000,
  patients = 30_000,
  lines = 1000,
} = {}) {
  const random = randomNumbers(3);
  const one = <T>(list: readonly T[]): T => list[Math.floor(random() * list.length)] as T;
  const rest = await startClinicalApp({ models: [search] });
  try {
    // A diagnosis's id is made from its place so that none repeats: place 300 has letter 14, O,
    // then 300 / 260 as 01 and 11 % 10 as 1, which gives O01.1.
    const tables: { [list: string]: Row[] } = {
      liek: Array.from({ length: drugs }, (_, place) => {
        // 28 syllables make 21,952 names, fewer than the 40,000 drugs, so names repeat and the
        // ids, counted up in twos, tell the drugs apart.
        const name = [one(syllables), one(syllables), one(syllables)].join("").toUpperCase();
        const dose = String(one([5, 10, 20, 40, 100, 250, 400, 500]));
        const displayName = `${name} ${dose} | ${one(forms)} ${one([10, 30, 90])}x${dose} mg`;
        const substance = `${one(syllables)}${one(syllables)}inum`;
        return {
          id: String(10_000 + place * 2),
          displayName,
          displaySubtitle: substance,
          "ids.atc": `C${String(10 + (place % 90))}AA`,
          "ids.ul": substance,
          "props.dpl": String(place % 10),
          "props.spUhr": one(["A", "I", "S"]),
        };
      }),
      diagnoza: Array.from({ length: diagnoses }, (_, place) => ({
        id: `${String.fromCharCode(65 + (place % 26))}${String(Math.floor(place / 260)).padStart(2, "0")}.${Math.floor(place / 26) % 10}`,
        displayName: `${one(kinds)} ${one(parts)}, ${one(syllables)}${one(syllables)}`,
      })),
    };
    const folder = rest.app.olvaPath("olva-data");
    makeBundles(tables, folder);
    rest.app.set("qzSources", new Sources(rest.app));
    // Gets nothing but the app, so the bundles' folder and the sources are put in place
    // beforehand.
    await importOlvaBundles(rest.app);
    const people = [...practice({ patients, records: 0 })];
    for (const docs of slices(people, 5000)) await pBulkDocs("ambdata", docs);

    // What is typed later is taken from here, so that the lines aim at entries that exist.
    const texts: { [list: string]: { id: string; name: string; code: string }[] } = {
      liek: tables["liek"]!.map(({ id = "", displayName = "" }) => ({ id, code: id, name: displayName })),
      diagnoza: tables["diagnoza"]!.map(({ id = "", displayName = "" }) => ({
        id,
        code: id,
        name: displayName,
      })),
      pacient: people.map((doc) => {
        const { _id, code = "", lastName = "", firstName = "" } = doc as { [name: string]: string };
        return { id: _id ?? "", code, name: `${lastName} ${firstName}` };
      }),
    };

    const sources = rest.app.get("qzSources");
    // A practice has its views already.
    await rest.models.patient.streamAllPatientIds(1000, true).toArray();
    // The tables, people and texts are in memory already and stay there, so they cancel out in the
    // difference.
    const memoryBefore = usedMemory();
    const first = performance.now();
    await sources.loadAll();
    const firstLoad = performance.now() - first;
    // These waits are outside the clock of the first load, but come before memory is read and
    // before the second load begins.
    await sources.getSourceCtlBySourceId("pacient").checked();
    for (const list of ["liek", "diagnoza"] as const) await sources.getSourceCtlBySourceId(list).stored();
    const memory = usedMemory() - memoryBefore;
    const again = performance.now();
    // A new object over the same app and its data stands for a further start. It is made after
    // memory was read, or both sets would count.
    const fresh = new Sources(rest.app);
    await fresh.loadAll();
    const reload = performance.now() - again;
    await fresh.getSourceCtlBySourceId("pacient").checked();

    const typed: { list: string; text: string; query: string }[] = [];
    for (let line = 0; line < lines; line++) {
      // Repeated names are weights: two lines in five go to drugs, two to patients and one to
      // diagnoses.
      const list = one(["liek", "liek", "diagnoza", "pacient", "pacient"]);
      const { name, code } = one(texts[list]!);
      const [word = "", other = ""] = fold(name).split(" ");
      // With the words novak and peter, a line is "novak peter", "novak", "nova peter" or the
      // code.
      const whole = one([`${word} ${other}`, word, `${word.slice(0, 4)} ${other}`, fold(code)]);
      for (let length = 1; length <= whole.length; length++) {
        const text = whole.slice(0, length);
        const query = queryOf(list, text);
        // Typing novak makes three queries: nov, nova and novak. The first two letters give none,
        // as windows wouldn't ask yet.
        if (query) typed.push({ list, text, query });
      }
    }
    /** One way after another: none pays for what another leaves behind in memory. */
    const measure = async (answer: (line: (typeof typed)[number]) => unknown) => {
      const times: number[] = [];
      // One line at a time, so a figure holds no waiting for other queries.
      for (const line of typed) {
        const began = performance.now();
        await answer(line);
        times.push(performance.now() - began);
      }
      return figures(times);
    };
    const [half, most] = await measure(({ query }) => sources.search([query]));
    const [restHalf, restMost] = await measure(({ query }) =>
      rest.get(`/search/multi?${new URLSearchParams({ "queries[]": query })}`),
    );
    const bare = Object.fromEntries(
      Object.entries(texts).map(([list, items]) => {
        // fold is applied to the terms of the entries and to those of a search, so both sides
        // match in the same form.
        const index = new MiniSearch<(typeof items)[number]>({ fields: ["name", "code"], processTerm: fold });
        index.addAll(items);
        return [list, index];
      }),
    );
    // Gets the typed text itself, not the query with its hints. All words must be found, each as
    // the beginning of a term, and 60 hits at most are kept.
    const [bareHalf, bareMost] = await measure(({ list, text }) =>
      bare[list]!.search(text, { prefix: true, combineWith: "AND" }).slice(0, 60),
    );
    return {
      queries: typed.length,
      "in the server, half, ms": half,
      "in the server, 99 of 100, ms": most,
      "whole REST answer, half, ms": restHalf,
      "whole REST answer, 99 of 100, ms": restMost,
      "bare full-text index, half, ms": bareHalf,
      "bare full-text index, 99 of 100, ms": bareMost,
      "memory of all lists, MB": Math.round(memory),
      "first load, s": Number((firstLoad / 1000).toFixed(1)),
      "load at a further start, s": Number((reload / 1000).toFixed(1)),
    };
  } finally {
    await rest.close();
  }
}
