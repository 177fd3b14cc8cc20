/** A ticket as a user makes it, in real windows. */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import type { PodporaDeeds } from "../../demo/services/podpora/index.ts";
import { type StandIn, startStandIn } from "../../demo/services/start.ts";
import type { DesktopBridge } from "../../shared/types/desktop.ts";
import type { MainWindow } from "../../shared/types/print.ts";
import type { Patient } from "../../shared/types/record.ts";
import { type DesktopHost, startDesktop } from "../../test/desktop-host.ts";
import { logIn } from "../../test/login.ts";
import { type Screen, startScreen } from "../../test/screen.ts";
import { type ServerProcess, startServerProcess } from "../../test/server-process.ts";

declare const olvaDesktop: DesktopBridge;
declare const qzDoingScreenshot: (on: boolean) => boolean;
declare const qzOpenDocById: MainWindow["qzOpenDocById"];

/**
 * The desktop gets this folder as its TMPDIR, so a test can look here for pictures left behind.
 */
const folder = mkdtempSync(join(tmpdir(), "olva-podpora-"));
let podpora: StandIn<PodporaDeeds>;
let server: ServerProcess;
let screen: Screen;
let desktop: DesktopHost;
let main: Page;

beforeAll(async () => {
  [podpora, screen] = await Promise.all([startStandIn<PodporaDeeds>("podpora", folder), startScreen()]);
  server = await startServerProcess({ settings: podpora.settings });
  desktop = await startDesktop({ env: { ...screen.env, TMPDIR: folder }, server: `${server.url}/` });
  main = await desktop.page(server.url);
});
// The question marks matter when beforeAll failed halfway: what did start is still stopped. The
// desktop goes first, as it uses the others.
afterAll(async () => {
  await desktop?.stop();
  await Promise.all([screen?.stop(), server?.remove(), podpora?.stop()]);
  rmSync(folder, { recursive: true });
});

const form = () => desktop.page("Otvorenie incidentu");
/**
 * Answers the open dialog and gives its title and text. Sorting makes the order fixed: "--text"
 * comes before "--title".
 */
const told = async () => {
  const { options, answer } = await desktop.dialog();
  answer("yes");
  return options.filter((option) => /^--(title|text)=/.test(option)).sort();
};

// Has to be the first test. Nobody has logged in yet, so the settings hold no help desk, and the
// message falls back to the website of the installation.
it("says where to ask as long as no server has told of the help desk", async () => {
  await main.getByLabel("Meno", { exact: true }).waitFor();
  screen.run("xdotool", "key", "ctrl+alt+p");
  expect(await told()).toEqual([
    "--text=Váš nový podnet sa nepodarilo odoslať. Použite stránku webovú stránku www.olva.example.",
    "--title=Chyba",
  ]);
});

/**
 * The words and fields of a page that could be read on a picture of it, except those that are marked as free of
 * personal data. What is blurred has no sharp edges.
 */
const legible = (page: Page, jpeg: Buffer) =>
  page.evaluate(
    async (address) => {
      const image = new Image();
      image.src = address;
      await image.decode();
      const canvas = new OffscreenCanvas(image.width, image.height).getContext("2d")!;
      canvas.drawImage(image, 0, 0);
      // Pixels of the picture for one CSS pixel. With a picture 1600 wide and a page 800 wide it
      // is 2, and a word at x = 10 is looked for at 20.
      const scale = image.width / innerWidth;
      const isSharp = ({ x, y, width, height }: DOMRect) => {
        // What a narrow chip cuts off may reach beyond the picture, whose edge is a sharp one.
        const [left, top] = [Math.max(Math.floor(x * scale), 0), Math.max(Math.floor(y * scale), 0)];
        const columns = Math.min(Math.ceil((x + width) * scale), image.width) - left;
        const rows = Math.min(Math.ceil((y + height) * scale), image.height) - top;
        // Nothing of the box lies on the picture, and getImageData would throw for a width or
        // height of zero.
        if (columns <= 0 || rows <= 0) return false;
        const { data } = canvas.getImageData(left, top, columns, rows);
        // Red, green and blue added up, from 0 for black to 765 for white. Each pixel takes four
        // bytes, the last being its opacity.
        const light = (at: number) => data[4 * at]! + data[4 * at + 1]! + data[4 * at + 2]!;
        // Compares each pixel with the one two places to its left. The first two of a row are
        // skipped, since their partner would be in the row above: with 10 columns, 10 and 11 are
        // left out and 12 is compared with 10. A blurred edge spreads its change over more pixels
        // and stays below the limit.
        for (let at = 2; at < columns * rows; at++)
          if (at % columns > 1 && Math.abs(light(at) - light(at - 2)) > 150) return true;
        return false;
      };
      const found: string[] = [];
      const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
      const range = document.createRange();
      while (texts.nextNode()) {
        const { parentElement: parent, textContent: text } = texts.currentNode;
        // Options are left out here because the loop over the fields looks at the chosen value of
        // a select.
        if (!text?.trim() || !parent?.checkVisibility() || parent.closest(".gdpr-free, option")) continue;
        range.selectNodeContents(texts.currentNode);
        if (isSharp(range.getBoundingClientRect())) found.push(text.trim());
      }
      // What stands in a field is its value and not a text node, so the walk above doesn't find
      // it.
      for (const field of document.querySelectorAll<HTMLInputElement>("input, textarea, select"))
        if (field.value && field.checkVisibility() && isSharp(field.getBoundingClientRect()))
          found.push(field.value);
      return found;
    },
    `data:image/jpeg;base64,${jpeg.toString("base64")}`,
  );

