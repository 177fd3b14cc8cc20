/*
 * Drives the section editor in a browser page with keys, clicks and input-method events, then
 * checks the record, the caret and the events the host was told of. One page is opened before the
 * first test and shared by all of them. Every test therefore begins by starting the editor anew on
 * it, and the tests can't run side by side. The record is mostly read as lines of "code: values",
 * and the caret as "section.field:text|text" with the bar at its place. Uncaught errors of the
 * page are gathered over the whole run and compared once, after the last test.
 */
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { type EditorDriver, type EditorSite, editorSite } from "../../../test/editor-driver.ts";

let site: EditorSite;
let shown: EditorDriver;
const faults: string[] = [];

beforeAll(async () => {
  site = await editorSite();
  shown = await site.open();
  // The page stays the same for the whole run, so a fault is not tied to the test that caused it.
  // The stack is the best hint to its origin, and the message stands in where there is none.
  shown.page.on("pageerror", (error) => faults.push(error.stack ?? error.message));
});
afterAll(async () => {
  // Without `?.`, a failing `beforeAll` would be followed by a second error about an undefined
  // site. Closing comes before the check, as a failed expectation would skip it.
  await site?.close();
  expect(faults).toEqual([]);
});

/**
 * Hands out the same shared driver each time. Reading the events empties their list, so a later
 * `events()` shows only what the test itself has caused.
 */
async function open(html?: string, options?: object): Promise<EditorDriver> {
  await shown.start(html, options);
  await shown.events();
  return shown;
}

/**
 * A text section as the editor stores it. Some tests compare the value as a whole string, so
 * attributes, their order and the closing `<br>` must match exactly.
 */
const text = (id: number, content: string) =>
  `<section data-type="t" data-x-id="${id}"><aside></aside><div class="FieldHtml" data-name="t">${content}<br></div></section>`;
/**
 * The ids have gaps, so an id can't be mistaken for a position.
 */
const three = text(3, "prvý") + text(5, "druhý") + text(7, "tretí");

describe("a visit", () => {
  it("is written by keyboard alone and reads back as content", async () => {
    const editor = await open();
    await editor.type("Bolesti hlavy.").press("Enter").type("vd.").choose("I10");
    await editor.type("r.").choose("paralen").type("1-0-1").press("Tab", "Control+End");
    await editor.type("vv.").choose("60").press("Tab", "Tab", "Tab").type("pn.");
    // The last line is matched by a pattern, because its date was not typed by the test.
    expect(await editor.lines()).toEqual([
      "t: Bolesti hlavy.",
      "vd: [I10] Esenciálna (primárna) hypertenzia",
      "r: [94156] PARALEN 500 tbl 30x500 mg, 1-0-1, denne, 1, 1,25, nie, 1, nie",
      "vv: [60] Komplexné vyšetrenie, 1",
      expect.stringMatching(/^pn: \d\d\.\d\d\.\d{4}/),
    ]);
    const content = await editor.content();
    expect(content["vd"]![0]!.value["id"]!.props).toEqual({ id: "I10", idClassid: "diagnoza" });
    // `order` counts from 0, so the third section has 2. The typed "1-0-1" reads back as one part
    // in the morning and one in the evening.
    expect(content["r"]![0]).toMatchObject({
      order: 2,
      value: { schedule: { props: { propType: "PEV1", propParts_morning: 1, propParts_evening: 1 } } },
    });
    expect(content["vv"]![0]!.value["id"]!.props).toMatchObject({ id: 60 });
  });

  it('keeps the "t." of "t.č.", which begins a text only behind other sections', async () => {
    const editor = await open();
    await editor.type("T.č. bez ťažkostí").press("Enter").type("t.č. užíva kvapky");
    // The bar stands for a line break: behind Enter, "t.č." went on as a second line of the same
    // section.
    expect(await editor.lines()).toEqual(["t: T.č. bez ťažkostí|t.č. užíva kvapky"]);
    await editor.press("Enter").type("o.afebrilný").press("Enter").type("t.doma");
    // Here the "t." was a shortcut and is gone from the text, unlike in "T.č." and "t.r." below,
    // which open a text section too but keep all their letters.
    expect((await editor.lines()).slice(1)).toEqual(["o: afebrilný", "t: doma"]);
    await editor.press("F1").type("o.zápal").press("Enter").type("T.č. bez liečby");
    expect((await editor.lines()).slice(3)).toEqual(["o: zápal", "t: T.č. bez liečby"]);
    await editor.press("F1").type("o.lepšie").press("Enter").type("t.r. očkovaný").press("Enter").type("vd.");
    expect((await editor.lines()).slice(5)).toEqual(["o: lepšie", "t: t.r. očkovaný", "vd:"]);
  });

  it("goes back fifty steps and forth again", async () => {
    const editor = await open();
    const states: string[] = [];
    const read = () => editor.page.evaluate(() => window.shown.editor.getValue() as string);
    for (let word = 1; word <= 26; word++) {
      await editor.type(`slovo${word}`).press("Control+Insert");
      states.push(await read());
    }
    // Each round above makes two steps, one for the word and one for Control+Insert. So 48 steps
    // take back 24 of the 26 words, which leads to the state after the second, `states[1]`.
    for (let step = 0; step < 48; step++) await editor.press("Control+z");
    expect(await read()).toBe(states[1]);
    // Two more than were taken back: going forth beyond the newest state must change nothing.
    for (let step = 0; step < 50; step++) await editor.press("Control+Shift+Z");
    expect(await read()).toBe(states.at(-1));
  });
});

