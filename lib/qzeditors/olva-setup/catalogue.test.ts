/*
 * Checks the catalogues without a browser: that generated files match them, that filled records
 * survive the way through HTML, how lists are shared, and which shortcuts are accepted. Tests that
 * change sections mostly ask for fresh lists, because changes to the shared ones would reach the
 * tests after them.
 */
import { readFileSync } from "node:fs";
import { afterEach, describe, expect, it, vi } from "vitest";
import {
  sectionFieldsFile,
  sectionFieldsSource,
  vocabularyFile,
  vocabularySource,
} from "../../../scripts/section-fields.ts";
import type { DekurzJSON } from "../../../shared/types/record.ts";
import { JSONToDekurz } from "../data/index.ts";
import { thereAndBack } from "./filled-record.cases.ts";
import {
  getOlvaSections,
  getOlvaSectionsForAccountingDocument,
  getOlvaSectionsForTemplates,
  IndexedSections,
  SectionRecept,
} from "./index.ts";
import type { ShortcutMap } from "./shortcuts.ts";

// One test sets its own clock and another silences the console; neither may last into the next
// test.
afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

// Compares the files on disk with what the present catalogue would generate, so a changed field
// fails here until they are written again.
it("is what the rules know its fields by, and the vocabulary its codes", () => {
  // After a change of fields or titles: npx tsx scripts/section-fields.ts
  expect(readFileSync(sectionFieldsFile, "utf8")).toBe(sectionFieldsSource());
  expect(readFileSync(vocabularyFile, "utf8")).toBe(vocabularySource());
});

it("keeps two filled sections of every kind through record HTML", () => {
  for (const sections of [
    getOlvaSections(),
    getOlvaSectionsForAccountingDocument(),
    getOlvaSectionsForTemplates(),
  ]) {
    const [before, after] = thereAndBack(sections);
    expect(after).toEqual(before);
  }
  const codes = getOlvaSections().map(({ code }) => code);
  // Records are keyed by code, so two kinds with the same code would overwrite each other; the set
  // shows that none repeats.
  expect([codes.length, new Set(codes).size]).toEqual([84, 84]);
});

describe("lists", () => {
  it("are shared unless the caller wants his own", () => {
    for (const list of [getOlvaSections, getOlvaSectionsForAccountingDocument]) {
      expect(list()).toBe(list());
      expect(list(null, true)).not.toBe(list());
      // A fresh array is not enough: the sections in it must be new as well, since each is bound
      // to its editor.
      expect(list(null, true)[0]).not.toBe(list(null, true)[0]);
    }
    const premenna = (ignoreCache: boolean) =>
      getOlvaSectionsForTemplates(null, null, ignoreCache).find(({ code }) => code === "premenna");
    expect(premenna(false)).toBe(premenna(false));
    expect(premenna(true)).not.toBe(premenna(true));
  });

  it("for templates leave the given list as it was", () => {
    const given = getOlvaSectionsForAccountingDocument(null, true);
    const codes = getOlvaSectionsForTemplates(given).map(({ code }) => code);
    expect(codes).toEqual(["t", "doklad", "subjekt", "riadok", "premenna", "vlozit"]);
    // The two template sections are added to the result only, and the given list keeps its four.
    expect(given).toHaveLength(4);
  });

  it("have the dates of the day on which they are written, however long the window has been open", () => {
    // Only the date is faked, so timers go on as usual. The catalogue is built on 15 January and
    // rendered on 29 February, which shows up any default fixed at building.
    vi.useFakeTimers({ toFake: ["Date"], now: new Date(2024, 0, 15) });
    const catalogue = new IndexedSections(getOlvaSections(null, true));
    vi.setSystemTime(new Date(2024, 1, 29, 23));
    const defaults = (code: string, name: string) => {
      const section = catalogue.byCode(code)!;
      return new RegExp(`data-name="${name}"[^>]*>([^<]*)<`).exec(section.toHtml(1))?.[1];
    };
    // The leap day tells the rules apart: five years on there is no 29 February 2029, and "platny"
    // moves to 1 March, while "platnost" a year on stays in February, on the 28th.
    expect([
      defaults("t-sposobilost-vodica", "datum"),
      defaults("t-sposobilost-vodica", "platny"),
      defaults("vl", "platnost"),
      defaults("t-preukaz-trvania-dpn", "praceneschopny_do"),
    ]).toEqual(["29.02.2024", "01.03.2029", "28.02.2025", "29.02.2024"]);
  });

  it("render only the records of their own kind", () => {
    const entry = (type: string) => [{ id: 1, order: 0, props: { type }, value: {} }];
    const record = { r: entry("r"), riadok: entry("riadok") } as unknown as DekurzJSON;
    const codes = (html: string) => [...html.matchAll(/data-type="(.+?)"/g)].map((match) => match[1]);
    // With no list given the default catalogue decides, and a kind that it does not know is left
    // out.
    expect(codes(JSONToDekurz(record))).toEqual(["r"]);
    expect(codes(JSONToDekurz(record, getOlvaSectionsForAccountingDocument()))).toEqual(["riadok"]);
  });
});

