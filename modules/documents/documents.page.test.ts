/** Scans on their way into a patient's folder, in real windows. */

import { once } from "node:events";
import { existsSync, mkdirSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import type { MainWindow } from "../../shared/types/print.ts";
import type { Patient } from "../../shared/types/record.ts";
import { type DesktopHost, newHome, startDesktop } from "../../test/desktop-host.ts";
import { logIn } from "../../test/login.ts";
import { type Screen, startScreen } from "../../test/screen.ts";
import { type ServerProcess, startServerProcess } from "../../test/server-process.ts";
import { shareForTries } from "../../test/tries.ts";

/**
 * Defined in the page alone. The callbacks given to evaluate() run there, and this line only tells
 * the type checker of the name.
 */
declare const qzOpenDocById: MainWindow["qzOpenDocById"];

let scans: string;
let root: string;
/** Without a login it shows where to log in. */
const laboratory = createServer(({ headers, url }, response) => {
  // The content depends on the cookie, so a stored "finding" proves that the download carried the
  // login.
  const answer = headers.cookie === "login=doktor" ? "finding" : "<form>";
  // Three seconds leave time to close the window while the download is still running.
  if (url === "/slow.pdf") setTimeout(() => response.end(answer), 3000);
  else response.end(answer);
});
/**
 * A function, because the port is known only once the server listens; port 0 below lets the system
 * choose a free one.
 */
const portal = () => `http://127.0.0.1:${(laboratory.address() as AddressInfo).port}/`;
let server: ServerProcess;
let screen: Screen;
let desktop: DesktopHost;
let main: Page;
let patient: Patient & { id: string };
let folder: string;

beforeAll(() => new Promise<void>((resolve) => laboratory.listen(0, "127.0.0.1", resolve)));
shareForTries(async () => {
  const home = await newHome();
  [scans, root] = [join(home, "skener"), join(home, "pacienti")];
  mkdirSync(scans);
  // Each file holds its own name, so a later test can tell the first b.pdf from another one of
  // that name.
  for (const name of ["a.pdf", "b.pdf", "c.pdf"]) writeFileSync(join(scans, name), name);
  [server, screen] = await Promise.all([startServerProcess(), startScreen()]);
  const env = { ...screen.env, OLVA_DOCUMENTS_PATH: root };
  desktop = await startDesktop({ env, home, server: `${server.url}/` });
  main = await desktop.page(server.url);
  // Scripts of a page can't read an httpOnly cookie, so the download gets it only through the
  // desktop's window.
  await main.context().addCookies([{ url: portal(), name: "login", value: "doktor", httpOnly: true }]);
  await logIn(main);
  const { call, close } = await server.openWindow("doktor");
  const patients: (Patient & { id: string })[] = await call("GET", "/patients");
  await close();
  // The code names the folder of the patient, and the module stores nothing for an empty one.
  patient = patients.find(({ code }) => code)!;
  folder = join(root, patient.code!);
  await main.evaluate((id) => qzOpenDocById(id, "session"), patient.id);
  // The record and its summary must be on the page before a test can drop anything there.
  await main.locator(".session .dekurz:focus").waitFor();
  await main.locator(".summary-content .chip").first().waitFor();
  return async () => {
    await desktop.stop();
    await Promise.all([screen.stop(), server.remove()]);
    rmSync(home, { recursive: true, force: true, maxRetries: 5 });
  };
});
afterAll(() => void laboratory.close());

/**
 * The drag goes through the browser's DevTools protocol, which takes paths of files on the disk.
 * It aims just inside the upper left corner of the summary.
 */
async function drop(data: { files?: string[]; link?: string }): Promise<void> {
  const box = (await main.locator(".summary-content").boundingBox())!;
  const session = await main.context().newCDPSession(main);
  const items = data.link ? [{ mimeType: "text/uri-list", data: data.link }] : [];
  const at = {
    x: box.x + 20,
    y: box.y + 10,
    data: { items, files: data.files ?? [], dragOperationsMask: 17 },
  };
  // The page sees the events in the order in which a real drag causes them.
  for (const type of ["dragEnter", "dragOver", "drop"] as const)
    await session.send("Input.dispatchDragEvent", { type, ...at });
}
const shown = (count: number) =>
  expect
    .poll(() => main.locator(".summary-content .chip").allInnerTexts())
    .toContainEqual(expect.stringMatching(new RegExp(`^${count}/`)));

it("takes three scans and a link, and one of them only once", async () => {
  await drop({ files: ["a.pdf", "b.pdf", "c.pdf"].map((name) => join(scans, name)) });
  await shown(3);
  // An empty scanner folder shows that the page asks for files to be moved, not copied.
  expect([readdirSync(folder), readdirSync(scans)]).toEqual([["a.pdf", "b.pdf", "c.pdf"], []]);
  // The name comes from the path of the address alone: krv.pdf, without the query.
  await drop({ link: `${portal()}vysledky/krv.pdf?id=1` });
  await shown(4);
  expect(readFileSync(join(folder, "krv.pdf"), "utf8")).toBe("finding");
  // The same name with other content: the stored file must keep "b.pdf", and the new one must stay
  // with the scans.
  writeFileSync(join(scans, "b.pdf"), "another");
  await drop({ files: [join(scans, "b.pdf")] });
  const { options, answer } = await desktop.dialog();
  expect(options.join("\n")).toMatch(/--title=Kopírovanie súborov pacienta\n.*b\.pdf: súbor už existuje/s);
  answer("yes");
  expect(readFileSync(join(folder, "b.pdf"), "utf8")).toBe("b.pdf");
  expect(readdirSync(scans)).toEqual(["b.pdf"]);
});

it("puts the folder's path where other programs find it, and opens the folder", async () => {
  const copied = () => screen.run("xclip", "-selection", "clipboard", "-o");
  screen.run("xdotool", "key", "ctrl+alt+shift+d");
  // The module's own reckoning of the date, in UTC: 2024-05-07 becomes 240507.
  const today = new Date().toISOString().slice(2, 10).replaceAll("-", "");
  await expect.poll(copied).toBe(`${folder}/${today}-`);
  screen.run("xdotool", "key", "alt+shift+d");
  await expect.poll(desktop.opened).toContain(folder);
});

it("goes on with the patient whose birth number is corrected", async () => {
  // The folder may be there from the tests before; made here as well, it lets this test run
  // without them.
  mkdirSync(folder, { recursive: true });
  writeFileSync(join(folder, "list.pdf"), "list");
  // Whatever has gathered in the folder must turn up in the new one, not just list.pdf.
  const stored = readdirSync(folder);
  await main.evaluate((id) => qzOpenDocById(id, "demographics"), patient.id);
  const rc = main.getByLabel("Rodné číslo", { exact: true });
  await rc.fill("855314/0200");
  await rc.blur();
  // The folder's name has the digits of the birth number without the slash.
  const corrected = join(root, "8553140200");
  // Until the folder has moved this yields false, and the poll goes on.
  await expect.poll(() => existsSync(corrected) && readdirSync(corrected)).toEqual(stored);
  expect(existsSync(folder)).toBe(false);
  // The next test looks for its download in the folder's new place.
  folder = corrected;
});

it("stores what is on its way when the window is closed", async () => {
  // Listening starts before the drop, so the request can't come unnoticed. Waiting for it then
  // makes sure that the download has begun when the window closes.
  const asked = once(laboratory, "request");
  await drop({ link: `${portal()}slow.pdf` });
  await asked;
  const ended = once(desktop.process, "exit");
  // The visit has only just been opened, and the browser may ask about it.
  main.on("dialog", (dialog) => void dialog.accept());
  await main.evaluate(() => window.close());
  // Code 0 and no signal: the desktop ended by itself. The file is read only afterwards, so it
  // must have been finished before the exit.
  expect(await ended).toEqual([0, null]);
  expect(readFileSync(join(folder, "slow.pdf"), "utf8")).toBe("finding");
});
