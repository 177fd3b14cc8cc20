/*
 * Drives one editor in a real browser page and checks what copying, cutting and pasting do to a
 * record. Tests begin by starting a record, then send keys or put flavours on the system
 * clipboard, and compare the record's lines, events or markup with what SectionClipboard should
 * make of them. Site, page and clipboard are shared by the tests, so a test has to fill the
 * clipboard itself before it pastes. In the lines that are compared, "|" stands for a line break
 * within a field.
 */
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { type EditorDriver, type EditorSite, editorSite } from "../../../test/editor-driver.ts";

/**
 * A type alone: the name exists in the browser page, so it may be used inside functions given to
 * evaluate() and would be undefined in the test process.
 */
declare const host: typeof import("../../../client/ui/dev/editor-host.ts");
let site: EditorSite;
let editor: EditorDriver;
beforeAll(async () => {
  site = await editorSite();
  editor = await site.open();
});
// If opening the site failed, `site` is still undefined, and the question mark keeps a second
// error from covering the first.
afterAll(() => site?.close());

/**
 * The content goes in as markup, unescaped, so a test can pass tags or a whole table. Ids have to
 * differ within a record, as #place() looks sections up by them.
 */
const text = (id: number, content: string) =>
  `<section data-type="t" data-x-id="${id}"><aside></aside><div class="FieldHtml" data-name="t">${content}<br></div></section>`;
/**
 * The middle section has a plain "Field", which takes no formatting, between two fields of class
 * "FieldHtml"; its data-obj-id ties it to an appointment. Tests count on this order and on ids 1
 * to 3.
 */
const visit =
  text(1, "žalúdok") +
  '<section data-type="obj" data-x-id="2" data-obj-id="abc"><aside></aside><label class="section-label">Objednanie:</label>' +
  '<div class="Field" data-name="text">kontrola</div></section>' +
  text(3, "c");

const once = (code: string, id: number, name: string, cssClass: string, value: string) =>
  `<section data-type="${code}" data-x-id="${id}"><aside></aside><label class="section-label">${code}:</label><div class="${cssClass}" data-name="${name}">${value}</div></section>`;

const clipboard = () => editor.page.evaluate(() => navigator.clipboard.readText());
/**
 * The function runs in the page and sees no variable of the test, so the flavours are handed over
 * as an argument.
 */
const copyToClipboard = (flavours: { [type: string]: string }) =>
  editor.page.evaluate(async (given) => {
    // The type is given twice, since a ClipboardItem wants a blob whose own type agrees with the
    // key it is stored under.
    const blobs = Object.entries(given).map(([type, content]) => [type, new Blob([content], { type })]);
    await navigator.clipboard.write([new ClipboardItem(Object.fromEntries(blobs))]);
  }, flavours);

it("copies a piece of text as text, and whole sections when the selection reaches across them", async () => {
  await editor.start(visit);
  // The selection lies within one field and holds no section, so copy() encodes just "žalúdok",
  // and the paste puts it at the caret before "kontrola".
  await editor.press("Shift+End", "Control+KeyC", "Alt+ArrowDown", "Home", "Control+KeyV");
  expect((await editor.lines())[1]).toBe("obj: žalúdokkontrola");
  // Alt+KeyO twice selects the caret's section and the one after it. The record's last section has
  // text, so the copies are placed after it and replace nothing.
  await editor.press("Alt+KeyO", "Alt+KeyO", "Control+KeyC", "Control+End", "Control+KeyV");
  await editor.press("Alt+ArrowUp");
  expect(await editor.lines()).toEqual([
    "t: žalúdok",
    "obj: žalúdokkontrola",
    "t: c",
    "obj: Objednanie, 15, žalúdokkontrola",
    "t: c",
  ]);
  // Ids do not show in the compared lines, so they are read from the sections themselves.
  const sections = await editor.page.evaluate(() =>
    [...window.shown.editor.elEdit.querySelectorAll("section")].map(({ dataset }) => [
      dataset["xId"],
      dataset["objId"],
    ]),
  );
  // The copies arrive with ids 2 and 3, which the record already has; #place() must give them new
  // ones before it puts them in, or a lookup by id would find the wrong section.
  expect(new Set(sections.map(([id]) => id)).size).toBe(5);
  // Two sections of one appointment would move it for two patients.
  expect(sections[1]![1]).toBe("abc");
  // The copied appointment has an id of its own, 32 hexadecimal digits, in place of "abc".
  expect(sections[3]![1]).toMatch(/^[0-9a-f]{32}$/);
  // The order counts: #place() announces the inserted sections first and then, as more than one
  // came, sends a single bulk event where one section would get "section-changed".
  expect(await editor.events()).toEqual([
    "section-changed",
    "section-inserted",
    "section-inserted",
    "section-inserted",
    "section-changed-bulk",
  ]);
});

