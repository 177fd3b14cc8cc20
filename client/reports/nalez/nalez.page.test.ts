/*
 * Prints visits through the "nalez" and "opis" reports in a browser and checks the PDF that comes
 * out: its words, their places on the paper, its pages and its scanned codes. `print` carries a
 * visit the whole way, from section drafts over cleaned HTML to a report page and the words of its
 * PDF. The tests share one browser context, which must be ready first, and one set of section
 * definitions, while a page is opened and closed for each print. Coordinates are in millimetres.
 */
import type { BrowserContext } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { JSONToDekurz } from "../../../lib/qzeditors/data/index.ts";
import { getOlvaSections } from "../../../lib/qzeditors/olva-setup/index.ts";
import { cleanHtml } from "../../../shared/clean-html.ts";
import type { PrintIdentity, RecordPrintOptions } from "../../../shared/types/print.ts";
import { type FieldDraft, hr, patient, type SectionDraft, section, vd } from "../../../test/builders.ts";
import { openPrinter, openReport, scannedCodes, toPdf, wordsOf } from "../../../test/report-window.ts";

let context: BrowserContext;
beforeAll(async () => {
  context = await openPrinter();
});
afterAll(() => context?.browser()?.close());

const sections = getOlvaSections();
const identity: PrintIdentity = {
  name: "MUDr. Lipová",
  code: "A90001020",
  pzs: { name: "Lipa", code: "P9" },
};

async function print(
  src: "nalez" | "opis",
  visit: SectionDraft[],
  options: RecordPrintOptions & {
    ts?: string;
    code?: string;
    ispzsInstallId?: string;
    lastName?: string;
  } = {},
) {
  // The options are sorted by where they go in the report's data: `ts` and `code` into the record,
  // the installation number into `u`, the last name into the patient, and the rest beside them as
  // print options.
  const { ts, code, ispzsInstallId, lastName, ...own } = options;
  const s = { ...hr(...visit), time: "2026-03-12T08:05:00.000Z", ...(ts && { ts }), ...(code && { code }) };
  const content = cleanHtml(JSONToDekurz(s.data ?? {}, sections, "view"));
  const p = patient(lastName ? { lastName } : {});
  const u = { identity, ...(ispzsInstallId && { ispzsInstallId }) };
  const page = await openReport(context, { src, data: { u, p, s: { ...s, content }, ...own } });
  const pdf = await toPdf(page);
  await page.close();
  const { pages, words } = wordsOf(pdf);
  // Words are joined by single spaces, so an expected text may run over a line end.
  return { pdf, pages, words, text: words.map((word) => word.text).join(" ") };
}

const note = (code: string, text: string) => section(code, { [code]: text });

it("prints the record without empty fields, hidden sections and what is the insurer's", async () => {
  const visit = [
    vd("I10", "Hypertenzia"),
    note("s", "Bolesť"),
    note("o", ""),
    note("z", "Zdravý"),
    section("vv", { id: "62" }),
  ];
  const { text } = await print("nalez", visit, { hideSekcie: "z, t", code: "7602161248" });
  // His birth number was corrected after the visit.
  expect(text).toContain("Rodné číslo/ID: 7602161237");
  expect(text).toContain("Diagnózy: I10");
  expect(text).toContain("Subj.: Bolesť");
  // The reasons differ: "Obj." is empty, "Zdravý" is hidden by "z, t" despite the space in that
  // list, and "Vykázaný" belongs to the insurer.
  expect(text).not.toMatch(/Obj\.|Zdravý|Vykázaný|Lab\.vys/);
  const copy = await print("opis", visit, { skryDiagnozy: "x", tlacDatum: "x" });
  expect(copy.text).toContain("Dátum: 12.3.2026 Subj.: Bolesť Záver: Zdravý");
  expect(copy.text).not.toContain("Hypertenzia");
});

it("parts no diagnosis at the end of a line", async () => {
  const codes = Array.from({ length: 40 }, (_, place) => `K${10 + place}.3`);
  const { words } = await print("nalez", [...codes.map((code) => vd(code)), note("s", "a")], {
    hideSekcie: "s",
  });
  // Codes are joined by commas without spaces, so a printed line of them is one word. Put together
  // again, the lines must give the whole list, and none may begin or end within a code.
  const lines = words.filter(({ text }) => /K\d\d/.test(text) && text.includes(","));
  expect(lines.length).toBeGreaterThan(1);
  expect(lines.map(({ text }) => text).join("")).toBe(codes.join());
  for (const { text } of lines) expect(text).toMatch(/^(K\d\d\.3,?)+$/);
});

