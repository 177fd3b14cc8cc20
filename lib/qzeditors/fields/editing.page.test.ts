/*
 * Drives the editor in a browser page by keys, mouse and loaded markup, and compares what its
 * fields then show, store and report. One page is opened before the tests and shared by them, so
 * each test first brings the editor to a known state with `start` or `editor.start`. Functions
 * given to `page.evaluate` run inside that page, where `window.shown` holds the editor and the
 * logs of events, searches and wizards; what they need from a test is passed in as an argument.
 * `attributes` reads the live markup of a field, while `editor.content()` gives the record as it
 * would be stored, and several tests compare the two stages of one entry. Some helpers empty the
 * event log as they read it, so the order of readings matters.
 */
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { type EditorDriver, type EditorSite, editorSite } from "../../../test/editor-driver.ts";
import type { FieldMedicationSchedule } from "./index.ts";

/**
 * Exists in the page, not in the test process: only its type is taken from the module, and the
 * name may be used only inside functions that run in the page.
 */
declare const host: typeof import("../../../client/ui/dev/editor-host.ts");
let site: EditorSite;
let editor: EditorDriver;
/**
 * Gathers uncaught errors of the page over the whole run. They are compared once at the end, so a
 * fault fails the closing hook and not the test that caused it; the stack tells where it came
 * from.
 */
const faults: string[] = [];
beforeAll(async () => {
  site = await editorSite();
  editor = await site.open();
  editor.page.on("pageerror", (error) => faults.push(error.stack ?? error.message));
});
// The site may be undefined if opening it failed. It is closed before the faults are compared,
// because a failed expectation throws and would leave it open.
afterAll(async () => {
  await site?.close();
  expect(faults).toEqual([]);
});

/** One new section of the kind, with the caret in the named field. */
async function start(code: string, field?: string): Promise<void> {
  await editor.start();
  // The page cannot see variables of the test, so kind and field travel as an argument. Without a
  // field name the selector matches nothing, and the caret stays where inserting the section left
  // it.
  await editor.page.evaluate(
    ([kind, name]) => {
      const { editor: shown } = window.shown;
      shown.insertSection(kind as string);
      const element = shown.elEdit.querySelector<HTMLElement>(`div[data-name="${name}"]`);
      if (element) shown.focusEditable(element, true);
    },
    [code, field],
  );
}
/**
 * Reads the first field of that name in the whole editor, so a test with two sections of one kind
 * needs its own selector. Data attributes come out in camel case, `data-prop-value` as
 * `propValue`, and one that is absent is simply missing from the result. A field that does not
 * exist makes the call throw.
 */
const attributes = (field: string) =>
  editor.page.evaluate((name) => {
    const { dataset, textContent, className } = window.shown.editor.elEdit.querySelector<HTMLElement>(
      `div[data-name="${name}"]`,
    )!;
    return { ...dataset, text: textContent, class: className };
  }, field);
/**
 * The markup is read instead of the text, so that escaped characters can be told from real
 * elements. The result is undefined when no bubble is shown.
 */
const bubble = () => editor.page.evaluate(() => document.querySelector("#editor-message")?.innerHTML);
/**
 * Gives an empty array when no list is open, which is how tests check that one has closed.
 */
const list = () =>
  editor.page.evaluate(() =>
    [...document.querySelectorAll(".editor-dropdown li")].map((row) => row.textContent),
  );