it("copies the seen text alone when asked to, and pastes copied sections as text", async () => {
  await editor.start(visit);
  // With Shift, copyText() sets a flag that the next copy() uses up: the clipboard gets what is
  // seen, without prefix or encoding. The plain Control+KeyC further down has to find the flag
  // reset.
  await editor.press("Control+KeyA", "Control+Shift+KeyC");
  expect(await clipboard()).toBe("žalúdok\nObjednanie: kontrola\nc");
  // Here whole sections are on the clipboard and the host words them on pasting, which is where
  // "poznámka" comes from; the seen text above has no such word.
  await editor.press("Control+KeyC", "Alt+ArrowDown", "Control+End").type("x ").press("Control+Shift+KeyV");
  expect((await editor.lines()).at(-1)).toBe("t: x žalúdok|Objednanie: poznámka kontrola|c");

  const row = (...cells: string[]) => `<tr>${cells.map((cell) => `<td>${cell}</td>`).join("")}</tr>`;
  // The break and the blanks between the rows belong to the source alone and must give neither an
  // empty line nor an indent.
  const rows = `${row("INR", "2,5", "2,0 - 3,0")}\n  ${row("Glukóza", "5,1")}`;
  await editor.start(text(1, `Krv:<table>\n  ${rows}</table>`));
  await editor.press("Control+KeyA", "Control+Shift+KeyC");
  expect(await clipboard()).toBe("Krv:\nINR 2,5 2,0 - 3,0\nGlukóza 5,1");
});

it("pastes sections as the host words them, with their formatting and each kind on a line of its own", async () => {
  await editor.start();
  // Two kinds of content are made here, a prescription and free text with bold letters. The new
  // record started after copying makes sure that what is compared came from the clipboard.
  await editor.type("r.").choose("paralen").type("1-0-1").press("Control+End").type("5 dní ");
  await editor.press("Control+KeyB").type("TSH <4").press("Control+KeyA", "Control+KeyC");
  await editor.start();
  await editor.press("Control+Shift+KeyV");
  expect(await editor.lines()).toEqual([
    "t: PARALEN 500 tbl 30x500 mg, davkovanie: 1-0-1, denne|5 dní TSH <4",
  ]);
  // The host's text is read as markup: reduceHtml() writes a B element out whole where the field
  // has formatting, and the "<" of "<4" has to stay escaped on the way.
  expect(await editor.page.locator("[data-name=t] b").textContent()).toBe("TSH <4");
  // The host has no text for diagnoses.
  await editor.start();
  // For a diagnosis dekurzToText() gives nothing, so #pasteSectionsAsText() falls back to the seen
  // text, label included.
  await editor.type("vd.").choose("I10").press("Control+KeyA", "Control+KeyC");
  await editor.start();
  await editor.press("Control+Shift+KeyV");
  expect(await editor.lines()).toEqual(["t: Dg.: [I10] Esenciálna (primárna) hypertenzia"]);
});

it("writes laboratory results as text, those out of range marked", async () => {
  await editor.start();
  // Builds laboratory values in the page: a heading entry "b-lv" without values, one result
  // without a rank and one with rank "H". "&lt;1" is already escaped, as the value is used as
  // markup.
  await editor.page.evaluate(() => {
    const entry = (type: string, values: { [name: string]: string }) => ({
      order: 1,
      props: { type, id: 1 },
      value: Object.fromEntries(Object.entries(values).map(([name, value]) => [name, { value }])),
    });
    window.shown.editor.injected!.appData!["editorHelpers"] = () => ({
      findLvsForBlv: () => [
        entry("b-lv", {}),
        entry("lv", { id: "CRP", value: "&lt;1", rank: "" }),
        entry("lv", { id: "GLU", value: "7,9", rank: "H" }),
      ],
    });
  });
  // The keys open a search, and its answer is then given directly instead of being picked from a
  // list. The latest search is taken, since the second call finds the first one still in the
  // array.
  const insert = async () => {
    await editor.press("F9", "ArrowDown", "ArrowDown", "Enter");
    await editor.page.evaluate(() => {
      const props = { section: { props: { type: "b-lv" }, value: {} }, dekurz: {} };
      window.shown.searches
        .at(-1)!
        .field.searchSelect({ classId: "zz_section", payloadSlim: { props } } as never);
    });
  };
  await editor.type("Výsledky:");
  await insert();
  expect(await editor.lines()).toEqual(["t: Výsledky:|CRP:<1, GLU:7,9"]);
  // The locator would fail on two matches, so this also shows that CRP, whose rank is empty, is
  // not marked.
  expect(await editor.page.locator("[data-name=t] b").innerHTML()).toBe("<u>7,9</u>");
  // The caret stays right behind the typed words, before the results, so that whoever types on
  // completes his own line.
  expect(await editor.caret()).toBe("t.t:Výsledky:");

  // Now the results go where no text stands before them, and so no line break comes first.
  await editor.press("F1");
  await insert();
  expect((await editor.lines()).at(-1)).toBe("t: CRP:<1, GLU:7,9");
});

