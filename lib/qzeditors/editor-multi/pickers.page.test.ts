/*
 * Drives the pickers of sections and templates, the search in earlier records and the repeating of
 * a section through a page. One page serves all the tests; each loads its own record, presses keys
 * and compares the offered rows, the record's lines or what the host was told. Errors of the page
 * are gathered all the while and judged at the very end. Some helpers empty the list of events as
 * they read it, so a second call tells what came since the first.
 */
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { type EditorDriver, type EditorSite, editorSite } from "../../../test/editor-driver.ts";

let site: EditorSite;
let editor: EditorDriver;
const faults: string[] = [];
beforeAll(async () => {
  site = await editorSite();
  editor = await site.open();
  editor.page.on("pageerror", (error) => faults.push(error.stack ?? error.message));
  editor.page.on("console", (message) => message.type() === "error" && faults.push(message.text()));
});
// Faults are judged once for all tests, so the file can fail though every test passed. The site is
// closed first, as a failed expectation would skip it.
afterAll(async () => {
  await site?.close();
  expect(faults).toEqual([]);
});

/**
 * Content that ends in a br of its own leaves an empty second line, the one that ArrowDown reaches
 * in several tests.
 */
const text = (id: number, content: string) =>
  `<section data-type="t" data-x-id="${id}"><aside></aside><div class="FieldHtml" data-name="t">${content}<br></div></section>`;

/**
 * Rows as the user sees them, the chosen one marked with "> ". A closed picker gives an empty
 * list.
 */
const offered = () =>
  editor.page.evaluate(() =>
    [...document.querySelectorAll(".editor-dropdown li:not(.hidden)")].map(
      (row) => (row.classList.contains("selected") ? "> " : "") + row.textContent,
    ),
  );

describe("the section picker", () => {
  it("finds sections by words and keywords while their line is typed, and takes that line away", async () => {
    await editor.start(text(1, "Bolesti<br>"));
    await editor.press("ArrowDown", "Control+Space").type("diagnoz");
    const rows = await offered();
    expect(rows.length).toBeGreaterThan(1);
    expect(rows.length).toBeLessThan(20);
    await editor.press(
      "Backspace",
      "Backspace",
      "Backspace",
      "Backspace",
      "Backspace",
      "Backspace",
      "Backspace",
    );
    await editor.type("vd");
    expect((await offered()).find((row) => row.startsWith(">"))).toMatch(/^> vd: /);
    await editor.press("Enter");
    expect(await editor.lines()).toEqual(["t: Bolesti", "vd:"]);
    expect(await editor.caret()).toBe("vd.id:");
  });

  it("keeps a written text, but for the letters that were typed to find a section", async () => {
    await editor.start(text(1, "Bolesti hlavy"));
    await editor.press("Control+Space");
    expect((await offered()).length).toBeGreaterThan(60);
    await editor.press("Escape", "End", "Control+Space").type("vd").press("Enter");
    expect(await editor.lines()).toEqual(["t: Bolesti hlavy", "vd:"]);
    await editor.start(text(1, "Bolesti hlavy"));
    await editor.press("F2").type("vd").press("Enter");
    expect(await editor.lines()).toEqual(["t: Bolesti hlavy", "vd:"]);
    // The letters before the caret are searched for together with those that follow: dia and gn
    // make diagn. They count as typed to find a section, so dia must not stay either.
    await editor.start(text(1, "dia"));
    await editor.press("End", "F2").type("gn").press("Enter");
    expect((await editor.lines()).join()).not.toContain("dia");
  });

  it("follows what is typed above the last line, too, and prefers a section of exactly that name", async () => {
    await editor.start(text(1, "Bolesti<br>kašle"));
    await editor.press("End", "F2").type("recept");
    expect((await offered()).find((row) => row.startsWith(">"))).toBe("> r: Recept");
    await editor.press("Enter");
    // Only two lines are compared, as the new section may bring followers of its own. The break
    // within the text stays, so nothing but recept was taken away.
    expect((await editor.lines()).slice(0, 2)).toEqual(["t: Bolesti|kašle", expect.stringMatching(/^r:/)]);
  });

  it("opens after a sign that closes no shortcut, and replaces an empty text", async () => {
    await editor.start();
    // Nothing stands before the dot that could be a shortcut, so it opens the picker, and vv is
    // searched for there.
    await editor.type(".").type("vv").press("Enter");
    expect((await editor.lines())[0]).toMatch(/^vv:/);
  });

  it("offers what a group prefers, all with its key, and no section that stands already and may stand once", async () => {
    await editor.start(
      '<section data-type="b-lv" data-x-id="1" data-group="true" class="group-parent can-collapse"><aside></aside><label class="section-label">Opis:</label><div class="FieldAction hasActions" data-name="id"></div></section>' +
        text(2, ""),
    );
    await editor.press("Alt+ArrowDown", "Control+Space");
    // The first list holds what the group prefers, here lv alone; the same key once more opens the
    // full one.
    expect((await offered()).map((row) => row.replace("> ", "").split(":")[0])).toEqual(["lv"]);
    await editor.press("Control+Space");
    expect((await offered()).length).toBeGreaterThan(60);
  });
});

