/** What a document keeps that is taken over: written in January, taken over on 15 March. */
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import type { DekurzJSON, SectionEntry } from "../../../shared/types/record.ts";
import { type EditorDriver, type EditorSite, editorSite } from "../../../test/editor-driver.ts";

/**
 * Present in the browser page alone, so it may be used only inside functions handed to
 * `page.evaluate`. The type import is erased and loads nothing here.
 */
declare const host: typeof import("../../../client/ui/dev/editor-host.ts");
let site: EditorSite;
let editor: EditorDriver;
// One page serves all tests, and `start` puts a new editor into it. The fixed time changes what
// the page reads as now, while its timers go on, so the pauses below still let delayed work run.
// Month 2 is March.
beforeAll(async () => {
  site = await editorSite();
  editor = await site.open();
  await editor.page.clock.setFixedTime(new Date(2027, 2, 15, 10));
});
afterAll(() => site?.close());

/**
 * Section code, then field name, then text. A code can stand here once, so two sections of one
 * kind cannot be written this way.
 */
type Texts = { [code: string]: { [field: string]: string } };

/** As it is stored: a date has its moment beside its text. */
function stored(texts: Texts): DekurzJSON {
  const content: { [code: string]: object[] } = {};
  // The place among the keys becomes the order of the section: `pn` comes first in VISIT and gets
  // order 0 and id 1.
  for (const [order, [type, fields]] of Object.entries(texts).entries()) {
    const value = Object.entries(fields).map(([name, text]) => {
      // Texts without two dots leave `year` undefined and get no moment: "04.01.2027" gives 4, 1
      // and 2027, but "08:10" gives a single NaN.
      const [day, month, year] = text.split(".").map(Number);
      // Midnight of the local zone, written in UTC. One hour ahead of UTC, "04.01.2027" becomes
      // 2027-01-03T23:00:00.000Z, so the day in the string may be the one before.
      const propValue = year ? new Date(year, month! - 1, day).toISOString() : undefined;
      // A field that is not ticked yields `false`, and spreading that adds nothing. The same holds
      // for `sequence`.
      const isOn = text === "x" && { propValue: 1 };
      const sequence = type === "doklad" && name === "cs" && { propName: "fa0", propPattern: "{RRRR}{NNNN}" };
      return [name, { value: text, props: { ...(propValue && { propValue }), ...isOn, ...sequence } }];
    });
    content[type] = [{ id: order + 1, order, props: { type }, value: Object.fromEntries(value) }];
  }
  return content as unknown as DekurzJSON;
}

/** The texts of those fields as they stand in the record now. */
async function textsOf(fields: Texts): Promise<Texts> {
  const content = await editor.content();
  // Takes the last section of a code, so after an append it is the added one that is read. A
  // section or field that does not exist reads as "", just like an empty one; tests that must tell
  // them apart look at the keys.
  const read = (code: string, name: string) =>
    content[code]?.at(-1)?.value[name]?.value.replace("<br>", "") ?? "";
  // The argument serves only for its codes and names, its texts are ignored. Sections of the
  // record that it does not name go unnoticed.
  return Object.fromEntries(
    Object.entries(fields).map(([code, names]) => [
      code,
      Object.fromEntries(Object.keys(names).map((name) => [name, read(code, name)])),
    ]),
  );
}

const VISIT: Texts = {
  pn: {
    id: "A000123",
    date: "04.01.2027",
    date_vystavene: "05.01.2027",
    vychadzky_datum: "06.01.2027",
    vyziadane_datum: "07.01.2027",
    adresa_pocas_PN: "Košice",
  },
  xpn: { id: "A000123", date: "18.01.2027" },
  "t-preukaz-trvania-dpn": { id: "A000123", praceneschopny_do: "31.01.2027" },
  "t-sposobilost-vodica": { posudzovany: "B", datum: "04.01.2022", platny: "04.01.2027", EC: "202201-007" },
  "t-drzanie-zbrane": { EC: "202201-008", datum: "04.01.2027" },
  vl: { text: "kardiológia", platnost: "03.01.2027", extended: "x" },
  "z-mr-vysetrenie": { rizika: "Vek 80" },
  oc: { id: "Tetanus", datum: "04.01.2027" },
  ol: { id: "Tetavak", sn: "AB12345X" },
  "b-pd": { cislo_dokladu: "12", datum: "04.01.2027" },
  pv: { date: "04.01.2027" },
  pot: { datum: "{{ var.den }}", od: "08:10", do: "08:40" },
  "t-prikaz-na-prepravu": { datum: "" },
  p: { text: "volať", done: "05.01.2027" },
  obj: { text: "odber", time: "11.01.2027" },
  kp: { comment: "prihláška", date: "04.01.2021" },
  "t-zdravotny-preukaz": { druh_prace: "kuchár", platny_od: "04.01.2027" },
};
/**
 * Periods are reckoned anew from 15 March: the licence again runs five years, to 15.03.2032, `vl`
 * one year less a day, to 14.03.2028, and `praceneschopny_do` goes from the end of January to the
 * end of March.
 */
