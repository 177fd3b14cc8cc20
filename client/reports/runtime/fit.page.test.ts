/*
 * Prints reports with texts that are too long and checks on the finished PDF where each word
 * landed, in millimetres, and what was cut. Data built from drafts goes through `openReport`,
 * `toPdf` and `wordsOf`; `print` returns just the words, while `cutOn` also returns the alerts the
 * page raised. An ellipsis at the end of a word marks a cut text, and the word "koniec" at the end
 * of a draft shows that the text survived whole. All tests share one browser context, which has to
 * be open before the first of them.
 */
import type { BrowserContext } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { hr, patient, type SectionDraft, section, vd } from "../../../test/builders.ts";
import { openPrinter, openReport, placesOf, toPdf, type Word, wordsOf } from "../../../test/report-window.ts";

let context: BrowserContext;
beforeAll(async () => {
  context = await openPrinter();
  // Runs in every page before its own scripts, so an alert raised during loading is collected too.
  // Each page gets a new list, and messages of one report don't reach the next.
  await context.addInitScript(() => {
    const told: string[] = [];
    Object.assign(window, { told, alert: (text: string) => told.push(text) });
  });
});
// The context is still undefined when `openPrinter` failed, and the clean-up must not fail on top
// of that.
afterAll(() => context?.browser()?.close());

async function print(src: string, s: object, p: object = {}): Promise<Word[]> {
  const u = { identity: { code: "A90001020", pzs: { code: "P90001020101" } } };
  const page = await openReport(context, { src, data: { u, p: patient(p), s } });
  const pdf = await toPdf(page);
  await page.close();
  return wordsOf(pdf).words;
}
/**
 * Of several occurrences the one furthest to the right counts, so a single limit covers them all.
 */
const rightOf = (words: Word[], text: string) => Math.max(...placesOf(words, text).map(({ right }) => right));

it("makes a line smaller that would run over the next value or leave the paper", async () => {
  const address = "Námestie Slovenského národného povstania 1245/112, vchod C";
  const lastName = "Krížovničková-Ďurďovičová";
  const words = await print("ziadanka-medirex", hr(section("z-lab")), {
    lastName,
    address,
    postcode: "97401",
    city: "Banská Bystrica",
  });
  // Each letter in a box of its own, up to the diagnosis at 116 mm.
  const [first] = placesOf(words, lastName);
  // Zero decimal places allow a difference of less than 0.5 mm, so 10.6 would pass.
  expect(first?.left).toBeCloseTo(11, 0);
  expect(placesOf(words, "P90001020101")).toHaveLength(1);
  expect(rightOf(words, "A90001020")).toBeLessThan(210);
  // Nobody could read it any smaller.
  const cut = words.find(({ text }) => text.endsWith("…"));
  // When nothing is cut, `cut` is undefined and the comparison fails, so this also demands that
  // the address was shortened.
  expect(cut?.right).toBeLessThan(111);
  // Two thirds of 3.6 is 2.4, and one decimal place allows less than 0.05 either way. The line
  // shrinks that far first, and only then is its end cut.
  expect(cut && cut.bottom - cut.top).toBeCloseTo((3.6 * 2) / 3, 1);
});

it("makes an area smaller that would run over the lines below, and ends it in time", async () => {
  const request = (atb: string) =>
    print("bakteriologia", hr(section("z-bakteriologicke-vysetrenie", { atb, comment: "Poznámka" })));
  const dose = "Amoxicilín 1000 mg po 12 hodinách, ";
  // One dose has 35 characters: 22 of them, about 770, fit once the letters are smaller, while 80,
  // about 2800, don't fit even then.
  for (const [count, isWhole] of [
    [22, true],
    [80, false],
  ] as const) {
    const words = await request(`${dose.repeat(count)}koniec`);
    const [note] = placesOf(words, "Poznámka");
    expect(note?.top).toBeCloseTo(111, 0);
    // The range reaches to 150 mm, well below the note at 111 mm, so that words running over the
    // lines below are caught and not filtered out.
    const area = words.filter(({ top, text }) => top > 63 && text !== "Poznámka" && top < 150);
    expect(Math.max(...area.map(({ bottom }) => bottom))).toBeLessThan(112);
    expect(area.some(({ text }) => text === "koniec")).toBe(isWhole);
    expect(area.some(({ text }) => text.endsWith("…"))).toBe(!isWhole);
  }
});

