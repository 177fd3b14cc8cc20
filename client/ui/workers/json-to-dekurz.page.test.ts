/*
 * Tests in a real browser how records are rendered in a worker: tasks go out through the helpers,
 * and replies come back to registered listeners. The first two tests share one page; the second
 * feeds in replies by hand, so it checks the listeners without the worker. The last opens a page
 * of its own, because it replaces `Worker` and the clock before anything loads.
 */
import type { Browser, Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { openBrowser } from "../../../test/browser.ts";
import { content, r, section } from "../../../test/builders.ts";
import { type PageSite, servePage } from "../../../test/page-site.ts";
import type { RenderReply } from "./render-task.ts";

let site: PageSite;
let browser: Browser;
let page: Page;
/**
 * Types alone. The values exist as globals of the served pages, so they can be used only inside
 * `evaluate`.
 */
declare const helpers: typeof import("../libs/worker-helpers.ts");
declare const prints: typeof import("../prints/run/render-records.ts");

beforeAll(async () => {
  [site, browser] = await Promise.all([
    servePage(`${import.meta.dirname}/../libs/worker-helpers.ts`, "helpers"),
    openBrowser(),
  ]);
  page = await browser.newPage();
  await page.goto(site.url);
});
afterAll(async () => {
  await browser?.close();
  site?.close();
});

/** Sends all tasks and waits until `count` replies have come, in the order in which they came. */
const render = (tasks: [type: string, data: object][], count: number): Promise<RenderReply[]> =>
  page.evaluate(
    async ({ tasks, count }) => {
      const replies: RenderReply[] = [];
      await new Promise<void>((resolve) => {
        // `push` returns the new length, so a count of 4 resolves with the fourth reply. With
        // fewer replies the promise stays open and the test runs into its time limit.
        helpers.addResponseListener("test", (reply) => {
          if (replies.push(reply) === count) resolve();
        });
        for (const [type, data] of tasks) helpers.dispatchTask(type, data);
      });
      return replies;
    },
    { tasks, count },
  );

/**
 * The types of the rendered parts, in the order of the markup.
 */
const codes = ({ res }: RenderReply) => [...res.matchAll(/data-type="([^"]+)"/g)].map((match) => match[1]);

it("renders records beside the page, in order, each with the catalogue of its kind", async () => {
  const mixed = content(section("t", { t: "a" }), section("doklad"), r("Paralen"));
  // Seven tasks, four replies: the first two and the broken one must yield none. A reply from one
  // of them would take a place among the four and upset the comparison. Empty or absent `json` is
  // still answered, with no parts in it.
  const replies = await render(
    [
      ["init", {}],
      ["", { json: mixed }],
      ["json2html", { refId: "1", rep: true, type: "default", json: mixed }],
      ["json2html", { refId: "2", type: "accounting-document", json: mixed }],
      ["json2html", { refId: "broken", json: { t: 5 } }],
      ["json2html", { refId: "3", json: {} }],
      ["json2html", { refId: "4" }],
    ],
    4,
  );
  expect(replies.map(({ _type, refId, rep, type }) => [_type, refId, rep, type])).toEqual([
    ["json2html", "1", true, "default"],
    ["json2html", "2", undefined, "accounting-document"],
    ["json2html", "3", undefined, undefined],
    ["json2html", "4", undefined, undefined],
  ]);
  // The same content gives different parts: "default" passes over `doklad`, "accounting-document"
  // passes over the medicine.
  expect(replies.map(codes)).toEqual([["t", "r"], ["t", "doklad"], [], []]);
  // The default of a field that was never stored is no part of the record.
  expect(replies[0]!.res).not.toContain(">30<");
});

it("hands replies to all listeners, each as long as it is registered", async () => {
  const heard = await page.evaluate(() => {
    const heard: string[] = [];
    const remove = helpers.addResponseListener("a", (reply) => heard.push(`a${reply.refId}`));
    helpers.addResponseListener("b", (reply) => heard.push(`b${reply.refId}`));
    helpers.emulateTaskResponse("json2html", { refId: "1", res: "" });
    // Registering "a" again replaces its listener and keeps its place before "b", hence "A2" and
    // no "a2". The first `remove` then takes away the replacement too, and the third reply is
    // heard by "b" alone.
    helpers.addResponseListener("a", (reply) => heard.push(`A${reply.refId}`));
    helpers.emulateTaskResponse("json2html", { refId: "2", res: "" });
    remove();
    helpers.emulateTaskResponse("json2html", { refId: "3", res: "" });
    return heard;
  });
  expect(heard).toEqual(["a1", "b1", "A2", "b2", "b3"]);
});

it("tells a print that the worker has died, and gives the next one another", async () => {
  const printing = await servePage(`${import.meta.dirname}/../prints/run/render-records.ts`, "prints");
  const page = await browser.newPage();
  await page.clock.install();
  await page.addInitScript(() => {
    // Used up by the first worker, which closes itself at once and never answers. After that `pop`
    // gives undefined, and the next worker gets its real address.
    const workers = ["data:text/javascript,close()"];
    const { Worker } = window;
    window.Worker = class extends Worker {
      constructor(address: URL, options: WorkerOptions) {
        super(workers.pop() ?? address, options);
      }
    };
  });
  await page.goto(printing.url);
  // A rejection is turned into its message, so both outcomes come back from the page as plain
  // values.
  const print = () =>
    page.evaluate((data) => prints.renderRecords([{ data }]).catch(({ message }) => message), {
      ...content(section("t", { t: "Diéta" })),
    });
  const first = print();
  let isWaiting = true;
  void first.finally(() => {
    isWaiting = false;
  });
  // A dead worker reports nothing, so the print ends only when time has passed. Each round moves
  // the page's clock by 6 seconds but takes a fifth of a second here.
  while (isWaiting) {
    await new Promise((resolve) => setTimeout(resolve, 200));
    await page.clock.fastForward(6000);
  }
  expect(await first).toBe("Obsah dekurzu sa nepodarilo pripraviť na tlač.");
  // The failed print must not leave the dead worker in use: this one succeeds on the same page.
  expect((await print())[0]).toContain("Diéta");
  await page.close();
  printing.close();
});