describe("typed values", () => {
  it("are taken over by Enter, and not again when nothing was typed", async () => {
    await start("r", "qty");
    await editor.press("Delete").type("1+2").press("Enter");
    expect(await attributes("qty")).toMatchObject({ text: "3" });
    await editor.events();
    // The listener is added after the first Enter has already set 3, so a "set" in the log could
    // only come from the second Enter.
    await editor.page.evaluate(() => {
      window.shown.editor.elEdit.addEventListener("multi-editor:set-field-editor-value", () =>
        window.shown.events.push({ name: "set", detail: null }),
      );
    });
    await editor.press("Shift+Tab", "Enter");
    expect(await editor.events()).toEqual([]);
  });

  // The first Tab splits the text and leads past the diastolic field, so "144/2" lands in the
  // pulse and becomes 72. Three undos go back to the text as it was typed, with its unit and with
  // both other fields empty.
  it("fill both pressures when they are written as one, and are calculated elsewhere", async () => {
    await start("zfp", "sys");
    const shown = async () =>
      (await Promise.all(["sys", "diast", "pulse"].map(attributes))).map(({ text }) => text);
    await editor.type("130/85 mmHg").press("Tab").type("144/2").press("Tab");
    expect(await shown()).toEqual(["130", "85", "72"]);
    await editor.press("Control+z", "Control+z", "Control+z");
    expect(await shown()).toEqual(["130/85 mmHg", "", ""]);
    // Typed into the pressure that stands there.
    await start("zfp", "sys");
    // The first Tab ends in the pulse, so two Shift+Tab lead back over the diastolic field. End
    // then puts the caret behind the 130 that is already there, and the second pair must still
    // give 130 and 85.
    await editor.type("130/85").press("Tab", "Shift+Tab", "Shift+Tab", "End").type("130/85").press("Tab");
    expect(await shown()).toEqual(["130", "85", ""]);
    for (const typed of ["160 100", "130 80 mmHg"]) {
      await start("zfp", "sys");
      await editor.type(typed).press("Tab");
      // The limit of 2 drops the unit: "130 80 mmHg" gives 130 and 80, and the pulse is expected
      // to stay empty.
      expect(await shown()).toEqual([...typed.split(" ", 2), ""]);
    }
  });

  it("are worked out in place by the key of the field's editor", async () => {
    await start("r", "qty");
    await editor.press("Delete").type("6/2").press("F2");
    // Unlike Tab, F2 must leave the caret in the quantity, so the place is compared along with the
    // result.
    expect([await attributes("qty"), await editor.caret()]).toMatchObject([{ text: "3" }, "r.qty:"]);
  });

  it("keep their expression, which can be edited, given up and applied", async () => {
    await start("r", "qty");
    // After the first Tab has calculated 5, the field is entered and left backwards, then entered
    // again from the field before it. These visits without typing must cost neither the result nor
    // its expression.
    await editor.press("Delete").type("=2+3").press("Tab", "Shift+Tab", "Shift+Tab", "Tab");
    expect(await attributes("qty")).toMatchObject({ text: "5", expr: "=2+3" });
    // Alt+e swaps the shown 5 for its expression. Escape throws the edit away and restores both,
    // while Enter calculates anew: "=2+3" with "+1" behind it gives 6.
    await editor.press("Alt+e");
    expect(await attributes("qty")).toMatchObject({ text: "=2+3" });
    await editor.type("xyz").press("Escape");
    expect(await attributes("qty")).toMatchObject({ text: "5", expr: "=2+3" });
    await editor.press("Alt+e", "End").type("+1").press("Enter");
    expect(await attributes("qty")).toMatchObject({ text: "6", expr: "=2+3+1" });
  });

  // A row holds the text typed over the expression, the keys that follow, and the value, moment
  // and expression stored in the end. Where the sixth entry is missing, no expression may be left.
  // The moments are one hour behind the shown time, as the page's zone is an hour ahead of UTC in
  // January.
  it.each([
    ["given up", "=dnes", ["Tab"], "05.01.2027 10:30", "2027-01-05T09:30:00.000Z", "=zajtra"],
    [
      "given up for the calendar",
      "x",
      ["F2", "ArrowRight", "Enter"],
      "06.01.2027 10:30",
      "2027-01-06T09:30:00.000Z",
    ],
    ["replaced by its date", "05.01.2027 10:30", ["Enter"], "05.01.2027 10:30", "2027-01-05T09:30:00.000Z"],
  ])(
    "keep text and moment together when their expression is %s",
    async (_how, typed, keys, value, propValue, expr = "") => {
      const marks = 'data-expr="=zajtra" data-prop-value="2027-01-05T09:30:00.000Z"';
      await editor.start(
        `<section data-type="obj" data-x-id="1"><div data-name="time" ${marks}>05.01.2027 10:30</div></section>`,
      );
      const stored = async () => (await editor.content())["obj"]![0]!.value["time"];
      const before = await stored();
      // Alt+e shows the expression, and End with Shift+Home selects it, so that the typed text
      // replaces it. Until a key ends the edit, the record must still hold the old date, moment
      // and expression; a save in between would otherwise store half of an edit.
      await editor.press("Alt+e", "End", "Shift+Home").type(typed);
      expect(await stored()).toEqual(before);
      await editor.press(...keys);
      // Spreading an empty string adds no key, so rows without an expression demand props that
      // hold the moment alone.
      expect(await stored()).toEqual({ value, props: { propValue, ...(expr && { expr }) } });
    },
  );

  it("wait for the lock to be opened", async () => {
    await start("r", "payoff");
    // The 5 typed before Alt+l must have no effect, or the field would end as 55. The shown text
    // stays as typed, while its stored value is written with two decimals.
    await editor.type("5").press("Alt+l").type("5").press("Tab");
    expect(await attributes("payoff")).toMatchObject({ text: "5", propValue: "5.00" });
  });
});

