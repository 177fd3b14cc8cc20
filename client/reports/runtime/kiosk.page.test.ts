/** The way to paper of a browser that prints without its dialog: a real window, and "Save as PDF" as its printer. */
import { type ChildProcess, spawn } from "node:child_process";
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { type BrowserContext, chromium } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { findBrowser } from "../../../modules/shell/browser.ts";
import type { PrintJob } from "../../../shared/types/print.ts";
import { hr, patient, section } from "../../../test/builders.ts";
import { wordsOf } from "../../../test/report-window.ts";
import { buildReportPage } from "../pages.config.ts";

/**
 * Both the browser's profile and its printouts live in here, so one recursive removal at the end
 * clears everything.
 */
const folder = mkdtempSync(join(tmpdir(), "olva-kiosk-"));
const printed = join(folder, "printed");
let screen: ChildProcess;
let context: BrowserContext;

beforeAll(async () => {
  // With `-displayfd 3` the server picks a free display itself and writes its number to descriptor
  // 3, the fourth entry of `stdio`. A fixed number could collide with another server.
  screen = spawn("Xvfb", ["-displayfd", "3", "-screen", "0", "1280x800x24"], {
    stdio: ["ignore", "ignore", "ignore", "pipe"],
  });
  // The number comes with a line end: "7\n" becomes ":7", the form that DISPLAY takes.
  const display = await new Promise<string>((resolve) =>
    screen.stdio[3]?.once("data", (data) => resolve(`:${data}`.trim())),
  );
  const destination = { id: "Save as PDF", origin: "local", account: "", displayName: "Save as PDF" };
  const appState = JSON.stringify({
    version: 2,
    recentDestinations: [destination],
    selectedDestinationId: destination.id,
    // Whoever left this on gets date, title and address into every wide margin.
    isHeaderFooterEnabled: true,
  });
  // The browser reads its preferences when it starts, so they have to be on disk before the
  // launch. `appState` goes in as a string of JSON within the JSON.
  mkdirSync(join(folder, "profile/Default"), { recursive: true });
  mkdirSync(printed);
  writeFileSync(
    join(folder, "profile/Default/Preferences"),
    JSON.stringify({
      printing: { print_preview_sticky_settings: { appState } },
      savefile: { default_directory: printed },
    }),
  );
  // `--kiosk-printing` skips the preview and prints to the destination selected in the
  // preferences. That takes a window with a head, and so the display.
  context = await chromium.launchPersistentContext(join(folder, "profile"), {
    executablePath: findBrowser(),
    headless: false,
    args: ["--kiosk-printing"],
    env: { ...process.env, DISPLAY: display },
  });
});
afterAll(async () => {
  // The browser goes before its display and its folder. The question marks let this run even if
  // `beforeAll` failed halfway.
  await context?.close();
  screen?.kill();
  rmSync(folder, { recursive: true, force: true });
});

/** Opens the window as a user interface in a browser does, and gives the text of each file that was printed. */
async function print(
  job: PrintJob,
  count: number,
  entry?: string,
): Promise<{ files: string[]; questions: string[] }> {
  const script = await buildReportPage(job.src, entry);
  const main = await context.newPage();
  // Waiting starts before the window is opened, as the event could otherwise pass unheard.
  const opened = context.waitForEvent("page");
  await main.evaluate(
    ([job, script]) => {
      const report = window.open("", "print", "width=800,height=600") as Window;
      report.document.write(`<!doctype html><title>Tlač</title><body><script>var qzprint = ${job}</script>`);
      report.document.write(`<script>${script}</script>`);
      report.document.close();
    },
    [JSON.stringify(job), script] as const,
  );
  const questions: string[] = [];
  // Once there is a listener, Playwright leaves dialogs to it: one that is not accepted here would
  // halt the page.
  (await opened).on("dialog", (dialog) => {
    questions.push(dialog.message());
    void dialog.accept();
  });
  // Sorted by time of writing, since the order of the names need not be that of printing.
  const inOrder = () =>
    readdirSync(printed)
      .filter((name) => name.endsWith(".pdf"))
      // One that is still being written has no end yet.
      .filter((name) => /%%EOF\s*$/.test(readFileSync(join(printed, name), "latin1")))
      .sort((a, b) => statSync(join(printed, a)).mtimeMs - statSync(join(printed, b)).mtimeMs);
  // Printing runs on outside the page, so the folder is polled until it holds exactly `count`
  // finished files.
  await expect.poll(() => inOrder().length).toBe(count);
  const files = inOrder().map((name) => {
    const file = join(printed, name);
    const { words } = wordsOf(readFileSync(file));
    // The next call counts from an empty folder again.
    rmSync(file);
    return words.map(({ text }) => text).join(" ");
  });
  return { files, questions };
}

const identity = { name: "MUDr. Lipová", code: "A9", pzs: { name: "Lipa" } };
const drug = (name: string) => section("r", { id: [name, { id: "1" }], instruction: "" });

it("makes of three parts three printouts", async () => {
  const data = { p: patient(), s: hr(drug("Paralen"), drug("Ibalgin"), drug("Kodeín")), autoprint: "x" };
  const { files, questions } = await print(
    { src: "fixture", data },
    3,
    `${import.meta.dirname}/form.fixture.ts`,
  );
  expect(files).toEqual(["Novák: Paralen", "Ibalgin", "Kodeín"]);
  // One question stands between two printouts, so three parts ask twice.
  expect(questions).toEqual(["Vložte ďalší recept", "Vložte ďalší recept"]);
});

it("keeps date, title and address of the browser off the paper", async () => {
  const s = { ...hr(section("s", { s: "a" })), content: "<section>Bolesť</section>" };
  const { files } = await print(
    { src: "opis", data: { p: patient(), u: { identity }, s, autoprint: "x" } },
    1,
  );
  expect(files[0]).toContain("Bolesť");
  // These are the title given to the window in `print`, its address and the page number, which the
  // preferences switch on.
  expect(files[0]).not.toMatch(/Tlač|about:blank|1\/1/);
});