describe("what earlier records hold", () => {
  // Taking the events out as they are read lets the second call of a test show td alone. The kind
  // comes as instance in some events and as section in others.
  const requests = () =>
    editor.page.evaluate(() =>
      window.shown.events.splice(0).flatMap(({ name, detail }) => {
        const { instance, section } = (detail ?? {}) as {
          instance?: { code: string };
          section?: { code: string };
        };
        return name.startsWith("open-section-history") || name.startsWith("execute")
          ? [`${name} ${(instance ?? section)?.code}`]
          : [];
      }),
    );

  it("is looked for as soon as a section is chosen with the history key, or its shortcut ends in a colon", async () => {
    await editor.start();
    await editor.press("Control+Space").type("vd").press("F3");
    expect(await editor.lines()).toEqual(["vd:"]);
    expect(await requests()).toEqual(["open-section-history-search vd"]);
    await editor.press("Control+End").type("td:");
    expect(await requests()).toEqual(["open-section-history-search td"]);
  });

  it("comes as an expression that the host's templates fill in", async () => {
    await editor.start();
    await editor.press("Control+Space").type("vd").press("Control+Alt+Shift+Space").pause(10);
    // The expression is written into a text, for the host to fill in; no vd section is made.
    expect(await editor.lines()).toEqual(['t: {{< sessions|getSections("vd")}}']);
  });

  it("comes back from the search as sections, or as the content of a whole record", async () => {
    const found = {
      id: 9,
      order: 0,
      props: { type: "obj", objId: "of another patient" },
      value: { text: { value: "kontrola", props: {} } },
    };
    await editor.start(text(1, "a"));
    await editor.page.evaluate(async (section) => {
      const { editor } = window.shown;
      // This is the first way: the host appends a single section. Below, the same appointment
      // comes within a whole record, whose payload lists the sections by kind.
      await editor.executeFieldAction({
        field: editor.getCurrentField()!,
        data: { action: "append_section", section: section as never },
      });
    }, found);
    await editor.press("Alt+ArrowUp", "End", "F9", "ArrowDown", "Enter");
    expect(await editor.page.evaluate(() => window.shown.searches.at(-1)!.query)).toBe("@zz t=d ");
    await editor.page.evaluate((section) => {
      const text = { id: 10, order: 1, props: { type: "t" }, value: { t: { value: "z návštevy" } } };
      const item = {
        classId: "zz_session",
        payloadSlim: { props: { dekurz: { obj: [section], t: [text] } } },
      };
      window.shown.searches.at(-1)!.field.searchSelect(item as never);
    }, found);
    expect(await editor.lines()).toEqual(["t: a", "t: z návštevy", "obj: Objednanie, 15, kontrola"]);
    const appointments = await editor.page.evaluate(() =>
      [...document.querySelectorAll<HTMLElement>("[data-type=obj]")].map(({ dataset }) => dataset["objId"]),
    );
    // The foreign objId is added to what the record holds: two different values mean that the
    // copied appointment did not keep it, as one that did would leave a set of one.
    expect(new Set([...appointments, "of another patient"]).size).toBe(2);
  });

  it("is open to the section's own actions, which the host carries out", async () => {
    await editor.start();
    await editor.press("Control+Digit2", "Control+Shift+KeyA", "ArrowDown", "Enter");
    expect(await requests()).toEqual(["execute-section-action r"]);
  });
});