describe("a stray key that is taken back", () => {
  /** What the field would be stored as; saved in the middle of it, too. */
  const stored = async (code: string, field: string) => (await editor.content())[code]![0]!.value[field];
  // Empties the log as it reads, so each call tells what happened since the last one. It keeps
  // names that begin with "set" or contain "sequence" anywhere.
  const told = () =>
    editor.page.evaluate(() =>
      window.shown.events.splice(0).flatMap(({ name }) => (/^set|sequence/.test(name) ? [name] : [])),
    );
  // Kind, field, shown text and extra attributes. Each field carries something beyond its text,
  // which typing over it drops and which must come back with the old text.
  const given = {
    "an ended diagnosis": ["xtd", "id", "[I10] Hypertenzia", 'data-id="I10" data-id-classid="diagnoza"'],
    "an appointment's type": ["obj", "type", "Objednanie", 'data-prop-value="O"'],
    "an expression": [
      "obj",
      "time",
      "05.01.2027 10:30",
      `data-expr="=zajtra" data-prop-value="2027-01-05T09:30:00.000Z"`,
    ],
    "an older number": ["pn", "id", "A000004", 'data-error="Skontrolujte"'],
    "a text with a blank": ["td", "text", "po operácii", 'data-id="7"'],
  } as const;

  it.each(Object.entries(given))("costs %s nothing", async (_name, [code, field, text, marks]) => {
    const section = `<section data-type="${code}" data-x-id="1"><div data-name="${field}" ${marks}>${text}</div></section>`;
    // Pairs a way to take the letter back with a way to leave the field. The empty second entry
    // stands for the editor losing its focus without a key. The section is loaded afresh for each
    // pair, so none inherits a state from the one before.
    for (const [back, leave] of [
      ["Backspace", "Tab"],
      ["Backspace", "Enter"],
      ["Control+z", "Tab"],
      ["Backspace", ""],
    ] as const) {
      await editor.start(section);
      await editor.page.evaluate((name) => {
        const { editor: shown, events } = window.shown;
        shown.elEdit.addEventListener("multi-editor:set-field-editor-value", () =>
          events.push({ name: "set", detail: null }),
        );
        shown.focusEditable(shown.elEdit.querySelector<HTMLElement>(`div[data-name="${name}"]`)!, true);
      }, field);
      const before = await stored(code, field);
      // Guards the comparisons below: if the loaded field had no props, losing them would go
      // unnoticed.
      expect(before!.props).not.toEqual({});
      await editor.press("End").type("x");
      // With the extra letter the field is a different text, so its code, moment or mark may no
      // longer be stored with it. Without this step the test would also pass if the attributes
      // simply stayed through any edit.
      expect((await stored(code, field))!.props).not.toEqual(before!.props);
      await editor.press(back);
      expect(await stored(code, field)).toEqual(before);
      if (leave) await editor.press(leave);
      else await editor.page.evaluate(() => window.shown.editor.blur());
      // Leaving the field must not count as an entry either: the record is unchanged, and neither
      // a set value nor a sequence change was reported.
      expect([await stored(code, field), await told()]).toEqual([before, []]);
    }
  });

  it("may be a blank, which nobody sees", async () => {
    await start("pn", "id");
    await editor.type("A000004").press("Tab");
    // Called for its side effect: it drops the events of the first entry, so that the later
    // reading covers the blank alone.
    await told();
    await editor.press("Shift+Tab", "End").type(" ").press("Tab");
    expect([await stored("pn", "id"), await told()]).toEqual([{ value: "A000004", props: {} }, []]);
  });
});

