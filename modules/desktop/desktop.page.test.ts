/** The desktop as a workstation has it: real windows, a real printer, the pages of a real data server. */
import { existsSync, mkdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { filledVisit, printJob } from "../../client/ui/dev/form-jobs.ts";
import type { DesktopBridge } from "../../shared/types/desktop.ts";
import type { MainWindow } from "../../shared/types/print.ts";
import { startPrinter, type TestPrinter } from "../../test/cups.ts";
import { type DesktopHost, type Dialog, newHome, startDesktop } from "../../test/desktop-host.ts";
import { logIn } from "../../test/login.ts";
import { wordsOf } from "../../test/report-window.ts";
import { type Screen, startScreen } from "../../test/screen.ts";
import { type ServerProcess, startServerProcess } from "../../test/server-process.ts";

/**
 * These names exist in the page, not in this process. A function given to `evaluate` runs there,
 * so it can use them, but whatever it needs from the test must be passed as its argument.
 */
declare const olvaDesktop: DesktopBridge;
declare const qzOpenPrintWindow: MainWindow["qzOpenPrintWindow"];
declare const qzSaveToDisk: MainWindow["qzSaveToDisk"];

/**
 * One desktop serves all the tests in their order. A window, dialog or paper left over would be
 * counted by the next one, which is why they wait until just the main window is left.
 */
let server: ServerProcess;
let screen: Screen;
let printer: TestPrinter;
let desktop: DesktopHost;
let main: Page;
const home = await newHome();
/**
 * The screen and the printer exist only once `beforeAll` has started them, so their variables are
 * read at the call.
 */
const start = (options: { server?: string }) =>
  startDesktop({
    ...options,
    home,
    env: { ...screen.env, ...printer.env, OLVA_DOCUMENTS_PATH: join(home, "pacienti") },
  });

beforeAll(async () => {
  [server, screen, printer] = await Promise.all([
    startServerProcess(),
    startScreen(),
    startPrinter("Kancelaria", "Recepty"),
  ]);
  // Comes after the other three: it needs the server's address and the environment of screen and
  // printer.
  desktop = await start({ server: `${server.url}/` });
  main = await desktop.page(server.url);
  await logIn(main);
});
// Where the start failed midway some of these are undefined. The desktop stops first, since it
// uses the others.
afterAll(async () => {
  await desktop?.stop();
  await Promise.all([printer?.stop(), screen?.stop(), server?.remove()]);
});

const activeWindow = () => screen.run("xdotool", "getactivewindow", "getwindowname").trim();

it("opens the interface of the server used last, and a second start brings it to the front", async () => {
  expect(await main.evaluate(() => olvaDesktop.sendSync("documents-is-active"))).toBe(true);
  // Minimized first, so that coming to the front is a change that can be seen. The second process
  // hands over to the first and ends with 0.
  screen.run("xdotool", "getactivewindow", "windowminimize");
  expect(await desktop.startAgain()).toBe(0);
  await expect.poll(activeWindow).toBe(await main.title());
});

const patient = { code: "7001011234", firstName: "Milan", lastName: "Breza", billTo: "25" };
/**
 * Months count from 0: this is 15 April 2026, nine o'clock.
 */
const visit = filledVisit(patient, new Date(2026, 3, 15, 9));
// A second confirmation would be asked about first: the paper has room for one.
visit.data?.pot?.splice(1);
/**
 * `options` come last, so a test can add to the job or replace the printer's profile and
 * `autoprint`.
 */
const print = (src: string, printerId: string, options = {}) =>
  main.evaluate((job) => qzOpenPrintWindow(job), {
    ...printJob(src, {}, patient, visit, { printerProfile: { printerId }, autoprint: 1, ...options }),
    autoPrint: true,
  });
/** The window may be gone before the key is up again. */
const leave = (page: Page) => page.keyboard.press("Escape").catch(() => {});
/**
 * Counts the main window too: 1 means that every report has closed.
 */
const windows = () => desktop.browser.contexts()[0]?.pages().length;
/** What has come out of the printer, as its texts. */
const papers = () =>
  printer.printed.map((pdf) =>
    wordsOf(pdf)
      .words.map(({ text }) => text)
      .join(" "),
  );

it("prints without a dialog on the named printer, and says so when it has gone", async () => {
  await print("potvrdenie", "Recepty");
  await expect.poll(papers).toEqual([expect.stringContaining("Breza Milan")]);
  await expect.poll(windows).toBe(1);

  await print("potvrdenie", "Stara tlaciaren");
  const { options, answer } = await desktop.dialog();
  // The message lists the printers that there are, one to a line; the `s` flag lets `.*` run
  // across the line breaks.
  expect(options.join("\n")).toMatch(/Tlač nebola úspešná.*"Kancelaria"\n"Recepty"/s);
  answer("yes");
  // Still the paper from the first print: the job was not sent to some other printer instead.
  expect(printer.printed).toHaveLength(1);
  // The window is still there, and so is its menu.
  await leave(await desktop.page("Tlač"));
  await expect.poll(windows).toBe(1);
});

it("prints two papers that follow each other at once", async () => {
  // Forgets the papers of earlier tests, so that the lists and counts below start from nothing.
  printer.printed.length = 0;
  await print("potvrdenie", "Recepty");
  await print("informovany-suhlas-jednoduchy", "Recepty");
  await expect
    .poll(papers)
    .toEqual([
      expect.stringContaining("Breza Milan"),
      expect.stringContaining("Dolu podpísaný(á) Milan Breza"),
    ]);
  await expect.poll(windows).toBe(1);
});

it("prints one paper though the key was pressed once more while the print system took its time", async () => {
  printer.printed.length = 0;
  const slow = join(home, "bin/lp");
  // A slow `lp` that stands before the real one in PATH. It drops the first entry of PATH before
  // it calls `lp`, or it would find itself again without end.
  writeFileSync(slow, `#!/bin/sh\nsleep 1\nPATH=\${PATH#*:} exec lp "$@"\n`, { mode: 0o755 });
  await main.evaluate(() => qzOpenPrintWindow({ body: "<p>Nález" }, { title: "Nález" }));
  const report = await desktop.page("Nález");
  await report.keyboard.press("Control+p");
  // Well within the second that the script sleeps, so the next key press meets a print that is
  // still under way.
  await main.waitForTimeout(400);
  await report.keyboard.press("Control+p");
  await expect.poll(windows).toBe(1);
  // A second job would also sleep for a second before its paper came out. This wait outlasts it,
  // so a paper too many would be seen.
  await main.waitForTimeout(1500);
  expect(papers()).toEqual(["Nález"]);
  // The tests that follow print with the usual `lp` again.
  rmSync(slow);
});

it("opens a spreadsheet of this computer", async () => {
  const open = (file: string) =>
    main.evaluate((job) => qzOpenPrintWindow(job), {
      src: "grid-view",
      api: "file",
      role: "viewer",
      file,
    } as const);
  writeFileSync(join(home, "pacienti.csv"), "RČ;Meno\n0102031234;Eva\n");
  await open(join(home, "pacienti.csv"));
  const viewer = await desktop.page("Prehliadať");
  await viewer.locator(".grid:focus").waitFor();
  // The 1 is the row's number. The leading zero of the second field must survive, so the cell has
  // to be taken as text and not as a number.
  expect(await viewer.locator(".grid-row").innerText()).toBe("1\n0102031234\nEva");
  await leave(viewer);
  await expect.poll(windows).toBe(1);
});

it("prints in parts with a question between them, and no more when it is declined", async () => {
  printer.printed.length = 0;
  await print("recept", "Recepty");
  const first = await desktop.dialog();
  expect(first.options.join()).toContain("Obrátte");
  // The question may appear before the paper is out, so the count is waited for and not read at
  // once.
  await expect.poll(() => printer.printed.length).toBe(1);
  first.answer("yes");
  const second = await desktop.dialog();
  await expect.poll(() => printer.printed.length).toBe(2);
  // No answer means declined: the count stays at two and the window closes.
  second.answer();
  await expect.poll(windows).toBe(1);
  expect(printer.printed).toHaveLength(2);
});

it("takes no answer about a print that another one has replaced", async () => {
  printer.printed.length = 0;
  await print("recept", "Recepty");
  const former = await desktop.dialog();
  await print("recept", "Recepty");
  const second = await desktop.dialog();
  // The first part of each of the two prints.
  await expect.poll(() => printer.printed.length).toBe(2);
  // Were this taken for the second print, its next part would come out as a third paper. The
  // second's wait gives it time to appear.
  former.answer("yes");
  await main.waitForTimeout(1000);
  second.answer();
  await expect.poll(windows).toBe(1);
  expect(printer.printed).toHaveLength(2);
});

it("prints a card while its page stands still, and tells where it ended though another print follows", async () => {
  printer.printed.length = 0;
  await main.evaluate(() => {
    // Listens before anything is printed and leaves what it hears in the page's dataset, where a
    // later `evaluate` can read it.
    olvaDesktop.on("qzMsgPrint2Ui", (told) => {
      document.body.dataset["told"] = JSON.stringify(told);
    });
  });
  const { code } = patient;
  await print("zaznam-vysetrenia", "Recepty", {
    posTop: 0,
    fontSize: 10,
    sessions: [visit],
    patientCode: code,
  });
  // Sent without waiting for the card, whose message must arrive all the same.
  await print("potvrdenie", "Recepty");
  // A second browser starts for it.
  await expect
    .poll(papers)
    .toEqual([expect.stringContaining("Breza"), expect.stringContaining("Breza Milan")]);
  expect(await main.evaluate(() => document.body.dataset["told"])).toMatch(/zaznam-vysetrenia.*posTop/);
  await expect.poll(windows).toBe(1);
});

/**
 * Finds the value of an option of the form `--name=value`, or undefined when it is not there. The
 * 3 stands for the two dashes and the equals sign: for `text`, `--text=Hotovo` is cut after 7
 * characters and leaves `Hotovo`.
 */
const optionOf = ({ options }: Dialog, name: string) =>
  options.find((option) => option.startsWith(`--${name}=`))?.slice(name.length + 3);

it("opens several invoices at once, and keeps each as a PDF under its own name", async () => {
  await main.evaluate(() => {
    for (const number of [1, 2])
      qzOpenPrintWindow({ body: `<p>Faktúra ${number}` }, { title: `fa-2026/${number}.pdf` });
  });
  // The main window and the two invoices.
  await expect.poll(windows).toBe(3);
  for (const number of [1, 2]) {
    const invoice = await desktop.page(`fa-2026/${number}.pdf`);
    await invoice.keyboard.press("Control+s");
    const dialog = await desktop.dialog();
    const path = join(home, `fa-${number}.pdf`);
    // A slash in the title would mean a folder, so the proposed name has a dash: `fa-2026/1.pdf`
    // becomes `fa-2026-1.pdf`.
    expect(optionOf(dialog, "filename")).toMatch(new RegExp(`^/.*/fa-2026-${number}.pdf$`));
    dialog.answer(path);
    await expect.poll(() => existsSync(path)).toBe(true);
    expect(wordsOf(readFileSync(path)).words.map(({ text }) => text)).toEqual(["Faktúra", `${number}`]);
    await leave(invoice);
  }
  await expect.poll(windows).toBe(1);
});

it("saves an archive where the doctor chooses, and says that nobody has signed it", async () => {
  const border = { top: "1cm", right: "1cm", bottom: "1cm", left: "1cm" };
  const answer = await main.evaluate(
    (border) =>
      olvaDesktop.sendSync("ui-print-as-pdf", {
        html: "<p>Kniha</p>",
        options: { format: "A4", border, sign: true },
      }),
    border,
  );
  // The answer is there while the dialog still waits: the page can go on before the user has
  // chosen a place.
  expect(answer).toBeNull();
  const path = join(home, "kniha.pdf");
  (await desktop.dialog()).answer(path);
  const note = await desktop.dialog();
  expect(optionOf(note, "text")).toContain("Nie je elektronicky podpísaný");
  note.answer("yes");
  // Read without polling, because the note appears after the file has been written.
  expect(wordsOf(readFileSync(path)).words.map(({ text }) => text)).toEqual(["Kniha"]);
});

/** What the page asks of the user, and what it has then written. */
const save = async (files: { fn: string; content: string }[], folder: string) => {
  // Answers the question for the folder and returns the dialog after it unanswered, so that the
  // test can look at its text first.
  await main.evaluate((files) => qzSaveToDisk(files, "Hotovo"), files);
  const { options, answer } = await desktop.dialog();
  expect(options).toContain("--title=Zvoľte cieľový adresár");
  answer(folder);
  return desktop.dialog();
};

it("writes files only below the folder that the user chose", async () => {
  const folder = join(home, "Uzávierka");
  mkdirSync(folder);
  // A link inside the chosen folder that leads out of it: `von/a` looks as if it lay below, but
  // would be written into `home`.
  symlinkSync(home, join(folder, "von"));
  const done = await save([{ fn: "2026/davka.txt", content: "šťastie" }], folder);
  expect(done.options).toContain("--text=Hotovo");
  done.answer("yes");
  expect(readFileSync(join(folder, "2026/davka.txt"), "utf8")).toBe("šťastie");

  // The Blob is made in the page, so the content crosses to the host as binary data and not as a
  // string.
  const write = (folder: string, fn: string) =>
    main.evaluate((file) => olvaDesktop.sendSync("ui-write-file", { ...file, content: new Blob(["x"]) }), {
      folder,
      fn,
    });
  // The choice made in the dialog above still holds for this folder; an empty object means
  // success.
  expect(await write(folder, "blob.bin")).toEqual({});
  expect(readFileSync(join(folder, "blob.bin"), "utf8")).toBe("x");
  // A folder that nobody chose, a step upwards, the link, and an absolute path. All four aim at
  // the same file `a` in `home`, so one look afterwards covers them.
  for (const [place, fn] of [
    [home, "a"],
    [folder, "../a"],
    [folder, "von/a"],
    [folder, join(home, "a")],
  ] as const)
    expect(await write(place, fn)).toHaveProperty("error");
  expect(existsSync(join(home, "a"))).toBe(false);
});

it("tells where a picked file lies, and gives foreign addresses to the system's browser", async () => {
  const scan = join(home, "sken 1.pdf");
  writeFileSync(scan, "scan");
  await main.evaluate(() => {
    document.body.insertAdjacentHTML("beforeend", `<input type="file" id="pick">`);
  });
  // The debugging protocol sets the file by its path, so the page gets a File that stands for one
  // on the disk, and `filePath` has a path to tell. It needs the input's object id, hence the
  // evaluation before it.
  const session = await main.context().newCDPSession(main);
  const { result } = await session.send("Runtime.evaluate", { expression: "document.all.pick" });
  await session.send("DOM.setFileInputFiles", { files: [scan], objectId: result.objectId as string });
  const path = await main.evaluate(() => {
    const input = document.querySelector<HTMLInputElement>("#pick");
    return olvaDesktop.filePath(input?.files?.[0] as File);
  });
  expect(path).toBe(scan);

  await main.evaluate(() => {
    window.open("https://example.invalid/a");
    // Must open nothing: the list below has to hold exactly the other two addresses.
    olvaDesktop.send("ui-open-address", { url: "file:///etc/passwd" });
    olvaDesktop.send("ui-open-address", { url: "mailto:a@example.invalid" });
  });
  // Each goes to a program of its own: either may be the quicker one.
  await expect
    .poll(() => desktop.opened().sort())
    .toEqual(["https://example.invalid/a", "mailto:a@example.invalid"]);

  // Messages of insurers stand in frames that reach nothing of ours.
  await main.evaluate(() => {
    const frame = document.createElement("iframe");
    // Without `allow-same-origin` the frame has an origin of its own and cannot touch the page
    // around it. The popup permissions are what lets its link open at all.
    frame.sandbox.add("allow-scripts", "allow-popups", "allow-popups-to-escape-sandbox");
    // Lies over the whole page, so that nothing of the interface catches the click.
    frame.style.cssText = "position: fixed; inset: 0; z-index: 99999";
    frame.srcdoc = `<a target="_blank" href="https://example.invalid/b">Oznam</a>`;
    document.body.append(frame);
  });
  await main.frameLocator("iframe").getByText("Oznam").click();
  await expect.poll(desktop.opened).toContain("https://example.invalid/b");
  // The link went to the system's browser and left no window of the desktop behind.
  await expect.poll(windows).toBe(1);
});