describe("templates", () => {
  it("are chosen from their picker, inserted by function key and by shortcut", async () => {
    await editor.start(text(1, "a<br>"));
    await editor.press("ArrowDown", "F4").type("tlak");
    expect(await offered()).toEqual(["> tk: Kontrola tlaku"]);
    await editor.press("Enter");
    expect(await editor.lines()).toEqual([
      "t: a",
      "t: Kontrola krvného tlaku, bez ťažkostí.",
      "vv: [62] Cielené vyšetrenie, 1",
    ]);
    await editor.press("Control+F5");
    expect((await editor.lines()).filter((line) => line === "t: Nález v norme.")).toHaveLength(1);
    await editor.start();
    await editor.type("tk#").pause(30);
    expect((await editor.lines())[0]).toBe("t: Kontrola krvného tlaku, bez ťažkostí.");
    expect(await editor.events()).toContain("template-inserted");
  });

  it("take the place of the invitation to write, which undo brings back", async () => {
    await editor.start();
    const isWritten = () => editor.page.evaluate(() => document.querySelector(".dekurz.written") !== null);
    await editor.press("Control+F5").pause(30);
    expect(await isWritten()).toBe(true);
    await editor.press("Control+z");
    expect(await isWritten()).toBe(false);
  });

  it("stay out of the record when the typed letters match none, as do sections", async () => {
    // The first word and omer make up the typed line: tlak gives tlakomer, recept gives
    // receptomer. With no match no row is chosen, so Enter closes the list and leaves the letters
    // alone.
    const [found, line] = ["tlak", "tlakomer"];
    for (const key of ["F4", "Control+Space"]) {
      await editor.start(text(1, "a<br>"));
      await editor.press("ArrowDown", key).type(key === "F4" ? found : "recept");
      expect((await offered()).filter((row) => row.startsWith(">"))).toHaveLength(1);
      await editor.type("omer");
      expect((await offered()).filter((row) => row.startsWith(">"))).toEqual([]);
      await editor.press("Enter");
      expect(await offered()).toEqual([]);
      expect(await editor.lines()).toEqual([`t: a|${key === "F4" ? line : "receptomer"}`]);
    }
    await editor.start(text(1, "a<br>"));
    await editor.press("ArrowDown", "F4").type(line).press("ArrowDown", "Shift", "Enter").pause(10);
    expect(await editor.lines()).toContain("t: Kontrola krvného tlaku, bez ťažkostí.");
  });

  it("give only their text with Shift", async () => {
    await editor.start(text(1, "a"));
    // Of the template's two sections only the text comes, on the line where tk was typed; its vv
    // is left out.
    await editor.press("End", "Enter", "F4").type("tk").press("Shift+Enter");
    expect(await editor.lines()).toEqual(["t: a|Kontrola krvného tlaku, bez ťažkostí."]);
  });

  it("never reach the record that was loaded while they were rendered", async () => {
    await editor.start();
    await editor.page.evaluate(() => {
      const services = window.shown.editor.injected!;
      // Rendering is slowed to 30 ms. After 5 ms another record is loaded, and the wait of 60 ms
      // outlasts the rendering, so a late template would have shown itself by then.
      services.appData!["parseTemplate"] = async (html: string) => {
        await new Promise((done) => setTimeout(done, 30));
        return html;
      };
    });
    await editor.press("Control+F5").pause(5);
    await editor.page.evaluate((html) => window.shown.editor.setValue(html, false, "2"), text(1, "iný"));
    await editor.page.waitForTimeout(60);
    expect(await editor.lines()).toEqual(["t: iný"]);
  });

  it("are walked through section by section", async () => {
    const info = () => editor.page.locator("#editor-info li.current").allTextContents();
    await editor.start();
    // The key in place of Enter starts the walk: the first section comes at once, Tab brings the
    // next, and the same key pressed again ends it and hides the info.
    await editor.press("F4").type("tk").press("Control+Alt+KeyD");
    expect(await editor.lines()).toEqual(["t: Kontrola krvného tlaku, bez ťažkostí."]);
    await editor.press("Tab");
    expect((await editor.lines()).at(-1)).toBe("vv: [62] Cielené vyšetrenie, 1");
    expect(await info()).toEqual([expect.stringContaining("vv: ")]);
    await editor.press("Control+Alt+KeyD");
    expect(await editor.page.locator("#editor-info").isVisible()).toBe(false);
  });
});

describe("the section that is repeated", () => {
  // A status comes with a text to show or with remove. Reading takes it out, so the entry at 0 is
  // the first one since the last call.
  const status = () =>
    editor.page.evaluate(() =>
      window.shown.events
        .splice(0)
        .flatMap(({ name, detail }) =>
          name === "show-statusbar-status"
            ? [(detail as { status: { text?: string; remove?: true } }).status]
            : [],
        ),
    );

  it("follows itself until it is left as it came", async () => {
    await editor.start();
    await editor.press("Control+Digit1", "Control+Alt+KeyD");
    expect((await status())[0]!.text).toContain("<b>VD</b>");
    // A chosen diagnosis calls up the next vd. Tab out of that one, still empty, ends the
    // repeating: a plain text takes its place and the status is withdrawn.
    await editor.choose("I10");
    expect(await editor.lines()).toEqual(["vd: [I10] Esenciálna (primárna) hypertenzia", "vd:"]);
    await editor.press("Tab");
    expect(await editor.lines()).toEqual(["vd: [I10] Esenciálna (primárna) hypertenzia", "t:"]);
    expect((await status())[0]!.remove).toBe(true);
  });

  it("ends with an untouched prescription too, though that has values from the start", async () => {
    await editor.start();
    await editor.press("Control+Digit2", "Control+Alt+KeyD");
    const hasEnded = async () => (await editor.lines()).at(-1) === "t:";
    // The number of fields is left open; the limit of 30 stops the loop if the repeating does not
    // end.
    for (let keys = 0; keys < 30 && !(await hasEnded()); keys++) await editor.press("Tab");
    // A prescription that nobody filled in already holds 1, 0, 1, nie, so being empty cannot be
    // the sign for the end.
    expect(await editor.lines()).toEqual(["r: 1, 0, 1, nie", "t:"]);
  });

  it("is the procedure's own way to go on", async () => {
    await editor.start();
    await editor.press("Control+Digit3").choose("60").press("Tab", "Tab");
    // No key has started the repeating here: the second vv comes by itself, with a 1 already in
    // it. Left so, it gives way to a text.
    expect(await editor.lines()).toEqual(["vv: [60] Komplexné vyšetrenie, 1", "vv: 1"]);
    await editor.press("Tab");
    expect(await editor.lines()).toEqual(["vv: [60] Komplexné vyšetrenie, 1", "t:"]);
  });
});