describe("undo", () => {
  it("takes back a word with the blank before it, and ends where the editor was entered", async () => {
    const editor = await open();
    await editor.type("Bolesti hlavy");
    const undo = async (steps: number) => {
      const seen = [];
      for (let step = 0; step < steps; step++) {
        await editor.press("Control+z");
        seen.push(...(await editor.lines()));
      }
      return seen;
    };
    // Two steps empty the text; the other two find nothing left and must not go behind the state
    // in which the editor was entered.
    expect(await undo(4)).toEqual(["t: Bolesti", "t:", "t:", "t:"]);
    await editor.type("zfp.").type("150").press("Tab").type("90").press("Tab");
    expect(await undo(2)).toEqual(["zfp: 150", "zfp:"]);
    await editor.start();
    // The steps undone above belong to the editor before the new start, so there is nothing to
    // bring back and the "x" stays.
    await editor.type("x").press("Control+Shift+Z");
    expect(await editor.lines()).toEqual(["t: x"]);
    expect(await undo(1)).toEqual(["t:"]);
  });

  it("brings back what was deleted right after it was typed, with the caret, and takes lines back one by one", async () => {
    const editor = await open();
    await editor.type("jeden dva").press("Shift+Control+ArrowLeft", "Backspace", "Control+z");
    expect(await editor.place()).toBe("t.t:jeden |dva");
    // Both Backspaces are one step: a single undo turns "jeden d" back into "jeden dva".
    await editor.press("End", "Backspace", "Backspace", "Control+z", "End", "Enter").type("tri");
    await editor.press("Control+z");
    expect(await editor.lines()).toEqual(["t: jeden dva"]);
  });

  it("gives a text that is also a shortcut back with its sign, to be written on", async () => {
    const editor = await open();
    await editor.type("P:");
    expect((await editor.lines())[0]).toMatch(/^p:/);
    await editor.press("Control+z");
    expect(await editor.place()).toBe("t.t:P:|");
    // The "r." becomes a section at first. After the undo it is plain text in the second line and
    // stays so while more is typed behind it.
    await editor.type(" 76/min").press("Enter").type("r.").press("Control+z").type(" 2024");
    expect(await editor.lines()).toEqual(["t: P: 76/min|r. 2024"]);
    await editor.start();
    await editor.type("r.").press("Control+z", "Control+Shift+Z");
    expect((await editor.lines())[0]).toMatch(/^r:/);
    // The first undo turns the section back into the text "r.", the second takes that text away.
    await editor.press("Control+z", "Control+z");
    expect(await editor.lines()).toEqual(["t:"]);
  });

  it("takes back the last step alone, also when a letter was typed behind an undo", async () => {
    const editor = await open();
    await editor.type("r.").choose("paralen").type("1-0-1").press("Control+z").type("2").press("Control+z");
    // The last undo may take only the "2". Going one step further would lose the chosen medicine.
    expect((await editor.lines())[0]).toMatch(/^r: \[94156] PARALEN/);
    await open();
    await editor
      .type("pn.")
      .press("Control+End")
      .type("Pokoj")
      .press("Control+z")
      .type("x")
      .press("Control+z");
    expect((await editor.lines())[0]).toMatch(/^pn: \d/);
  });

  it("loses no letter of a text that a key follows at once", async () => {
    const editor = await open();
    const session = await editor.page.context().newCDPSession(editor.page);
    // Sent through the browser's protocol, as the driver's own `press` waits for each key.
    // Together these keys can arrive before the timers of the editor have run.
    const press = (key: string, more: object) =>
      session.send("Input.dispatchKeyEvent", { type: "keyDown", key, ...more });
    await Promise.all([
      ...[..."ahoj"].map((text) => press(text, { text })),
      press("Insert", { modifiers: 2, windowsVirtualKeyCode: 45 }),
    ]);
    await editor.press("Control+z");
    expect(await editor.lines()).toEqual(["t: ahoj"]);
  });
});

