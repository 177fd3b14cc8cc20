/** Help and support, with the maker's cloud out of reach, and with one that refuses first. */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, beforeAll, expect, it } from "vitest";
import { openPractice, type Practice, type PracticeWindow } from "../../../test/practice.ts";

/**
 * The entries are out of order on purpose: sorted by order, "Prvý deň" (1) comes before "Čakáreň"
 * (2). The entry without an address and the one with a javascript: address must not be offered at
 * all.
 */
const videos = {
  b: { order: 2, title: "Čakáreň", urlEmbed: "https://video.example/2" },
  a: { order: 1, title: "Prvý deň", urlEmbed: "https://video.example/1" },
  hidden: { order: 0, title: "Pripravuje sa" },
  unsafe: { order: 3, title: "Zlé", urlEmbed: "javascript:alert(1)" },
};
/** What the cloud answers to a question; without it, it never answers anything. */
let status: number | undefined;
const questions: object[] = [];
/**
 * Reads status anew for every request, so a test can change the cloud's mood while the client is
 * running.
 */
const cloud = createServer(async (request, response) => {
  // Returning without a response leaves the connection open: the client sees silence, not an
  // error.
  if (!status) return;
  const headers = { "access-control-allow-origin": "*", "access-control-allow-headers": "*" };
  let body = "";
  for await (const part of request) body += part;
  if (request.method === "POST") questions.push(JSON.parse(body));
  // Only a POST gets the status under test. The list of videos and the browser's preflight request
  // get 200, for after a failed preflight the question would not be sent at all.
  response.writeHead(request.method === "POST" ? status : 200, headers);
  response.end(request.method === "GET" ? JSON.stringify({ videos }) : "{}");
});

let practice: Practice;
let window: PracticeWindow;
/**
 * Changing the hash moves between pages without loading the client again.
 */
const goTo = (route: string) =>
  window.page.evaluate((name) => {
    location.hash = `#/${name}`;
  }, route);

beforeAll(async () => {
  // Port 0 lets the system pick a free one, which is known only once the server listens; the
  // address below is read after that.
  await new Promise<void>((done) => cloud.listen(0, "127.0.0.1", done));
  const supportCloudUrl = `http://127.0.0.1:${(cloud.address() as AddressInfo).port}`;
  practice = await openPractice({ settings: { qz: { installation: { supportCloudUrl } } } });
  window = await practice.openWindow();
});
afterAll(async () => {
  await practice.close();
  // Requests that were left unanswered still hold their connections, and close() alone would wait
  // for them.
  cloud.closeAllConnections();
  cloud.close();
});

it("answers a question, and leads from it to another one in another part", async () => {
  await goTo("help");
  const question = (text: string) => window.page.locator("details", { hasText: text }).first();
  await window.page.getByText("Ako predpíšem liek?").click();
  await window.page.getByRole("link", { name: "uzavriete vyšetrenie" }).click();
  await question("Ako uzavriem vyšetrenie?").getByText("Klávesom F6").waitFor();
  // The question that was left is folded up again.
  expect(await question("Ako predpíšem liek?").getAttribute("open")).toBe(null);
  const { y } = (await window.page.locator("#uzavriet-vysetrenie").boundingBox())!;
  // Being in the document is not enough: the answer must have been scrolled into the upper part of
  // the window.
  expect(y).toBeLessThan(500);
  // The link's own target is an anchor, yet the address still names the help page, which the
  // router needs.
  expect(window.page.url()).toContain("#/help");

  // No link leads to a question that is not there.
  const broken = await window.page
    .locator('.manual a[href^="#"]')
    .evaluateAll((links) =>
      links
        .map((link) => link.getAttribute("href") ?? "")
        .filter((target) => !document.querySelector(target)),
    );
  expect(broken).toEqual([]);
});

it("comes in sight when the menu leads to it from itself", async () => {
  const { page } = window;
  // The same choice by mouse and by keyboard. The page does not change, so the closing overlay is
  // the sign that the menu has done its work.
  for (const choose of [
    () => page.locator(".side-menu").getByText("Nápoveda").click(),
    () => page.keyboard.press("Enter"),
  ]) {
    await page.getByLabel("Hlavné menu").first().click();
    await page.locator(".side-overlay").waitFor();
    await choose();
    await page.locator(".side-overlay").waitFor({ state: "hidden" });
  }
  expect(page.url()).toContain("#/help");
});

it("shows the support while the cloud says nothing, and keeps a question that was not taken", async () => {
  status = undefined;
  await goTo("support");
  const { page } = window;
  await page.getByText("Olva HX:").waitFor();
  // The page is usable though the request for the videos is still pending; the list holds just its
  // prompt.
  expect(await page.locator(".page-support option").allTextContents()).toEqual(["Zvoľte video zo zoznamu"]);

  status = 500;
  // Setting the same hash again would change nothing, so the way leads over help to have the
  // support page ask the cloud anew.
  await goTo("help");
  await page.locator(".manual").waitFor();
  await goTo("support");
  const options = () => page.locator(".page-support option").allTextContents();
  await expect.poll(options).toEqual(["Zvoľte video zo zoznamu", "Prvý deň", "Čakáreň"]);
  const text = page.getByPlaceholder("otázka, návrh vylepšenia, hlásenie o chybe");
  await text.fill("Kde je kalendár?");
  await page.getByRole("button", { name: "Odoslať" }).click();
  await page.getByText("Vašu otázku nebolo možné odoslať. Pošlite ju na email").waitFor();
  expect(await text.inputValue()).toBe("Kde je kalendár?");
  status = 201;
  await page.getByRole("button", { name: "Odoslať" }).click();
  await expect.poll(() => text.inputValue()).toBe("");
  // The refused attempt was recorded as well, so the last entry is the one that was taken.
  expect(questions.at(-1)).toMatchObject({ user: "doktor", content: "Kde je kalendár?" });
  expect(await page.getByText("Vašu otázku nebolo možné odoslať").count()).toBe(0);

  await page.getByRole("button", { name: "1. prechádzka v OLVA" }).click();
  await page.getByText("Vitajte v Olve").waitFor();
  expect(page.url()).toContain("#/stack");
});
