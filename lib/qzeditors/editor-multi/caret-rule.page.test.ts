/*
 * Checks in a real browser what a key, a dictated word or a click may change when the caret stands
 * in a field that already has a value. The rule under test is that a value gives way only when it
 * was chosen; other text gets a line of its own, marked "t". The helpers build a record as HTML,
 * `editor.start` shows it, the hand acts, and `editor.lines()` gives one line per section for
 * comparison. One editor page serves all tests, so each must call `start` before it acts.
 */
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { type EditorDriver, type EditorSite, editorSite } from "../../../test/editor-driver.ts";
import { dictate, strike } from "../../../test/keyboard.ts";

let site: EditorSite;
let editor: EditorDriver;
beforeAll(async () => {
  site = await editorSite();
  editor = await site.open();
});
afterAll(() => site?.close());

/**
 * The ids must differ within one record, which is why the builders take them as a parameter.
 */
const section = (code: string, id: number, fields: string) =>
  `<section data-type="${code}" data-x-id="${id}"><aside></aside><label class="section-label">${code}</label>${fields}</section>`;
/**
 * A text section has no caption, so a selector for `label.section-label` never finds it. Its
 * content ends with a line break that is no part of the expected lines.
 */
const text = (id: number, content: string) =>
  `<section data-type="t" data-x-id="${id}"><aside></aside><div class="FieldHtml" data-name="t">${content}<br></div></section>`;
/**
 * A zero-width space stands before each caption. `cssClass` decides how the field behaves: a
 * number by default, otherwise a search, a switch or free text.
 */
const value = (name: string, content: string, cssClass = "FieldN") =>
  `&#8203<label data-for="${name}">${name}</label><div class="${cssClass}" data-name="${name}">${content}</div>`;
/**
 * Three numbers, the last one empty. Empty fields are left out of the lines, so the untouched
 * section reads "zfp: 140, 90".
 */
const pressure = (id: number) =>
  section("zfp", id, value("sys", "140") + value("diast", "90") + value("o2", ""));
const diagnosis = (id: number) => section("vd", id, value("id", "[I10] Hypertenzia", "FieldSearch"));

const bubble = () => editor.page.evaluate(() => document.getElementById("editor-message")?.textContent ?? "");
/**
 * `across` is the part of the width, from 0 at the left edge to 1 at the right; the height is
 * always the middle. The box is measured at the call, so a place goes stale once the lines move.
 */
const at = async (selector: string, across = 0.5) => {
  const { x, y, width, height } = (await editor.page.locator(selector).first().boundingBox())!;
  return [x + across * width, y + height / 2] as const;
};
const click = async (selector: string, clickCount = 1, across?: number) => {
  await editor.page.mouse.click(...(await at(selector, across)), { clickCount });
  await editor.press().pause(10);
};
const clickBelow = async () => {
  // The height makes a short record reach below its last section, so that the click at 350 still
  // hits the record but none of its fields.
  await editor.page.addStyleTag({ content: ".dekurz { min-height: 400px }" });
  await editor.page.mouse.click(300, 350);
  await editor.press().pause(10);
};
const field = (name: string) => `[data-name="${name}"]`;
const compose = (...parts: string[]) => dictate(editor.page, parts);

