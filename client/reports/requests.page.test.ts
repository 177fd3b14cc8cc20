/** What the papers of one visit say of it, whichever of them is printed. */
import type { BrowserContext, Dialog } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { hr, patient, type SectionDraft, section, vd } from "../../test/builders.ts";
import { openPrinter, openReport, toPdf, wordsOf } from "../../test/report-window.ts";

let context: BrowserContext;
beforeAll(async () => {
  context = await openPrinter();
});
afterAll(() => context?.browser()?.close());

/** The text of each sheet. */
async function sheetsOf(src: string, sections: SectionDraft[], options: object = {}): Promise<string[]> {
  const u = { ispzsInstallId: "90001", identity: { code: "A1", name: "MUDr. Lipová", pzs: { code: "P1" } } };
  const s = { ...hr(...sections), time: "2026-03-12T08:05:00Z" };
  // Options come last and replace whole entries: a test that passes its own `u` or `s` loses the
  // default completely, including its codes or its time.
  const page = await openReport(context, { src, data: { u, p: patient(), s, ...options } });
  const sheets = await page.locator(".sheet").allInnerTexts();
  await page.close();
  // Runs of white space become one space, so the patterns below do not depend on how lines break
  // on the sheet.
  return sheets.map((text) => text.replace(/\s+/g, " ").trim());
}

it("gives each certificate the diagnosis that stands before it", async () => {
  const pn = (employer: string) => section("pn", { for: employer });
  // No diagnosis stands before the first certificate, so it must have none, even though two
  // follow. The third takes the nearest one above it, not the first of the record.
  const sheets = await sheetsOf("pn", [pn("A"), vd("I10"), pn("B"), vd("J45.0"), pn("C")]);
  expect(sheets.map((text) => text.match(/I10|J45\.0/)?.[0])).toEqual([undefined, "I10", "J45.0"]);
});

it("asks with the record's diagnosis unless the doctor named another one", async () => {
  const asked = section("z-rtg", { predmet: "hrudník" });
  // A diagnosis in the request itself replaces that of the record, which must then not appear at
  // all.
  const own = section("z-rtg", { dg_text: ["[J45.0] Astma", { id: "J45.0" }] });
  for (const src of ["rtg", "ziadanka-sl"]) {
    expect((await sheetsOf(src, [vd("I10", "Hypertenzia"), asked]))[0]).toContain("I10");
    const [named] = await sheetsOf(src, [vd("I10", "Hypertenzia"), own]);
    expect(named).toContain("J45.0");
    expect(named).not.toContain("I10");
  }
  // Here the request has a field for the diagnosis but leaves it empty, which must count as not
  // named. The section's code is that of the paper, except that "ct-vysetrenie" gets a "z-" in
  // front.
  for (const src of ["ct-vysetrenie", "z-mr-vysetrenie", "z-ultrazvukove-vysetrenie"]) {
    const [sheet] = await sheetsOf(src, [
      vd("I10", "Hypertenzia"),
      section(src.replace(/^ct/, "z-ct"), { dg: "" }),
    ]);
    expect(sheet).toContain("[I10] Hypertenzia");
  }
});

it("prints what another program has stored as a number", async () => {
  // The cast gets a number past the types, which promise a string, as stored data may not keep to
  // them.
  const asked = section("z-mr-vysetrenie", { oblast: [2027 as unknown as string, {}] });
  expect((await sheetsOf("z-mr-vysetrenie", [asked]))[0]).toContain("MR vyšetrený:2027");
});

it("keeps the answer about the kidneys beside its own question, and not beside that about implants", async () => {
  const sheetOf = async (fields: { [name: string]: string }) =>
    (await sheetsOf("z-mr-vysetrenie", [section("z-mr-vysetrenie", fields)]))[0];
  // Labels and answers run together in the sheet's text, so the pattern shows which question an
  // answer follows. Here the one about implants stays empty.
  expect(await sheetOf({ rizika: "žiadne" })).toMatch(
    /gravidita pacientky: Rizikové .* nefropatie:žiadne Epi/,
  );
  // With no answer about the kidneys their question is not printed, and "Epikríza" follows at
  // once.
  expect(await sheetOf({ implantaty: "žiadne" })).toMatch(/gravidita pacientky:žiadne Epikríza/);
});

