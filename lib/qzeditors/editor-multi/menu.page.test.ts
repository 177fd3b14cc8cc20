/*
 * Drives the editor in a real page and checks which entries its context menu offers and what
 * choosing one does to the record. All cases share one site and one editor, opened before the
 * first, so each case calls start before it presses keys or clicks. Labels are read from the
 * page's DOM, and effects from the record's lines or the sections' attributes.
 */
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { type EditorDriver, type EditorSite, editorSite } from "../../../test/editor-driver.ts";

let site: EditorSite;
let editor: EditorDriver;
beforeAll(async () => {
  site = await editorSite();
  editor = await site.open();
});
// The site stays undefined if opening it failed, and closing must not throw on top of that.
afterAll(() => site?.close());

/**
 * Gives an empty list when no menu is open, which the last case relies on.
 */
const labels = () =>
  editor.page.evaluate(() =>
    [...document.querySelectorAll(".context-menu li .label")].map((label) => label.textContent),
  );
/**
 * The text matches as a substring and the first hit wins, so a shortened label is enough if no
 * earlier entry contains it.
 */
const choose = async (label: string) => {
  await editor.page.locator(".context-menu li", { hasText: label }).first().click();
  await editor.page.waitForTimeout(20);
};

/**
 * Order counts, as the lists are compared whole. A field's own entries go in at index 4, before
 * "Otvoriť sekciu v historii".
 */
const SECTION_ENTRIES = [
  "Upraviť komentár sekcie",
  "vyššia priorita",
  "vysoká priorita",
  "Označ všetky sekcie ako táto vyššou prioritou",
  "Otvoriť sekciu v historii",
  "Pridaj novú sekciu",
  "Pridaj novú sekciu pred aktuálnu sekciu",
  "Pridaj novú sekciu na koniec",
  "Vymaž celú sekciu",
  "Zduplikuj sekciu",
  "Posuň sekciu smerom hore",
  "Posuň sekciu smerom dole",
  "Kopíruj ako html kód(zachová formátovanie)",
  "Kopíruj ako čistý text",
  "Vlož ako html kód(zachová formátovanie)",
  "Vlož ako čistý text",
  "Vráť zmenu",
  "Urob zmenu znova",
  "Označiť nasledujúcu sekciu",
  "Označiť predchádzajúcu sekciu",
];

describe("the context menu", () => {
  it("offers what can be done with the section whose name was clicked", async () => {
    await editor.start();
    await editor.press("Control+3", "Control+2");
    await editor.page.getByText("Recept:").click({ button: "right" });
    expect(await labels()).toEqual(["Zobraziť akcie", ...SECTION_ENTRIES]);
    await choose("Vymaž celú sekciu");
    expect(await editor.lines()).toEqual(["vv: 1"]);
  });

  it("belongs to the clicked section, also when it opens under the pressed pointer", async () => {
    await editor.start();
    await editor.press("Control+3", "Control+2");
    const { mouse } = editor.page;
    await editor.page.getByText("Vykázaný výkon:").hover();
    await mouse.down({ button: "right" });
    // The button is released far from the label, yet the entry must act on the section where it
    // was pressed.
    await mouse.move(1, 1);
    await mouse.up({ button: "right" });
    await choose("Vymaž celú sekciu");
    expect((await editor.lines()).map((line) => line.split(":")[0])).toEqual(["r"]);
  });

  it("adds a field's own entries, opened at its label and by its key", async () => {
    await editor.start();
    await editor.press("Control+3");
    await editor.page.getByText("počet", { exact: true }).click({ button: "right" });
    const own = ["Vložiť typ sekcie/Ukáž možnosti", "Vložiť sekciu z histórie", "Zamknúť pole"];
    // toSpliced returns a copy, so the shared list stays intact for the second comparison below.
    expect(await labels()).toEqual(SECTION_ENTRIES.toSpliced(4, 0, ...own));
    await choose("Zamknúť pole");
    // The field is locked by now, so the typed digit must leave the 1 as it was.
    await editor.type("5");
    expect(await editor.lines()).toEqual(["vv: 1"]);
    await editor.press("Control+Shift+M");
    expect(await labels()).toEqual(SECTION_ENTRIES.toSpliced(4, 0, ...own));
  });

  it("folds a section by its own entry, and raises all sections of a kind at once", async () => {
    await editor.start();
    await editor.type("b-ine.").press("Control+End").type("b-ine.");
    const title = editor.page.locator("label.section-label").first();
    await title.click({ button: "right" });
    await choose("Označ všetky");
    await title.click({ button: "right" });
    expect((await labels()).at(-1)).toBe("Skryť sekciu");
    await choose("Skryť sekciu");
    const state = await editor.page.evaluate(() =>
      [...document.querySelectorAll<HTMLElement>(".group-parent")].map((section) => [
        section.classList.contains("collapsed"),
        section.dataset["priority"],
      ]),
    );
    // Priority reached both sections, while folding touched just the clicked one.
    expect(state).toEqual([
      [true, "10"],
      [false, "10"],
    ]);
  });

  it("leaves the page's own menu to a fixed form", async () => {
    await editor.start("", { disableInsertSection: false, disableRemoveSection: true });
    // The menu is withheld only when inserting and removing are both disabled; here the second
    // switch is set while the editor is already running.
    await editor.page.evaluate(() => window.shown.editor.setOption("disableInsertSection", true));
    await editor.page.locator("div[data-name=t]").click({ button: "right" });
    expect(await labels()).toEqual([]);
  });
});
