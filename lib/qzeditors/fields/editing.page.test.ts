import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { type EditorDriver, type EditorSite, editorSite } from "../../../test/editor-driver.ts";

let site: EditorSite;
let editor: EditorDriver;
beforeAll(async () => {
  site = await editorSite();
  editor = await site.open();
});
afterAll(() => site?.close());

/** One new section of the kind, with the caret in the named field. */
async function start(code: string, field?: string): Promise<void> {
  await editor.start();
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
const attributes = (field: string) =>
  editor.page.evaluate((name) => {
    const { dataset, textContent, className } = window.shown.editor.elEdit.querySelector<HTMLElement>(
      `div[data-name="${name}"]`,
    )!;
    return { ...dataset, text: textContent, class: className };
  }, field);
const bubble = () => editor.page.evaluate(() => document.querySelector("#editor-message")?.innerHTML);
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
    await editor.page.evaluate(() => {
      window.shown.editor.elEdit.addEventListener("multi-editor:set-field-editor-value", () =>
        window.shown.events.push({ name: "set", detail: null }),
      );
    });
    await editor.press("Shift+Tab", "Enter");
    expect(await editor.events()).toEqual([]);
  });

  it("are worked out in place by the key of the field's editor", async () => {
    await start("r", "qty");
    await editor.press("Delete").type("6/2").press("F2");
    expect([await attributes("qty"), await editor.caret()]).toMatchObject([{ text: "3" }, "r.qty:"]);
  });

  it("keep their expression, which can be edited, given up and applied", async () => {
    await start("r", "qty");
    await editor.press("Delete").type("=2+3").press("Tab", "Shift+Tab", "Shift+Tab", "Tab");
    expect(await attributes("qty")).toMatchObject({ text: "5", expr: "=2+3" });
    await editor.press("Alt+e");
    expect(await attributes("qty")).toMatchObject({ text: "=2+3" });
    await editor.type("xyz").press("Escape");
    expect(await attributes("qty")).toMatchObject({ text: "5", expr: "=2+3" });
    await editor.press("Alt+e", "End").type("+1").press("Enter");
    expect(await attributes("qty")).toMatchObject({ text: "6", expr: "=2+3+1" });
  });

  it("wait for the lock to be opened", async () => {
    await start("r", "payoff");
    await editor.type("5").press("Alt+l").type("5").press("Tab");
    expect(await attributes("payoff")).toMatchObject({ text: "50", propValue: "50.00" });
  });
});

describe("a chosen value", () => {
  it("keeps its codes when another section of the kind is added from there", async () => {
    await editor.start();
    await editor.press("Control+2").choose("paralen").press("Shift+Tab", "Control+2").choose("tritace");
    const ids = (await editor.content())["r"]!.map(({ value }) => value["id"]!.props!["id"]);
    expect(ids).toEqual([94156, 32082]);
  });
});

describe("lists", () => {
  it("open when they are entered empty, and move on with the choice", async () => {
    await start("td", "dispenzarizacia");
    await editor.press("Space", "Tab");
    expect(await editor.caret()).toBe("td.ok:");
    expect(await list()).toEqual(["Mesiac", "Rok"]);
    await editor.press("ArrowDown", "ArrowDown", "Enter");
    expect(await attributes("ok")).toMatchObject({ text: "Rok", propValue: "R" });
    expect([await list(), await editor.caret()]).toEqual([[], "td.frekvencia:"]);
  });

  it("take no typed text, and lose their value as a whole", async () => {
    await start("td", "dispenzarizacia");
    await editor.press("Space", "Tab", "ArrowDown", "Enter", "Shift+Tab").type("x");
    expect(await attributes("ok")).toMatchObject({ text: "Mesiac" });
    await editor.press("Backspace");
    expect(await attributes("ok")).toEqual({ name: "ok", text: "", class: expect.any(String) });
  });

  it("cycle through their items with the space key and a double click", async () => {
    await start("td", "dispenzarizacia");
    const shown = [];
    for (let step = 0; step < 4; step++) {
      await editor.press("Space");
      shown.push((await attributes("dispenzarizacia")).text);
    }
    await editor.page.locator("div[data-name=dispenzarizacia]").dblclick();
    shown.push((await attributes("dispenzarizacia")).text);
    expect(shown).toEqual(["áno", "nie", "bez určenia", "áno", "nie"]);
  });
});

describe("bubbles", () => {
  it("show an error as text, and go with the same key", async () => {
    await start("r", "qty");
    await editor.page.evaluate(() => {
      window.shown.editor.getCurrentField()?.setError('<img src=x onerror="alert(1)"> zle');
    });
    await editor.press("Control+e");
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
    await editor.page.mouse.move(600, 600);
    expect(await bubble()).toBeUndefined();
  });
});

describe("answers from outside", () => {
  const open = (html: string, key: string) =>
    editor.page.evaluate(
      ([value, record]) => window.shown.editor.setValue(value!, false, record),
      [html, key],
    );
  const record = () => editor.page.evaluate(() => window.shown.editor.getValue() as string);

  it("reach the prescription that asked, whichever the doctor is in", async () => {
    await editor.start();
    await editor.press("Control+2").choose("paralen").press("Control+2");
    // The search of the second one is open; the doctor goes back to the first.
    await editor.press("Alt+ArrowUp").type("x").choose("tritace");
    expect((await editor.lines()).map((line) => line.slice(0, 20))).toEqual([
      "r: [94156] PARALEN 5",
      "r: [32082] TRITACE 5",
    ]);
  });

  it("never reach the next patient's record, but the same one loaded again", async () => {
    await editor.start();
    await editor.press("Control+2");
    const html = await record();
    await open(html, "patient A");
    await editor.press("Shift+Tab", "F2");
    await open(html, "patient B");
    await editor.choose("paralen");
    expect(await editor.lines()).toEqual(["r: 1, 0, 1, nie"]);
    await editor.press("F2");
    await open(html, "patient B");
    await editor.choose("paralen");
    expect(await editor.lines()).toEqual([expect.stringContaining("PARALEN")]);
  });

  it("leave the dosage as it was when its wizard is cancelled", async () => {
    await start("r", "schedule");
    await editor.type("1-0-1").press("F2");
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
    expect([await editor.caret(), (await attributes("schedule")).text]).toEqual(["r.qty:", "2-0-0, denne"]);
  });
});