it("ticks what is asked for, and prefers what the ultrasound is to show", async () => {
  const xRay = (code: string) =>
    section("z-rtg", { dg_text: [`[${code}]`, { id: code }], predmet: "hrudník" });
  // Three requests name two different diagnoses; the repeated I10 is written once.
  const [three] = await sheetsOf("ziadanka-sl", [xRay("I10"), xRay("J45"), xRay("I10")]);
  expect(three).toMatch(/DVOJMO\)RTG RDG ☑ CT ☐ USG ☐ .*TDg. podľa MKCH:I10,J45 /);
  const ultrasound = section("z-ultrazvukove-vysetrenie", { predmet: "brucho" });
  // Both kinds are ticked, but region and diagnosis come from the ultrasound alone, though the
  // X-ray stands first.
  const [both] = await sheetsOf("ziadanka-sl", [xRay("I10"), ultrasound]);
  expect(both).toMatch(/DVOJMO\)RTGUSG RDG ☑ CT ☐ USG ☑ .*brucho/);
  expect(both).not.toMatch(/hrudník|I10/);
  // The addressee is looked up by the code of the practice, and its two lines must open the sheet.
  const identity = { pzs: { code: "P1" }, config: { ziadankaAdresat: { P1: "Nemocnica\nRádiológia" } } };
  const [addressed] = await sheetsOf("ziadanka-sl", [xRay("I10")], { u: { identity } });
  expect(addressed).toMatch(/^Nemocnica Rádiológia ŽIADANKA/);
});

/** What the doctor reads before he prints. */
async function toldOn(src: string, sections: SectionDraft[]): Promise<string> {
  const told: string[] = [];
  // Once somebody listens for dialogs, Playwright leaves it to the listener to close them; without
  // `dismiss` the page would hang at the first one.
  const listen = async (dialog: Dialog) => {
    told.push(dialog.message());
    await dialog.dismiss();
  };
  // Listening starts on the context before the page exists, so a complaint made while the report
  // loads is heard as well.
  context.on("dialog", listen);
  const page = await openReport(context, { src, data: { u: {}, p: patient(), s: hr(...sections) } });
  // By now the page complains, when it does so at all.
  await page.evaluate(() => new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve))));
  await page.close();
  // The context is shared, so a listener left behind would go on answering dialogs of later pages,
  // which a second handler must not do.
  context.off("dialog", listen);
  return told.join();
}

it("names the requests for which a paper has no room, before it prints", async () => {
  // Takes the fixed beginning off, so that the expectations hold just the list. A message with
  // other words would stay whole and fail. The region goes into both fields because not every kind
  // of request keeps it in the same one.
  const missingOn = async (src: string, ...requests: (readonly [code: string, region: string])[]) => {
    const sections = requests.map(([code, region]) => section(code, { predmet: region, oblast: region }));
    const told = await toldOn(src, sections);
    return told.replace("Na žiadanke je oblasť a otázka len jednej žiadosti. Chýba: ", "");
  };
  const [wrist, chest] = [["z-rtg", "zápästie"] as const, ["z-rtg", "hrudník"] as const];
  const belly = ["z-ultrazvukove-vysetrenie", "brucho"] as const;
  const common = "ziadanka-sl";
  expect(await missingOn(common, wrist)).toBe("");
  // Requests without a region have nothing to lose and are not reported.
  expect(await missingOn(common, wrist, ["z-rtg", ""], ["z-ct-vysetrenie", ""])).toBe("");
  // The ultrasound takes the room here too, so the X-ray is missing although it came first.
  // Between two X-rays the first one stays.
  expect(await missingOn(common, wrist, belly)).toBe("RTG zápästie.");
  expect(await missingOn(common, wrist, chest)).toBe("RTG hrudník.");
  expect(await missingOn(common, wrist, belly, chest)).toBe("RTG zápästie, RTG hrudník.");
  // Each kind has a paper of its own, too.
  for (const [src, code, kind] of [
    ["rtg", "z-rtg", "RTG"],
    ["z-ultrazvukove-vysetrenie", "z-ultrazvukove-vysetrenie", "USG"],
    ["ct-vysetrenie", "z-ct-vysetrenie", "CT"],
    ["z-mr-vysetrenie", "z-mr-vysetrenie", "MR"],
  ] as const) {
    // A paper for one kind does not complain of a request of another kind in the same record.
    expect(await missingOn(src, [code, "koleno"], ["z-bakteriologicke-vysetrenie", "ster"])).toBe("");
    expect(await missingOn(src, [code, "koleno"], [code, "rameno"])).toBe(`${kind} rameno.`);
  }
});

