/**
 * Keys in the patient page of the demo practice, as it is built: how long until their picture stands, and how much the
 * page works for it. `OLVA_BEFORE=/path/to/another/tree npm run bench typing` types by turns into the page of that tree
 * as well, so that both meet the same load of the machine.
 */
import type { CDPSession, Page } from "playwright-core";
import { preview } from "vite";
import {
  content,
  type DemoSection,
  diagnosis,
  drug,
  lab,
  measurements,
  note,
  procedure,
} from "../../demo/records.ts";
import type { MainWindow } from "../../shared/types/print.ts";
import { openContext } from "../../test/browser.ts";
import { logIn } from "../../test/login.ts";
import { openPractice, type Practice } from "../../test/practice.ts";
import { doctor } from "../looks/place.ts";
import { percentile } from "./tools.ts";

declare const qzOpenDocById: MainWindow["qzOpenDocById"];
declare global {
  /** How long the last key waited for its picture. */
  var drawn: Promise<number>;
}

const TURNS = 20;
const own = `${import.meta.dirname}/../..`;
const firstText = '.session section[data-type="s"] [data-name="s"]';

const finding = note("s", "Od včera kašeľ a teplota do 38,4 °C, dýcha sa mu ťažko, v noci nespal.");
const visit: DemoSection[] = [
  finding,
  note("o", "Hrdlo zarudnuté, dýchanie vpravo dole oslabené s ojedinelými chrôpkami."),
  measurements({ sys: "135", diast: "85", puls: "92", weight: "82,5", height: "178" }),
  diagnosis("J18.9", "Nešpecifikovaná pneumónia"),
  drug("0001", "Perindopril 5 mg tbl 90", "1-0-0"),
  drug("0003", "Azitromycín 500 mg tbl 3", "1-0-0, tableta(y) denne perorálne, po dobu 3 dní"),
  procedure("62", "Cielené vyšetrenie"),
];
const results = Array.from({ length: 300 }, (_, at) =>
  lab("GLU", `Parameter ${at}`, String(at / 10), new Date(), at % 5 ? "" : "H"),
);

const writing = [
  ..."kontrola o tri dni ",
  ...["Enter", "x", "Backspace", "Backspace", "Tab", "Tab", "Shift+Tab", "Shift+Tab"],
  ...["Alt+ArrowDown", "Alt+ArrowUp", "ArrowUp", "ArrowDown", "End"],
];
const reading = [
  ...["ArrowDown", "ArrowDown", "Enter", "ArrowDown", "ArrowDown", "Enter", "ArrowDown", "PageDown"],
  ...["Enter", "ArrowUp", "PageUp", "Alt+ArrowDown", "ArrowUp", "ArrowUp"],
];

interface Text {
  mode: "session" | "history";
  open?: DemoSection[];
  closed?: DemoSection[][];
  keys: readonly string[];
}
const texts: { [name: string]: Text } = {
  "bare text": { mode: "session", open: [finding], keys: writing },
  "seven sections": { mode: "session", open: visit, keys: writing },
  "300 results": {
    mode: "session",
    open: [...results.slice(0, 150), ...visit, ...results.slice(150)],
    keys: writing,
  },
  history: {
    mode: "history",
    closed: Array.from({ length: 60 }, (_, at) => (at === 3 ? [...visit, ...results] : visit)),
    keys: reading,
  },
};

/** What one key took: by the clock until its picture stood, and as the work of the page's thread. */
interface Key {
  picture: number;
  work: number;
}

/** The page of one tree. */
class Rival {
  readonly page: Page;
  readonly #session: CDPSession;

  constructor(page: Page, session: CDPSession) {
    this.page = page;
    this.#session = session;
  }