describe("shortcuts", () => {
  const shortcutsAfter = (map: ShortcutMap | null | undefined, ...codes: string[]) => {
    const index = new IndexedSections(getOlvaSections(map, true)).byCode();
    return codes.map((code) => index[code]!.shortcut);
  };

  // Each row has a name, the map, the shortcuts expected afterwards and the refused ones. Entries
  // are taken in order: with vd => dg first, "vd" is free for td. In an exchange vd asks for "td"
  // while td still has it, and is refused; so "vd" is not free for td either. A claim for an
  // unknown section still uses up the shortcut, here "dg".
  it.each<[string, ShortcutMap, { [code: string]: string }, string | null]>([
    ["nothing", {}, { vd: "vd" }, null],
    ["free ones", { "z-rtg": "rtg", vd: "vd" }, { "z-rtg": "rtg", vd: "vd" }, null],
    ["one twice", { vd: "dg", td: "dg" }, { vd: "dg", td: "td" }, "td => dg"],
    ["that of another section", { vd: "t", td: "o" }, { vd: "vd", td: "td" }, "vd => t, td => o"],
    ["one given up before", { vd: "dg", td: "vd" }, { vd: "dg", td: "vd" }, null],
    ["an exchange", { vd: "td", td: "vd" }, { vd: "vd", td: "td" }, "vd => td, td => vd"],
    ["one of an unknown section", { x: "dg", vd: "dg" }, { vd: "vd" }, "vd => dg"],
  ])("takes %s", (_name, map, expected, refused) => {
    // The function that shows messages travels in the same map as the shortcuts.
    const qzDispatchUiMessage = vi.fn();
    expect(shortcutsAfter({ ...map, qzDispatchUiMessage }, ...Object.keys(expected))).toEqual(
      Object.values(expected),
    );
    const message = {
      id: "duplicatedSectionShortcuts",
      text: `Duplicitné skratky pre sekcie: ${refused}`,
      severity: 10,
    };
    expect(qzDispatchUiMessage.mock.calls).toEqual(refused ? [[message]] : []);
  });

  it("reports refused ones to the log when nobody shows messages", () => {
    const error = vi.spyOn(console, "error").mockImplementation(() => {});
    expect(shortcutsAfter({ vd: "t" }, "vd")).toEqual(["vd"]);
    expect(error).toHaveBeenCalledExactlyOnceWith("Duplicated shortcuts found", ["vd => t"]);
  });

  it("stay on the shared list", () => {
    // The array stays as given, but its section objects are the same ones, so the shortcut is seen
    // on them afterwards.
    const sections = [new SectionRecept()];
    getOlvaSectionsForTemplates(sections, { r: "rc" });
    expect(sections[0]!.shortcut).toBe("rc");
  });
});