it("lets the lists of a word processor hang into their own margin, and nothing out of the paper", async () => {
  // The first line hangs out by 18 pt, and forty words force a second line, whose left edge is
  // that of the text.
  const item = (style: string) => `<p style="text-indent: -18pt; ${style}">1. ${"slovo ".repeat(40)}</p>`;
  const startOf = async (style: string) => {
    const { words } = await print("nalez", [note("t", item(style))]);
    const [first, second] = [
      words.find(({ text }) => text === "1."),
      words.findLast(({ text }) => text === "slovo"),
    ];
    const line = words.filter(({ top }) => Math.abs(top - second!.top) < 1);
    return { number: first!.left, text: line[0]!.left };
  };
  const hanging = await startOf("margin-left: 36pt");
  // 18 pt is 6.35 mm; the precision of 0 allows half a millimetre. Without a margin to hang into,
  // number and text must start at the same edge.
  expect(hanging.text - hanging.number).toBeCloseTo(6.35, 0);
  const outside = await startOf("");
  expect(outside.number).toBeCloseTo(outside.text, 1);
});

it("leaves no line for a text that was only entered", async () => {
  const places = async (...between: SectionDraft[]) => {
    // The empty section stands both between two others and at the end; equal tops mean that it
    // moved nothing.
    const { words } = await print("opis", [vd("I10"), ...between, note("s", "Bolesť"), ...between]);
    return words.map(({ text, top }) => [text, top]);
  };
  const wanted = await places();
  for (const empty of ["", "<br>"]) expect(await places(section("t", { t: empty }))).toEqual(wanted);
});

it("prints all of a text that another program kept in one line", async () => {
  const line = `<span style="white-space: pre">${"Pacient udáva bolesť. ".repeat(20)}koniec</span>`;
  for (const src of ["nalez", "opis"] as const) {
    const { words } = await print(src, [note("s", line)]);
    // A missing "koniec" gives undefined, which fails too, so a text cut off at the edge is caught
    // as well as one running out.
    expect(words.find(({ text }) => text === "koniec")?.right, src).toBeLessThan(200);
  }
});

it("says nothing anywhere of what an employer must not read", async () => {
  const visit = [
    note("s", "Bolesť"),
    vd("F10.2", "Závislosť"),
    section("td", { id: ["[J45] Astma", { id: "J45" }] }),
    section("b-lv", { text: "Infektológia" }),
    section("lv", { id: ["HIV", { id: "HIV" }], value: "pozit" }),
  ];
  // The print with nothing hidden proves that these words would appear; without it the refusals
  // below could pass on a broken report. J45 comes from the "td" section and stays, and the space
  // after it shows that no other code follows.
  const whole = await print("nalez", visit);
  expect(whole.text).toContain("Diagnózy: J45,F10.2");
  expect(whole.text).toMatch(/Lab\.vys\.:.*HIV.*pozit/);
  const { text } = await print("nalez", visit, { hideSekcie: "vd,lv,b-lv" });
  expect(text).toContain("Diagnózy: J45 ");
  expect(text).not.toMatch(/F10|Závislosť|HIV|pozit|Infekt|Lab\.vys/);
});

it("names whose results may not be the patient's, also where their headings are hidden", async () => {
  const visit = [
    section("b-lv", { lab: "Laboratórium Údolie, na meno Kováčik" }),
    section("lv", { id: ["CRP", { id: "CRP" }], value: "186" }),
  ];
  for (const src of ["nalez", "opis"] as const) {
    const { text } = await print(src, visit, { hideSekcie: "b-lv" });
    expect(text, src).toMatch(/na meno Kováčik.*186/);
  }
});

