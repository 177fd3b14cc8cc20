/** What certificates and declarations say of somebody: the words that are struck, circled or crossed out. */
import type { BrowserContext } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { hr, patient, type SectionDraft, section } from "../../test/builders.ts";
import { openPrinter, openReport, toPdf, type Word, wordsOf } from "../../test/report-window.ts";

let context: BrowserContext;
beforeAll(async () => {
  context = await openPrinter();
});
// Both question marks matter when openPrinter fails: context is then still undefined, and a second
// error here would cover the first.
afterAll(() => context?.browser()?.close());

/**
 * The doctor behind the records. Both his name and the street of his practice contain "Lipová", so
 * the check further down that this word is absent covers the two of them.
 */
const identity = {
  name: "MUDr. Lipová",
  code: "A1",
  pzs: { name: "Lipa", city: "Zvolen", street: "Lipová 1" },
};
/**
 * Puts the sections into one record with a fixed time. Whatever is given as p overrides the fields
 * of the standard patient.
 */
const open = (src: string, sections: SectionDraft[], p = {}) =>
  openReport(context, {
    src,
    data: {
      u: { identity },
      p: { ...patient(), ...p },
      s: { ...hr(...sections), time: "2026-03-12T08:05:00Z" },
    },
  });
/**
 * A field filled by choice rather than by typing: its text is empty and the chosen id sits in
 * propValue. A report that read the text alone would see nothing.
 */
const chosen = (id: string | number) => ["", { propValue: id }] as const;
type Fields = Parameters<typeof section>[1];

const driver = "t-sposobilost-vodica";
/**
 * What the declaration looks like when nothing in it applies. It is shared by two cases: one fills
 * a field that has no bearing on the marks, the other chooses 0 for the questions.
 */
const unmarked = { struck: [], circled: ["a)"] };
const allConclusions = ["a)", "b)", "c)", "d)", "e)"];