const NEW: Texts = {
  pn: {
    id: "",
    date: "15.03.2027",
    date_vystavene: "15.03.2027",
    vychadzky_datum: "",
    vyziadane_datum: "",
    adresa_pocas_PN: "Košice",
  },
  xpn: { id: "A000123", date: "" },
  "t-preukaz-trvania-dpn": { id: "A000123", praceneschopny_do: "31.03.2027" },
  "t-sposobilost-vodica": { posudzovany: "B", datum: "15.03.2027", platny: "15.03.2032", EC: "" },
  "t-drzanie-zbrane": { EC: "", datum: "15.03.2027" },
  vl: { text: "kardiológia", platnost: "14.03.2028", extended: "x" },
  "z-mr-vysetrenie": { rizika: "Vek 80" },
  oc: { id: "Tetanus", datum: "15.03.2027" },
  ol: VISIT["ol"]!,
  "b-pd": { cislo_dokladu: "", datum: "15.03.2027" },
  pv: { date: "" },
  pot: { datum: "{{ var.den }}", od: "08:10", do: "08:40" },
  "t-prikaz-na-prepravu": { datum: "15.03.2027" },
  p: { text: "volať", done: "" },
  obj: { text: "odber", time: "" },
  kp: { comment: "prihláška", date: "" },
  "t-zdravotny-preukaz": { druh_prace: "kuchár", platny_od: "" },
};
/**
 * The empty texts of `p` and `obj` stand for sections that are not there at all, since `textsOf`
 * reads both cases alike.
 */
const OF_VISIT: Texts = {
  ...NEW,
  pot: { ...NEW["pot"]!, od: "", do: "" },
  pv: VISIT["pv"]!,
  // The next dose comes from another batch.
  ol: { id: "Tetavak", sn: "" },
  // What was for then is left out.
  p: { text: "", done: "" },
  obj: { text: "", time: "" },
};
/**
 * Unlike a whole visit, chosen sections keep the texts of `p` and `obj` and lose just their dates,
 * and `oc` keeps its day, 04.01.2027.
 */
const OF_HISTORY: Texts = {
  ...NEW,
  pot: OF_VISIT["pot"]!,
  pv: VISIT["pv"]!,
  ol: OF_VISIT["ol"]!,
  oc: VISIT["oc"]!,
};
/**
 * Days stay as copied, and the document's own number is emptied. The `id` that `xpn` and
 * `t-preukaz-trvania-dpn` carry stays.
 */
const PASTED: Texts = {
  ...VISIT,
  pn: { ...VISIT["pn"]!, id: "" },
  "t-sposobilost-vodica": { ...VISIT["t-sposobilost-vodica"]!, EC: "" },
  "t-drzanie-zbrane": { ...VISIT["t-drzanie-zbrane"]!, EC: "" },
  "b-pd": { ...VISIT["b-pd"]!, cislo_dokladu: "" },
};
const INVOICE: Texts = {
  doklad: {
    cs: "20270001",
    vs: "20270001",
    ks: "0308",
    dodanie: "04.01.2027",
    dni: "14",
    splatnost: "18.01.2027",
  },
};
/**
 * The due date follows from today and `dni`, though `dodanie` is empty: 15.03. and 14 days make
 * 29.03.2027.
 */
const NEW_INVOICE: Texts = {
  doklad: { cs: "", vs: "", ks: "0308", dodanie: "", dni: "14", splatnost: "29.03.2027" },
};
/**
 * The copied delivery date stays, yet the due date is still counted from 15 March and not from
 * 04.01.2027.
 */
const PASTED_INVOICE: Texts = { doklad: { ...NEW_INVOICE["doklad"]!, dodanie: "04.01.2027" } };

/** An editor for visits or invoices, and the content in it or in the template with the shortcut "tk". */
const start = (written: DekurzJSON | undefined, template?: object, isInvoice = false) =>
  editor.page.evaluate(
    ([content, doc, accounting]) => {
      // The old editor must go before its elements do. On the first call there is none yet.
      window.shown?.editor.destroy();
      document.body.replaceChildren();
      const sections = accounting
        ? host.getOlvaSectionsForAccountingDocument(null, true)
        : host.getOlvaSections(null, true);
      // `history`, `insertVisit` and the walk find the editor through this global, so `start` has
      // to run before them.
      window.shown = host.openEditor(document.body, { sections });
      const { editor: shown } = window.shown;
      if (content) shown.setValue(host.JSONToDekurz(content as never, sections), true, "record 1");
      // The template object outlives the editor, so both forms of its content are reset before the
      // new one is set. Otherwise markup from one test could remain beside the data of the next.
      const [vzor] = host.templates;
      Object.assign(vzor!, { content: undefined, data: undefined, shortcut: "tk" }, doc);
      shown.focus();
    },
    [written, template, isInvoice] as const,
  );