describe("a field that was filled, and is written over", () => {
  it("stays through a blank that is undone, and stays empty behind Delete", async () => {
    for (const [keys, text] of [
      [["Space", "Tab", "Control+z"], "2"],
      [["Delete", "Space", "Tab"], ""],
    ] as const) {
      // `section` is a constant declared further down in the module. That works because this body
      // runs after the whole module was evaluated; a use directly in a `describe` body up here
      // would fail.
      await editor.start(section("vv", 1, "count", "FieldN", "2"));
      await editor.press("Tab", "Shift+Tab", ...keys);
      expect((await editor.content())["vv"]![0]!.value["count"]).toMatchObject({ value: text });
    }
  });

  // Fills the field with `first`, leaves it, returns, writes `typed` over it and leaves again.
  // Gives the text, the stored value and then the messages of the second entry, so a row without
  // messages also demands that none was shown.
  const written = async (place: string, first: string, typed: string) => {
    const [code, name] = place.split(".") as [string, string];
    await start(code, name);
    // Clears the field first, because a new section may bring a value of its own, such as the
    // count of 1 in "vv".
    await editor.press("End", "Shift+Home", "Backspace").type(first).press("Tab");
    await editor.page.evaluate((field) => {
      const { editor: shown, events } = window.shown;
      // Shortening the array in place keeps the one the page goes on writing to; messages about
      // the first text are thus left out.
      events.length = 0;
      shown.focusEditable(shown.elEdit.querySelector<HTMLElement>(`div[data-name="${field}"]`)!, true);
    }, name);
    // Selects the old text so that the new one replaces it. Typing an empty string would change
    // nothing, so in that case Backspace removes the selection.
    if (first) await editor.press("End", "Shift+Home", ...(typed ? [] : ["Backspace"]));
    await editor.type(typed).press("Tab");
    const { text, propValue }: { text: string; propValue?: string } = await attributes(name);
    const messages = await editor.page.evaluate(() =>
      window.shown.events.flatMap(({ name, detail }) =>
        name === "ui-message" ? [(detail as { text: string }).text] : [],
      ),
    );
    return [text, propValue, ...messages];
  };
  const term = "5.1.2027 10:30";
  // The message without its first word. The rows put "Číslo", "Termín" or "Dátum" before it,
  // depending on the kind of field.
  const unread = (typed: string, stays: string) => `"${typed}" sa nedá prečítať, ostáva ${stays}.`;
  const rounded = (typed: string, shown: string) => `Číslo "${typed}" sa zaokrúhlilo na ${shown}.`;

  // A time alone keeps the day: "10:45" over 05.01.2027 10:30 changes only the hour. Blanks leave
  // the old value, and an unreadable text does so with a message, while an empty text clears an
  // appointment. A year alone, 2010, is stored as the local midnight that begins it. In "pl.qty"
  // numbers become whole: "2,5" gives 3 and a message, but "2,0" gives 2 without one, since
  // nothing was lost. An emptied "zfp" number is expected as 0 once an unreadable text was
  // refused.
  it.each([
    ["obj.time", term, "10:45", ["05.01.2027 10:45", "2027-01-05T09:45:00.000Z"]],
    ["obj.time", term, "9:5", ["05.01.2027 09:05", "2027-01-05T08:05:00.000Z"]],
    ["obj.time", term, "6.1.2027 8:00", ["06.01.2027 08:00", "2027-01-06T07:00:00.000Z"]],
    ["obj.time", term, "", ["", undefined]],
    ["obj.time", term, "  ", ["05.01.2027 10:30", "2027-01-05T09:30:00.000Z"]],
    ["r.schedule", "1-0-1", " ", ["1-0-1, denne", undefined]],
    ["vv.count", "2", " ", ["2", undefined]],
    ["vv.count", "2", "3 dni kašle", ["2", undefined, `Číslo ${unread("3 dni kašle", "2")}`]],
    [
      "obj.time",
      term,
      "25:00",
      ["05.01.2027 10:30", "2027-01-05T09:30:00.000Z", `Termín ${unread("25:00", "05.01.2027 10:30")}`],
    ],
    [
      "pn.date",
      "5.1.2027",
      "včera",
      ["05.01.2027", "2027-01-04T23:00:00.000Z", `Dátum ${unread("včera", "05.01.2027")}`],
    ],
    ["b-lv.date", "", "včera", ["", undefined, `Dátum ${unread("včera", "prázdny")}`]],
    ["td.from", "2010", "2010", ["2010", "2009-12-31T23:00:00.000Z"]],
    ["r.qty", "2", "II", ["2", undefined, `Číslo ${unread("II", "2")}`]],
    ["r.qty", "2", "30 tbl", ["2", undefined, `Číslo ${unread("30 tbl", "2")}`]],
    ["r.qty", "2", "0", ["0", undefined]],
    ["zfp.temp", "37,5", "99 °F", ["37,5", "37.50", `Číslo ${unread("99 °F", "37,5")}`]],
    ["zfp.sys", "130", "1130/8530", ["130", undefined, `Číslo ${unread("1130/8530", "130")}`]],
    ["zfp.sys", "130", "130-85", ["130", undefined, `Číslo ${unread("130-85", "130")}`]],
    ["zfp.sys", "", "130-85", ["0", undefined, `Číslo ${unread("130-85", "0")}`]],
    ["zfp.sys", "", "130/85,72", ["0", undefined, `Číslo ${unread("130/85,72", "0")}`]],
    ["zfp.sys", "", "130/85.", ["130", undefined]],
    ["zfp.sys", "", "130 na 85", ["130", undefined]],
    ["zfp.diast", "85", "160 100", ["85", undefined, `Číslo ${unread("160 100", "85")}`]],
    ["zfp.diast", "85", "130/85/72", ["85", undefined, `Číslo ${unread("130/85/72", "85")}`]],
    ["zfp.sys", "130", "(130+150)/2", ["140", undefined]],
    ["zfp.pulse", "", "10-15", ["0", undefined, `Číslo ${unread("10-15", "0")}`]],
    ["pl.qty", "1", "2,5", ["3", undefined, rounded("2,5", "3")]],
    ["pl.qty", "1", "0,4 ml", ["0", undefined, rounded("0,4 ml", "0")]],
    ["pl.qty", "1", "=10/4", ["3", undefined, rounded("=10/4", "3")]],
    ["pl.qty", "1", "2,0", ["2", undefined]],
    ["zfp.oh", "", "1,1 m", ["110", undefined]],
    ["zfp.weight", "", "3,455", ["3,455", undefined]],
    ["zfp.weight", "", "82,5.", ["82,5", undefined]],
  ])("%s, %j by %j", async (place, first, typed, expected) => {
    expect(await written(place, first, typed)).toEqual(expected);
  });

  it("is told of each section by a message of its own", async () => {
    await start("vv", "count");
    await editor.press("Delete").type("II").press("Tab");
    await editor.page.evaluate(() => {
      const { editor: shown } = window.shown;
      shown.insertSection("vv");
      // The name now occurs twice, so the last one in document order is taken: the field of the
      // section just added.
      shown.focusEditable([...shown.elEdit.querySelectorAll<HTMLElement>("[data-name=count]")].at(-1)!, true);
    });
    await editor.press("Delete").type("III").press("Tab");
    const ids = await editor.page.evaluate(() =>
      window.shown.events.flatMap(({ name, detail }) =>
        name === "ui-message" ? [(detail as { id: string }).id] : [],
      ),
    );
    // Two messages with two different ids: with a shared id, the second could not be told from the
    // first, though they concern different sections.
    expect([ids.length, new Set(ids).size]).toEqual([2, 2]);
  });
});