it("cuts sections with their events, and text out of a field", async () => {
  await editor.start(visit);
  // The first two sections are selected. They are on the clipboard before removeSections() takes
  // them out, and the host hears of both in one bulk event.
  await editor.press("Alt+KeyO", "Alt+KeyO", "Control+KeyX");
  expect(await editor.lines()).toEqual(["t: c"]);
  expect(await editor.events()).toContain("section-removed-bulk");
  // Now the selection is text within one field: #cutText() deletes the range and, as nothing is
  // left, empties the field instead of reporting input.
  await editor.press("Shift+End", "Control+KeyX");
  expect(await editor.lines()).toEqual(["t:"]);
  // The paste is one undo step and the typed letter another, so two undos lead back to the empty
  // field.
  await editor.type("d").press("Control+KeyV", "Control+z", "Control+z");
  expect(await editor.lines()).toEqual(["t:"]);
});

// After a triple click browsers may set the end of the selection at the start of the next block,
// here in the next section. Copying must not take that for a selection of two sections.
it("takes a text that was clicked three times for that text alone", async () => {
  await editor.start(visit);
  await editor.page.getByText("žalúdok").click({ clickCount: 3 });
  await editor.press("Control+KeyC", "Control+End", "Control+KeyV");
  expect((await editor.lines()).at(-1)).toBe("t: žalúdok");
});

it("pastes what other programs copied as lines of text, with simple formatting where a field has it", async () => {
  // Has a style sheet, a handler, a blank paragraph and a link: the first two have to vanish, the
  // third becomes an empty line, and of the link its text is left.
  const html =
    "<style>p{}</style><p>prvý <b onclick='x'>riadok</b></p>\n<p> </p><p><i>druhý</i> <a href='x'>odkaz</a></p>";
  await editor.start(visit);
  await copyToClipboard({ "text/plain": "prvý", "text/html": html });
  await editor.press("Control+KeyV");
  const read = () => editor.page.evaluate(() => (window.shown.editor.getContext() as HTMLElement).innerHTML);
  expect(await read()).toBe("prvý <b>riadok</b><br><br><i>druhý</i> odkazžalúdok<br>");
  // This field has no formatting, so the same three lines are joined with blanks. The middle one
  // is empty, hence two blanks before "druhý".
  await editor.press("Alt+ArrowDown", "Home", "Control+KeyV");
  expect(await read()).toBe("prvý riadok  druhý odkazkontrola");
  await editor.start();
  // Without an HTML flavour the text is escaped, not parsed: "<norma>" stays readable where a
  // parser would swallow it as a tag.
  await copyToClipboard({ "text/plain": "TSH <4\nfT4 <norma>" });
  await editor.press("Control+KeyV");
  expect(await editor.lines()).toEqual(["t: TSH <4|fT4 <norma>"]);
});

it("keeps the cells of a pasted table apart, and the words of a line that its source has broken", async () => {
  const row = (...cells: string[]) => `<tr>${cells.map((cell) => `<td>${cell}</td>`).join("")}</tr>\n`;
  // In the last row a single cell is filled, so its empty neighbours get no dash; isGap() asks for
  // at least two filled cells.
  const table = `<table>${row("K", "5,1", "20")}${row("Na", "140")}${row("", "Spolu", "")}</table>`;
  // An empty cell before a later value becomes "–", so 6,1 stays the third value of its row and
  // does not slip under "lat.". The empty cell at the end gets nothing, as no value follows it.
  const nerves = `<table>${row("&nbsp;", "lat.", "amp.")}${row("n. suralis", "<p></p>", "6,1", "")}</table>`;
  await editor.start();
  // The break inside "zo\n dňa" is mere source wrapping in a div, and with the blank after it
  // shrinks to one blank.
  await copyToClipboard({ "text/plain": "K", "text/html": `<div>zo\n dňa</div>${table}${nerves}` });
  await editor.press("Control+KeyV");
  const lines = ["zo dňa", "K 5,1 20", "Na 140", "Spolu", "– lat. amp.", "n. suralis – 6,1"];
  expect(await editor.lines()).toEqual([`t: ${lines.join("|")}`]);
});