const history = (action: string, section: unknown) =>
  editor.page.evaluate(
    async ([name, entries]) => {
      const { editor: shown } = window.shown;
      // Needs the caret in a field, which is why `start` ends with `focus`.
      const field = shown.getCurrentField()!;
      await shown.executeFieldAction({ field, data: { action: name as string, section: entries as never } });
    },
    [action, section] as const,
  );
const entriesOf = (content: DekurzJSON) => Object.values(content).flat();
/** Chooses "obsah existujuceho dekurzu", and in the search this visit. */
const insertVisit = async (content: DekurzJSON) => {
  await editor.press("F9", "ArrowDown", "Enter");
  // No search is made: the item is handed straight to the latest search, which the keys above must
  // have opened.
  await editor.page.evaluate((dekurz) => {
    const item = { classId: "zz_session", payloadSlim: { props: { dekurz } } };
    window.shown.searches.at(-1)!.field.searchSelect(item as never);
  }, content as object);
};

describe.each([
  ["visit", VISIT, NEW, OF_VISIT, OF_HISTORY, PASTED],
  ["invoice", INVOICE, NEW_INVOICE, NEW_INVOICE, NEW_INVOICE, PASTED_INVOICE],
] as const)("a %s", (kind, written, ofTemplate, ofVisit, ofHistory, pasted) => {
  const isInvoice = kind === "invoice";
  // Built once and shared by the tests below. The page gets a copy, so nothing done there changes
  // it.
  const old = stored(written);

  it("from a template has the dates of today, and no numbers", async () => {
    await start(undefined, { data: old }, isInvoice);
    await editor.type("tk#").pause(30);
    expect(await textsOf(written)).toEqual(ofTemplate);
    // Templates of older programs are markup.
    const markup = await editor.page.evaluate(
      ([content, accounting]) =>
        host.JSONToDekurz(
          content as never,
          accounting ? host.getOlvaSectionsForAccountingDocument() : undefined,
        ),
      [old, isInvoice] as const,
    );
    // The same visit as markup must lead to the same result as the data did, here chosen through
    // F4 instead of by its shortcut and "#".
    await start(undefined, { content: markup }, isInvoice);
    await editor.press("F4").type("tk").press("Enter").pause(30);
    expect(await textsOf(written)).toEqual(ofTemplate);
  });

  it("from a template that is walked through has them, too", async () => {
    await start(undefined, { data: old }, isInvoice);
    await editor.press("F4").type("tk").press("Control+Alt+KeyD");
    // Starting the walk already inserts the first section, so the last call finds no step and ends
    // it. For the invoice with its one section, the single call does nothing else.
    for (const _ of entriesOf(old)) {
      await editor.page.evaluate(() => window.shown.editor.continueWith.continueWithVzorNext());
    }
    expect(await textsOf(written)).toEqual(ofTemplate);
  });

  it("from the history has them, but for what tells when something was done", async () => {
    await start(undefined, {}, isInvoice);
    await history("insert_section", entriesOf(old));
    expect(await textsOf(written)).toEqual(ofHistory);

    await start(undefined, {}, isInvoice);
    await insertVisit(old);
    // All of it is done again, the vaccination too.
    expect(await textsOf(written)).toEqual(ofVisit);
  });

  it("that is pasted has the dates that were copied", async () => {
    await start(old, {}, isInvoice);
    // Cutting empties the record first, so what is read afterwards comes from pasting.
    await editor.press("Control+KeyA", "Control+KeyX", "Control+KeyV").pause(30);
    expect(await textsOf(written)).toEqual(pasted);
  });
});

it("leaves what was measured today when a whole earlier visit is taken over", async () => {
  // Once with the new section left empty, when no `t` line is expected, and once with text in it,
  // which must stay before what is added.
  for (const line of ["", "Kašeľ"]) {
    await start(stored({ zfp: { sys: "185" } }));
    await editor.press("F1").type(line);
    await insertVisit(stored({ zfp: { sys: "130" }, oa: { text: "Astma" } }));
    const written = ["zfp: 185", ...(line ? [`t: ${line}`] : []), "oa: Astma"];
    expect(await editor.lines()).toEqual(written);
  }
});