describe("what is typed into a visit that was opened", () => {
  // In the first four rows the caret opens in a value, which must survive: the sentence becomes a
  // "t" line behind it, or goes into one that is there. In the last row the caret opens at the
  // start of a text, and the words go in before "kašle".
  it.each([
    ["a number", pressure(1), "Kašle", ["zfp: 140, 90", "t: Kašle"]],
    ["a number, though it begins with a digit", pressure(1), "3 dni", ["zfp: 140, 90", "t: 3 dni"]],
    [
      "a number that is empty",
      section("zfp", 1, value("sys", "") + value("weight", "12")),
      "3 dni",
      ["zfp: 12", "t: 3 dni"],
    ],
    ["a choice", diagnosis(1) + text(2, ""), "Kašle", ["vd: [I10] Hypertenzia", "t: Kašle"]],
    ["a text", text(1, "kašle") + pressure(2), "Ráno ", ["t: Ráno kašle", "zfp: 140, 90"]],
  ])("that begins with %s", async (_, record, typed, lines) => {
    await editor.start(record);
    await editor.type(typed);
    expect(await editor.lines()).toEqual(lines);
  });

  // The undo must take back the new line too and leave the number unselected for writing;
  // otherwise "Ráno" would replace 140 or stand in a second line.
  it("leaves the values alone when it is taken back and written anew", async () => {
    await editor.start(pressure(1));
    await editor.type("Kašle").press("Control+z", "Control+z").type("Ráno");
    expect(await editor.lines()).toEqual(["zfp: 140, 90", "t: Ráno"]);
  });

  it("stands in its new line also when it is dictated, and comes without a key", async () => {
    await editor.start(pressure(1));
    // Text sent this way arrives without any keydown, as from dictation, so the editor can't rely
    // on a key to make the new line in time.
    const session = await editor.page.context().newCDPSession(editor.page);
    await session.send("Input.insertText", { text: "Kašle" });
    await editor.type(" tri dni");
    expect(await editor.lines()).toEqual(["zfp: 140, 90", "t: Kašle tri dni"]);
  });

  it("stands in the number to which a new section has led also when an input method composes it", async () => {
    await editor.start(text(1, ""));
    await editor.type("zfp.");
    // The slash leads on to the next number: "130" and "/85" fill two fields. The new section has
    // led into the first one, so the composed digits belong there.
    await compose("130", "/85");
    await editor.press("Tab");
    expect((await editor.lines()).at(-1)).toBe("zfp: 130, 85");
    await editor.start(pressure(1));
    await compose("Kašle", " tri dni");
    expect(await editor.lines()).toEqual(["zfp: 140, 90", "t: Kašle tri dni"]);
  });

  // The same words are cut in three ways, with the blank before a word, behind it or inside a
  // part. Each way must give the same value, without blanks at its ends.
  it("stays in the value that it replaces, though its words are composed with the blanks behind them", async () => {
    for (const words of [
      ["0-0-1 ", "na ", "noc"],
      ["0-0-1", " na ", "noc "],
      [" 0", "-0-1 na noc"],
    ]) {
      await editor.start(section("r", 1, value("schedule", "1-0-1", "Field") + value("qty", "2")));
      // Going away and back by key makes the value a chosen one. Without these two keys the words
      // would get their own line, as in a visit that was just opened.
      await editor.press("Tab", "Shift+Tab");
      await compose(...words);
      expect(await editor.lines()).toEqual(["r: 0-0-1 na noc, 2"]);
      // Three undos are enough for each way of cutting, and one too many must do no harm.
      await editor.press("Control+z", "Control+z", "Control+z");
      expect(await editor.lines()).toEqual(["r: 1-0-1, 2"]);
    }
  });

  it("keeps all its lines when several are dictated at once", async () => {
    await editor.start(text(1, ""));
    await compose("Kašle.\nTeplota", " od rána.");
    const session = await editor.page.context().newCDPSession(editor.page);
    await session.send("Input.insertText", { text: "\nBez dušnosti.\nJe" });
    await editor.type(" tu prvýkrát");
    const [written] = (await editor.content())["t"]!;
    // Each line feed becomes a line break, whether it comes inside a composition or in one
    // inserted piece. The last break is the one that `text` puts at the end of its content.
    const lines = "Kašle.<br>Teplota od rána.<br>Bez dušnosti.<br>Je tu prvýkrát<br>";
    expect(written!.value["t"]!.value).toBe(lines);
  });

  it("is followed by the next field also when Tab comes before the end of the dictated words", async () => {
    await editor.start(pressure(1));
    await editor.press("Tab", "Shift+Tab");
    const session = await editor.page.context().newCDPSession(editor.page);
    // The composition is left open with its caret behind the third digit. Tab must first settle
    // "130" in its own field, and only then may "85" go to the next one.
    await session.send("Input.imeSetComposition", { text: "130", selectionStart: 3, selectionEnd: 3 });
    await editor.press("Tab").type("85");
    expect(await editor.lines()).toEqual(["zfp: 130, 85"]);
  });

  it("goes on where F1 led, also once the words that were dictated before it are certain", async () => {
    await editor.start(text(1, ""));
    const session = await editor.page.context().newCDPSession(editor.page);
    // "Kasle" is still uncertain when F1 opens the next section. The final "Kašle." must replace
    // it in the first section, while the caret stays in the new one for the words that follow.
    await session.send("Input.imeSetComposition", { text: "Kasle", selectionStart: 5, selectionEnd: 5 });
    await editor.press("F1").pause(50);
    await session.send("Input.insertText", { text: "Kašle." });
    await editor.press().pause(50);
    await compose("Tlak", " v norme.");
    expect(await editor.lines()).toEqual(["t: Kašle.", "t: Tlak v norme."]);
  });

  it("deletes no value before one was chosen", async () => {
    for (const [record, lines] of [
      [pressure(1), ["zfp: 140, 90"]],
      [diagnosis(1), ["vd: [I10] Hypertenzia"]],
    ] as const) {
      await editor.start(record);
      await editor.press("Backspace", "Delete", "Control+KeyX");
      // The message tells the doctor to click a value first. Backspace, Delete and Ctrl+X are all
      // tried, and none of them may touch the record.
      expect([await bubble(), ...(await editor.lines())]).toEqual(["Najprv kliknite na údaj", ...lines]);
    }
    await click("[data-name=id]");
    // After a click the value counts as chosen, and one Backspace empties the whole field instead
    // of taking one character.
    await editor.press("Backspace");
    expect(await editor.lines()).toEqual(["vd:"]);
  });

  it("deletes no more than was selected, though the key is held", async () => {
    await editor.start(text(1, "a") + text(2, "b") + diagnosis(3));
    // The two texts go together. The second Backspace stands for the repeat of a held key, and
    // must not reach the diagnosis to which the caret has come.
    await editor.press("Alt+KeyO", "Alt+KeyO", "Backspace", "Backspace");
    expect(await editor.lines()).toEqual(["vd: [I10] Hypertenzia"]);
  });

  // Differs from an opened visit: after a removal digits do replace a value, so "130" takes the
  // place of 140. With an empty number before 12, digits fill the empty one.
  it("goes on behind a removed section: digits in the next number, a sentence in its own line", async () => {
    const empty = section("zfp", 2, value("sys", "") + value("weight", "12"));
    for (const [record, typed, lines] of [
      [empty, "130", ["zfp: 130, 12"]],
      [empty, "Kašle", ["zfp: 12", "t: Kašle"]],
      [pressure(2), "130", ["zfp: 130, 90"]],
      [pressure(2), "Kašle", ["zfp: 140, 90", "t: Kašle"]],
    ] as const) {
      await editor.start(text(1, "a") + record);
      await editor.press("Control+Delete").type(typed);
      expect(await editor.lines()).toEqual(lines);
    }
  });

  const number = section("zfp", 2, value("sys", "140"));
  const dosage = section("r", 2, value("schedule", "1-0-1", "Field"));
  const switched = section("td", 2, value("dispenzarizacia", "áno", "FieldSwitchLogical"));
  const rhythm = section("ekg", 2, value("rytmus", "sínusový", "Field"));
  // Each entry has a name, the record, the act, the lines when the value may change and the lines
  // when it must stay. Names repeat on purpose: a rule for "digits" has to hold for a number and
  // for a dosage alike.
  const deeds: [string, string, () => PromiseLike<unknown>, string[], string[]][] = [
    ["digits", number, () => editor.type("8"), ["zfp: 8"], ["zfp: 140", "t: 8"]],
    ["digits", dosage, () => editor.type("2-0-2"), ["r: 2-0-2"], ["r: 1-0-1", "t: 2-0-2"]],
    ["blank", number, () => editor.type(" 8"), ["zfp: 8"], ["zfp: 140", "t: 8"]],
    ["switch", switched, () => editor.press("Space"), ["td: nie"], ["td: áno", "t:"]],
    ["delete", number, () => editor.press("Backspace"), ["zfp:"], ["zfp: 140"]],
    ["options", number, () => editor.press("F2"), ["zfp: 140"], ["zfp: 140", "t:"]],
    ["words", rhythm, () => editor.type("f"), ["ekg: f"], ["ekg: sínusový", "t: f"]],
    ["words", rhythm, () => strike(editor.page, ["ď"], () => 20), ["ekg: ď"], ["ekg: sínusový", "t: ď"]],
  ];
  // Stands for a search elsewhere on the page: the focus leaves the editor and comes back without
  // a click on any field.
  const goElsewhereAndBack = () =>
    editor.page.evaluate(() => {
      window.shown.editor.elEdit.blur();
      window.shown.editor.focus();
    });
  // Calls the editor directly with "led", the way in which a finished choice brings the caret to a
  // section. The section under test must therefore be the last one in the record.
  const beLed = () =>
    editor.page.evaluate(() => {
      const { moves, elEdit } = window.shown.editor;
      moves.section(elEdit.lastElementChild as HTMLElement, undefined, "led");
    });

  // Each row names a way to reach the value, what stands before it, the act that leads there, and
  // the names of the deeds that may change it. A deed that isn't listed must leave the value as it
  // was.
  it.each<[string, string, () => PromiseLike<unknown>, string[]]>([
    [
      "a search",
      text(1, "a"),
      () => editor.press("Tab").then(goElsewhereAndBack),
      ["digits", "switch", "delete", "options"],
    ],
    ["a choice", text(1, "a"), beLed, ["words", "digits", "blank", "delete", "options"]],
    ["what was removed", text(1, "a"), () => editor.press("Control+Delete"), ["digits", "options"]],
    ["the opening of the visit", "", async () => {}, ["options"]],
    ["a click below the record", "", clickBelow, []],
  ])(
    "changes a value to which %s has led only as far as it may be meant",
    async (_, before, lead, allowed) => {
      for (const [deed, record, hand, changed, kept] of deeds) {
        await editor.start(before + record);
        await lead();
        await hand();
        // The text in front remains after some ways and is removed by another. Taking "t: a" out
        // lets one list of expected lines serve all rows.
        const lines = (await editor.lines()).filter((line) => line !== "t: a");
        // The name of the deed is put into both sides only so that a failure in this loop shows
        // which one it was.
        expect([deed, ...lines]).toEqual([deed, ...(allowed.includes(deed) ? changed : kept)]);
      }
    },
  );

  // The first letters already replace the value, since a choice has led there. When the full stop
  // makes "vd." a shortcut, "sínusový" must come back. "fibr." ends like the shortcut "r.", but it
  // is one word and stays in the field.
  it.each([
    ["begins the section whose shortcut is typed", "vd.", ["ekg: sínusový", "vd:"]],
    ["keeps words that only end like one", "fibr.", ["ekg: fibr."]],
  ])("behind a choice, %s", async (_, typed, lines) => {
    await editor.start(rhythm);
    await beLed();
    await strike(editor.page, [...typed], () => 20);
    expect(await editor.lines()).toEqual(lines);
  });

  // The first key would replace the value. Once it is undone, the permission that the choice gave
  // is used up, and what follows is new text or a shortcut.
  it.each([
    ["8", "Kašle", dosage, ["r: 1-0-1", "t: Kašle"]],
    ["v", "vd.", rhythm, ["ekg: sínusový", "vd:"]],
  ])(
    'behind a choice, "%s" that is taken back leaves "%s" its own line',
    async (first, typed, record, lines) => {
      await editor.start(record);
      await beLed();
      await strike(editor.page, [first, "Control+z", ...typed], () => 20);
      expect(await editor.lines()).toEqual(lines);
    },
  );

  it("leaves the values as they came with their section", async () => {
    const prescription = section("r", 2, value("schedule", "1-0-1", "Field") + value("qty", "2"));
    await editor.start(text(1, "a") + prescription);
    // The section is copied and pasted behind itself. The caret then is at values that nobody has
    // chosen, so "Kašle" must not replace any of them.
    await editor.press("Alt+ArrowDown", "Alt+KeyO", "Control+KeyC", "Control+KeyV").type("Kašle");
    expect(await editor.lines()).toEqual([
      "t: a",
      "r: 1-0-1, 2",
      expect.stringMatching(/^r: 1-0-1, 2, .*nie$/),
      "t: Kašle",
    ]);
    await editor.start(text(1, "a"));
    await editor.page.evaluate((html) => window.shown.editor.insertHtml(html), pressure(2));
    await editor.type("Kašle");
    expect(await editor.lines()).toEqual(["t: a", "zfp: 140, 90", "t: Kašle"]);
    // Going back by key is a choice: now the digit replaces 140, although the same section refused
    // the sentence just before.
    await editor.press("Alt+ArrowUp").type("8");
    expect(await editor.lines()).toEqual(["t: a", "zfp: 8, 90", "t: Kašle"]);
  });

  // With `disableInsertSection` there is no new line for the text to go to, so the first number
  // takes it even right after opening.
  it("takes the place of the value in a form without free lines", async () => {
    await editor.start(pressure(1), { disableInsertSection: true });
    await editor.type("12");
    expect(await editor.lines()).toEqual(["zfp: 12, 90"]);
  });

  it("changes nothing before the first sign, and a pasted text counts as one", async () => {
    await editor.start(pressure(1));
    await editor.press("Shift", "Control+KeyS");
    expect(await editor.lines()).toEqual(["zfp: 140, 90"]);
    // The text is put on the clipboard of the page, so Ctrl+V runs a real paste. It must end in
    // its own line just like typed words.
    await editor.page.evaluate(() => navigator.clipboard.writeText("z e-mailu"));
    await editor.press("Control+KeyV");
    expect(await editor.lines()).toEqual(["zfp: 140, 90", "t: z e-mailu"]);
  });
});

