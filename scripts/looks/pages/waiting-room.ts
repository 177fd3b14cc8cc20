/*
 * Shows the waiting room empty, then filled through the search line, as a list of the day, with
 * eČasenka data and at last without a connection. The states build on each other: the five
 * patients added in the loop stay for the later pictures.
 */
import type { Scenes } from "../place.ts";

export const waitingRoom: Scenes = async function* (place) {
  const { window, page } = place;
  await place.go("stack", ".stack-patients");
  await place.shows(".day-calendar .cal-view");
  await window.settled();
  yield "prázdna čakáreň";
  for (const [lastName, reason] of [
    ["Breza", "odbery"],
    ["Slivka", "teplota"],
    ["Krížovničková", "recept a predoperačné vyšetrenie, príde po desiatej"],
    ["Agát", "recept"],
    ["Topoľ", "PN"],
  ] as const) {
    await place.search(`${lastName} `);
    // search() also accepts other text than a result, so the patient's own row is awaited before
    // Alt+c.
    await page.locator(".result", { hasText: lastName }).first().waitFor();
    await window.press("Alt+c").type(reason);
  }
  await window.press("Escape", "Home", "Shift+Tab").pause(300);
  yield "čakáreň";
  await place.view("Zoznam", ".cal-list-head, .cal-empty");
  yield "zoznam dňa";
  // This function runs in the browser and can't reach variables out here, so the payload is built
  // inside it.
  await page.evaluate(() => {
    const payload = [
      {
        idradu: 1,
        nazovradu: "Ordinácia",
        recepty: 2,
        pocet: 5,
        pocetvybavenych: 2,
        nasleduje: [
          { cislo: 3, priezvisko: "Breza", meno: "Milan", rc: "8203059084", smsinfo: true },
          { cislo: 4, tel: "+421900002008", text: "bolesti hlavy" },
        ],
      },
      { idradu: 2, nazovradu: "Odbery", pocet: 0, pocetvybavenych: 0 },
    ];
    // Dispatched straight into the page's store, without asking any service. To the type checker
    // plain `window` would be the PracticeWindow from above, hence `globalThis.window`.
    globalThis.window.ui["Store"].instance.dispatch({ type: "REMOTE_ECASENKA_DATA", payload });
  });
  await place.shows(".ecasenka");
  yield "eČasenka";
  await place.offline();
  yield "bez spojenia";
  await place.online();
};