it("adds the text of a template to one that stands there, but for what it says already", async () => {
  const present = "Pľúca čisté, eupnoe. Bolesti neguje.";
  for (const [text, result] of [
    ["Bolesti neguje", present],
    ["Bolesti", `${present}Bolesti`],
    ["Pľúca čisté", `${present}Pľúca čisté`],
  ] as const) {
    // The empty `t` comes last, so Control+End leads there and the shortcut is not typed into the
    // text under test. "Bolesti neguje" is a whole sentence of that text and is not added; "Pľúca
    // čisté" is just the part before a comma and is.
    await start(stored({ o: { o: present }, t: { t: "" } }), { data: stored({ o: { o: text } }) });
    await editor.press("Control+End").type("tk#").pause(30);
    expect(await textsOf({ o: { o: "" } })).toEqual({ o: { o: result } });
  }
});

it("leaves days of the history what they are, also those that were typed as yesterday", async () => {
  await start(undefined, {});
  const typed = { oc: VISIT["oc"]!, pv: VISIT["pv"]!, p: VISIT["p"]! };
  const entries = entriesOf(stored(typed)) as SectionEntry[];
  // Each of the three sections has one of these names. The entries were made for this test, so
  // changing them in place touches no other.
  for (const { value } of entries)
    for (const name of ["datum", "date", "done"]) if (value[name]) value[name].props!["expr"] = "=v";
  await history("insert_section", entries);
  expect(await textsOf(typed)).toEqual({ ...typed, p: NEW["p"] });
});

it("repeats a prescription without what was decided of the former one", async () => {
  await start(undefined, {});
  const dosage = { propType: "PEV1", propParts_morning: 1, propParts_evening: 1, propUnit_id: "TAB" };
  const fields = {
    id: { value: "[1] Liek", props: { id: "1", idClassid: "liek" } },
    schedule: { value: "1-0-1", props: dosage },
    repeatCount: { value: "3", props: {} },
    repeatAfter: { value: "20", props: {} },
    repeatLast: { value: "01.02.2026", props: { propValue: "2026-01-31T23:00:00.000Z" } },
    force: { value: "áno", props: { propValue: 1 } },
    forceReason: { value: "dovolenka", props: {} },
    barcode: { value: "250000000001", props: {} },
  };
  await history("insert_section", [{ id: 1, order: 0, props: { type: "r" }, value: fields }]);
  const { value } = (await editor.content())["r"]![0]!;
  const texts = Object.fromEntries(Object.entries(value).map(([name, field]) => [name, field.value]));
  // Compares the listed fields alone, so the two that must be gone are looked for by key below.
  // `repeatLast` is one year from today.
  expect(texts).toMatchObject({
    repeatCount: "3",
    repeatAfter: "20",
    repeatLast: "15.03.2028",
    force: "nie",
  });
  // The text and the parts of the dose must both come through unchanged.
  expect(value["schedule"]).toMatchObject(fields.schedule);
  expect(Object.keys(texts)).not.toContain("forceReason");
  expect(Object.keys(texts)).not.toContain("barcode");
});

describe("a new number", () => {
  const number = async (code: string, name: string) =>
    (await textsOf({ [code]: { [name]: "" } }))[code]![name]!;

  it("is drawn by key for the copy, and stays when another copy takes its place", async () => {
    await start(undefined);
    // The copy arrives with an empty `id`, so the number read below can only come from the key
    // press.
    await history("insert_section", stored({ pn: VISIT["pn"]! })["pn"]);
    await editor.press("Control+Space").pause(10);
    const drawn = await number("pn", "id");
    expect(drawn).toMatch(/^\d+$/);
    await history("substitute_section", stored({ pn: VISIT["pn"]! })["pn"]);
    expect(await editor.lines()).toEqual([`pn: ${drawn}, 15.03.2027, 15.03.2027, Košice`]);
    // The second of two sick leaves is another document.
    await history("append_section", stored({ pn: VISIT["pn"]! })["pn"]);
    // Reads the added section, as `number` takes the last one; the first keeps what was drawn.
    expect(await number("pn", "id")).toBe("");
  });

  it("of an invoice comes from the sequence of the copied one", async () => {
    await start(undefined, {}, true);
    const { doklad } = stored(INVOICE);
    await history("insert_section", doklad);
    await editor.press("Tab", "Control+Shift+Space").pause(10);
    const drawn = await number("doklad", "cs");
    expect(drawn).toMatch(/^\d+$/);
    // For an invoice appending acts like substituting: the number stays and no second section
    // appears, unlike with the sick leave above.
    for (const action of ["substitute_section", "append_section"]) {
      await history(action, doklad);
      expect(await number("doklad", "cs")).toBe(drawn);
    }
    expect(await editor.lines()).toHaveLength(1);
  });
});