  async #threadTime(): Promise<number> {
    const { metrics } = await this.#session.send("Performance.getMetrics");
    return metrics.find(({ name }) => name === "ThreadTime")!.value * 1000;
  }

  async press(keys: readonly string[]): Promise<Key[]> {
    const taken: Key[] = [];
    for (const key of keys) {
      const before = await this.#threadTime();
      await this.page.keyboard.press(key);
      const picture = await this.page.evaluate(() => drawn);
      taken.push({ picture, work: (await this.#threadTime()) - before });
    }
    return taken;
  }

  /** Behind the first text of the record, wherever the last turn has ended. */
  async placeCaret(): Promise<void> {
    await this.page.locator(firstText).click();
    await this.page.evaluate((selector) => {
      const selection = getSelection()!;
      selection.selectAllChildren(document.querySelector(selector)!);
      selection.collapseToEnd();
    }, firstText);
    // Fields change a moment after a click.
    await this.page.waitForTimeout(500);
  }
}

async function openRival(practice: Practice, tree: string) {
  // Older trees know how to build themselves, too.
  const { buildInterface } = (await import(`${tree}/scripts/prepare.mjs`)) as { buildInterface(): void };
  buildInterface();
  const site = await preview({
    configFile: false,
    root: tree,
    logLevel: "silent",
    build: { outDir: "dist/ui" },
    preview: {
      host: "127.0.0.1",
      port: 0,
      proxy: {
        "/api": practice.server.url,
        "/realtime": { target: practice.server.url.replace(/^http/, "ws"), ws: true },
      },
    },
  });
  const page = await (
    await openContext(practice.browser, { viewport: { width: 1366, height: 768 } })
  ).newPage();
  // From the press to the end of the frame that shows what it did.
  await page.addInitScript(() => {
    window.addEventListener(
      "keydown",
      ({ timeStamp }) => {
        window.drawn = new Promise((done) => {
          requestAnimationFrame(() => {
            const { port1, port2 } = new MessageChannel();
            port1.onmessage = () => done(performance.now() - timeStamp);
            port2.postMessage(undefined);
          });
        });
      },
      true,
    );
  });
  await page.goto(site.resolvedUrls!.local[0]!);
  await logIn(page);
  const session = await page.context().newCDPSession(page);
  await session.send("Performance.enable", { timeDomain: "threadTicks" });
  return { rival: new Rival(page, session), close: () => site.close() };
}

/** A patient with these records, in front of the doctor. */
async function show(practice: Practice, { page }: Rival, patientId: string, text: Text): Promise<void> {
  const write = (sections: DemoSection[], state: number, at: number) =>
    practice.call("POST", `/patients/${patientId}/hrs`, {
      ownerId: doctor,
      u: "doktor",
      time: new Date(Date.now() - at * 86_400_000 - 60_000).toISOString(),
      type: "examination",
      state,
      data: content(sections),
    });
  for (const [at, sections] of (text.closed ?? []).entries()) await write(sections, 1, at + 1);
  if (text.open) await write(text.open, 0, 0);
  await page.evaluate(([id, mode]) => qzOpenDocById(id, mode), [patientId, text.mode] as const);
  await page.locator(text.mode === "session" ? ".session .dekurz:focus" : ".history-header:focus").waitFor();
  // What opening a patient sets off has ended.
  await page.waitForTimeout(3000);
}

function figuresOf(turns: readonly Key[][]): { [figure: string]: number } {
  const sorted = (times: number[]) => times.sort((a, b) => a - b);
  const keys = turns.flat();
  const pictures = sorted(keys.map(({ picture }) => picture));
  const work = sorted(keys.map((key) => key.work));
  const wholeTurns = sorted(turns.map((turn) => turn.reduce((sum, key) => sum + key.work, 0)));
  return {
    "picture, half, ms": percentile(pictures, 0.5),
    "picture, 99 of 100": percentile(pictures, 0.99),
    "work, half, ms": percentile(work, 0.5),
    "work, 99 of 100": percentile(work, 0.99),
    "work for a turn, half": percentile(wholeTurns, 0.5),
  };
}

/** Each figure, and how many times that of the other tree it is. */
export async function benchTyping(): Promise<{ [text: string]: { [figure: string]: string } }> {
  const trees = [own, ...[process.env["OLVA_BEFORE"] ?? []].flat()];
  // A picture comes when it is ready, not with the next beat of a screen.
  const practice = await openPractice({ browserArgs: ["--disable-frame-rate-limit", "--disable-gpu-vsync"] });
  const opened: Awaited<ReturnType<typeof openRival>>[] = [];
  try {
    for (const tree of trees) opened.push(await openRival(practice, tree));
    const patients = practice.patients.map(({ id }) => id);
    const rows: { [text: string]: { [figure: string]: string } } = {};
    for (const [name, text] of Object.entries(texts)) {
      const runs = opened.map(({ rival }) => ({ rival, turns: [] as Key[][] }));
      for (const { rival } of runs) await show(practice, rival, patients.shift()!, text);
      // The first turn only warms up.
      for (let turn = 0; turn <= TURNS; turn++) {
        for (const { rival, turns } of turn % 2 ? runs : runs.toReversed()) {
          if (text.mode === "session") await rival.placeCaret();
          const taken = await rival.press(text.keys);
          if (turn > 0) turns.push(taken);
        }
      }
      const [now, before] = runs.map(({ turns }) => figuresOf(turns));
      rows[name] = Object.fromEntries(
        Object.entries(now!).map(([figure, value]) => {
          const ratio = before ? ` (${(value / before[figure]!).toFixed(2)}×)` : "";
          return [figure, value.toFixed(1) + ratio];
        }),
      );
    }
    return rows;
  } finally {
    for (const { close } of opened) await close();
    await practice.close();
  }
}