it("keeps a row of values in one line, though a text processor puts a paragraph into each cell", async () => {
  const row = (...cells: string[]) =>
    `<tr>\n${cells.map((cell) => `<td>\n${cell}\n</td>`).join("\n")}\n</tr>\n`;
  const p = (text: string) => `<p align=center><span>${text}</span></p>`;
  // The second row has a blank paragraph under "140/90", which readCell() drops so that the row
  // stays whole. In the last row a cell holds two drugs; there the lines are kept, or both names
  // would run together.
  const rows = [
    row(p("Deň"), p("TK"), p("P")),
    row(p("14.3."), `${p("140/90")}<p>&nbsp;</p>`, "72<br>"),
    row(p("15.3."), p("&nbsp;"), p("80")),
    row(p("Lieky"), p("Warfarin") + p("Apixaban")),
  ];
  await editor.start();
  await copyToClipboard({ "text/plain": "Deň", "text/html": `<p>TK</p><table>${rows.join("")}</table>` });
  await editor.press("Control+KeyV");
  const lines = ["TK", "Deň TK P", "14.3. 140/90 72", "15.3. – 80", "Lieky", "Warfarin", "Apixaban"];
  expect(await editor.lines()).toEqual([`t: ${lines.join("|")}`]);
});

describe("what a hand copies from a page", () => {
  /** Selects all of a page that looks like this, and copies it into a new visit. */
  const paste = async (css: string, html: string) => {
    await editor.start();
    // Selects the main element and not the style beside it. The copy then carries the looks as the
    // browser writes them into the markup, which no handwritten flavour would show.
    await editor.page.evaluate(
      ([style, content]) => {
        const page = document.createElement("div");
        page.innerHTML = `<style>${style}</style><main>${content}</main>`;
        document.body.append(page);
        getSelection()?.selectAllChildren(page.lastElementChild!);
      },
      [css, html],
    );
    await editor.page.keyboard.press("Control+KeyC");
    // The page goes before pasting, so that its texts are not found or measured along with the
    // editor's. The selection was outside the editor, hence the focus.
    await editor.page.evaluate(() => {
      document.body.lastElementChild!.remove();
      window.shown.editor.focus();
    });
    await editor.press("Control+KeyV");
  };
  /** The texts that are seen in a colour, or crossed out, each with where it begins. */
  const seen = () =>
    editor.page.evaluate(() => {
      const { elEdit } = window.shown.editor;
      const walker = document.createTreeWalker(elEdit, NodeFilter.SHOW_TEXT);
      const texts: { text: string; colour: string; isCrossed: boolean; top: number; left: number }[] = [];
      while (walker.nextNode()) {
        const { data, parentElement } = walker.currentNode as Text;
        if (!data.trim()) continue;
        // A text node has no box of its own to measure; a range around it has.
        const range = document.createRange();
        range.selectNodeContents(walker.currentNode);
        const { top, left } = range.getBoundingClientRect();
        const { color: colour } = getComputedStyle(parentElement!);
        // Crossing out is not inherited as a computed style, so the parents are searched for one
        // that has it inline.
        const isCrossed = Boolean(parentElement!.closest('[style*="line-through"]'));
        texts.push({ text: data.trim(), colour, isCrossed, top, left });
      }
      return texts;
    });

  it.each([
    ["by the letter", "", "<p><s>Warfarin 3 mg</s> Apixaban 5 mg</p>"],
    ["and nothing follows", "", "<p>Apixaban 5 mg <del>Warfarin 3 mg</del></p>"],
    [
      "with its whole line",
      ".x { text-decoration: line-through }",
      "<ul><li>Apixaban 5 mg<li class=x>Warfarin 3 mg</ul>",
    ],
  ])("leaves a drug crossed out %s, and nothing else", async (_, css, html) => {
    await paste(css, html);
    // Typed right behind the pasted text. Where that ends crossed out, #pasteIntoField() adds a
    // blank after it, so the new word does not count as crossed out too.
    await editor.type("ráno");
    const crossed = async () =>
      (await seen()).flatMap(({ text: drug, isCrossed }) => (isCrossed ? [drug] : []));
    expect(await crossed()).toEqual(["Warfarin 3 mg"]);
    expect((await editor.lines()).join()).toMatch(/Apixaban.*ráno$/);
    // Its name alone, into another visit
    await editor.page.getByText("Warfarin 3 mg").dblclick({ position: { x: 9, y: 9 } });
    // The double click took one word, and its markup says nothing of the line through it.
    // asSelected() finds that in the parents and crosses the piece out again; otherwise a stopped
    // drug would arrive as a current one.
    await editor.press("Control+KeyC");
    await editor.start();
    await editor.press("Control+KeyV").type("od marca");
    expect([await crossed(), await editor.lines()]).toEqual([["Warfarin"], ["t: Warfarin od marca"]]);
  });

  it("can be read on white, but a warning keeps its colour", async () => {
    // White letters on dark grounds: were just the ground dropped, the heading would be white on
    // white. The grounds sit on cells and on inline elements, around the letters' own element and
    // within it.
    const css = "th, u { background: #1f4e79 } b { color: #fff } i { background: navy } .high { color: red }";
    const head = "<tr><th><b>Deň</b><th><b><i>TK</i></b><th><u><b>P</b></u></tr>";
    await paste(css, `<table>${head}<tr><td>14.3.<td><span class=high>180/110</span><td>72</tr></table>`);
    expect(await editor.lines()).toEqual(["t: Deň TK P|14.3. 180/110 72"]);
    // Leaves out what is black, so a heading that kept its white would show up here beside the red
    // value.
    const red = (await seen()).filter(({ colour }) => colour !== "rgb(0, 0, 0)");
    expect(red).toMatchObject([{ text: "180/110", colour: "rgb(255, 0, 0)" }]);
    const grounds = editor.page.locator('.dekurz [style*="background"]');
    expect(await grounds.count()).toBe(0);
  });

  it("stands in lines of its own, though it was a text over the picture of a page", async () => {
    const css = "main > * { color: transparent; position: absolute; left: 9px; white-space: pre }";
    // Twenty repeats make 499 letters in one line. If `white-space: pre` came along, the record
    // would grow wider than the window.
    const long = "Liečba podľa odporúčania ".repeat(20).trim();
    await paste(
      css,
      `<span style='top: 9px'>Dg. hypertenzia</span><br><span style='top: 30px'>${long}</span>`,
    );
    await editor.press("Enter").type("Kontrola");
    const texts = await seen();
    expect(texts.map(({ text: line }) => line)).toEqual(["Dg. hypertenzia", long, "Kontrola"]);
    // The typed "Kontrola" has the editor's own colour, so a single colour means that nothing
    // transparent was left.
    expect(new Set(texts.map(({ colour }) => colour)).size).toBe(1);
    // Had the absolute position been kept, the lines would lie over each other; the distances show
    // that they follow in the normal flow.
    const [first, second, third] = texts.map(({ top }) => top) as [number, number, number];
    expect(second - first).toBeGreaterThan(5);
    expect(third - second).toBeGreaterThan(5);
    expect(await editor.page.evaluate(() => document.documentElement.scrollWidth <= innerWidth)).toBe(true);
  });
});

