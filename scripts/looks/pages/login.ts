import type { Scenes } from "../place.ts";

export const login: Scenes = async function* ({ page, practice }) {
  await page.evaluate(() => {
    localStorage.clear();
    sessionStorage.clear();
    location.hash = "";
  });
  await page.reload();
  const name = page.getByLabel("Meno", { exact: true });
  await name.waitFor();
  yield "prihlásenie";
  await name.fill("doktor");
  await page.getByLabel("Heslo", { exact: true }).fill("zle");
  await page.keyboard.press("Enter");
  await page.waitForTimeout(1500);
  yield "odmietnuté heslo";
  practice.line.cut();
  await page.keyboard.press("Enter");
  await page.waitForTimeout(1500);
  yield "bez spojenia";
};
