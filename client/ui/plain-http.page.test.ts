/** Pages from another computer come over plain http, where browsers withhold encryption and the clipboard. */
import { execFileSync, spawnSync } from "node:child_process";
import { createHmac } from "node:crypto";
import { readFileSync } from "node:fs";
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { temporaryFolder } from "../../modules/shell/temporary.ts";
import { startDesktop } from "../../test/desktop-host.ts";
import { Keyboard } from "../../test/keyboard.ts";
import { logIn } from "../../test/login.ts";
import { openPractice, type Practice, type PracticeWindow } from "../../test/practice.ts";
import { startScreen } from "../../test/screen.ts";

/**
 * Opens one practice and drives it through an address that browsers don't treat as secure, so what
 * normally relies on browser encryption or clipboard access has to work another way. The first
 * three tests share the window opened in the setup and run in order, so each must leave it usable
 * for the next. The last test starts a desktop of its own against the same server. Faults gathered
 * in the shared window are judged only after everything has run.
 */
let practice: Practice;
let doctor: PracticeWindow;

/** This computer too, but browsers trust it no more than any other. */
const fromElsewhere = (url: string) => url.replace(/(?<=\/\/)[^:/]+/, "0.0.0.0");
const isWithheld = (page: Page) =>
  page.evaluate(() => !isSecureContext && !crypto.subtle && !navigator.clipboard);

beforeAll(async () => {
  const installation = { knowledgeBaseUrl: "http://127.0.0.1:1" };
  // The installId is the HMAC key with which the test of the knowledge base computes the signature
  // it expects.
  practice = await openPractice({ settings: { qz: { installId: "key", installation } } });
  doctor = await practice.openWindow("doktor", undefined, fromElsewhere(practice.url));
  // If the browser did trust this address, the tests below would pass without ever trying the case
  // they are meant for.
  expect(await isWithheld(doctor.page)).toBe(true);
});
afterAll(async () => {
  await practice.close();
  expect(doctor.faults).toEqual([]);
});

it("exports under a password what others can decrypt, and takes it back", async () => {
  const { page } = doctor;
  const patient = practice.patients[0]!;
  await doctor.open(patient.id, "history");
  await doctor.press("Control+s");
  await page.getByLabel("Heslo", { exact: true }).fill("tajné");
  await page.getByLabel("Kontrola hesla").fill("tajné");
  // The wait for the download starts together with the click, so that a quick download isn't
  // missed.
  const [file] = await Promise.all([
    page.waitForEvent("download"),
    page.getByRole("button", { name: "Do súboru" }).click(),
  ]);
  const path = await file.path();
  // A home of its own keeps gpg away from the keys and settings of whoever runs the tests.
  const home = await temporaryFolder("olva-gpg");
  const words = [
    "--homedir",
    home,
    "--batch",
    "--pinentry-mode",
    "loopback",
    "--passphrase",
    "tajné",
    "--decrypt",
  ];
  // A failed decryption ends gpg with an error code, on which execFileSync throws.
  const { type, data } = JSON.parse(
    execFileSync("gpg", [...words, path], { encoding: "utf8", stdio: "pipe" }),
  );
  expect([type, data.code]).toEqual(["pacient", patient.code]);

  await doctor.press("Control+Shift+s");
  // The data goes in before the password, so the dialog first has to complain and then recover
  // once the password is typed.
  await page.getByLabel("Dáta").fill(readFileSync(path, "utf8"));
  await page.getByText("Nezadali ste správne heslo").waitFor();
  await page.getByLabel("Heslo", { exact: true }).fill("tajné");
  await page.getByText(`áno (${patient.lastName})`).waitFor();
  await doctor.press("Escape");

  const { url, root } = practice.server;
  const strangers = await fetch(`${url}/api/customs/open-pgp`, { method: "POST" });
  expect(strangers.status).toBe(401);
  // When grep finds nothing it ends with code 1, which spawnSync bears and execFileSync would not.
  // Empty output means that no file was listed as holding the password.
  const { stdout } = spawnSync("grep", ["-rl", "tajné", root], { encoding: "utf8" });
  expect(stdout).toBe("");
});

it("signs what it asks the knowledge base", async () => {
  const asked = doctor.page.waitForRequest((request) => request.url().includes("/kb?"));
  await doctor.press("Alt+h").type("@? ako objednat");
  // What is signed is the encoded query without the "@? " prefix, with the space as a plus.
  const signature = createHmac("sha256", "key").update("query=ako+objednat").digest("hex");
  expect((await asked).headers()["authorization"]).toBe(signature);
  await doctor.press("Escape");
});

const pasteFromMenu = async (page: Page) => {
  await page.getByText("Kontrola", { exact: true }).click({ button: "right" });
  await page.getByText("Vlož ako čistý text").click();
};

it("tells which key pastes when the menu can't", async () => {
  const { page } = doctor;
  await doctor.open(practice.patients[0]!.id);
  await doctor.type("Kontrola");
  await pasteFromMenu(page);
  await page.getByText("Prehliadač tu nedovolí čítať schránku. Stlačte Ctrl+V.").waitFor();
});

it("pastes from the menu in the desktop's window", async () => {
  const screen = await startScreen();
  const server = `${fromElsewhere(practice.server.url)}/`;
  const desktop = await startDesktop({ env: screen.env, server });
  try {
    const page = await desktop.page(server);
    await logIn(page);
    expect(await isWithheld(page)).toBe(true);
    // The clipboard belongs to the started screen, hence its own runner. As xclip stays behind to
    // serve the text, its output is redirected so that the shell's caller needn't wait for it.
    screen.run("sh", "-c", "printf ' o týždeň' | xclip -selection clipboard >/dev/null 2>&1");
    await new Keyboard(page).press("Alt+h").pause(500).type("Breza");
    await page.getByText("Breza Milan").first().waitFor();
    await page.keyboard.press("Enter");
    // Typing any sooner could land outside the visit's text.
    await page.waitForFunction(() => document.activeElement?.matches(".session .dekurz"));
    await new Keyboard(page).type("Kontrola");
    await pasteFromMenu(page);
    await page.getByText("Kontrola o týždeň", { exact: true }).waitFor();
  } finally {
    await desktop.stop();
    await screen.stop();
  }
});