it("keeps the lines and exponents of a finding as its page shows them", async () => {
  // Breaks are kept for two reasons here, the PRE tag and the inline white-space. The break that
  // ends the PRE adds no empty line, as beginLine() starts none after a blank one.
  const shown = [
    "<pre>Na 140\nTr 250.10<sup>9</sup>/l\n</pre>",
    '<span style="white-space: pre-wrap">TSH 4\nfT4 12</span>',
  ];
  await editor.start();
  await copyToClipboard({ "text/plain": "Na", "text/html": shown.join("") });
  await editor.press("Control+KeyV");
  expect(await editor.lines()).toEqual(["t: Na 140|Tr 250.10⁹/l|TSH 4|fT4 12"]);
});

it.each([
  ["portal", "\n", (text: string) => ({ "text/html": `<pre>${text}</pre>` })],
  ["e-mail", "\r\n", () => ({})],
])("keeps the columns of a culture that a %s sets with blanks", async (_, lineEnd, alsoAs) => {
  // The place tells whose finding it is: "E.coli" begins at 15 and "E.faecalis" at 24. "cit"
  // stands at 24 for Vankomycín and at 15 for Ampicilín, so losing blanks would swap or merge the
  // findings.
  const table = ["               E.coli   E.faecalis", "Vankomycín              cit", "Ampicilín      cit"];
  await editor.start();
  await copyToClipboard({ "text/plain": table.join(lineEnd), ...alsoAs(table.join("\n")) });
  // What is typed next must stand on a new line outside the table, which is why a line break is
  // added behind pasted columns.
  await editor.press("Control+KeyV").type("Ďalej");
  const pasted = editor.page.locator('section span[style*="monospace"]');
  expect(await pasted.innerText()).toBe(table.join("\n"));
  expect(await editor.lines()).toEqual([`t: ${[...table, "Ďalej"].join("|").trim()}`]);

  // Copied from its first letter on
  await pasted.evaluate((span) =>
    getSelection()?.setBaseAndExtent(
      span.firstChild!,
      15,
      span.lastChild!,
      span.lastChild!.textContent!.length,
    ),
  );
  // The selection starts at offset 15, behind the blanks of the heading. asSelected() fetches them
  // from the text before the selection; without them both germs would move 15 places to the left.
  await editor.press("Control+KeyC");
  await editor.start();
  await editor.press("Control+KeyV");
  expect(await pasted.innerText()).toBe(table.join("\n"));
});