describe("a chosen value", () => {
  it("keeps its codes when another section of the kind is added from there", async () => {
    await editor.start();
    // Shift+Tab returns to the first prescription, and the second one is added from there. Both
    // must keep their own code, so neither the new section nor the return may strip the first.
    await editor.press("Control+2").choose("paralen").press("Shift+Tab", "Control+2").choose("tritace");
    const ids = (await editor.content())["r"]!.map(({ value }) => value["id"]!.props!["id"]);
    expect(ids).toEqual([94156, 32082]);
  });
});

describe("lists", () => {
  it("lead on from the choice, not from the label that lies beneath it", async () => {
    await start("t-prikaz-na-prepravu", "obmedzenia");
    await editor.press("Control+Space");
    const choice = editor.page.locator(".editor-dropdown li", { hasText: "sediaca" });
    const { x, y, height } = (await choice.boundingBox())!;
    // Wherever the letters of this machine put the fields.
    const point = await editor.page.evaluate(
      ([left, top]) => {
        // Moves a label of the record exactly under the row that will be clicked. The place is
        // fixed by hand because the layout depends on the fonts of the machine.
        const label = [...document.querySelectorAll<HTMLElement>(".dekurz label")].at(-1)!;
        label.style.cssText = `position: fixed; left: ${left}px; top: ${top}px`;
        // `elementsFromPoint` also lists covered elements, so this proves that the label really
        // lies under the pointer. If it did not, the click would pass without showing anything.
        return document.elementsFromPoint(left! + 2, top! + 2).some((element) => element === label);
      },
      [x, y + height / 2],
    );
    expect(point).toBe(true);
    await editor.page.mouse.click(x + 2, y + height / 2 + 2);
    await editor.press().pause(50);
    expect(await attributes("obmedzenia")).toMatchObject({ text: "sediaca" });
    expect(await editor.caret()).toBe("t-prikaz-na-prepravu.so_sprievodcom:");
  });

  it("open when they are entered empty, and move on with the choice", async () => {
    await start("td", "dispenzarizacia");
    // Space gives the first field a value, and Tab then enters the empty "ok", whose list must
    // open without a key of its own.
    await editor.press("Space", "Tab");
    expect(await editor.caret()).toBe("td.ok:");
    expect(await list()).toEqual(["Mesiac", "Rok"]);
    // No row is marked when the list opens: the first arrow marks "Mesiac", the second "Rok".
    // After the choice the list is gone and the caret stands in the next field.
    await editor.press("ArrowDown", "ArrowDown", "Enter");
    expect(await attributes("ok")).toMatchObject({ text: "Rok", propValue: "R" });
    expect([await list(), await editor.caret()]).toEqual([[], "td.frekvencia:"]);
  });

  it("take no typed text, and lose their value as a whole", async () => {
    await start("td", "dispenzarizacia");
    await editor.press("Space", "Tab", "ArrowDown", "Enter", "Shift+Tab").type("x");
    expect(await attributes("ok")).toMatchObject({ text: "Mesiac" });
    // A quicker one corrects the letter.
    await editor.press().pause(700).press("Backspace");
    // An exact comparison: had the code of the removed item stayed behind as `propValue`, it would
    // appear here as an extra key.
    expect(await attributes("ok")).toEqual({ name: "ok", text: "", class: expect.any(String) });
  });

  // "Úhrada" is the beginning of an item, and Enter completes it. With "výpisu" behind it no item
  // begins that way any more, so the text stays as it was written.
  it("keep a text of the doctor's own, though it begins like an item", async () => {
    await start("b-pd", "ucel");
    await editor.press("F2").type("Úhrada").press("Enter");
    expect(await attributes("ucel")).toMatchObject({ text: "Úhrada za poskytnutie LSPP" });
    await start("b-pd", "ucel");
    await editor.press("F2").type("Úhrada výpisu").press("Enter");
    expect(await attributes("ucel")).toMatchObject({ text: "Úhrada výpisu" });
  });

  it("cycle through their items with the space key and a double click", async () => {
    await start("td", "dispenzarizacia");
    const shown = [];
    // Four steps over three items show that the list starts again: the fourth gives "áno" once
    // more.
    for (let step = 0; step < 4; step++) {
      await editor.press("Space");
      shown.push((await attributes("dispenzarizacia")).text);
    }
    const value = editor.page.locator("div[data-name=dispenzarizacia]");
    await value.dblclick();
    shown.push((await attributes("dispenzarizacia")).text);
    // The caret stands behind its first letters.
    await value.click();
    // Even with the caret inside the word, Space must move on to the next item and not put a blank
    // into the text.
    await editor.press("Space");
    shown.push((await attributes("dispenzarizacia")).text);
    expect(shown).toEqual(["áno", "nie", "bez určenia", "áno", "nie", "bez určenia"]);
  });
});

