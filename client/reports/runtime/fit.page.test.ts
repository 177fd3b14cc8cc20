import type { BrowserContext } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { hr, patient, section, vd } from "../../../test/builders.ts";
import { openPrinter, openReport, placesOf, toPdf, type Word, wordsOf } from "../../../test/report-window.ts";

let context: BrowserContext;
beforeAll(async () => {
  context = await openPrinter();
});
afterAll(() => context?.browser()?.close());

async function print(src: string, s: object, p: object = {}): Promise<Word[]> {
  const u = { identity: { code: "A90001020", pzs: { code: "P90001020101" } } };
  const page = await openReport(context, { src, data: { u, p: patient(p), s } });
  const pdf = await toPdf(page);
  await page.close();
  return wordsOf(pdf).words;
}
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
  expect(first?.left).toBeCloseTo(11, 0);
  expect(placesOf(words, "P90001020101")).toHaveLength(1);
  expect(rightOf(words, "A90001020")).toBeLessThan(210);
  // Nobody could read it any smaller.
  const cut = words.find(({ text }) => text.endsWith("…"));
  expect(cut?.right).toBeLessThan(111);
  expect(cut && cut.bottom - cut.top).toBeCloseTo((3.6 * 2) / 3, 1);
});

it("makes an area smaller that would run over the lines below, and ends it in time", async () => {
  const request = (atb: string) =>
    print("bakteriologia", hr(section("z-bakteriologicke-vysetrenie", { atb, comment: "Poznámka" })));
  const dose = "Amoxicilín 1000 mg po 12 hodinách, ";
  for (const [count, isWhole] of [
    [22, true],
    [80, false],
  ] as const) {
    const words = await request(`${dose.repeat(count)}koniec`);
    const [note] = placesOf(words, "Poznámka");
    expect(note?.top).toBeCloseTo(111, 0);
    const area = words.filter(({ top, text }) => top > 63 && text !== "Poznámka" && top < 150);
    expect(Math.max(...area.map(({ bottom }) => bottom))).toBeLessThan(112);
    expect(area.some(({ text }) => text === "koniec")).toBe(isWhole);
    expect(area.some(({ text }) => text.endsWith("…"))).toBe(!isWhole);
  }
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
    expect(words.map(({ text }) => text).filter((text) => text === "97401" || text.endsWith("…"))).toEqual([
      "97401",
    ]);
  }
});