describe("a mouse", () => {
  it.each<[string, () => Promise<void>, string, string[]]>([
    ["a double click takes the number alone", () => click(field("diast"), 2), "8", ["zfp: 140, 8", "t: a"]],
    ["so does a triple click", () => click(field("diast"), 3), "8", ["zfp: 140, 8", "t: a"]],
    [
      "and one into an empty field is in that field",
      () => click(field("o2"), 2),
      "9",
      ["zfp: 140, 90, 9", "t: a"],
    ],
    [
      "Shift over the edge of a number is not its neighbour",
      async () => {
        // Home puts the caret before 90, and the selection may not grow to the left out of the
        // field. The "1" is therefore added in front, giving 190, and 140 stays whole.
        await click(field("diast"), 1, 0.95);
        await editor.press("Home", "Shift+ArrowLeft", "Shift+ArrowLeft");
      },
      "1",
      ["zfp: 140, 190", "t: a"],
    ],
    [
      "nor does it leave the number for the first one of the line",
      async () => {
        // The same at the other edge: nothing lies behind the last digit, so the "1" is added
        // there and gives 901.
        await click(field("diast"), 1, 0.95);
        await editor.press("End", "Shift+ArrowRight");
      },
      "1",
      ["zfp: 140, 901", "t: a"],
    ],
    [
      "a click beside values chooses none of them",
      async () => {
        // The click is at the height of the number but far to its right, where the record has no
        // field.
        const [, y] = await at(field("diast"));
        await editor.page.mouse.click(900, y);
      },
      "ráno",
      ["zfp: 140, 90", "t: a", "t: ráno"],
    ],
    [
      "nor does the other button there",
      async () => {
        const [, y] = await at(field("diast"));
        await editor.page.mouse.click(900, y, { button: "right" });
      },
      "ráno",
      ["zfp: 140, 90", "t: a", "t: ráno"],
    ],
    [
      "a click on a caption chooses its field",
      () => click("label[data-for=diast]"),
      "8",
      ["zfp: 140, 8", "t: a"],
    ],
    [
      "also when the hand slips there, and a name beside the record is selected",
      async () => {
        // Something outside the record is selected before the press. The short drag on the caption
        // must still count as a click there, and must not leave that older selection in force.
        await editor.page.evaluate(() => {
          const name = document.body.appendChild(document.createElement("h2"));
          name.append("Simona Višňová");
          getSelection()?.selectAllChildren(name);
        });
        const [x, y] = await at("label[data-for=diast]");
        await editor.page.mouse.move(x, y);
        await editor.page.mouse.down();
        await editor.page.mouse.move(x + 9, y);
        await editor.page.mouse.up();
        await editor.press().pause(10);
      },
      "8",
      ["zfp: 140, 8", "t: a"],
    ],
  ])("%s", async (_, hand, typed, lines) => {
    await editor.start(pressure(1) + text(2, "a"));
    await hand();
    await editor.type(typed);
    expect(await editor.lines()).toEqual(lines);
  });

  // The click is at the height of 12, yet digits go into the empty number before it, giving "80,
  // 12". Words don't fit a number and get a new line, with 12 untouched.
  it("beside an empty number leads into it, but a sentence goes elsewhere", async () => {
    for (const [typed, lines] of [
      ["80", ["t: a", "zfp: 80, 12"]],
      ["Ráno", ["t: a", "zfp: 12", "t: Ráno"]],
    ] as const) {
      await editor.start(text(1, "a") + section("zfp", 2, value("sys", "") + value("weight", "12")));
      const [, y] = await at(field("weight"));
      await editor.page.mouse.click(900, y);
      await editor.press().pause(10);
      await editor.type(typed);
      expect(await editor.lines()).toEqual(lines);
    }
  });

  // What lies last decides: a text is continued at its end, "a" becoming "ab", while a section of
  // values gets a new text line behind it.
  it("writes on below the text, and in a new line below a value", async () => {
    for (const [record, lines] of [
      [pressure(1) + text(2, "a"), ["zfp: 140, 90", "t: ab"]],
      [text(1, "a") + pressure(2), ["t: a", "zfp: 140, 90", "t: b"]],
    ] as const) {
      await editor.start(record);
      await clickBelow();
      await editor.type("b");
      expect(await editor.lines()).toEqual(lines);
    }
  });

  it("looks for a new section below the text, and not for another value of the last field", async () => {
    await editor.start(text(1, "a") + diagnosis(2));
    await editor.page.addStyleTag({ content: ".dekurz { min-height: 400px }" });
    await editor.page.mouse.click(300, 350);
    // The diagnosis has a search of its own on F2. After a click below it, F2 must offer sections
    // instead, so "vv" adds one and the diagnosis keeps its value.
    await editor.press("F2").type("vv").press("Enter");
    expect(await editor.lines()).toEqual(["t: a", "vd: [I10] Hypertenzia", expect.stringMatching(/^vv:/)]);
  });

  it("has its number though the first press of a double click moves the lines", async () => {
    await editor.start(text(1, "a") + pressure(2));
    const [x, y] = await at(field("diast"), 0.1);
    await editor.page.mouse.click(x, y);
    // The text above grows by a line between the two presses, so the number moves down and the
    // second press meets another spot. The double click still belongs to what the first press hit.
    await editor.page.evaluate(() =>
      document.querySelector(".dekurz div")!.append("b", document.createElement("br"), "c"),
    );
    await editor.page.mouse.down({ clickCount: 2 });
    await editor.page.mouse.up({ clickCount: 2 });
    await editor.press().pause(10);
    await editor.type("8");
    expect((await editor.lines()).at(-1)).toBe("zfp: 140, 8");
  });

  /** 2.8 is the right half of the third sign. */
  const doubleClickSign = async (name: string, sign: number, clickCount = 2) => {
    // Works for a field with one text node that has the given character. The whole part of `sign`
    // is the index of the character and the fraction is the place across it: 2.8 is index 2 at 80
    // % of its width.
    const place = await editor.page.locator(field(name)).evaluate((element, at) => {
      const range = document.createRange();
      range.setStart(element.firstChild!, Math.floor(at));
      range.setEnd(element.firstChild!, Math.floor(at) + 1);
      const { left, top, width, height } = range.getBoundingClientRect();
      return [left + width * (at % 1), top + height / 2] as const;
    }, sign);
    await editor.page.mouse.click(...place, { clickCount });
    await editor.press().pause(10);
  };

  // Both halves of a character are tried, because a caret set by a click falls before or behind it
  // depending on the half. On a digit of the dosage only that part is taken: at 2.2 "1-0-0"
  // becomes "1-2-0". On a hyphen, 1.2 or 1.8, the whole value is taken, with ", ráno".
  it("has with a double click the number, or the part of a dosage, on whichever half of a sign", async () => {
    const record =
      section("vv", 1, value("count", "1")) + section("r", 2, value("schedule", "1-0-0, ráno", "Field"));
    for (const [name, sign, typed, lines] of [
      ["count", 0.8, "3", ["vv: 3", "r: 1-0-0, ráno"]],
      ["schedule", 0.8, "2", ["vv: 1", "r: 2-0-0, ráno"]],
      ["schedule", 2.2, "2", ["vv: 1", "r: 1-2-0, ráno"]],
      ["schedule", 1.2, "2-0-2", ["vv: 1", "r: 2-0-2"]],
      ["schedule", 1.8, "2-0-2", ["vv: 1", "r: 2-0-2"]],
    ] as const) {
      await editor.start(record);
      await doubleClickSign(name, sign);
      await editor.type(typed);
      expect([sign, ...(await editor.lines())]).toEqual([sign, ...lines]);
    }
  });

  it("has with a double or triple click the value alone, though nothing parts it from the next one", async () => {
    // Unlike the fields from `value`, these two have no caption and no character between them. A
    // browser could take "1hod" for one word, so the selection must be kept within the field.
    const line = `<div class="FieldN" data-name="ks">1</div><div class="Field" data-name="mj">hod</div>`;
    for (const [name, sign, clicks, typed, after] of [
      ["ks", 0.2, 2, "3", "3, hod"],
      ["ks", 0.8, 2, "3", "3, hod"],
      ["mj", 1.2, 2, "ks", "1, ks"],
      ["ks", 0.2, 3, "3", "3, hod"],
      ["mj", 1.2, 3, "ks", "1, ks"],
    ] as const) {
      await editor.start(section("riadok", 1, line));
      await doubleClickSign(name, sign, clicks);
      await editor.type(typed);
      expect([name, sign, clicks, ...(await editor.lines())]).toEqual([
        name,
        sign,
        clicks,
        `riadok: ${after}`,
      ]);
    }
  });

  // The double click selects one part, but typing a full dosage or time replaces all of it and
  // keeps the rest, such as ", ráno" or the day before the time. "0-1" has only two parts, so it
  // replaces just the selected one: "1-0-0" becomes "1-0-0-1".
  it("that selected one part of a dosage or time has all of it when all is written", async () => {
    for (const [before, sign, typed, after] of [
      ["1-0-0, ráno", 0.2, "2-0-2", "2-0-2, ráno"],
      ["1-0-0, ráno", 2.8, "1/2-0-1/2", "1/2-0-1/2, ráno"],
      ["0-1/2-0", 4.2, "2-0-2", "2-0-2"],
      ["1-0-0", 4.2, "1-0-1", "1-0-1"],
      ["1-0-0", 4.2, "0-1", "1-0-0-1"],
      ["05.01.2027 08:30", 11.2, "9:15", "05.01.2027 9:15"],
      ["05.01.2027 08:30", 14.2, "9:15", "05.01.2027 9:15"],
    ] as const) {
      await editor.start(section("r", 1, value("schedule", before, "Field")));
      await doubleClickSign("schedule", sign);
      await editor.type(typed);
      expect([before, sign, ...(await editor.lines())]).toEqual([before, sign, `r: ${after}`]);
    }
  });

  it("that pressed twice on something else means nothing with the second press", async () => {
    await editor.start(text(1, "prvý") + text(2, "druhý"));
    // A cover over the whole page takes the first press and removes itself, like a list that
    // closes on a choice. Only the second press reaches the second text, and it must not move the
    // caret: "x" goes to the start of the first one.
    await editor.page.evaluate(() => {
      const list = document.createElement("div");
      list.style.cssText = "position: fixed; inset: 0";
      list.addEventListener("mousedown", (event) => {
        event.preventDefault();
        list.remove();
      });
      document.body.append(list);
    });
    await click("section:nth-of-type(2) div", 2);
    await editor.type("x");
    expect(await editor.lines()).toEqual(["t: xprvý", "t: druhý"]);
  });

  it("opens the menu of what was clicked, or of all that is selected there", async () => {
    await editor.start(text(1, "prvý") + diagnosis(2) + text(3, "tretí"));
    const remove = async (selector: string) => {
      await editor.page.locator(selector).click({ button: "right" });
      await editor.page.locator(".context-menu li", { hasText: "Vymaž celú sekciu" }).click();
      await editor.press().pause(20);
    };
    await click("section:first-of-type div", 2);
    // The selected word is in the first text, but the menu is opened on the caption of the
    // diagnosis, so the diagnosis alone is removed.
    await remove("label.section-label");
    expect(await editor.lines()).toEqual(["t: prvý", "t: tretí"]);
    // Here the clicked section is part of the selection, and the command covers everything
    // selected. An empty text line remains, so the record can still be written in.
    await editor.press("Control+KeyA");
    await remove("section:first-of-type div");
    expect(await editor.lines()).toEqual(["t:"]);
  });
});