describe("bubbles", () => {
  it("show an error as text, and go with the same key", async () => {
    await start("r", "qty");
    await editor.page.evaluate(() => {
      window.shown.editor.getCurrentField()?.setError('<img src=x onerror="alert(1)"> zle');
    });
    await editor.press("Control+e");
    // Angle brackets come back escaped, so the message was inserted as text and no image element
    // exists. Quotes stay as they are, since `innerHTML` does not escape them outside attributes.
    expect(await bubble()).toBe('&lt;img src=x onerror="alert(1)"&gt; zle');
    await editor.press("Control+e");
    expect(await bubble()).toBeUndefined();
  });

  it("show a section's comment as text while the pointer is on its icon", async () => {
    await start("t");
    await editor.page.evaluate(() => {
      const { editor: shown } = window.shown;
      const section = shown.getCurrentSection()!;
      shown.kinds.of(section)!.setComment("<b>pozor</b>", section);
    });
    await editor.page.locator("aside .comment").hover();
    expect(await bubble()).toBe("&lt;b&gt;pozor&lt;/b&gt;");
    // Only moves the pointer off the icon, without a click or a key, which must be enough to close
    // the bubble.
    await editor.page.mouse.move(600, 600);
    expect(await bubble()).toBeUndefined();
  });
});

describe("answers from outside", () => {
  it("leave the dosage as it was when its wizard is cancelled", async () => {
    await start("r", "schedule");
    // F2 takes the typed text over before the wizard opens, so the data the wizard gets already
    // reads "1-0-1, denne".
    await editor.type("1-0-1").press("F2");
    // Answers the wizard opened last, as its dialog would: `false` cancels, anything else is the
    // new dosage. It returns the text from the data that was handed to the wizard, not from the
    // field.
    const answer = (result: unknown) =>
      editor.page.evaluate((given) => {
        const { field, sectionData } = window.shown.wizards.at(-1)!;
        field.editorSubmitted(given as false);
        return (sectionData as { schedule: { value: string } }).schedule.value;
      }, result);
    expect(await answer(false)).toBe("1-0-1, denne");
    expect([await editor.caret(), (await attributes("schedule")).text]).toEqual([
      "r.schedule:",
      "1-0-1, denne",
    ]);
    await editor.press("F2");
    await answer("2-0-0");
    // A real answer moves the caret on to the quantity, whereas a cancelled one left it in the
    // dosage.
    expect([await editor.caret(), (await attributes("schedule")).text]).toEqual(["r.qty:", "2-0-0, denne"]);
  });
});

/**
 * Builds a section as a loaded record holds it. The value goes into the markup unescaped, so it
 * must be plain text without angle brackets or ampersands.
 */
const section = (type: string, id: number, name: string, cssClass: string, value = "") =>
  `<section data-type="${type}" data-x-id="${id}"><aside></aside><label class="section-label">${type}:</label><div class="${cssClass}" data-name="${name}">${value}</div></section>`;
const prescriptions =
  section("r", 1, "id", "FieldSearch hasActions") +
  section("r", 2, "id", "FieldSearch hasActions", "TRITACE");

const queries = () => editor.page.evaluate(() => window.shown.searches.map(({ query }) => query));
describe("a search", () => {
  it("answers the prescription that asked, though the caret is in another one", async () => {
    await editor.start(prescriptions);
    // The search is opened from the first, empty prescription, and the caret moves to the second
    // before the answer comes. The answer must still go to the first and leave TRITACE alone.
    await editor.press("Control+Space", "Alt+ArrowDown").choose("paralen");
    expect(await editor.lines()).toEqual(["r: [94156] PARALEN 500 tbl 30x500 mg", "r: TRITACE"]);
  });

  it("never answers in the record of the next patient", async () => {
    await editor.start(prescriptions);
    await editor.press("Control+Space");
    // The markup is the same, section ids included, so only the third argument tells this record
    // from the one that asked. An answer matched by section id alone would end up in the wrong
    // record.
    await editor.page.evaluate((html) => window.shown.editor.setValue(html, false, "2"), prescriptions);
    await editor.choose("paralen");
    expect(await editor.lines()).toEqual(["r:", "r: TRITACE"]);
  });

  it("answers in the same record after it was loaded again, and not in a section that is gone", async () => {
    await editor.start(prescriptions);
    await editor.press("Control+Space");
    // Loading replaces the content under the open search. Because the record is the same, the
    // answer is expected in the section that now stands in place of the one that asked.
    await editor.page.evaluate(
      (html) => window.shown.editor.setValue(html, false, "record 1"),
      prescriptions,
    );
    await editor.choose("paralen");
    expect((await editor.lines())[0]).toBe("r: [94156] PARALEN 500 tbl 30x500 mg");
    await editor.start(prescriptions);
    // Control+Delete removes the section that asked. The answer must then be dropped and not go to
    // the remaining prescription.
    await editor.press("Control+Space", "Control+Delete").choose("paralen");
    expect(await editor.lines()).toEqual(["r: TRITACE"]);
  });

  it("opens with the present value, or the section's history", async () => {
    await editor.start();
    await editor.type("vd.").choose("I10").press("Alt+ArrowUp", "Control+Shift+Space");
    expect((await queries()).at(-1)).toMatch(/^@diagnoza .*I10$/);
    await editor.press("Control+End").type("xtd.");
    expect((await queries()).at(-1)).toBe("@zz t=s s=td");
  });

  // After the choice the caret stands in the count, which is 1. A digit replaces it, while words
  // leave it at 1 and begin a section "t". A blank typed first makes no difference in either case.
  it("leads on to a number, which takes digits and leaves words to a new line", async () => {
    for (const [typed, lines] of [
      ["2", ["vv: [62] Cielené vyšetrenie, 2"]],
      [" 2", ["vv: [62] Cielené vyšetrenie, 2"]],
      ["Poučený", ["vv: [62] Cielené vyšetrenie, 1", "t: Poučený"]],
      [" Poučený", ["vv: [62] Cielené vyšetrenie, 1", "t: Poučený"]],
    ] as const) {
      await editor.start();
      await editor.type("vv.").choose("62").type(typed);
      // For the digits one line is expected, so a second one would fail the comparison. Lines from
      // the third on are not looked at.
      expect((await editor.lines()).slice(0, 2)).toEqual(lines);
    }
  });

  it("gives a list its value, and the way on", async () => {
    await editor.start();
    await editor.type("od.").press("ArrowDown", "ArrowDown", "Enter").choose("novakova");
    expect((await editor.lines())[0]).toMatch(/^od: .*Nováková/);
  });
});