// Follows one ticket from the key press to the help desk and checks the picture that arrived
// there. The other two views are then checked directly, without a ticket.
it("is sent again after refusals, with a picture on which nobody can be recognised", async () => {
  await logIn(main);
  const { call, close } = await server.openWindow("doktor");
  const patients: (Patient & { id: string })[] = await call("GET", "/patients");
  await close();
  // A patient with a city, because the check below expects to read it on the page.
  const patient = patients.find(({ city }) => city)!;
  await main.evaluate((id) => qzOpenDocById(id, "demographics"), patient.id);
  await expect.poll(() => main.getByLabel("Priezvisko").inputValue()).toBe(patient.lastName);
  const before = await main.screenshot({ type: "jpeg" });
  // Shows that legible does find names on an ordinary picture. Without this, the empty list
  // further down would prove nothing.
  expect(await legible(main, before)).toEqual(expect.arrayContaining([patient.lastName, patient.city]));

  // One less than the number of tries, so the third one gets through after two pauses of three
  // seconds.
  await podpora.deeds.refuse(2);
  screen.run("xdotool", "key", "ctrl+alt+p");
  const ticket = await form();
  await ticket.locator("#picture img").waitFor();
  await ticket.getByLabel("Popis").fill("Nejde tlač");
  await ticket.getByLabel("Priložiť").check();
  await ticket.getByRole("button", { name: "Odoslať" }).click();
  expect(await told()).toEqual([
    expect.stringMatching(/^--text=Bol zaregistrovaný nový podnet: http.*tickets\/1\.$/),
    "--title=Informácia",
  ]);
  // The subject was left empty and arrives as the filler text. There is no customer among the
  // tags, since empty ones are dropped.
  const [taken] = await podpora.deeds.tickets();
  expect(taken).toMatchObject({
    email: "doktor@example.com",
    subject: "- nevyplnené -",
    description: "Nejde tlač",
    tags: ["patient/demographics", "test"],
  });
  // Reads the picture as the help desk received it, and compares it with the page, which still
  // shows the same patient.
  expect(await legible(main, readFileSync(taken!.pictures[0]!))).toEqual([]);
  // The folder that capture made is gone once the ticket has been sent.
  await expect.poll(() => readdirSync(folder).filter((name) => name.startsWith("olva-support"))).toEqual([]);

  for (const [mode, content] of [
    ["session", ".session .dekurz:focus"],
    ["history", ".history-entry"],
  ] as const) {
    await main.evaluate(([id, mode]) => qzOpenDocById(id, mode), [patient.id, mode] as const);
    await main.locator(content).first().waitFor();
    // Text that has just been typed must be hidden like the stored text.
    if (mode === "session") await main.keyboard.type("Kašeľ");
    const picture = () => main.screenshot({ type: "jpeg", quality: 60 });
    // The same control as above for each view: without hiding, something must be readable.
    expect(await legible(main, await picture())).not.toEqual([]);
    await main.evaluate(() => qzDoingScreenshot(true));
    expect(await legible(main, await picture())).toEqual([]);
    await main.evaluate(() => qzDoingScreenshot(false));
  }
});

it("goes without a picture when it is not wanted, and is given up after three tries", async () => {
  // More refusals than one ticket has tries, so it uses up three of them and fails.
  await podpora.deeds.refuse(5);
  const tries = await podpora.deeds.tries();
  await main.evaluate(() => olvaDesktop.send("support-open-dlg"));
  const ticket = await form();
  await ticket.getByLabel("Popis").fill("Otázka");
  expect(await ticket.locator("#picture").isVisible()).toBe(false);
  await ticket.keyboard.press("Enter");
  await ticket.getByRole("button", { name: "Odoslať" }).click();
  expect((await told())[0]).toMatch(/nepodarilo odoslať.*\/support\.$/);
  // Exactly three more: Enter in the description and the click on the button together send one
  // ticket.
  expect(await podpora.deeds.tries()).toBe(tries + 3);
  // Clears the refusals that are left, which would otherwise meet the ticket sent further down.
  await podpora.deeds.refuse(0);
  await main.evaluate(() => olvaDesktop.send("support-open-dlg"));
  // Listens before the key is pressed, since the close event could otherwise be missed.
  const closed = (await form()).waitForEvent("close");
  // The window may be gone before the key is up.
  await (await form()).keyboard.press("Escape").catch(() => {});
  await closed;
  // Goes past the form, straight to the answer for support-send-ui. It asks for a picture, and the
  // empty list below shows that none is sent.
  const sent = await main.evaluate(() =>
    olvaDesktop.sendSync("support-send-ui", {
      subject: "Z programu",
      description: "Popis",
      screenshot: true,
      withLogs: false,
      fromPlace: "template/0123456789abcdef0123456789/Lieky",
      fromEmail: "a@example.com",
      fromCustomer: "demo",
    }),
  );
  // The second ticket that was accepted; refused tries and the closed form have left none.
  expect(sent).toMatch(/tickets\/2$/);
  // The place is cut to 32 characters: the 9 of "template/" and 23 of the id, so the name at the
  // end is lost.
  expect((await podpora.deeds.tickets())[1]).toMatchObject({
    tags: ["demo", "template/0123456789abcdef0123456", "test"],
    pictures: [],
  });
});