it("has no corrected value in the line of results, also where their headings are hidden", async () => {
  const date: FieldDraft = ["", { propValue: "2026-03-12T07:00:00.000Z" }];
  // `hour` is the index, so 45 was reported at 10:00 and 145 at 11:00 for one and the same `date`;
  // the later report replaces the earlier.
  const results = ["45", "145"].flatMap((value, hour) => [
    section("b-lv", { date }, { dLab: `2026-03-12T1${hour}:00:00.000Z` }),
    section("lv", { id: "[HGB] Hemoglobín", value }),
  ]);
  for (const hideSekcie of ["", "b-lv"]) {
    const { text } = await print("nalez", results, { hideSekcie });
    const [, line = ""] = text.split("Lab.vys.:");
    expect(line.match(/(?<=Hemoglobín:)\d+/g), hideSekcie).toEqual(["145"]);
  }
});

it("bears the record's national number once that is stored, else what the record is found by", async () => {
  const ts = "2026-03-12T08:05:00.000Z";
  const numbered = await print("nalez", [note("s", "a")], { ts, ispzsInstallId: "1234567" });
  // 02700, the seven digits of the installation and eleven more make 23 digits; the scanned code
  // must hold the same number.
  const number = numbered.words.at(0) && /02700\d+/.exec(numbered.text)?.[0];
  expect(number).toMatch(/^027001234567\d{11}$/);
  expect(scannedCodes(numbered.pdf)).toEqual([[number]]);
  // The scanner looks for the patient by his code, which was corrected after the visit.
  const open = await print("nalez", [note("s", "a")], { ispzsInstallId: "1234567", code: "7602161248" });
  // No `ts` was passed here: the expected value equals the time that `print` gives the record. The
  // number is the patient's own, not the 7602161248 kept in the record.
  expect(scannedCodes(open.pdf)).toEqual([[`A90001020|7602161237|${ts}`]]);
  expect(open.text).not.toMatch(/NaN|02700/);
});

it("keeps its size and runs nothing, whatever somebody pasted into the record", async () => {
  const plain = await print("nalez", [note("s", "Bolesť")]);
  const address = `https://example.com/${"a".repeat(400)}`;
  const wide = `<img src="data:image/svg+xml,<svg xmlns='http://www.w3.org/2000/svg' width='3000' height='9'/>">`;
  const pasted = await print("nalez", [
    note("s", `Bolesť ${address}${wide}<script>document.body.remove()</script>`),
  ]);
  // If the page shrank to fit the wide picture, the word would be lower; if the script removed the
  // body, there would be no word and the height would be undefined.
  const height = ({ words }: typeof plain) => {
    const word = words.find(({ text }) => text === "Bolesť");
    return word && word.bottom - word.top;
  };
  expect(height(pasted)).toBe(height(plain));
  // The long address is broken over lines, so spaces are removed before it is sought.
  expect(pasted.text.replaceAll(" ", "")).toContain(address);
});

it("says on each further sheet whose record it is", async () => {
  const long = note("t", Array.from({ length: 90 }, (_, line) => `riadok ${line}`).join("<br>"));
  // The brace, the quotes and `</style>` would end a CSS rule, a string or the style element if
  // the name went in unescaped.
  const lastName = `Rech} "st." </style>`;
  for (const src of ["nalez", "opis"] as const) {
    const { pages, words } = await print(src, [long], { lastName });
    // Words lower than 286 mm are the foot of the page: the first sheet must have none there, the
    // second just the patient's name and number.
    const below = (page: number) =>
      words.filter((word) => word.page === page && word.top > 286).map(({ text }) => text);
    expect(pages).toHaveLength(2);
    expect(below(1)).toEqual([]);
    expect(below(2).join(" ")).toBe(`Ján ${lastName} 760216/1237`);
  }
});

it("gives each copy a page of its own, with the place for the patient's signature", async () => {
  const { pages, text } = await print("nalez", [note("s", "a")], { copiesCount: 3, informovanySuhlas: 1 });
  expect(pages).toHaveLength(3);
  expect(text.match(/zákona 576\/2004/g)).toHaveLength(3);
  // A `vzor` of one's own takes the place of the standard wording, and the place for the signature
  // still follows it.
  const own = await print("opis", [note("s", "a")], {
    informovanySuhlas: "x",
    vzor: "<b>Súhlasím s odberom</b>",
  });
  expect(own.text).toContain("Súhlasím s odberom podpis pacienta");
});
