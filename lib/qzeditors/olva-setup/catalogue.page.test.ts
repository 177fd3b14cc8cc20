/*
 * Runs the catalogue in a real browser, where widths can be measured and lists opened. The setup
 * bundles the filled record cases into one script, which serves both as the global "catalogue" of
 * a page and as the source of a worker, so the same code can be compared in both places. The last
 * test does not use that page: it opens an editor site of its own, whose global is "host", and
 * puts values into the fields one by one.
 */
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import type { FieldValue } from "../../../shared/types/record.ts";
import { bundleForPage, openBrowser, openContext } from "../../../test/browser.ts";
import { editorSite } from "../../../test/editor-driver.ts";

let browser: Browser;
let page: Page;
let bundle: string;
/**
 * Declared for the types alone: both globals exist only inside the pages, so they can be used only
 * in functions handed to evaluate.
 */
declare const host: typeof import("../../../client/ui/dev/editor-host.ts");
declare const catalogue: typeof import("./filled-record.cases.ts");

beforeAll(async () => {
  [bundle, browser] = await Promise.all([
    bundleForPage(`${import.meta.dirname}/filled-record.cases.ts`, "catalogue"),
    openBrowser(),
  ]);
  page = await (await openContext(browser)).newPage();
  await page.addScriptTag({ content: bundle });
});
// The browser is undefined if the setup failed, and closing must not hide that first error.
afterAll(() => browser?.close());

it("keeps two filled sections of every kind through record HTML, with typed values", async () => {
  const [before, after] = await page.evaluate(() => catalogue.thereAndBack(catalogue.getOlvaSections()));
  // The 84 kinds of section and the "_" entry that holds the errors.
  expect(Object.keys(before)).toHaveLength(85);
  expect(after).toEqual(before);
  // Codes stay texts, measured values become numbers.
  expect(before["vd"]![0]!.value["id"]!.props).toMatchObject({ id: "00", propDpl: 1.25 });
});

it("renders the same in a page and in a worker, but for what needs measuring", async () => {
  const inPage = await page.evaluate(() => catalogue.renderAll());
  const inWorker = await page.evaluate<string[], string>(
    (code) =>
      new Promise((resolve, reject) => {
        const worker = new Worker(URL.createObjectURL(new Blob([code], { type: "text/javascript" })));
        worker.onmessage = ({ data }) => resolve(data);
        // Without this a script that fails in the worker would leave the promise open until the
        // test times out.
        worker.onerror = ({ message }) => reject(new Error(message));
      }),
    `${bundle};postMessage(catalogue.renderAll())`,
  );
  // Takes out a width in "ch", a title only where such a width follows it, and "truncate" only at
  // the end of an attribute. Other titles stay and are compared.
  const measured =
    / title="[^"]*"(?= style="width: \d+ch)| style="width: \d+ch(?:; overflow: visible)?"| truncate(?=")/g;
  // Makes sure that the page did measure something; otherwise the comparison below would pass
  // without having tested the difference.
  expect(inPage.join()).toMatch(measured);
  expect(inWorker.join()).not.toContain("truncate");
  expect(inPage.map((html) => html.replace(measured, ""))).toEqual(inWorker);
});

it("stores what is typed with a unit, or chosen, in each field, and shows it again", async () => {
  const site = await editorSite();
  const { page } = await site.open();
  const [count, faults] = await page.evaluate(async () => {
    const { FieldList, FieldN, isListItem } = host.fields;
    const wrong: string[] = [];
    let tried = 0;
    for (const catalogueOf of [host.getOlvaSections, host.getOlvaSectionsForAccountingDocument]) {
      const sections = catalogueOf(null, true);
      // Fields hidden by a condition, such as "dph" of an accounting line, are tried too. This
      // changes the sections, which is why the lists are fresh ones.
      for (const section of sections) for (const field of section.fields) field.showIf(() => true);
      const shown = host.openEditor(document.body, { sections });
      const { editor } = shown;

      for (const section of sections) {
        editor.setValue("");
        editor.insertSection(section.code);
        const nodeOf = (name: string, root: Element = editor.elEdit) =>
          root.querySelector<HTMLElement>(`section[data-type="${section.code}"] div[data-name="${name}"]`)!;
        // Counts one attempt, then renders the editor's JSON anew and compares text and data
        // attributes of the field in both places, leaving out those whose key starts with
        // "ignore". A fault is collected rather than thrown, so one run names them all.
        const check = (name: string, what: string, expected: unknown, stored: unknown) => {
          tried++;
          const again = document.createElement("div");
          again.innerHTML = host.JSONToDekurz(editor.toJSON(), sections);
          const data = ({ dataset, textContent }: HTMLElement) =>
            JSON.stringify([textContent, ...Object.entries(dataset).filter(([key]) => !/^ignore/.test(key))]);
          const [before, after] = [nodeOf(name), nodeOf(name, again)].map(data);
          if (JSON.stringify(stored) !== JSON.stringify(expected) || before !== after)
            wrong.push(`${section.code}.${name}, ${what}: ${before}, then ${after}`);
        };

        for (const field of section.fields.filter((one) => one instanceof FieldList)) {
          for (const item of field.values.filter(isListItem)) {
            const node = nodeOf(field.name);
            field.openEditor(node, true);
            // The list is open one turn later.
            await new Promise((opened) => setTimeout(opened));
            // An item with an action is chosen by a mouse press on its row in the open list; a
            // plain one is set directly.
            if (item.action) {
              const row = [...document.querySelectorAll(".editor-dropdown li")].find(
                ({ textContent }) => textContent === item.label,
              );
              row!.dispatchEvent(new MouseEvent("mousedown", { bubbles: true }));
              shown.answer("");
            } else {
              field.node = node;
              field.setValue(item as never);
            }
            field.node = nodeOf(field.name);
            // A missing value becomes null, so that its text "null" equals that of an item whose
            // id is null.
            const value = (field.getValue() as FieldValue | null)?.props?.["value"] ?? null;
            check(field.name, item.label, String(item.id), String(value));
          }
        }
        for (const field of section.fields.filter((one) => one instanceof FieldN)) {
          const node = nodeOf(field.name);
          field.openEditor(node);
          field.handleInput();
          // The first unit of the field is typed after the number, as in "3 x" for a field without
          // units; only "3" may remain once it is taken over.
          const typed = `3 ${Object.keys(field.units ?? { x: 1 })[0]}`;
          node.textContent = typed;
          field.takeOver();
          check(field.name, typed, "3", node.textContent);
        }
      }
      editor.destroy();
    }
    return [tried, wrong];
  });
  await site.close();
  expect(faults).toEqual([]);
  // Guards against loops that found no fields and so reported no faults.
  expect(count).toBeGreaterThan(400);
}, 60_000);