it("takes an accent back with its letter, and tells why both are refused", async () => {
  await editor.start(text(1, "a") + diagnosis(2));
  // The letter takes two strokes, the accent and then its base. A single undo must remove both and
  // leave no lone accent behind.
  await strike(editor.page, ["ó"], () => 20);
  await editor.press("Control+z");
  expect(await editor.lines()).toEqual(["t: a", "vd: [I10] Hypertenzia"]);
  await editor.press("Tab");
  await strike(editor.page, ["ó"], () => 20);
  await editor.press().pause(10);
  expect([await bubble(), ...(await editor.lines())]).toEqual(["F2 hľadá", "t: a", "vd: [I10] Hypertenzia"]);
});

it("tells why a letter is refused, until the next key", async () => {
  const locked = section("r", 3, value("payoff", "1,2", "FieldR locked"));
  await editor.start(text(1, "a") + diagnosis(2) + locked);
  // The checks follow one another through the three sections: a letter in the diagnosis, Tab into
  // the locked number, then everything selected. Each message must replace the one before it, and
  // the record is compared only after all of them.
  await editor.press("Tab").type("x");
  expect(await bubble()).toBe("F2 hľadá");
  await editor.press("Tab");
  expect(await bubble()).toBe("");
  await editor.type("5");
  expect(await bubble()).toContain("Alt+L");
  await editor.press("Control+KeyA").type("x");
  expect(await bubble()).toContain("viac údajov");
  expect(await editor.lines()).toEqual(["t: a", "vd: [I10] Hypertenzia", "r: 1,2"]);
  await editor.start();
  // The new section comes with its list open, so the first message points to the arrows. Escape
  // closes the list, and the same letter then gets another message, about F2.
  await editor.type("pv.").press().pause(50).type("x");
  expect(await bubble()).toBe("Vyberte šípkami");
  await editor.press("Escape").type("x");
  expect(await bubble()).toBe("F2 ukáže možnosti");
  const folding = '<aside><i class="section-collapse">-</i></aside>';
  // `replace` changes only the first match, so the number section alone gets the folding sign.
  // That sign mustn't alter what is said when everything is selected.
  await editor.start((pressure(1) + text(2, "a")).replace("<aside></aside>", folding));
  await editor.press("Control+KeyA").type("x");
  expect(await bubble()).toContain("viac údajov");
});

