/** The desktop on a system that has no programs for its questions, nor for its printers. */
import { readdirSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { filledVisit, printJob } from "../../client/ui/dev/form-jobs.ts";
import type { MainWindow } from "../../shared/types/print.ts";
import { hr, vd, vv } from "../../test/builders.ts";
import { startPrinter, type TestPrinter } from "../../test/cups.ts";
import { type DesktopHost, startDesktop } from "../../test/desktop-host.ts";
import { logIn } from "../../test/login.ts";
import { wordsOf } from "../../test/report-window.ts";
import { type Screen, startScreen } from "../../test/screen.ts";
import { type ServerProcess, startServerProcess } from "../../test/server-process.ts";

/**
 * This function and the next exist only in the main window's page. The callbacks given to
 * main.evaluate call them there; the declarations merely give them types here.
 */
declare const qzMsgPrint2Ui: MainWindow["qzMsgPrint2Ui"];
declare const qzOpenPrintWindow: MainWindow["qzOpenPrintWindow"];

let server: ServerProcess;
let screen: Screen;
let printer: TestPrinter;
let desktop: DesktopHost;
let main: Page;

beforeAll(async () => {
  [server, screen, printer] = await Promise.all([
    startServerProcess(),
    startScreen(),
    startPrinter("Kancelaria"),
  ]);
  // It starts after the other three, since it needs the server's address and the environments of
  // the screen and the printer.
  desktop = await startDesktop({
    server: `${server.url}/`,
    env: { ...screen.env, ...printer.env },
    missing: ["zenity", "lp", "lpstat"],
  });
  main = await desktop.page(server.url);
  await logIn(main);
});
afterAll(async () => {
  // Each may be undefined when beforeAll failed halfway. The desktop stops first because it uses
  // the other three.
  await desktop?.stop();
  await Promise.all([printer?.stop(), screen?.stop(), server?.remove()]);
});

/** LOOK=folder keeps pictures. */
const look = (name: string) => {
  const folder = process.env["LOOK"];
  if (folder) screen.run("scrot", "-o", join(folder, `${name}.png`));
};
/**
 * The keys go to whatever has the focus on the screen, not to a chosen page. So each step below
 * waits for the right window or field before it presses anything.
 */
const press = (...keys: string[]) => screen.run("xdotool", "key", ...keys);
const activeWindow = () => screen.run("xdotool", "getactivewindow", "getwindowname").trim();

it("puts the files of a closed month into a folder that the doctor makes for them", async () => {
  const now = new Date();
  // The middle of last month, at nine. In January the month becomes -1, which Date turns into
  // December of the year before: in January 2026 obdobie is 2025/12.
  const time = new Date(now.getFullYear(), now.getMonth() - 1, 15, 9);
  const obdobie = `${time.getFullYear()}/${String(time.getMonth() + 1).padStart(2, "0")}`;
  const doctor = await server.openWindow("doktor");
  const [patient] = await doctor.call("GET", "/patients?filter[where][billTo]=25");
  const { id: patientId, code, billTo } = patient;
  // The built record gives up its id, and the fields of visit are spread after it below, so they
  // win where both have a value.
  const { id: _, ...record } = hr(vd("Z00.0"), vv("160", {}, 1));
  const visit = { patientId, code, billTo, time, type: "session", state: 1, ownerId: doctor.user.ci };
  await doctor.call("POST", "/hrs", { ...record, ...visit });
  // The context has to exist before the main window is asked to close it under the same contextId.
  await doctor.call("POST", "/months/makeContext", { contextId: "auto", refDate: time });
  await main.evaluate((closing) => qzMsgPrint2Ui("SAGA_UZAVIERKA_FINALIZE", closing), {
    contextId: "auto",
    obdobie,
    closeReporting: true,
    serveBundle: true,
  });

  const title = "Vyberte adresár kam sa uložia výsledky";
  await expect.poll(activeWindow).toBe(title);
  const question = await desktop.page(title);
  await question.locator("[name=folders]:focus").waitFor();
  look("folder");
  // Opens the inner dialog that asks for the new folder's name; typing has to wait until its input
  // has the focus.
  press("alt+n");
  await question.locator("dialog input:focus").waitFor();
  press("d", "a", "v", "k", "y", "Return");
  const folder = join(desktop.home, "davky");
  // The field shows the new folder once it has been made and chosen. Only then may the second
  // Return confirm the whole question, else it could come too early.
  await expect.poll(() => question.getByLabel("Adresár", { exact: true }).inputValue()).toBe(folder);
  press("Return");
  const files = () => readdirSync(folder, { recursive: true, encoding: "utf8" }).join("\n");
  // The listing has one path per line, so the m flag lets $ match at the end of each. The folder
  // 25 bears the number of the patient's billTo.
  await expect.poll(files).toMatch(/\/25\/davka-.*\.001$/m);
  await expect.poll(files).toMatch(/\/fa-.*\.pdf$/m);
});

it("prints with the browser's dialog, one paper after the other", async () => {
  printer.describe("Kancelaria");
  const patient = { code: "7001011234", firstName: "Milan", lastName: "Breza", billTo: "25" };
  const visit = filledVisit(patient, new Date(2026, 3, 15, 9));
  // A second confirmation would be asked about first: the paper has room for one.
  visit.data?.pot?.splice(1);
  const jobs = ["potvrdenie", "informovany-suhlas-jednoduchy"].map((src) => ({
    ...printJob(src, {}, patient, visit, { autoprint: 1 }),
    autoPrint: true,
  }));
  // While Playwright looks on, no page shows that dialog.
  await main.evaluate((jobs) => {
    // The delay lets evaluate return and leaves a second to disconnect before the windows open.
    // Both jobs are sent at once, so the second report has to wait until the first has been
    // printed.
    setTimeout(() => jobs.map((job) => qzOpenPrintWindow(job)), 1000);
  }, jobs);
  await desktop.browser.close();
  const papers = () => {
    // Its button is ready when the preview is.
    press("Return");
    return printer.printed.map((pdf) =>
      wordsOf(pdf)
        .words.map(({ text }) => text)
        .join(" "),
    );
  };
  // Each try presses Return again, so one round a second confirms whichever preview is ready by
  // then. The comparison wants exactly two papers in the order of the jobs: a lost, doubled or
  // swapped one fails.
  await expect
    .poll(papers, { interval: 1000 })
    .toEqual([
      expect.stringContaining("Breza Milan"),
      expect.stringContaining("Dolu podpísaný(á) Milan Breza"),
    ]);
});