// A case names just the kinds of marks it wants checked. The driver cases also try ways of writing
// the groups: lower case, semicolons, "B+E", "c1 + e" and a final full stop. The longest of these
// lists leaves out D1E and DE, and exactly those two are expected to be crossed out.
it.each<[src: string, code: string, fields: Fields, marks: { [kind: string]: string[] }]>([
  ["vykon-cinnosti", "t-vykon-cinnosti", {}, { struck: allConclusions }],
  [
    "vykon-cinnosti",
    "t-vykon-cinnosti",
    { zaver: chosen("nesposobily_docasne") },
    { struck: ["a)", "b)", "c)", "e)"] },
  ],
  ["drzanie-zbrane", "t-drzanie-zbrane", {}, { struck: ["spôsobilý"] }],
  ["drzanie-zbrane", "t-drzanie-zbrane", { sposobily: chosen(0) }, { struck: ["spôsobilý"] }],
  ["drzanie-zbrane", "t-drzanie-zbrane", { sposobily: chosen(1) }, { struck: ["nespôsobilý"] }],
  ["zdravotny-preukaz", "t-zdravotny-preukaz", {}, { crossed: ["a)"] }],
  ["zdravotny-preukaz", "t-zdravotny-preukaz", { doba_urcita: chosen(0) }, { crossed: ["a)"] }],
  ["zdravotny-preukaz", "t-zdravotny-preukaz", { doba_urcita: chosen(1) }, { crossed: ["b)"] }],
  ["sposobilost-vodica-a4", driver, { posudzovany: "" }, { struck: ["1.", "2."], crossed: [] }],
  ["sposobilost-vodica-a4", driver, { posudzovany: "b a c1e" }, { struck: [], crossed: [] }],
  [
    "sposobilost-vodica-a4",
    driver,
    { posudzovany: "D, DE a T", drzitel_opravnenia_skupiny: "AM, A1, A2, a, B1, B, BE, C1, C1E, c, D a T" },
    { struck: [], crossed: ["CE", "D1", "D1E", "DE"] },
  ],
  [
    "sposobilost-vodica-a4",
    driver,
    { posudzovany: "BX", ziadana_skupina: "B BE" },
    { struck: ["2."], crossed: [] },
  ],
  [
    "sposobilost-vodica-a4",
    driver,
    {
      posudzovany: "B; C",
      ziadana_skupina: "AM,A1,A2,A; B1, B, B+E, c1, c1 + e, C, C+E; D1, D, T.",
      drzitel_opravnenia_skupiny: "B, ostatné nie",
    },
    { struck: [], crossed: ["D1E", "DE"] },
  ],
  [
    "sposobilost-vodica",
    driver,
    { nesposobily: "C" },
    { struck: ["1.spôsobilý", "xxx", "3.spôsobilý", "xxx"] },
  ],
  ["sposobilost-vodica-vyhlasenie", driver, { choroby: "astma" }, unmarked],
  [
    "sposobilost-vodica-vyhlasenie",
    driver,
    {
      zdravotny_stav: chosen(2),
      lieky: "inzulín",
      alkohol_pouzivanie: chosen(2),
      akohol_pravidelne: chosen(1),
      navykove_latky_pouzivanie: chosen(1),
    },
    {
      struck: ["užíval som", "nepravidelne", "užívam", "pravidelne"],
      circled: ["b)", "d)", "e)", "f)"],
    },
  ],
  [
    "sposobilost-vodica-vyhlasenie",
    driver,
    { zdravotny_stav: chosen(0), alkohol_pouzivanie: chosen(0), akohol_pravidelne: chosen(1) },
    unmarked,
  ],
])("%s marks what does not apply: %s %o", async (src, code, fields, marks) => {
  const page = await open(src, [section(code, fields)]);
  // Runs inside the page, so it can hand back plain texts but no elements. They come in document
  // order, which the comparison by place relies on.
  const found = await page.evaluate(() => {
    const textsOf = (selector: string) =>
      Array.from(document.querySelectorAll(selector), ({ textContent }) => textContent.trim());
    return { struck: textsOf("s, .struck"), crossed: textsOf(".crossed"), circled: textsOf(".circled") };
  });
  for (const [kind, beginnings] of Object.entries(marks)) {
    const texts = found[kind as keyof typeof found];
    // Each text is cut to the length of the beginning expected at its place, so "a)" is compared
    // with two characters. A surplus text has no counterpart and stays whole, so one mark too many
    // fails as surely as one missing.
    expect(texts.map((text, place) => text.slice(0, beginnings[place]?.length))).toEqual(beginnings);
  }
  await page.close();
});

it.each([
  ["prijmovy-doklad", "b-pd", "Mária Brezová"],
  ["umrtna-sprava", "u-umrtie", "Mária Brezová, brezova@example.com"],
])("%s names whoever issues it, and not the doctor for whom he works", async (src, code, name) => {
  // The user has a name of her own beside the identity of the doctor. The report has to take the
  // former.
  const u = { display: "Mária Brezová", email: "brezova@example.com", identity };
  const data = { u, p: patient(), s: hr(section(code), section("b-rd")) };
  const page = await openReport(context, { src, data });
  const text = await page.locator(".sheet").innerText();
  expect(text).toContain(name);
  expect(text).not.toContain("Lipová");
  await page.close();
});

/**
 * Numbered words from slovo0000 to slovo1249. As no two are alike, a word lost at a page break can
 * be named.
 */
const history = Array.from({ length: 1250 }, (_, place) => `slovo${String(place).padStart(4, "0")}`);
/**
 * Looks for the word inside the text, because a word read from the PDF may have an ellipsis
 * attached. An ellipsis standing alone belongs to the long text as well.
 */
const isHistory = ({ text }: Word) => text.includes("slovo") || text === "…";

