/*
 * Brings up one dialog, menu or panel after another and puts it away before going on. That order
 * matters because the same `dialog` locator is waited for again and again: one left open would
 * satisfy the next wait at once. Records are written before their patient is opened, so that the
 * page finds them. The expired login comes last, since it takes away the session that the other
 * steps work with.
 */
import { contact, history } from "../../../demo/records.ts";
import type { Scenes } from "../place.ts";
import { visit } from "./visit.ts";

/** What asks or tells something over a patient, from a chip to a login that has run out. */
export const questions: Scenes = async function* (place) {
  const { window, page, practice } = place;
  // A locator is looked up anew at each use, so this one stands for whichever dialog is open then.
  const dialog = page.getByRole("dialog");
  // Part of the text is enough: "Marek" finds a chip that says "Marek Dubový".
  const chip = (text: string) => page.locator(".summary .chip", { hasText: text }).first();

  const sections = [
    history("aa", "Penicilín: vyrážka po celom tele"),
    contact("manželka", "Jana Dubová", "+421 900 000 300"),
    contact("syn", "Marek Dubový", "+421 900 000 301"),
  ];
  await place.write("Dubový", sections, "closed");
  await window.open(place.patient("Dubový"));
  await chip("Marek").click();
  await page.locator(".contacts").waitFor();
  yield "kontakty";
  await place.escape();
  await chip("Penicilín").click();
  await dialog.waitFor();
  yield "z čipu sumára";
  await place.escape();

  await place.search("@liek para");
  await page.locator(".result", { hasText: "PARAMAL" }).first().waitFor();
  await window.press("Alt+Enter");
  await dialog.waitFor();
  yield "informácie o lieku";
  await place.escape();
  // Two separate presses, each with time for the page to react before the next key.
  await window.press("Escape").pause(200).press("Escape").pause(200);

  await place.write("Topoľ", visit(), "closed");
  await window.open(place.patient("Topoľ"), "history");
  await page.locator(".patient-history .section-label").first().click({ button: "right" });
  await place.shows(".context-menu");
  yield "ponuka sekcie";
  await page.getByText("upraviť komentár").click();
  await dialog.waitFor();
  yield "komentár";
  await place.escape();
  await window.press("Alt+f");
  await place.shows(".mask-panel");
  yield "filter histórie";
  await window.press("Alt+f").pause(100);

  await window.press("Alt+i");
  await place.shows(".actions-dropdown");
  yield "výber identity";
  // This menu is no dialog. With the default selector the wait would find nothing to wait for and
  // return at once.
  await place.escape(".actions-dropdown");

  // Given as a string, so the import is resolved in the page, against its own address. evaluate()
  // waits for the promise, so the module's exports are on `ui` before the dispatch below.
  await page.evaluate(`import("/reducers/month.ts").then((months) => Object.assign(ui, months))`);
  await window.dispatch("sagaUzavierkaRemoteDialog", { obdobie: "2026/11" });
  await dialog.waitFor();
  yield "dávky poisťovni";
  await place.escape();

  await place.go("stack", ".stack-patients");
  await place.search("Breza ");
  await page.locator(".result", { hasText: "Breza" }).first().waitFor();
  await window.press("Alt+c").type("odbery").pause(500);
  await window.press("Alt+h").pause(100).type(" ").press("Control+Shift+Insert").pause(300);
  yield "vytvoriť z hľadania";
  await page.getByText("Vyprázdniť čakáreň").click();
  await dialog.waitFor();
  yield "nová čakáreň";
  await place.escape();

  const planned = {
    priority: { value: "", props: { propValue: 20 } },
    at: { value: "", props: { propValue: "2024-01-02T08:00:00.000Z" } },
  };
  // The spread puts `priority` and `at` beside `text`, as further entries of the same value.
  const warning = { code: "p", value: { text: { value: "Zavolať pred operáciou", props: {} }, ...planned } };
  await place.write("Orech", [warning], "closed");
  await window.open(place.patient("Orech"));
  // Nothing is clicked here: opening the patient is what brings up the warning.
  await dialog.waitFor();
  yield "upozornenie";
  await place.escape();

  // The server forgets the login while somebody works.
  const token = await page.evaluate(
    () => JSON.parse(sessionStorage.getItem("login") ?? "{}").token as string,
  );
  // Sent from Node with the page's own token, so the page isn't told and keeps the login in its
  // session storage.
  await fetch(`${practice.server.url}/api/accounts/logout`, {
    method: "POST",
    headers: { authorization: token },
  });
  await page.locator(".session .dekurz").click();
  // The page notices the lost login only when it turns to the server, hence a change to the record
  // and then the forced processing.
  await window.type("Od rána kašeľ").pause(900);
  await window.dispatch("sagaStoreForceProcessing");
  await page.getByText("Prihlásenie vypršalo").waitFor();
  yield "vypršané prihlásenie";
  await dialog.getByLabel("Heslo").fill("zle");
  await window.press("Enter");
  await page.getByText("Nesprávne heslo.").waitFor();
  yield "vypršané prihlásenie s chybou";
};