it("changes no value by the spaces and corrections of a sentence that is refused", async () => {
  const watched = section("td", 3, value("dispenzarizacia", "áno", "FieldSwitchLogical"));
  await editor.start(text(1, "a") + diagnosis(2) + watched);
  await editor.press("Tab");
  // The refused letters never reached the field, so the Backspaces that correct them have nothing
  // to delete there. Taken literally, they would clear the diagnosis.
  await strike(editor.page, ["s", "d", "Backspace", "Backspace", "d"], () => 0);
  await editor.press("Tab");
  // The blank between two refused letters belongs to a sentence. Space alone would turn "áno" into
  // "nie".
  await strike(editor.page, ["d", " ", "n"], () => 0);
  await editor.press().pause(10);
  const lines = ["t: a", "vd: [I10] Hypertenzia", "td: áno"];
  expect([await bubble(), ...(await editor.lines())]).toEqual(["Prepína medzerník", ...lines]);
  // Whoever means to switch presses again and again.
  const switched = () => editor.press("Space").then(async () => (await editor.lines()).at(-1));
  // Every poll presses Space again, and polling ends with the first "nie". This shows that the
  // switch works once more after the refused sentence, without fixing how long that takes.
  await expect.poll(switched, { interval: 50, timeout: 10_000 }).toBe("td: nie");
});

