import type { Page } from "playwright-core";

/** Logs in on the page that a data server shows, as a user of the demo practice. */
export async function logIn(page: Page, username = "doktor"): Promise<void> {
  await page.getByLabel("Meno", { exact: true }).fill(username);
  await page.getByLabel("Heslo", { exact: true }).fill("heslo");
  await page.keyboard.press("Enter");
  // The whole interface loads now, for the first time.
  await page.locator(".top-bar.topBarNormal").waitFor({ timeout: 240_000 });
}