it("ends a text where printers still print, and the codes of a laboratory's boxes at the edge", async () => {
  const employer =
    "Spoločnosť pre výrobu a predaj stavebných materiálov, závod Banská Bystrica, s. r. o., koniec";
  const pn = { for: employer, adresa_pocas_PN: `${employer} ${employer}` };
  const words = await print("pn", hr(section("pn", pn)));
  expect(rightOf(words, "koniec")).toBeLessThan(205.1);
  // The employer's name is given once in one field and twice in the other. At least one text has
  // to end in an ellipsis, since without it `right` is undefined and the comparison fails.
  expect(words.find(({ text }) => text.endsWith("…"))?.right).toBeLessThan(205.1);
  const request = await print("ziadanka-medirex", hr(section("z-lab")));
  expect(placesOf(request, "P90001020101")).toHaveLength(1);
  // The codes in the laboratory's boxes may pass the limit of 205 mm that holds for running text.
  expect(Math.max(...request.map(({ right }) => right))).toBeGreaterThan(205);
});

/** What is cut on the paper, and whether the doctor is told. */
async function cutOn(src: string, sections: SectionDraft[], options: object = {}) {
  const u = { identity: { code: "A90001020", pzs: { code: "P90001020101" } } };
  const report = await openReport(context, {
    src,
    data: { u, p: patient(), s: hr(...sections), ...options },
  });
  // The alerts are read before the PDF is made, so those that `toPdf` might raise don't count.
  const told = await report.evaluate(async () => {
    // By now the page complains, when it does so at all.
    await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
    return (window as unknown as { told?: string[] }).told ?? [];
  });
  const { words } = wordsOf(await toPdf(report));
  await report.close();
  return { words, told, text: words.map((word) => word.text).join(" ") };
}
/**
 * One alert names all cut texts, each by its first words and in a fixed order: two arguments still
 * give a list with one message.
 */
const lacking = (...texts: string[]) => [
  `Na tlačivo sa nezmestí celý text: ${texts.map((text) => `„${text}“`).join(", ")}.`,
];

it.each([{ background: 1 }, { igaz: 1 }, {}])(
  "writes the long addresses of a transport in two lines, and tells of one that is still cut: %j",
  async (options) => {
    const from = "Nemocnica Cvičná, oddelenie úrazovej chirurgie, Lesná 1245/112 koniec";
    const order = (doprava_do: string) =>
      cutOn(
        "prikaz-na-prepravu",
        [vd("I10"), section("t-prikaz-na-prepravu", { doprava_z: from, doprava_do })],
        { ...options, horizontal: 1 },
      );
    // The destination ends in "ciel" so that "koniec" occurs once and marks the end of the first
    // address.
    const whole = await order(from.replace("koniec", "ciel"));
    expect(whole.text).not.toContain("…");
    expect(whole.told).toEqual([]);
    // The next row stands 4 mm further down.
    const [first] = placesOf(whole.words, "Nemocnica");
    const end = whole.words.find(({ text }) => text === "koniec");
    // From the top of the first word to the bottom of the last, both lines have to fit into the
    // height of one row.
    expect((end?.bottom ?? 0) - (first?.top ?? 0)).toBeLessThan(4.5);
    expect((await order(from.repeat(2))).told).toEqual(lacking("Nemocnica Cvičná, oddelenie úrazovej…"));
  },
);