describe("the value", () => {
  it("holds what was typed last, even when it is asked for at once", async () => {
    const editor = await open();
    await editor.type("a");
    // Everything happens in one synchronous call, so no timer or observer runs between the change
    // and the second reading. A value remembered from the first reading would still lack the "b".
    const value = await editor.page.evaluate(() => {
      const { editor: shown } = window.shown;
      shown.getValue();
      document.execCommand("insertText", false, "b");
      return shown.getValue();
    });
    expect(value).toContain(">ab<br>");
  });

  it("is empty for a new editor, which tells nobody of its text section", async () => {
    // `start` is called directly, because `open` would already have emptied the list of events
    // that is checked here.
    const editor = await shown.start();
    expect(await editor.events()).toEqual([]);
    expect(await editor.lines()).toEqual(["t:"]);
    expect(await editor.page.evaluate(() => window.shown.editor.getValue())).toBe("");
  });

  it("leaves out empty texts at the end alone, and new sections count on from the highest id", async () => {
    // The empty section 1 stays, as text follows it. Sections 3 and 4 go, since a no-break space
    // counts as blank. The new section gets 8, one more than the highest id 7, although 7 is not
    // the last in the record.
    const record = text(1, "") + text(7, "text") + text(3, "") + text(4, "&nbsp; ");
    const editor = await open(record);
    const value = () => editor.page.evaluate(() => window.shown.editor.getValue());
    expect(await value()).toBe(text(1, "") + text(7, "text"));
    await editor.press("Control+2");
    expect(await editor.page.evaluate(() => window.shown.editor.getCurrentSection()?.dataset["xId"])).toBe(
      "8",
    );
  });

  it("is no history of the record before", async () => {
    const editor = await open(three);
    await editor.type("Text ");
    await editor.page.evaluate(
      (html) => window.shown.editor.setValue(html, false, "record 2"),
      text(1, "iný"),
    );
    await editor.press("Control+1", "Control+z", "Control+z", "Control+z");
    expect(await editor.lines()).toEqual(["t: iný"]);
  });

  it("runs nothing that a hostile record brings", async () => {
    const hostile = `<img src=x onerror="window.hacked=1"><svg onload="window.hacked=1"></svg><b onclick="window.hacked=1">text</b><script>window.hacked=1</script>`;
    const editor = await open(text(1, hostile));
    // The error handler of an image runs only after loading has failed, so the flag is read a
    // little later.
    await editor.page.waitForTimeout(50);
    expect(await editor.page.evaluate(() => "hacked" in window)).toBe(false);
    // The flag alone is not enough: a click handler would stay silent until somebody clicked.
    expect(await editor.page.evaluate(() => window.shown.editor.elEdit.innerHTML)).not.toMatch(
      /onclick|script|svg/,
    );
    expect(await editor.lines()).toEqual(["t: text"]);
  });
});

