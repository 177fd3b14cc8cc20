/*
 * Measures how well a page stays usable while its worker renders many records. The page sends all
 * records to the worker at once and collects the answers and the delay of each key press in one
 * state object on window. Outside the page, Playwright keeps typing and reads that state until the
 * rendering time is set, and the figures are then worked out from it.
 */
import { openBrowser } from "../../test/browser.ts";
import { content, r, section, td, vd, vv } from "../../test/builders.ts";
import { servePage } from "../../test/page-site.ts";
import { percentile } from "./tools.ts";

declare const helpers: typeof import("../../client/ui/libs/worker-helpers.ts");

const RECORDS = 2000;

const record = (i: number) =>
  content(
    section("t", { t: `Kontrola ${i}.<br>Pacient bez ťažkostí.<br>` }),
    section("o", { o: "TK 130/80, <b>afebrilný</b><br>" }),
    vd("I10", "Hypertenzia"),
    td("E11"),
    r("PARALEN 500", "1-0-1 tbl"),
    r("TRITACE 5 mg", "1-0-0 tbl"),
    vv("1"),
    vv("60", {}, 2),
    section("lv", { id: "[GLU] glukóza", val: "5,4" }),
    section("z", { z: "Pokračovať v liečbe.<br>" }),
  );

/**
 * Renders 2,000 records of 10 sections in the worker while somebody types in the page. How long a key press takes
 * until the page has drawn it says whether the page stays usable.
 */
export async function benchBackgroundRendering(): Promise<{ [figure: string]: number }> {
  const site = await servePage(`${import.meta.dirname}/../../client/ui/libs/worker-helpers.ts`, "helpers");
  const browser = await openBrowser();
  try {
    const page = await browser.newPage();
    await page.goto(site.url);
    await page.evaluate(
      (records) => {
        // A renderMs of 0 means that the worker is still busy; the typing loop outside relies on
        // it.
        const state = { done: 0, length: 0, renderMs: 0, keys: [] as number[] };
        Object.assign(window, { state });
        document.body.innerHTML = '<div contenteditable="true" style="min-height: 2em"></div>';
        const edit = document.body.firstElementChild as HTMLElement;
        edit.focus();
        // The animation frame comes just before the page is drawn and the timeout in it after
        // that, so the difference includes the drawing. The event's time and performance.now count
        // from the same start.
        edit.addEventListener("keydown", ({ timeStamp }) =>
          requestAnimationFrame(() => setTimeout(() => state.keys.push(performance.now() - timeStamp))),
        );
        const start = performance.now();
        // Registered before the first task goes out. The time is taken when the last answer is in,
        // so each record must be answered once.
        helpers.addResponseListener("bench", ({ res }) => {
          state.length += res.length;
          if (++state.done === records.length) state.renderMs = performance.now() - start;
        });
        for (const [i, json] of records.entries())
          helpers.dispatchTask("json2html", { refId: String(i), json });
      },
      Array.from({ length: RECORDS }, (_, i) => record(i)),
    );
    const read = () =>
      page.evaluate(
        () => (window as unknown as { state: { renderMs: number; length: number; keys: number[] } }).state,
      );
    let state = await read();
    // Types in rounds of nine keys and looks at the state after each round. Keys of the last round
    // may come after the rendering has ended.
    while (!state.renderMs) {
      for (const key of "kontrola ") await page.keyboard.press(key);
      state = await read();
    }
    // Sorted as numbers for the percentiles; without the function, sort would compare them as text
    // and put 10 before 9.
    const keys = state.keys.sort((a, b) => a - b);
    return {
      records: RECORDS,
      "rendered in ms": Math.round(state.renderMs),
      "HTML in KB": Math.round(state.length / 1024),
      "keys typed meanwhile": keys.length,
      "key press until drawn, half, ms": Math.round(percentile(keys, 0.5)),
      "key press until drawn, 99 of 100, ms": Math.round(percentile(keys, 0.99)),
    };
  } finally {
    await browser.close();
    site.close();
  }
}