it("tells what is cut from a voucher, and keeps room for what the specialist is asked", async () => {
  const drugs = ["Perindopril 10 mg 1-0-0", "Bisoprolol 5 mg 1-0-0", "Warfarín 5 mg 0-0-1"];
  const long = "Pohyblivosť v pravom kolene obmedzená, opuch. ".repeat(25);
  const voucher = (th: string, text: string, more: object = {}) =>
    cutOn("vymenny-poukaz", [
      section("o", { o: long }),
      section("th", { th }),
      section("vl", { text, presne: "", ...more }),
    ]);
  // The question ends in "koniec", so finding that word proves it was printed whole while the
  // findings and drugs around it were cut.
  const asked = `Prosím o ortopedické vyšetrenie ${"a posúdenie operácie ".repeat(6)}koniec`;
  const findings = "Pohyblivosť v pravom kolene obmedzená,…";
  const { text, told } = await voucher(Array(4).fill(drugs).flat().join("<br>"), asked);
  expect(text).toContain("koniec");
  expect(text.match(/…/g)).toHaveLength(2);
  expect(told).toEqual(lacking(findings, "Perindopril 10 mg 1-0-0 Bisoprolol 5 mg…"));
  // Eight empty lines after three drugs make eleven, but no drug is lost, so the alert may name
  // the findings alone.
  const withEmptyLines = [...drugs, ...Array(8).fill("")].join("<br>");
  expect((await voucher(withEmptyLines, "EKG")).told).toEqual(lacking(findings));
  expect((await voucher("", long.repeat(3), { presne: "x" })).told).toEqual(lacking(findings));
});

it.each([
  ["umrtna-sprava", "u-umrtie", "anamneza_a_okolnosti"],
  ["umrtny-list", "b-rd", "zamestnanie"],
  ["kupelna-starostlivost", "t-kupelna-starostlivost", "moc"],
  ["sposobilost-vodica", "t-sposobilost-vodica", "obmedzene_sposobily"],
  ["zdravotny-preukaz", "t-zdravotny-preukaz", "druh_prace"],
  ["pn", "pn", "adresa_pocas_PN"],
  ["z-ultrazvukove-vysetrenie", "z-ultrazvukove-vysetrenie", "predmet"],
  ["bakteriologia", "z-bakteriologicke-vysetrenie", "material"],
])("tells of a text that is cut, and only then: %s", async (src, code, field) => {
  const told = async (text: string) => {
    // A text that has nothing below it is not cut.
    const filled = section(code, { atb: "x", [field]: text });
    // Papers on a death print a notice instead of their sheets when `b-rd` is lacking, so the
    // record gets both sections empty. The filled one stands before them, as it can have the same
    // code.
    const paper = await cutOn(src, [filled, section("u-umrtie"), section("b-rd")], { version: 2 });
    // Picks the message about cut texts out of any other alerts; without one the result is
    // undefined.
    return paper.told.join("\n").match(/Na tlačivo.*/)?.[0];
  };
  expect(await told("text")).toBeUndefined();
  expect(await told("text ".repeat(200))).toMatch(/„(Druh práce: )?text text .*text…“/);
});

it("has room on a prescription for the longest name and address", async () => {
  const p = {
    firstName: "Ľubomíra Žofia",
    lastName: "Krížovničková-Ďurďovičová",
    title: "prof. PhDr. Mgr.",
    address: "Námestie Slovenského národného povstania 1245/112, vchod C",
    city: "Banská Bystrica",
    postcode: "97401",
  };
  for (const [src, code] of [
    ["recept", "r"],
    ["poukaz", "pp"],
  ] as const) {
    const words = await print(
      src,
      hr(vd("I10"), section(code, { id: ["[30457] Výrobok", { id: "30457" }] })),
      p,
    );
    // The filter keeps the postcode and any cut word, so this one comparison demands that the
    // postcode is printed once and that nothing on the paper ends in an ellipsis.
    expect(words.map(({ text }) => text).filter((text) => text === "97401" || text.endsWith("…"))).toEqual([
      "97401",
    ]);
  }
});
