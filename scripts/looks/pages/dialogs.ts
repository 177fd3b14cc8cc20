/*
 * Opens one dialog or panel after another, mostly by keyboard, and yields each when its text or
 * element has appeared. A scene has to be closed before the next shortcut, because the keys go to
 * whatever has the focus. The last part feeds messages and files straight into the state of the
 * page instead of producing them by work in the practice.
 */
import type { Scenes } from "../place.ts";

/** The wizards of fields, the scanner, the days of the calendar, messages and files. */
export const dialogs: Scenes = async function* (place) {
  const { window, page, practice } = place;
  // A locator searches anew at each use, so this one serves all the dialogs in turn; it expects
  // just one to be open.
  const dialog = page.getByRole("dialog");

  await window.open(place.patient("Breza"));
  await page.locator(".session-bar button").first().click();
  await page.getByText("účtovný doklad").click();
  await window.press("Escape").pause(300).type("doklad.").pause(300).press("Tab", "Control+Space");
  await dialog.getByText("Najprv vyberte typ dokladu").waitFor();
  yield "číslo bez typu dokladu";
  await window.press("Enter").pause(100).press("Shift+Tab", "Control+Space", "ArrowDown", "Enter").pause(300);
  await window.press("Control+Space");
  await dialog.getByLabel("Výsledné číslo").waitFor();
  yield "číslo dokladu";
  // Control+a selects what the field holds, so "7x" replaces it rather than being added to it.
  await window.press("Alt+p", "Control+a").type("7x");
  await dialog.getByText("poradové číslo musí byť číselný údaj").waitFor();
  yield "číslo dokladu s chybou";
  // Takes away the "x" and leaves 7, so that confirming fails for the lost connection and not for
  // the number.
  await window.press("Backspace").pause(100);
  practice.line.cut();
  await window.press("Control+Enter");
  await dialog.getByText("spojenie so serverom prerušené").waitFor();
  yield "číslo dokladu bez spojenia";
  await place.online();
  await place.escape();

  await window.open(place.patient("Dubový"), "demographics");
  await page.getByLabel("Identifikátor pacienta/IČP").focus();
  await window.press("Control+Space");
  await dialog.waitFor();
  yield "kód pacienta";
  await place.escape();
  await page.getByLabel("Dátum narodenia", { exact: true }).click();
  await window.press("Control+Space").pause(300);
  yield "výber dátumu";
  await window.press("Escape").pause(100);

  await window.press("Control+l");
  await dialog.waitFor();
  yield "skener";
  await place.escape();
  await window.press("Control+Shift+k");
  await dialog.waitFor();
  yield "počítanie dní";
  await place.escape();

  await window.open(place.patient("Dubový"));
  // Passed as text, so that the page itself resolves the imports. Their exports are laid on its
  // `ui` before the dispatches below; of two with the same name the later module's wins.
  await page.evaluate(
    `Promise.all(["messages", "toolbox"].map((name) => import("/reducers/" + name + ".ts")))
      .then((modules) => Object.assign(ui, ...modules))`,
  );
  for (const message of [
    { id: "a", text: "Poistný vzťah pacienta je platný.", severity: 1 },
    {
      id: "b",
      text: "Laboratórium poslalo výsledky, dva sú mimo rozsahu.",
      severity: 5,
      html: "<p>Nález</p>",
    },
    { id: "c", text: "Recept sa nepodarilo odoslať: poisťovňa neodpovedá.", severity: 10 },
  ])
    await window.dispatch("redAddUiMessage", message);
  await place.shows(".messages [role=option]");
  yield "správy";
  await page.locator(".tasks .panel-heading").click();
  yield "procesy";
  // The second click on the heading undoes the first, before the focus goes to a message.
  await page.locator(".tasks .panel-heading").click();
  await page.locator(".messages [role=option]", { hasText: "Laboratórium" }).focus();
  await window.press("Enter");
  await dialog.waitFor();
  yield "správa";
  await window.press("Escape").pause(100);

  const saver = { fn: "local", prefix: "g", thumb: true };
  const config = { readonly: false, saver, validator: null, count: 4 };
  await page.evaluate(() => {
    const canvas = document.createElement("canvas");
    const context = canvas.getContext("2d")!;
    context.fillRect(0, 0, canvas.width, canvas.height);
    context.fillStyle = "silver";
    context.fillRect(canvas.width * 0.4, 0, canvas.width * 0.2, canvas.height);
    localStorage.setItem("rtg.png", canvas.toDataURL());
  });
  const files = ["hx://nález z interného oddelenia.pdf", "local://rtg.png"].map((path) => ({
    path,
    name: path.replace(/^.*:\/\//, ""),
  }));
  await window.dispatch("toolboxShow", { files: { config, files } });
  await place.shows(".files-panel li");
  yield "súbory";
};