describe("the caret", () => {
  it("tells the host of a section that was left changed, once, and on leaving the editor after its last value", async () => {
    const editor = await open(
      three +
        `<section data-type="td" data-x-id="9"><aside></aside><div class="FieldDate" data-name="from"></div></section>`,
    );
    await editor.type("Nový ").press("Alt+ArrowDown");
    expect(await editor.events()).toEqual(["section-changed"]);
    // The way leads from section 5 back to 3, then over 5 and 7 to the date in 9. Nothing is
    // changed, so nothing is told.
    await editor.press("Alt+ArrowUp", "Alt+ArrowDown", "Alt+ArrowDown", "Alt+ArrowDown");
    expect(await editor.events()).toEqual([]);
    await editor.type("1.2.24");
    await editor.page.evaluate(() => window.shown.editor.blur());
    expect(await editor.events()).toEqual(["section-changed"]);
    // The time is stored in UTC: midnight of 1 February is 23:00 of the day before. This holds
    // only while the page runs in a time zone one hour ahead of UTC in winter.
    expect((await editor.content())["td"]![0]!.value["from"]).toMatchObject({
      value: "01.02.2024",
      props: { propValue: "2024-01-31T23:00:00.000Z" },
    });
  });

  it("goes to the fields around a label that was clicked", async () => {
    const editor = await open(text(1, "text"));
    await editor.press("Control+2");
    for (const [label, field] of [
      ["opakovaní", "repeatCount"],
      ["Recept:", "id"],
      ["počet balení", "qty"],
    ] as const) {
      await editor.page.getByText(label, { exact: true }).click();
      // The editor follows a click in a timer, so the caret is not yet in its place when the click
      // returns.
      await editor.page.waitForTimeout(20);
      expect(await editor.place()).toEqual(expect.stringContaining(`r.${field}:|`));
    }
  });

  it("comes back from other fields of the page to where it was", async () => {
    const editor = await open(three);
    await editor.page.evaluate(() => document.body.prepend(document.createElement("input")));
    await editor.press("ArrowDown");
    await editor.page.locator("input").focus();
    // From the field before it, the browser would lead to the beginning of the record, "prvý", and
    // not to the second section.
    await editor.press("Tab");
    expect(await editor.place()).toBe("t.t:|druhý");
  });

  it("leaves a text upwards and downwards at its borders, and walks through fields with every arrow", async () => {
    const editor = await open(three);
    await editor.press("ArrowDown");
    const places = [await editor.place()];
    for (const key of ["ArrowDown", "ArrowUp", "ArrowUp", "End", "ArrowRight", "ArrowLeft"]) {
      await editor.press(key);
      places.push(await editor.place());
    }
    // ArrowLeft at the beginning of "druhý" leads to the beginning of "prvý", not to its end.
    expect(places).toEqual([
      "t.t:|druhý",
      "t.t:|tretí",
      "t.t:|druhý",
      "t.t:|prvý",
      "t.t:prvý|",
      "t.t:|druhý",
      "t.t:|prvý",
    ]);
  });
});