// Each text misses a condition of isTable(). The list has one wide gap per line where two are
// needed, and rows with tabs are left out. The cut heading is 19 letters long while "cit" begins
// at 24, behind its end, so its columns cannot be trusted.
it.each([
  ["a list", "TK:        130/80\nP:     72/min\nHmotnosť:   80 kg"],
  ["a letter", "          Prepúšťacia správa\nMeno:     Novák    Vek:   35\nAdresa:     Zvolen"],
  ["cells of a spreadsheet", "Meno\tVek\tMesto\nNovák\t\tZvolen"],
  [
    "a culture whose heading has lost the blanks before it",
    "E.coli   E.faecalis\nVankomycín              cit\nAmpicilín      cit",
  ],
])("sets nothing else in columns: %s", async (_, text) => {
  await editor.start();
  await copyToClipboard({ "text/plain": text });
  await editor.press("Control+KeyV");
  expect(await editor.page.locator("section [data-name=t]").innerText()).toContain(text.trim());
  expect(await editor.page.locator("section span").count()).toBe(0);
});

it("copies a number that was just typed", async () => {
  await editor.start();
  // Were the copy to fail, the old 99 would be pasted and not pass for 185.
  await copyToClipboard({ "text/plain": "99" });
  await editor.type("zfp.").type("185").press("Shift+Home", "Control+KeyC", "Tab", "Control+KeyV");
  expect(await editor.lines()).toEqual(["zfp: 185, 185"]);
});

it("keeps an appointment's own length when it is copied", async () => {
  const field = (kind: string, name: string, value: string) =>
    `<div class="${kind}" data-name="${name}" data-prop-value="K">${value}</div>`;
  const fields = field("FieldList", "type", "Kontrola") + field("FieldN", "duration", "45");
  await editor.start(
    `<section data-type="obj" data-x-id="1"><aside></aside>${fields}</section>${text(2, "a")}`,
  );
  // The first test shows 15 for an appointment without a length; here 45 has to survive the
  // rendering by the host. The copy of the text section comes last, so the appointment is last but
  // one.
  await editor.press("Control+KeyA", "Control+KeyC", "Control+End", "Control+KeyV");
  expect((await editor.lines()).at(-2)).toBe("obj: Kontrola, 45");
});

it("refuses a locked field, a field that is not typed into, and an unreadable copy", async () => {
  await editor.start(visit);
  await copyToClipboard({ "text/plain": "x" });
  // Alt+KeyL locks the field and at the end unlocks it; the paste and the cut in between must both
  // leave it as it was.
  await editor.press("Alt+ArrowDown", "Alt+KeyL", "Control+KeyV", "Shift+End", "Control+KeyX", "Alt+KeyL");
  expect((await editor.lines())[1]).toBe("obj: kontrola");
  await editor.press("Control+Digit1", "Control+KeyV");
  expect((await editor.lines())[2]).toBe("vd:");
  // Starts like a copy of the editor, but the rest is no base64. It must not land in the record as
  // raw code either.
  await copyToClipboard({ "text/plain": "-olva-žiadny" });
  await editor.press("Control+End", "Control+KeyV");
  expect((await editor.lines()).at(-1)).toBe("t:");
});

