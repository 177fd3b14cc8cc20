/*
 * Leads the window from a fresh login form to another server, news to agree to, a refused password
 * and a cut line. Each yield hands over the page in the state it names, and the next step waits
 * until the consumer asks for more.
 */
import type { Scenes } from "../place.ts";

export const login: Scenes = async function* ({ page, practice }) {
  // The stored login and the route in the hash would survive the reload, so they go first.
  await page.evaluate(() => {
    localStorage.clear();
    sessionStorage.clear();
    location.hash = "";
  });
  await page.reload();
  const name = page.getByLabel("Meno", { exact: true });
  await name.waitFor();
  yield "prihlásenie";
  await page.getByText("Iný server").click();
  yield "iný server";
  await page.keyboard.press("Escape");

  const terms = {
    v: 1,
    level: 2,
    summary: "Nové podmienky",
    content: "<p>Údaje zostávajú v ambulancii.</p>",
  };
  // The server's own answer is fetched and only its `news` replaced, so the form still gets
  // everything else.
  await page.route("**/api/hello*", async (route) => {
    const response = await route.fetch();
    await route.fulfill({ response, json: { ...(await response.json()), news: { terms } } });
  });
  await name.fill("doktor");
  await name.press("Tab");
  await page.getByText("Nové podmienky").click();
  yield "správa pred prihlásením";
  await page.getByText("Súhlasím").click();
  await page.unrouteAll();
  await page.getByLabel("Heslo", { exact: true }).fill("zle");
  await page.keyboard.press("Enter");
  await page.waitForTimeout(1500);
  yield "odmietnuté heslo";
  // Nothing below mends the line: a state added after this one has no connection.
  practice.line.cut();
  await page.keyboard.press("Enter");
  await page.waitForTimeout(1500);
  yield "bez spojenia";
};
