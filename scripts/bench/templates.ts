/*
 * Measures how fast the editor's list of templates opens when some templates have conditions that
 * search a long history. It first imports 300 templates through the page's own module, then opens
 * a patient and puts 2000 past records straight into the page's store. Once the page has had time
 * to settle, it presses F4 again and again, timing each opening until a known template is visible.
 * A timer in the page collects the gaps between its runs, the longest of which is reported as
 * well.
 */
import { content, r, td, vd, vv } from "../../test/builders.ts";
import { openPractice } from "../../test/practice.ts";
import { percentile } from "./tools.ts";

const RECORDS = 2000;
const TEMPLATES = 300;
const TURNS = 10;
/** Every tenth template looks through the patient's past. */
const conditions = [
  "sessions|getSections('r')|trans('length') > 5",
  "sessions|getSections('vv')|where('d.period < 30 && sekcia.kod == 60')|trans('length')",
  "vek > 18 && (sessions|getSections('td')|where(\"s.value.id.props.id == 'E11'\")|trans('length'))",
];

/** Opens the editor's list of templates in the record of a patient with a long history. */
export async function benchTemplates(): Promise<{ [figure: string]: number }> {
  const practice = await openPractice();
  try {
    const { id } = practice.patients[0]!;
    const opened = await practice.openWindow();
    const { page } = opened;
    // Templates 0, 10, 20 and so on take the conditions by turns: 0 gets the first, 10 the second,
    // 20 the third, 30 the first again. That makes 30 with a condition, ten of each; the other 270
    // have an empty one.
    const templates = Array.from({ length: TEMPLATES }, (_, at) => ({
      _id: `bench${at}`,
      title: `Vzor ${at}`,
      shortcut: `x${at}`,
      data: content(vd("I10")),
      if: at % 10 ? "" : conditions[(at / 10) % conditions.length],
    }));
    // Passed as a string, so that the browser resolves the path of the import and not Node. The
    // templates travel as JSON within that source, and `evaluate` waits for the promise of the
    // import.
    await page.evaluate(
      `import("/sagas/apis/templates.ts").then(({ default: all }) => all.importVzory(${JSON.stringify(templates)}))`,
    );
    await opened.open(id);
    const data = content(vd("I10"), r("Paralen", "1-0-1"), r("Ibalgin", "1-0-0"), vv("60"), td("I10"));
    await page.evaluate(
      ([patientId, sections, count]) => {
        const { Store, redSessionPartialUpdate } = window.ui;
        // Counts from 1, so that each record lies at least a day back and none falls on the
        // present visit. The ids differ, but all share the same sections.
        for (let at = 1; at <= count; at++) {
          const time = new Date(Date.now() - at * 86_400_000).toISOString();
          const record = { id: `past${at}`, time, state: 1, data: sections };
          // One dispatch for each record, so the store changes 2000 times before the measuring
          // starts.
          Store.instance.dispatch(
            redSessionPartialUpdate({ patientId, sessionId: `past${at}`, data: record }),
          );
        }
      },
      [id, data, RECORDS] as const,
    );
    await page.evaluate(() => {
      const pauses: number[] = [];
      let last = performance.now();
      // What a key would have to wait.
      setInterval(() => {
        const now = performance.now();
        // Every gap is kept here, not just the longest; the maximum is taken at the end.
        pauses.push(now - last);
        last = now;
      });
      Object.assign(window, { pauses });
    });
    // The summary and the index of so many new records are worked out first.
    await page.waitForTimeout(4000);
    const times: number[] = [];
    for (let turn = 0; turn < TURNS; turn++) {
      const start = performance.now();
      await page.keyboard.press("F4");
      // Template 1 has no condition, as 1 % 10 isn't 0.
      await page.locator(".editor-dropdown", { hasText: "x1: Vzor 1" }).waitFor();
      times.push(performance.now() - start);
      // Closes the list after the time was taken, so that closing doesn't count and the next F4
      // opens it anew.
      await page.keyboard.press("Escape");
    }
    const pauses = await page.evaluate(() => (window as unknown as { pauses: number[] }).pauses);
    times.sort((a, b) => a - b);
    return {
      records: RECORDS,
      templates: TEMPLATES,
      "list opens, half, ms": Math.round(percentile(times, 0.5)),
      "list opens, slowest, ms": Math.round(times.at(-1)!),
      "longest wait of a key, ms": Math.round(Math.max(...pauses)),
    };
  } finally {
    await practice.close();
  }
}