it("pastes once where the browser runs the command, but answers that nothing was pasted, as Firefox does", async () => {
  const diagnosis = '<section data-type="vd"><aside></aside><div data-name="id">[I10]</div></section>';
  const sections = `-olva-${btoa(diagnosis)}`;
  const fromMenu = async () => {
    await editor.page.locator(".dekurz div").click({ button: "right" });
    await editor.page.locator(".context-menu li", { hasText: "Vlož ako html kód" }).click();
  };
  for (const paste of [
    () => editor.press("Control+KeyV"),
    () => editor.press("Control+Shift+KeyV"),
    () => editor.press("Shift+Insert"),
    fromMenu,
  ])
    for (const [copied, line] of [
      ["prvý\ndruhý", "t: prvý|druhý"],
      [sections, expect.stringMatching(/^(vd|t): \[I10\]$/)],
    ] as const) {
      await editor.start();
      await copyToClipboard({ "text/plain": copied });
      // Stands in for the browser's command by a property on the document itself, which hides the
      // inherited method. dispatchEvent() returns false once paste() has called preventDefault(),
      // so the caller hears "failed" although the text is in, and must not paste it again by
      // another way.
      await editor.page.evaluate((text) => {
        document.execCommand = (command) => {
          if (command !== "paste") return Document.prototype.execCommand.call(document, command);
          const clipboardData = new DataTransfer();
          clipboardData.setData("text/plain", text);
          const event = new ClipboardEvent("paste", { clipboardData, bubbles: true, cancelable: true });
          return document.activeElement!.dispatchEvent(event);
        };
      }, copied);
      await paste();
      // No key is pressed; the pause gives a second, late paste time to show.
      await editor.press().pause(50);
      expect(await editor.lines()).toEqual([line]);
    }
  // Removing the own property uncovers the browser's method again for the tests that follow.
  await editor.page.evaluate(() => Reflect.deleteProperty(document, "execCommand"));
});

it("gives the lines of a device a place of their own where a day or a choice is expected", async () => {
  const table =
    "<table><tr><td>N. medianus</td><td>5,8</td></tr><tr><td>N. ulnaris</td><td>2,9</td></tr></table>";
  const copied = { "text/plain": "N. medianus\t5,8\nN. ulnaris\t2,9", "text/html": table };
  // First the caret is in the field that "pv." opens, then in the one reached by Escape and Tab.
  // Neither can hold two lines, so #makeRoomForLines() adds an empty section at the end for them.
  for (const keys of [[], ["Escape", "Tab"]]) {
    await editor.start();
    await copyToClipboard(copied);
    await editor.type("pv.").press(...keys, "Control+KeyV");
    expect((await editor.lines()).map((line) => line.trim())).toEqual([
      "pv:",
      "t: N. medianus 5,8|N. ulnaris 2,9",
    ]);
  }
  // A single line has no break between two texts, so it is left to the field.
  await copyToClipboard({ "text/plain": "6.5.2026" });
  await editor.start();
  await editor.type("pv.").press("Escape", "Tab", "Control+KeyV");
  expect((await editor.lines()).join()).toContain("6.5.2026");
});

it("runs nothing that comes from the clipboard, as sections or as text", async () => {
  const hostile =
    '<img src="x" onerror="window.hacked = 1"><svg onload="window.hacked = 1"></svg><b onclick="window.hacked = 1">a</b>';
  await editor.start();
  // Loose markup, markup inside a section and markup inside formatting take different ways through
  // #pasteContent(); each is tried as an encoded copy and as HTML of another program.
  for (const copied of [hostile, text(1, hostile), `<b>${hostile}</b>`]) {
    const encoded = await editor.page.evaluate((html) => btoa(html), copied);
    await copyToClipboard({ "text/plain": `-olva-${encoded}` });
    await editor.press("Control+KeyV", "Control+End");
    await copyToClipboard({ "text/plain": "a", "text/html": copied });
    await editor.press("Control+KeyV", "Control+End");
  }
  // An image reports its error later, so the check has to wait for it.
  await editor.page.waitForTimeout(50);
  expect(await editor.page.evaluate(() => "hacked" in window)).toBe(false);
  expect(await editor.page.evaluate(() => window.shown.editor.elEdit.innerHTML)).not.toMatch(
    /onclick|svg|onerror/,
  );
});

it("drops pasted sections when another patient's record was loaded meanwhile", async () => {
  await editor.start(visit);
  await editor.press("Control+KeyA", "Control+KeyC");
  await editor.page.evaluate(() => {
    const { editor } = window.shown;
    const render = editor.injected!.templateToHtml!;
    // Delays the rendering by 30 ms, which leaves time to load another record while
    // #pasteSections() is waiting.
    editor.injected!.templateToHtml = async (...args) => {
      await new Promise((done) => setTimeout(done, 30));
      return render(...args);
    };
  });
  await editor.press("Control+KeyV");
  // The third argument changes the record's key. #pasteSections() noted the old one before it
  // began to wait and gives up when they differ.
  await editor.page.evaluate((html) => window.shown.editor.setValue(html, false, "record 2"), text(1, "iný"));
  // Longer than the 30 ms of the delay, so the late rendering has come back before the record is
  // compared.
  await editor.page.waitForTimeout(60);
  expect(await editor.lines()).toEqual(["t: iný"]);
});

