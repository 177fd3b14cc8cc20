/*
 * Opens further windows beside the main one and yields them as pairs of name and page, since a
 * name alone stands for the main window. The statistics are reached by their address, the
 * overviews and the claims by commands typed in the main window, where place.opened catches the
 * new page. Each of them is closed before the next one opens.
 */
import { hr, vd, vv } from "../../../test/builders.ts";
import { Keyboard } from "../../../test/keyboard.ts";
import { doctor, type Scenes } from "../place.ts";

/** Pages in windows of their own: the statistics, the overviews and the month's claims. */
export const viewers: Scenes = async function* (place) {
  const { window, page, practice } = place;
  const statistics = await page.context().newPage();
  // Resolved against the main page's address, whose last path segment and hash give way to
  // dashboard.html.
  await statistics.goto(new URL("dashboard.html", page.url()).href);
  await statistics.locator("figure").first().waitFor();
  yield ["štatistika", statistics];
  await statistics.getByRole("button", { name: "Ponuka" }).click();
  yield ["ponuka štatistiky", statistics];
  await statistics.close();

  await window.open(place.patient("Breza"));
  await window.press("Control+p").type("sumarne");
  await page.locator(".result", { hasText: "Sumárne prehľady" }).waitFor();
  await window.press("Enter");
  await page.locator(".dialog", { hasText: "Zostavy boli vytvorené" }).waitFor();
  yield "zostavy sú hotové";
  // opened() listens before it presses the keys, so a window that opens at once isn't missed.
  const grid = await place.opened(() => window.press("Tab", "Enter"));
  await grid.locator("#sheets:focus").waitFor();
  yield ["prehľady", grid];
  const sheets = await grid.locator("#sheets option").allInnerTexts();
  // Looked up by a part of its name, so sheets added before it do no harm.
  const index = sheets.findIndex((sheet) => sheet.includes("Preventívky"));
  await grid.locator("#sheets").selectOption({ index });
  await grid.locator(".grid:focus").waitFor();
  // `window` types into the main page, so the grid needs a Keyboard of its own.
  await new Keyboard(grid).press("ArrowDown", "ArrowDown");
  yield ["tabuľka", grid];
  await new Keyboard(grid).press("Shift+F10");
  yield ["ponuka riadku", grid];
  await grid.close();

  const now = new Date();
  // The 15th of last month at 9:00 local time. In January the month is 0 - 1 = -1, which Date
  // turns into December of the year before.
  const time = new Date(now.getFullYear(), now.getMonth() - 1, 15, 9).toISOString();
  const patient = practice.patients.find(({ billTo }) => billTo === "25");
  const { id: _, ...record } = hr(vd("Z00.0"), vv("160", {}, 1), vv("62"));
  const of = { patientId: patient?.id, code: patient?.code, billTo: "25", time, ownerId: doctor };
  // The builder's id is left out, and `of` comes after `record`, so its patient, time and owner
  // win over the builder's. State 1 is a closed record.
  await practice.call("POST", "/hrs", { ...record, ...of, state: 1, type: "session" });
  // The new page is awaited from the start of these steps, so all of them together must fit into
  // the 90 seconds that opened() allows.
  const claims = await place.opened(async () => {
    await window.press("Control+p").type("uzatvorenie mesiaca");
    await page.locator(".result", { hasText: /uzatvorenie mesiaca/i }).waitFor();
    await window.press("Enter");
    await place.shows(".editor-page ._focus");
    await window.press().pause(600).press("Control+Space");
    await place.shows(".editor-dropdown");
    // Three steps down: this relies on the order of the entries in the dropdown.
    await window.press("ArrowDown", "ArrowDown", "ArrowDown", "Enter");
    await window.press().pause(300).type("=dnes").press("Tab").pause(300).press("Tab").type("14").pause(300);
    await window.press("Control+p");
  });
  await claims.locator("main:not(.busy)").waitFor();
  yield ["uzávierka", claims];
  await claims.locator("nav button", { hasText: "Výkony" }).click();
  // Waits for a grid in a `main` that is no longer busy, so the picture isn't taken halfway
  // through loading.
  await claims.locator("main:not(.busy) .grid").waitFor();
  yield ["dávky", claims];
  await claims.locator("[data-filter=zp]").focus();
  await claims.keyboard.type("V");
  // Enter has to reach the grid and not the filter field, so the focus moves first.
  await claims.locator(".grid").focus();
  await claims.keyboard.press("Enter");
  await claims.locator(".file").first().waitFor();
  yield ["dávka s chybami", claims];
  await claims.close();
};