it.each([
  ["vykon-cinnosti", "t-vykon-cinnosti", "faktory_prace"],
  ["sposobilost-vodica-a4", driver, "obmedzene_sposobily"],
  ["sposobilost-vodica-vyhlasenie", driver, "lieky"],
  ["zbrojny-preukaz-vyhlasenie", "t-drzanie-zbrane", "ochorenia"],
  ["informovany-suhlas", "t-informovany-suhlas", "dovod"],
  ["poranenie-zvieratom", "t-poranenie-zvieratom", "druh"],
  ["poskytnutie-vykonu", "t-poskytnutie-vykonu", "vykon"],
  ["posudzovaci-nalez-kratsi", "t-posudzovaci-nalez", "anamneza_osobna"],
])("%s goes on over more sheets and prints a long text whole", async (src, code, field) => {
  const page = await open(src, [section(code, { [field]: history.join(" ") })]);
  const { words, pages } = wordsOf(await toPdf(page));
  // Guards the next check: on a single sheet it would prove nothing about page breaks.
  expect(pages.length).toBeGreaterThan(1);
  const printed = new Set(words.filter(isHistory).map(({ text }) => text));
  // Compares the list of lost words with an empty one, so a failure shows which words are gone and
  // not merely how many.
  expect(history.filter((word) => !printed.has(word))).toEqual([]);
  await page.close();
});

// These forms have fixed places, so here a long text is shortened instead of continued. The last
// column is the label that may change along with its text; where it is empty, no word may move.
it.each([
  ["sposobilost-vodica", driver, "posudzovany", "4."],
  ["sposobilost-vodica", driver, "obmedzene_sposobily", ""],
  ["drzanie-zbrane", "t-drzanie-zbrane", "pobyt", "MIESTO POBYTU:"],
  ["zdravotny-preukaz", "t-zdravotny-preukaz", "vysetrenie", ""],
  ["zdravotny-preukaz", "t-zdravotny-preukaz", "druh_prace", "Druh práce:"],
  ["kupelna-starostlivost", "t-kupelna-starostlivost", "anamneza", ""],
  ["kupelna-starostlivost", "t-kupelna-starostlivost", "EKG", ""],
  ["kupelna-starostlivost", "t-kupelna-starostlivost", "zdovodnenie", ""],
  ["umrtny-list", "u-umrtie", "umrtie_adresa", ""],
  ["umrtny-list", "u-umrtie", "pricina_I_a", ""],
  ["umrtny-list", "u-umrtie", "lekar_navrh", ""],
  ["umrtna-sprava", "u-umrtie", "anamneza_a_okolnosti", ""],
])(
  "%s keeps everything in its place beside a text that is too long: %s %s",
  async (src, code, field, label) => {
    // Opens and closes a page of its own, which lets the short and the long print run at the same
    // time.
    const print = async (text: string) => {
      const page = await open(src, [section(code, { [field]: text }), section("b-rd")]);
      const { words } = wordsOf(await toPdf(page));
      await page.close();
      return words;
    };
    // The short print also has a word in the field. The two differ in the length of that text
    // alone.
    const [short, long] = await Promise.all([print("slovo0000"), print(history.join(" "))]);
    // Leaves the words outside the tried field, with their places rounded to one decimal, so that
    // tiny differences between two PDFs do not count as movement.
    const others = (words: Word[]) =>
      words
        .filter((word) => !isHistory(word))
        .map(({ text, left, top }) => [text, left.toFixed(1), top.toFixed(1)]);
    // Makes sure that the text really was too long. Had it fitted, the comparison of places would
    // pass without testing anything.
    expect(long.some(({ text }) => text.endsWith("…"))).toBe(true);
    // The label of the text gets smaller with it.
    const moved = others(short).filter(
      (word) => !others(long).some((other) => String(other) === String(word)),
    );
    // A moved word is forgiven if it is part of the label: "POBYTU:" is found within "MIESTO
    // POBYTU:".
    expect(moved.map(([text]) => text).filter((text) => !label.includes(String(text)))).toEqual([]);
  },
);
