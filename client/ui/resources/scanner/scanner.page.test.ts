/*
 * Drives the scanner dialog in a real browser whose fake camera plays a film from disk. A test
 * draws its codes into that film with hold(), opens the dialog, chooses the camera and polls the
 * page until the code or the search line shows the result. The practice, its window and the page
 * are opened once and shared, so what one test leaves open is there for the next. The test that
 * takes mediaDevices from the page stands last, as nothing gives them back.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { toSVG } from "bwip-js/node";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { openContext } from "../../../../test/browser.ts";
import { openPractice, type Practice, type PracticeWindow } from "../../../../test/practice.ts";

const folder = mkdtempSync(join(tmpdir(), "olva-camera-"));
/** What the camera sees: the browser opens it anew with each picture. */
const film = join(folder, "film.mjpeg");
let practice: Practice;
let window: PracticeWindow;
let page: Page;

beforeAll(async () => {
  mkdirSync(folder, { recursive: true });
  // The browser gets this path when it starts, before a test has drawn anything; hold() later
  // writes to the same path.
  writeFileSync(film, "");
  practice = await openPractice({
    browserArgs: [
      "--use-fake-device-for-media-stream",
      "--use-fake-ui-for-media-stream",
      `--use-file-for-fake-video-capture=${film}`,
    ],
  });
  // The init script runs before the scripts of the page, so they find the wrapped getUserMedia
  // from the start.
  window = await practice.openWindow("doktor", (page) =>
    page.addInitScript(() => {
      const { mediaDevices } = navigator;
      const getUserMedia = mediaDevices.getUserMedia.bind(mediaDevices);
      const streams: Promise<MediaStream>[] = [];
      // push() returns the new length, so the first call reads index 1 - 1 = 0, the promise just
      // stored. It is kept before it settles, which lets running() see cameras that are still
      // starting.
      mediaDevices.getUserMedia = (wanted) => streams[streams.push(getUserMedia(wanted)) - 1]!;
      Object.assign(globalThis, { streams });
    }),
  );
  page = window.page;
});
afterAll(async () => {
  await practice.close();
  rmSync(folder, { recursive: true });
  // Checked last, so that a fault doesn't keep the browser open or the folder on disk.
  expect(window.faults).toEqual([]);
});

/** Papers are never held straight, nor quite still. */
async function hold(...codes: [bcid: string, text: string][]): Promise<void> {
  // A context of its own keeps the drawing away from the page under test, and its viewport makes
  // each frame 640 × 480.
  const table = await (
    await openContext(practice.browser, { viewport: { width: 640, height: 480 } })
  ).newPage();
  const drawings = codes.map(([bcid, text]) => {
    const height = bcid === "qrcode" ? 180 : 90;
    return toSVG({ bcid, text, height: 12 } as never).replace("<svg", `<svg height="${height}"`);
  });
  const frames = [];
  // Played in a circle, 5, 6, 7, 6 and again 5 turns by one degree at each step.
  for (const angle of [5, 6, 7, 6]) {
    const style = `display: grid; width: 400px; rotate: ${angle}deg; margin: 60px; filter: blur(0.6px)`;
    await table.setContent(
      `<body style="background: #ddd"><div style="${style}">${drawings.join("<br>")}</div>`,
    );
    frames.push(await table.screenshot({ type: "jpeg", quality: 90 }));
  }
  // Motion JPEG is just JPEG pictures one after another, so joining the screenshots gives the
  // film.
  writeFileSync(film, Buffer.concat(frames));
  await table.context().close();
}

const line = () => page.locator(".search-bar [contenteditable]").textContent();
const code = () => page.getByLabel("Výsledok skenovania");
const open = async () => {
  await window.press("Control+l");
  await page.getByRole("dialog").waitFor();
};
const chooseCamera = () => page.getByLabel("Zdroj videosignálu").selectOption({ index: 1 });
/** Pictures that a camera still sends, of all that were ever asked for. */
const running = () =>
  page.evaluate(async () => {
    const streams = (globalThis as unknown as { streams: Promise<MediaStream>[] }).streams;
    // Waits for requests that are still open too; a stream is active until all its tracks have
    // ended.
    return (await Promise.all(streams)).filter(({ active }) => active).length;
  });

it.each([
  ["interleaved2of5", "12345678901234", "12345678901234\u00a0"],
  ["code128", "A-20260001", "A-20260001\u00a0"],
  ["qrcode", "PZS|7608049130|Orech", "kod=7608049130\u00a0"],
])("reads %s, and searches for it", async (bcid, text, query) => {
  await hold([bcid, text]);
  await open();
  await chooseCamera();
  await expect.poll(() => code().inputValue()).toBe(text);
  // The camera must be off as soon as a code is read, while the dialog is still open.
  expect(await running()).toBe(0);
  await window.press("Control+Enter");
  await expect.poll(line).toBe(query);
  await window.press("Escape");
});

it("takes the line code of two, and closes by itself when it was told to", async () => {
  // The QR code is drawn first, so its place in the picture can't be why the line code wins.
  await hold(["qrcode", "druhy"], ["code128", "prvy"]);
  await open();
  await page.getByLabel("Zatvor po nascanovani").check();
  await chooseCamera();
  await expect.poll(line).toBe("prvy\u00a0");
  await window.press("Escape");
});

it("turns the camera off however it is left", async () => {
  // Without codes the film shows only a grey page: nothing is found, and the camera runs until the
  // dialog is left.
  await hold();
  await open();
  await chooseCamera();
  await expect.poll(running).toBe(1);
  await window.press("Escape");
  await expect.poll(running).toBe(0);
  await open();
  await chooseCamera();
  // Before the camera has started.
  await window.press("Escape").pause(500);
  await expect.poll(running).toBe(0);
});

it("takes a typed code where the browser gives no camera", async () => {
  await page.evaluate(() => Object.defineProperty(navigator, "mediaDevices", { value: undefined }));
  await open();
  await page.getByText("Kamera je dostupná len cez https").waitFor();
  await window.type("7608049130").press("Enter");
  await expect.poll(line).toBe("7608049130\u00a0");
});
