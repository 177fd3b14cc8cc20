/*
 * Measures how quickly the record editor answers keys in a long record. benchRecordEditor opens an
 * empty editor, times the loading of the generated sections, puts the caret in the middle and then
 * presses the same series of keys again and again. Two measures run side by side: listeners in the
 * page collect the time from a key's event to the end of its handling, and the browser's metrics
 * give the thread time used up to the next frame. Both are sorted at the end for their
 * percentiles.
 */
import { editorSite } from "../../test/editor-driver.ts";
import { percentile } from "./tools.ts";

const SECTIONS = 300;
const TURNS = 40;

/**
 * Section 25 gets the id S-25 and the value 2.5. The parts are joined without line breaks, which
 * would become text nodes in the record.
 */
const result = (id: number) =>
  `<section data-type="lv" data-x-id="${id}"><aside></aside><label class="section-label">LV:</label>` +
  `<div class="FieldSearch hasActions" data-name="id" data-id="S-${id}">[S-${id}] Parameter ${id}</div>` +
  `&#8203;<label data-for="value">hodnota</label><div class="Field" data-name="value">${id / 10}</div>` +
  `&#8203;<label data-for="rank">hodnotenie</label><div class="Field" data-name="rank">N</div>` +
  `&#8203;<label data-for="date">dátum</label><div class="FieldDate hasActions _noval" data-name="date">01.02.2026</div>` +
  `&#8203;<label data-for="comment">poznámka:</label><div class="FieldHtml" data-name="comment">v norme</div></section>`;

/**
 * A frame callback runs before the frame is laid out and painted, and the timer set in it fires
 * afterwards. The function is sent to the page as text, so it can't use anything else from this
 * module.
 */
const drawn = () => new Promise<void>((done) => requestAnimationFrame(() => setTimeout(done)));

/**
 * Writes in the middle of a record of 300 laboratory results. Counts all that a key sets off: by the clock, timers
 * included, and as the work of the page's thread, the next frame included, which other programs don't lengthen.
 */
export async function benchRecordEditor(): Promise<{ [figure: string]: number }> {
  const site = await editorSite();
  try {
    const html = Array.from({ length: SECTIONS }, (_, at) => result(at + 1)).join("");
    const editor = await site.open("");
    const { page } = editor;
    const loading = await page.evaluate((record) => {
      const { editor: shown } = window.shown;
      const start = performance.now();
      shown.setValue(record, false, "bench");
      const loaded = performance.now() - start;
      const keys: number[] = [];
      // A press and a release, each with the timers that it sets; not the time between the two.
      for (const name of ["keydown", "keyup"]) {
        // Capturing on the window comes before handlers further down. The first timer is therefore
        // set before theirs, and the second, set when it fires, queues up behind those that they
        // set without delay. timeStamp is on the clock of performance.now, so waiting before the
        // handlers counts as well.
        window.addEventListener(
          name,
          ({ type, timeStamp }) =>
            setTimeout(() =>
              setTimeout(() => {
                const took = performance.now() - timeStamp;
                // A release is added to the latest press. Shift+Tab thus makes two entries, and
                // both releases go to that of Tab.
                if (type === "keydown") keys.push(took);
                else keys[keys.length - 1]! += took;
              }),
            ),
          true,
        );
      }
      // Left on the window, as a later evaluate has to fetch the list once all keys were pressed.
      Object.assign(window, { keys });
      shown.focusSection(shown.elEdit.children[150] as HTMLElement, "last");
      return loaded;
    }, html);
    const session = await page.context().newCDPSession(page);
    await session.send("Performance.enable", { timeDomain: "threadTicks" });
    const threadTime = async () => {
      const { metrics } = await session.send("Performance.getMetrics");
      // The metric is in seconds.
      return metrics.find(({ name }) => name === "ThreadTime")!.value * 1000;
    };
    const moves = ["Enter", "Backspace", "Shift+Tab", "Tab", "ArrowUp", "Alt+ArrowDown", "Shift+Tab"];
    const work: number[] = [];
    for (let turn = 0; turn < TURNS; turn++) {
      // 15 characters, 7 moves and Control+Insert: 23 presses a turn, 920 in 40 turns.
      for (const key of [..."kontrola o tri ", ...moves, "Control+Insert"]) {
        const before = await threadTime();
        await page.keyboard.press(key);
        // Without this wait, the layout and painting that a key causes could fall into the next
        // key's figure, or into none.
        await page.evaluate(drawn);
        work.push((await threadTime()) - before);
      }
    }
    const keys = await page.evaluate(() => (window as unknown as { keys: number[] }).keys);
    keys.sort((a, b) => a - b);
    work.sort((a, b) => a - b);
    const round = (ms: number) => Math.round(ms * 10) / 10;
    return {
      sections: SECTIONS,
      "loaded in ms": Math.round(loading),
      keys: keys.length,
      "key handled, half, ms": round(percentile(keys, 0.5)),
      "key handled, 99 of 100, ms": round(percentile(keys, 0.99)),
      "work for a key, half, ms": round(percentile(work, 0.5)),
      "work for a key, 99 of 100, ms": round(percentile(work, 0.99)),
    };
  } finally {
    await site.close();
  }
}
