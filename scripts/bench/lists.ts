/*
 * Measures how long a report window with a long list blocks the thread of the window that opened
 * it. For each list, benchLists loads the script and builds the data once, then runs standstill in
 * turn without and with the script, all in one page. standstill opens a popup, writes the report
 * into it and returns the longest gap between the ticks of a timer. Medians of both series are
 * returned, so that the cost of any fresh window can be told from that of drawing.
 */
import type { Page } from "playwright-core";
import type { ListedPatient, ListedVisit, VisitOptions } from "../../shared/types/print-lists.ts";
import { openBrowser, openContext } from "../../test/browser.ts";
import { hr, patient, section, vd, vv } from "../../test/builders.ts";
import { reportScript } from "../../test/report-window.ts";
import { percentile } from "./tools.ts";

const TURNS = 3;
const PATIENTS = 30_000;
const VISITS = 5000;

/** A report window works in the main window's thread: the longest time in which that could do nothing, in milliseconds. */
async function standstill(page: Page, script: string, data: object): Promise<number> {
  return page.evaluate(
    async ([code, text]) => {
      const opened = window.open("", "_blank", "popup,width=1000,height=800") as
        | (Window & { JSON: JSON; qzprintData?: unknown })
        | null;
      if (!opened) throw new Error("the browser opened no window");
      // The popup's own JSON makes the objects, so its script gets arrays and objects of its own
      // realm. The clock starts after this line: parsing is not counted.
      opened.qzprintData = opened.JSON.parse(text as string);
      let [last, longest] = [performance.now(), 0];
      // The timer can't fire while the thread is busy, so a block shows as a gap. With ticks at 0,
      // 4, 254 and 258 ms, the longest is 250.
      const timer = setInterval(() => {
        const now = performance.now();
        longest = Math.max(longest, now - last);
        last = now;
      }, 4);
      opened.document.write(
        `<!doctype html><body><script>var qzprint = { src: "x", data: qzprintData };</script><script>${code}</script>`,
      );
      opened.document.close();
      // Without a script no .list would ever appear, so the wait is skipped.
      while (code && !opened.document.querySelector(".list")) await new Promise((go) => setTimeout(go, 20));
      await new Promise((go) => opened.requestAnimationFrame(() => opened.requestAnimationFrame(go)));
      // A block is noticed at the next tick: clearing the timer at once could lose the last one.
      await new Promise((go) => setTimeout(go, 200));
      clearInterval(timer);
      opened.close();
      return longest;
    },
    [script, JSON.stringify(data)] as const,
  );
}

const day = "2026-03-12";
const lists: { [name: string]: { src: string; data: () => object } } = {
  "30 000 patients": {
    src: "zoznam-pacientov",
    data: () => ({
      patients: Array.from(
        { length: PATIENTS },
        (_, index): ListedPatient => ({
          ...patient({ lastName: `Novák ${index}` }),
          address: "Lipová 4",
          city: "Zvolen",
          telephone: "0900 123 456",
          _lastHr: day,
        }),
      ),
    }),
  },
  "5000 checked visits": {
    src: "prehlad",
    data: () => ({
      hrs: Array.from(
        { length: VISITS },
        (_, index): ListedVisit => ({
          ...hr(vd("I10"), vv("62", { propCena: 8.4 }, 1), section("od", { od: "Kontrola tlaku" })),
          _id: String(index),
          time: new Date(Date.parse(day) + index * 60_000).toISOString(),
          _patient: patient(),
        }),
      ),
      _options: {
        examinedFrom: day,
        examinedUntil: day,
        billTo: null,
        patientId: null,
        filterSections: ["od"],
        show: ["vd", "vv"],
        check: 1,
      } satisfies VisitOptions,
    }),
  },
};

/** How long the main window stands still for long lists, beside windows that get the same data and draw nothing. */
export async function benchLists(): Promise<{ [figure: string]: number }> {
  const browser = await openBrowser();
  try {
    const page = await (await openContext(browser)).newPage();
    const figures: { [figure: string]: number } = {};
    for (const [name, { src, data }] of Object.entries(lists)) {
      // A closing script tag within the code would end the inline element that standstill writes;
      // with the backslash, a JavaScript string still means the same.
      const script = (await reportScript(src)).replaceAll("</script", "<\\/script");
      const job = data();
      const times: { drawn: number[]; empty: number[] } = { drawn: [], empty: [] };
      for (let turn = 0; turn < TURNS; turn++) {
        times.empty.push(await standstill(page, "", job));
        times.drawn.push(await standstill(page, script, job));
      }
      // Sorts in place and by number, as the default order would put 1000 before 90.
      const middle = (list: number[]) =>
        Math.round(
          percentile(
            list.sort((a, b) => a - b),
            0.5,
          ),
        );
      figures[`${name}, drawn (ms)`] = middle(times.drawn);
      figures[`${name}, not drawn (ms)`] = middle(times.empty);
    }
    return figures;
  } finally {
    await browser.close();
  }
}