describe("text", () => {
  it("is typed into one field at a time, never into a label, a locked or a chosen value", async () => {
    const editor = await open(three);
    await editor.press("Control+2", "Shift+Tab");
    const before = await editor.lines();
    await editor.press("Alt+o", "Alt+o").type("x");
    expect(await editor.lines()).toEqual(before);
    for (const name of ["payoff", "atc", "id"]) {
      // The callback runs in the page and can't see the variables of the test, so the name is
      // handed over as an argument.
      await editor.page.evaluate((field) => {
        const { editor: shown } = window.shown;
        shown.focusEditable(shown.elEdit.querySelector(`[data-name=${field}]`) as HTMLElement);
      }, name);
      await editor.type("x").press("Delete");
    }
    expect(await editor.lines()).toEqual(before);
  });

  it("takes the place of a number, date or dosage, whichever way leads there", async () => {
    const value = (name: string, kind: string, content: string) =>
      `<section data-type="td" data-x-id="1"><aside></aside><div class="${kind}" data-name="${name}">${content}</div></section>`;
    const editor = await open(text(2, "a") + value("from", "FieldDate", "1.2.2024") + text(3, "b"));
    // Each round enters the date in another way and types over the one before. Only the last,
    // "5.4.25", may be left, without remains of the others.
    for (const [keys, date] of [
      [["ArrowDown"], "3.4.25"],
      [["ArrowDown", "Shift+Tab"], "4.4.25"],
      [["ArrowDown", "ArrowLeft"], "5.4.25"],
    ] as const) {
      await editor.press(...keys).type(date);
    }
    await editor.press("Tab");
    expect(await editor.lines()).toEqual(["t: a", "td: 05.04.2025", "t: b"]);
    await editor.press("Control+End").type("zfp.").type("8*10").press("F2").type("90").press("Tab");
    expect((await editor.lines()).at(-1)).toBe("zfp: 90");
  });

  it("leaves the field where it is when it takes the place of all that stood there", async () => {
    const editor = await open();
    await editor.type("vv.").choose("60").press("Space").type("2");
    // The quantity is 1 after the choice; the "2" replaces it and does not make "12" or "21".
    expect(await editor.lines()).toEqual(["vv: [60] Komplexné vyšetrenie, 2"]);
  });

  it("stays as it is while the host has switched editing off", async () => {
    const field =
      '<div class="FieldBool hasActions" data-name="dispenzarizacia" data-prop-value="1">áno</div>';
    const editor = await open(`<section data-type="td" data-x-id="1"><aside></aside>${field}</section>`);
    // The attribute keeps the browser from writing, but a double click reaches the editor's own
    // handler, which has to look at the attribute itself.
    await editor.page.evaluate(() => {
      const { editor: shown } = window.shown;
      shown.blur();
      shown.elEdit.setAttribute("contenteditable", "false");
    });
    await editor.page.getByText("áno").dblclick();
    expect(await editor.lines()).toEqual(["td: áno"]);
  });

  it("is refused across sections from an input method too, as an accent is that waits for its letter", async () => {
    const editor = await open(three);
    const session = await editor.page.context().newCDPSession(editor.page);
    await editor.press("Control+a");
    // Browsers don't let a page cancel the input of a composition, so the editor has to take the
    // text back after it was written.
    await session.send("Input.imeSetComposition", { text: "´", selectionStart: 1, selectionEnd: 1 });
    await session.send("Input.insertText", { text: "ó" });
    await editor.press("Escape");
    expect(await editor.lines()).toEqual(["t: prvý", "t: druhý", "t: tretí"]);
  });

  it("is refused by a locked field from an input method too", async () => {
    const editor = await open();
    await editor.press("Control+2");
    await editor.page.evaluate(() => {
      const { editor: shown } = window.shown;
      shown.focusEditable(shown.elEdit.querySelector("[data-name=payoff]") as HTMLElement);
    });
    const session = await editor.page.context().newCDPSession(editor.page);
    const before = await editor.lines();
    // No key follows this time, so the text must vanish without the help of a next key press.
    await session.send("Input.imeSetComposition", { text: "ó", selectionStart: 1, selectionEnd: 1 });
    await session.send("Input.insertText", { text: "ó" });
    expect(await editor.lines()).toEqual(before);
  });

  it("keeps an emptied field, with the caret in it", async () => {
    const editor = await open(three);
    // "prvý" has four letters. The two further Backspaces must neither remove the section nor its
    // field, and Delete must not draw in the section below.
    await editor.press("End", "Backspace", "Backspace", "Backspace", "Backspace", "Backspace", "Backspace");
    expect(await editor.lines()).toEqual(["t:", "t: druhý", "t: tretí"]);
    await editor.press("Delete", "Delete").type("x");
    expect(await editor.lines()).toEqual(["t: x", "t: druhý", "t: tretí"]);
  });
});