describe("a date", () => {
  const date = () => editor.page.evaluate(() => document.querySelector("[data-name=from]")!.textContent);
  const open = async (typed: string) => {
    await editor.start(section("td", 1, "from", "FieldDate hasActions"));
    await editor.page.locator("[data-name=from]").click();
    await editor.type(typed).press("F2");
  };

  it("is chosen by arrows, from the day that was typed", async () => {
    await open("150324");
    // From 15.03.2024 ArrowDown goes a week on to the 22nd, ArrowRight a day to the 23rd, and
    // PageDown a month to 23.04.2024. The moment is that day's local midnight, which in summer
    // time is 22:00 UTC of the day before.
    await editor.press("ArrowDown", "ArrowRight", "PageDown", "Enter");
    expect(await date()).toBe("23.04.2024");
    expect(await attributes("from")).toMatchObject({ propValue: "2024-04-22T22:00:00.000Z" });
  });

  it("of an appointment is a coming one, and keeps its hour when another day is chosen", async () => {
    await start("obj", "time");
    const times = [];
    // The first text has an hour, which must outlast the choice of the next day; the second has
    // none and is expected at 07:00. Enter leaves the field after the choice, so Shift+Tab returns
    // for the next round.
    for (const typed of ["1.1. 14:30", "1.1."]) {
      await editor.press("End", "Shift+Home").type(typed).press("F2", "ArrowRight", "Enter", "Shift+Tab");
      times.push((await attributes("time")).text);
    }
    const now = new Date();
    const isToday = now.getMonth() === 0 && now.getDate() === 1;
    // Without a year the coming 1 January is meant. That is next year's, except on 1 January
    // itself, which still counts as coming.
    const year = now.getFullYear() + (isToday ? 0 : 1);
    expect(times).toEqual([`02.01.${year} 14:30`, `02.01.${year} 07:00`]);
  });

  it("stays when the calendar is closed, and goes with its button", async () => {
    await open("150324");
    // The typed date is kept when the calendar opens, so Escape gives up just the move by a week.
    await editor.press("ArrowDown", "Escape");
    expect(await date()).toBe("15.03.2024");
    await editor.press("F2");
    await editor.page.getByText("vymazať").click();
    expect(await date()).toBe("");
    // Typing goes on without a click, which also proves that the caret is back in the field after
    // the button was used.
    await editor.type("1.2.24").press("Tab");
    expect(await date()).toBe("01.02.2024");
  });
});

describe("a number of a sequence", () => {
  // Empties the whole log as it reads, as `told` does, but gives the numbers that were reported.
  const numbers = () =>
    editor.page.evaluate(() =>
      window.shown.events
        .splice(0)
        .flatMap(({ name, detail }) =>
          name === "dispatch-sequence-change" ? [(detail as { value: { value: string } }).value.value] : [],
        ),
    );

  it("comes from the practice, and is told to it only when the doctor wrote it", async () => {
    await editor.start();
    await editor.type("pn.").pause(10);
    await editor.page.locator("[data-name=id]").click();
    await editor.press("F2").pause(10);
    const number = await editor.page.locator("[data-name=id]").textContent();
    expect(number).toMatch(/^\d+$/);
    // A number drawn with F2 came from the practice itself, so it is not reported back.
    expect(await numbers()).toEqual([]);
    await editor.page.evaluate(() => {
      // From here on the practice has no number to give, so F2 in the cleared field must leave it
      // empty.
      window.shown.editor.injected!.appData!["postSequence"] = async () => [];
    });
    await editor.press("End", "Shift+Home", "Backspace", "F2").pause(10);
    expect(await editor.page.locator("[data-name=id]").textContent()).toBe("");
    await editor.type(number!).press("End").type("7").press("Tab");
    // The number typed back and lengthened by 7 is reported once, as a whole, when the field is
    // left; the stages of the typing are not reported.
    expect(await numbers()).toEqual([`${number}7`]);
  });

  it("is issued once, however long the key is held until it comes", async () => {
    await editor.start();
    await editor.type("pn.").pause(10);
    await editor.page.evaluate(() => {
      let issued = 0;
      // The number is put together after the wait, so three requests running at once would all
      // answer A3. A1 in the first round and A2 in the second therefore prove a single request per
      // round.
      window.shown.editor.injected!.appData!["postSequence"] = async () => {
        issued++;
        await new Promise((done) => setTimeout(done, 100));
        return [`A${issued}`];
      };
    });
    for (const expected of ["A1", "A2"]) {
      // The three presses fall within the 100 ms of the first request, and the pause outlasts it.
      await editor.press("F2", "F2", "F2").pause(200);
      expect(await editor.page.locator("[data-name=id]").textContent()).toBe(expected);
      // It may be on paper already: another one is drawn only where none stands.
      await editor.press("F2").pause(200);
      expect(await editor.page.locator("[data-name=id]").textContent()).toBe(expected);
      await editor.press("End", "Shift+Home", "Backspace");
    }
  });
});