it("copies from a record of the history, which loses nothing, into the record that is written", async () => {
  await editor.start(text(1, "dnes"));
  await editor.page.evaluate((html) => {
    const history = document.createElement("div");
    history.innerHTML = `<div class="dekurz">${html}</div>`;
    document.body.append(history);
    const shown = new host.EditorMultiCtl(history);
    shown._setupSections();
    // Cutting is sent to copy() as well: for a record without undo it fills the clipboard and
    // returns before it removes anything, so the three sections counted below are still there.
    for (const name of ["copy", "cut"] as const) history.addEventListener(name, (event) => shown.copy(event));
    getSelection()?.selectAllChildren(history);
  }, visit);
  await editor.press("Control+KeyX");
  expect(await editor.page.locator("body > div:last-child section").count()).toBe(3);
  await editor.page.evaluate(() => window.shown.editor.focus());
  await editor.press("Control+KeyV");
  expect(await editor.lines()).toEqual(["t: dnes", "t: žalúdok", "obj: Objednanie, 15, kontrola", "t: c"]);
});

it("never doubles what a record holds once: text goes on, other sections take the place of the present one", async () => {
  const record = (anamnesis: string, doctor: string) =>
    once("oa", 1, "text", "FieldHtml", `${anamnesis}<br>`) + once("zl", 2, "id", "FieldSearchLekar", doctor);
  await editor.start(record("astma", "Nová") + text(3, ""));
  await editor.press("Control+End");
  // btoa() takes one byte per letter, so the text is first turned into its UTF-8 bytes, as the
  // editor's own copies can hold letters beyond that range.
  await copyToClipboard({
    "text/plain": await editor.page.evaluate(
      (html) => `-olva-${btoa(unescape(encodeURIComponent(html)))}`,
      record("ekzém", "Stará") + text(3, "kontrola"),
    ),
  });
  await editor.press("Control+KeyV");
  // The anamnesis goes on in a new line, the doctor is replaced, and the pasted text takes the
  // place of the empty text section.
  expect(await editor.lines()).toEqual(["oa: astma|ekzém", "zl: Stará", "t: kontrola"]);
  // Whoever has pasted into the wrong patient's record takes it back at once, with what went into present sections.
  await editor.press("Control+z");
  // One undo is enough, as merging and placing happen within one step.
  expect(await editor.lines()).toEqual(["oa: astma", "zl: Nová", "t:"]);
});

it.each([
  [
    "to the end of the selection in another record",
    "#next [data-name]",
    ["tlak", "pulz", "kašeľ", "teplota"],
  ],
  ["to the end of the record when the mouse is released beside the history", "#beside", ["tlak", "pulz"]],
])("copies sections %s", async (_, end, copied) => {
  const record = (first: number, ...notes: string[]) =>
    notes.map((note, at) => text(first + at, note)).join("");
  await editor.start();
  await editor.page.evaluate(
    ([html, end]) => {
      const page = document.createElement("div");
      page.innerHTML = html!;
      document.body.append(page);
      const history = page.firstElementChild as HTMLElement;
      const shown = new host.EditorMultiCtl(history);
      history.addEventListener("copy", (event) => shown.copy(event));
      // The selection begins at "tlak", the second note, so "dnes" must be missing from the copy.
      // The same ids occur in both records, so sections cannot be told apart by them.
      const from = history.querySelectorAll("[data-name]")[1]!.firstChild!;
      const to = [...page.querySelectorAll(end!)].at(-1)!.firstChild as Text;
      // The end may lie in the second record or in the paragraph outside the history. "tlak" in
      // the preview between the records is passed over in either case.
      getSelection()?.setBaseAndExtent(from, 0, to, to.length);
    },
    [
      `<div><div>${record(1, "dnes", "tlak", "pulz")}</div><div class="preview-reporting">${record(1, "tlak")}</div>` +
        `<div id="next">${record(1, "kašeľ", "teplota")}</div></div><p id="beside">Procesy</p>`,
      end,
    ],
  );
  await editor.press("Control+KeyC");
  await editor.page.evaluate(() => window.shown.editor.focus());
  await editor.press("Control+KeyV");
  expect(await editor.lines()).toEqual(copied.map((note) => `t: ${note}`));
});