const drug = (th: string) => section("th", { th });
const referral = section("vl", { text: "EKG" });
// The third case repeats one drug with tags and a hard space, followed by an empty entry: nothing
// is lost by leaving these out, so nothing is told. Two "vl" sections or two from the laboratory
// raise no complaint either.
it.each<[src: string, missing: string, sections: SectionDraft[]]>([
  ["vymenny-poukaz", "„Bisoprolol“, „Furosemid“", ["Perindopril", "Bisoprolol", "Furosemid"].map(drug)],
  ["vymenny-poukaz", "", [drug("Perindopril")]],
  ["vymenny-poukaz", "", ["Perindopril 5 mg", " <b>Perindopril</b>&nbsp; 5 mg<br>", "<br>"].map(drug)],
  ["vymenny-poukaz", "", [section("vl", { text: "RTG" }), vd("I10"), vd("J45")]],
  [
    "z-histologicky-material",
    "„névus“",
    ["polyp", "névus"].map((predmet) => section("z-histologicky-material", { predmet, fixacia: "F" })),
  ],
  [
    "bakteriologia",
    "„výter z nosa“",
    ["výter z hrdla", "výter z nosa"].map((material) =>
      section("z-bakteriologicke-vysetrenie", { material }),
    ),
  ],
  [
    "prijmovy-doklad",
    "„2027/02“, „Výpis“",
    [
      section("b-pd", { ucel: "Posudok", cislo_dokladu: "2027/01", datum: "02.01.2027" }),
      section("b-pd", { ucel: "Výpis", cislo_dokladu: "2027/02", datum: "02.01.2027" }),
    ],
  ],
  ["potvrdenie", "„10:30“", [section("pot", { od: "8:00" }), section("pot", { od: "10:30" })]],
  [
    "ziadanka-medirex",
    "",
    [section("z-lab", { code: "A", comment: "rýchlo" }), section("z-lab", { code: "B" })],
  ],
])("%s has room for one section, and tells what of others is missing: %s", async (src, missing, sections) => {
  // The referral stands in front of every case, also where the paper is of another kind, and must
  // not turn up among what is missing.
  const told = await toldOn(src, [referral, ...sections]);
  // An empty expectation stays an empty string here, which means that no dialog may appear.
  expect(told).toBe(missing && `Na tlačive je len prvá z viacerých sekcií. Chýba: ${missing}.`);
});

it("numbers vouchers only by the moment when their record was stored", async () => {
  const tickets = [section("vl", { text: "EKG" }), section("vl", { text: "<br>" })];
  // Cuts everything up to the label, so only the number is left; before the record is stored that
  // is nothing.
  const numbers = (sheets: string[]) => sheets.map((text) => text.replace(/.*eZdravie ID: ?/, ""));
  expect(numbers(await sheetsOf("vymenny-poukaz", tickets))).toEqual(["", ""]);
  const s = { ...hr(...tickets), ts: "2026-01-01T00:00:10Z" };
  const stored = numbers(await sheetsOf("vymenny-poukaz", tickets, { s }));
  // The last character is cut off and not compared. Both vouchers come from one moment of storing
  // and still differ in a digit, even though the second has no text.
  expect(stored.map((number) => number.slice(0, -1))).toEqual([
    "02700900012600000010",
    "02700900012610000010",
  ]);
});

it("crosses out on the transport order what does not apply, and turns the way round", async () => {
  // The ability is stored as the number 2, while the form compares it with "2", so this also
  // covers the conversion. The field for the escort is missing, though a reason for one is given.
  const order = section("t-prikaz-na-prepravu", {
    obmedzenia: ["sediaca", { propValue: 2 }],
    vozidlo: ["so DS", { propValue: "DS" }],
    doprava_z: "Nemocnica",
    doprava_do: "domov",
    pristavenie: "o desiatej",
    odovodnenie: "nepočuje",
  });
  const [there = "", andBack = ""] = await sheetsOf("prikaz-na-prepravu", [vd("I10"), order]);
  // The order has no code of its own, so I10 comes from the diagnosis before it. The two places
  // follow it in the order of the rows, which makes the swap visible.
  expect(there).toMatch(/I10 Nemocnica domov/);
  expect(andBack).toMatch(/I10 domov Nemocnica/);
  expect([there.includes("o desiatej"), andBack.includes("o desiatej")]).toEqual([true, false]);
  expect(there).not.toContain("nepočuje");
  // Walking, lying, an escort, and four vehicles.
  expect(there.match(/\bx+\b/g)?.map(({ length }) => length)).toEqual([7, 5, 15, 3, 3, 3, 4]);
});

it("fills each sheet with a long text, and keeps the signature beside the text above it", async () => {
  const signed = { "ct-vysetrenie": "Pečiatka", "z-mr-vysetrenie": "pečiatka", rtg: "Vystavené:" };
  for (const [src, signature] of Object.entries(signed)) {
    // These 1400 words are meant to run past one page, so that both the first and the last can be
    // looked at.
    const epikriza = Array.from({ length: 700 }, () => "slovo text").join(" ");
    const request = section(src.replace(/^(ct|rtg)/, "z-$1"), { epikriza });
    const u = { identity: { name: "MUDr. Lipová", pzs: {} } };
    const page = await openReport(context, { src, data: { u, p: patient(), s: hr(request) } });
    const { words, pages } = wordsOf(await toPdf(page));
    await page.close();
    const first = words.filter((word) => word.page === 1);
    // A text moved as one block to the next page would leave the first one short and fail here.
    expect(Math.max(...first.map(({ bottom }) => bottom)), src).toBeGreaterThan(270);
    const last = words.filter((word) => word.page === pages.length).map(({ text }) => text);
    // At least two words must stand before the signature on the last page, so it cannot open that
    // page alone. If it is not there, the index is -1 and the test fails as well.
    expect(last.indexOf(signature), src).toBeGreaterThan(1);
  }
});