describe("the same place", () => {
  it("stays when its section is moved again and again, and when that is undone", async () => {
    await editor.start(pressure(1) + text(2, "prvý") + text(3, "druhý") + text(4, "tretí"));
    // Two steps right put the caret behind "pr", and the two moves then bring the section from
    // second place to last. Caret and text are checked together, as a move could keep one and lose
    // the other.
    await editor.press("Alt+ArrowDown", "ArrowRight", "ArrowRight", "Control+ArrowDown", "Control+ArrowDown");
    expect([await editor.place(), (await editor.lines()).at(-1)]).toEqual(["t.t:pr|vý", "t: prvý"]);
    // One undo takes back both moves, so the section is second again, and the caret is still
    // between the same letters.
    await editor.press("Control+z");
    expect([await editor.place(), (await editor.lines())[1]]).toEqual(["t.t:pr|vý", "t: prvý"]);
  });

  it.each<[string, () => Promise<unknown>, string]>([
    ["cleared", () => click(field("id")).then(() => editor.press("Delete")), "F2 hľadá"],
    ["switched", () => click(field("dispenzarizacia"), 2), "Prepína medzerník"],
  ])("is where a value that was %s comes back, though it was the first change", async (_, change, reason) => {
    // The refused "5" shows where the caret is after the undo: the message differs by field, so it
    // must be the one of the field that was changed. The numbers stand first in the record to show
    // if the caret went back to the start instead.
    const fields =
      value("id", "[I10]", "FieldSearch") + value("dispenzarizacia", "áno", "FieldSwitchLogical");
    await editor.start(pressure(1) + section("td", 2, fields));
    await change();
    await editor.press("Control+z").type("5");
    expect([await bubble(), ...(await editor.lines())]).toEqual([reason, "zfp: 140, 90", "td: [I10], áno"]);
  });

  // Tab has chosen 140 before the focus is lost, so a digit still replaces it afterwards. Letters
  // can't be meant for a number and get a line of their own.
  it("has a number that the focus comes back to: digits replace it, letters mean something else", async () => {
    for (const [typed, lines] of [
      ["8", ["t: a", "zfp: 8, 90"]],
      ["bez zmien", ["t: a", "zfp: 140, 90", "t: bez zmien"]],
    ] as const) {
      await editor.start(text(1, "a") + pressure(2));
      await editor.press("Tab");
      await editor.page.evaluate(() => {
        const { editor: shown } = window.shown;
        shown.elEdit.blur();
        shown.focus();
      });
      await editor.type(typed);
      expect(await editor.lines()).toEqual(lines);
    }
  });
});