describe("a dosage", () => {
  const schedule = () =>
    editor.page.evaluate(() => document.querySelector("[data-name=schedule]")!.textContent);

  // The second entry is the text that is kept and defaults to the typed one. Texts that come back
  // unchanged are expected to stay free; those that are rewritten, as "1-0-0 obden" to "1-0-0,
  // obdeň", were understood and carry the type PEV1.
  it.each([
    ["1-0-0 týždenne"],
    ["1-0-1 10 kvapiek"],
    ["á 8 hod. 1 1/2 tbl"],
    ["pred spaním"],
    ["1-0-0 obden", "1-0-0, obdeň"],
    ["1-0-1 tablety", "1-0-1, tableta(y) denne"],
  ])("written as %s means the same after every visit to its field", async (typed, kept = typed) => {
    const read = async () => {
      const shown: { [name: string]: unknown } = await attributes("schedule");
      return [shown["text"], shown["propType"] ?? "free"];
    };
    await editor.start();
    await editor.type("r.").choose("paralen").type(typed).press("Tab");
    const first = await read();
    expect(first).toEqual([kept, kept === typed ? "free" : "PEV1"]);
    const stored = await editor.content();
    await editor.press("Shift+Tab", "Tab");
    expect(await read()).toEqual(first);
    // Loads the stored record under another name, so that the dosage is read from its stored form.
    // Passing through the field once more must not turn a free text into a structured one, or the
    // other way round.
    await editor.page.evaluate((record) => {
      const { editor: shown } = window.shown;
      shown.setValue(host.JSONToDekurz(record, shown.options.sections), false, "opened again");
    }, stored);
    await editor.press("Tab", "Tab", "Shift+Tab");
    expect(await read()).toEqual(first);
  });

  it("that stays free says how a structured one is written", async () => {
    await start("r", "schedule");
    await editor.type("1-0-x").press("Tab", "Shift+Tab", "Control+e");
    expect(await bubble()).toMatch(
      /^Chyba zápisu dávkovania\. \(.*\) Text ostáva voľný; štruktúrované dávkovanie píšte v celých číslach, napr\. 1-0-1\.$/,
    );
  });

  it("is checked when it is left empty, and comes from the wizard to where it was asked for", async () => {
    await editor.start();
    // Choosing the drug leads on to the dosage, and the Tab leaves it without a text. That alone
    // must set the error.
    await editor.type("r.").choose("paralen").press("Tab");
    expect(await attributes("schedule")).toMatchObject({
      error: expect.stringContaining("Chyba zápisu dávkovania"),
    });
    await editor.press("Shift+Tab").type("2-0-0").press("F2");
    // Picks out plain values inside the page, since the result is passed to the test as a copy and
    // a field object could not come across whole.
    const [wizard] = await editor.page.evaluate(() =>
      window.shown.wizards.map(({ field, sectionData }) => ({
        id: field._usedWizardId,
        typed: (sectionData as { schedule: { props: { parts: { morning: number } } } }).schedule.props.parts,
      })),
    );
    expect(wizard).toMatchObject({ id: "MedicationSchedule", typed: { morning: 2 } });
    // Takes the caret away from the dosage before the wizard answers, so the answer must find its
    // field without the help of the caret.
    await editor.press("Control+End");
    await editor.page.evaluate(() => {
      const { field } = window.shown.wizards[0]!;
      // The answer is structured: the empty noon is shown as 0, the empty part for bedtime is left
      // out, and the period supplies "denne", which gives "1-0-1, denne" in place of the typed
      // 2-0-0.
      (field as FieldMedicationSchedule).editorSubmitted({
        type: "PEV1",
        parts: { morning: "1", noon: "", evening: "1", sleepTime: "" },
        unit: { id: null, t: null },
        period: { id: "D", t: "denne" },
        way: { id: null, t: null },
      });
    });
    expect(await schedule()).toBe("1-0-1, denne");
  });
});
