/*
 * Walks the calendar through week, month and day and yields the name of each state once it stands
 * on the page. The camera takes its picture at the yield and only then lets the code go on, so
 * each step starts from what the last scene left. Appointments are posted to the server between
 * the first scene and the second, and the later ones build on them.
 */
import { localIso } from "../../../shared/time-helper.ts";
import type { Scenes } from "../place.ts";

export const calendar: Scenes = async function* (place) {
  const { window, page, practice } = place;
  await place.go("calendar", ".page-calendar .cal-lane");
  await window.settled();
  yield "týždeň";
  const date = await page.locator(".cal-lane[data-date]").first().getAttribute("data-date");
  const names = [
    "Slivka Tobias",
    "Breza Milan",
    "Dubový Jozef",
    "Topoľ Ondrej",
    "Agát Dušan",
    "Orech Viktor",
  ];
  const types = [
    ["K", "Kontrola"],
    ["V", "Vyšetrenie"],
    ["P", "Preventívna prehliadka"],
  ] as const;
  // In this loop `place` is the position in the list and hides the parameter of the same name.
  // Position 5 gives type 5 % 3 = 2, "P", and 125 minutes after seven, 09:05, one day after the
  // first lane. Name and patient are paired by position alone.
  for (const [place, name] of names.entries()) {
    const [type, typeText] = types[place % types.length]!;
    const start = new Date(`${date}T07:00`);
    start.setMinutes(start.getMinutes() + place * 25);
    start.setDate(start.getDate() + (place % 4));
    const end = new Date(start.getTime() + 20 * 60_000);
    const shown = { title: `${name} - ${typeText}`, patient: name, type, typeText, cal: "ordinacia" };
    const ref = { source: "calendar", objId: `o${place}`, patientId: practice.patients[place]!.id };
    await practice.call("POST", "/appointments/calendar", {
      ...shown,
      start: localIso(start),
      end: localIso(end),
      ref,
    });
  }
  // The appointments went to the server past the page; the event stands for a user coming back to
  // the window.
  await page.evaluate(() => dispatchEvent(new Event("focus")));
  await page.locator(".cal-event", { hasText: "Slivka" }).first().waitFor();
  yield "objednaní pacienti";
  await page.locator(".cal-event", { hasText: "Slivka" }).first().click({ button: "right" });
  await place.shows(".context-menu");
  yield "ponuka termínu";
  await page.locator(".context-menu").getByText("Presunúť").click();
  await page.getByText("Presunúť termín:").waitFor();
  yield "presun termínu";
  // The move is called off here, or it would still be pending in the scenes that follow.
  await page.getByText("Presunúť termín:").click();
  await page.getByText("Zrušiť presun").click();
  await page.getByTitle("Zvoliť dátum").click();
  await place.shows(".date-picker");
  yield "výber dátumu";
  await place.escape(".date-picker");
  await place.view("Mesiac", ".cal-day .cal-event");
  yield "mesiac";
  await place.view("Deň", ".cal-lane[data-date]");
  yield "deň";
  await place.offline();
  yield "bez spojenia";
  await place.online();
  await place.view("Týždeň", ".cal-lane[data-date]");
  await page.locator('.cal-slot[data-time="10:00:00"]').scrollIntoViewIfNeeded();
  await page.locator(".cal-lane[data-date]").last().dblclick();
  await place.shows(".appointment-edit, [role=dialog]");
  yield "objednanie";
};
