/*
 * Measures how the page copes with patients who have 2000 past visits: how long the summary's
 * chips take to appear, and how long a key would be held up meanwhile. Requests for visits get a
 * made-up list, and a timer inside the page keeps the longest gap between its runs. Reading that
 * gap also resets it, so a reading just before a phase starts it from zero. After the patients
 * have been opened in turn, a measurement is typed into the last one.
 */
import { content, section, td, vd, vv } from "../../test/builders.ts";
import { openPractice } from "../../test/practice.ts";
import { percentile } from "./tools.ts";

const RECORDS = 2000;
const TURNS = 10;

/** Opens patients who were measured at each of their visits, and writes another measurement. */
export async function benchSummary(): Promise<{ [figure: string]: number }> {
  const practice = await openPractice();
  try {
    const opened = await practice.openWindow();
    const { page } = opened;
    // One visit a day, newest first: `past0` is a day old, `past1999` 2000 days. Only the oldest
    // has the `td` section.
    const past = Array.from({ length: RECORDS }, (_, at) => ({
      id: `past${at}`,
      time: new Date(Date.now() - (at + 1) * 86_400_000).toISOString(),
      state: 1,
      type: "examination",
      data: content(
        section("zfp", { sys: "130", diast: "80", pulse: "70", weight: "80,5", height: "180", bmi: "24,8" }),
        vd("I10"),
        vv("62"),
        ...(at === RECORDS - 1 ? [td("I10")] : []),
      ),
    }));
    // Has to stand before the first patient is opened; whichever patient is asked for, the same
    // list comes back.
    await page.route("**/patients/*/hrs", (route) => route.fulfill({ json: past }));
    await page.evaluate(() => {
      const waits = { longest: 0 };
      let last = performance.now();
      // What a key would have to wait.
      setInterval(() => {
        const now = performance.now();
        // The timer shares the page's thread with the rendering, so a task of 200 ms shows up as a
        // gap of at least that length.
        waits.longest = Math.max(waits.longest, now - last);
        last = now;
      });
      Object.assign(window, { waits });
    });
    const longestWait = () =>
      page.evaluate(() => {
        const { waits } = window as unknown as { waits: { longest: number } };
        const { longest } = waits;
        waits.longest = 0;
        return longest;
      });
    const chips: number[] = [];
    const waits: number[] = [];
    for (const { id } of practice.patients.slice(0, TURNS)) {
      await opened.open(id);
      const start = performance.now();
      // Throws away the gap that built up while the patient was being opened.
      await longestWait();
      await page.locator(".summary .chip", { hasText: "80,5kg" }).waitFor();
      chips.push(performance.now() - start);
      waits.push(await longestWait());
    }
    await opened.type("zfp.").type("150/95").press("Tab");
    // Typing and Tab are over here; the figure covers only the wait until the chip shows the new
    // value.
    await longestWait();
    await page.locator(".summary .chip", { hasText: "150/95" }).waitFor();
    const typing = await longestWait();
    // `percentile` and `at(-1)` rely on ascending order. Of ten times, the half is the one at
    // index 5.
    for (const times of [chips, waits]) times.sort((a, b) => a - b);
    return {
      records: RECORDS,
      "chips after the patient, half, ms": Math.round(percentile(chips, 0.5)),
      "chips after the patient, slowest, ms": Math.round(chips.at(-1)!),
      "longest wait of a key meanwhile, half, ms": Math.round(percentile(waits, 0.5)),
      "longest wait of a key after a measurement, ms": Math.round(typing),
    };
  } finally {
    await practice.close();
  }
}
