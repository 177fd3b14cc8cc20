/*
 * Drives the settings page of a running practice through real windows and compares what was typed
 * with the configuration files on disc, the stored stamps and the user that the server returns.
 * The helpers open the page, find a field by its section and name, write or choose a value and
 * wait until the page is left. All tests share one practice and one doctor's window, and some
 * build on values saved by earlier ones, so their order matters. Each test has to leave the
 * settings closed, and faults that it provokes on purpose have to be taken out of the window's
 * list, because the end expects that list to be empty.
 */
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import { openPractice, type Practice, type PracticeWindow } from "../../../test/practice.ts";

/**
 * Both identities share the part behind the @, so their files differ only in the code before it.
 * The same strings begin the names of the sections on the page.
 */
const lipova = "A90001020@P90001020101";
const javor = "A90002001@P90001020101";

let practice: Practice;
let doctor: PracticeWindow;

beforeAll(async () => {
  practice = await openPractice();
  doctor = await practice.openWindow("doktor");
  // From now on choosing a file is the test's affair.
  doctor.page.on("filechooser", () => {});
});
afterAll(async () => {
  await practice.close();
  expect(doctor.faults).toEqual([]);
});

const folder = (...path: string[]): string => join(practice.server.root, ...path);
/**
 * Reads the file itself and not the server's answer, so it shows what was really written. The two
 * parts change places: A90001020@P90001020101 is found in P90001020101-A90001020.json.
 */
const fileOf = (identity: string): string => {
  const [code, pzs] = identity.split("@");
  return readFileSync(folder("config-pzs", `${pzs}-${code}.json`), "utf8");
};
/**
 * Asks the server on each call, so it also sees what was saved outside the doctor's window.
 */
const prefs = async () => {
  const { user } = await practice.call("GET", "/hello");
  return user.prefs;
};

const form = ({ page }: PracticeWindow) => page.locator(".settings");
const field = (window: PracticeWindow, section: string, name: string) =>
  form(window).locator(`section[data-type="${section}"] [data-name="${name}"]`);
/**
 * A section on the page is not enough: keys typed before the focus is inside the settings would go
 * elsewhere. So it waits for both, and then a moment more.
 */
async function openSettings(window: PracticeWindow): Promise<void> {
  await window.page.evaluate(() => {
    location.hash = "#/config";
  });
  await form(window).locator("section").first().waitFor();
  await window.page.waitForFunction(() => document.activeElement?.closest(".settings"));
  await window.press().pause(50);
}
/**
 * Leaving is recognised by the form being gone from the page. After Control+Enter this serves as
 * the sign that saving succeeded, since a refused save leaves the form open.
 */
const isLeft = (window: PracticeWindow) => form(window).waitFor({ state: "detached" });
/** The whole text is written anew. */
async function write(window: PracticeWindow, section: string, name: string, text: string): Promise<void> {
  // Home and Shift+End select one line, which is enough for the fields written here.
  await field(window, section, name).click();
  await window.press("Home", "Shift+End", "Delete").type(text);
}
async function choose(window: PracticeWindow, section: string, name: string, label: string): Promise<void> {
  await field(window, section, name).click();
  // Exact, so that a short label such as "15" doesn't also find a longer one that contains it.
  await window.page.locator(".editor-dropdown").getByText(label, { exact: true }).click();
}

it("keep what a colleague changed meanwhile, and write down nothing that the user left alone", async () => {
  const admin = await practice.openWindow("admin");
  const before = JSON.parse(fileOf(lipova));
  // Both windows are opened before either saves, so the doctor's still shows the old values when
  // the administrator's are already stored.
  await openSettings(doctor);
  await openSettings(admin);
  // A heading takes no text: it would be stored nowhere.
  const heading = field(admin, `g-${javor}`, "action");
  await heading.click();
  await admin.type("abc").pause(50);
  expect(await heading.textContent()).toBe("");
  // A specialisation that is not among those to choose from.
  expect(await field(admin, javor, "specialization").textContent()).toBe("001");
  await write(admin, javor, "name", "MUDr. Peter Javor");
  await write(admin, `${lipova}ceny_24`, "params", "cenaBodu=0,05");
  await admin.press("Control+Enter");
  await isLeft(admin);
  const changed = JSON.parse(fileOf(lipova));
  // The other insurers' lists go on following the practice.
  const own = { 24: { params: "cenaBodu=0,05" } };
  // Compares the whole file: apart from the one price list, no other key may have been added, lost
  // or altered.
  expect(changed).toEqual({ ...before, config: { ...before.config, cennikyVlastne: own } });
  // The specialisation was shown but not touched, and it has to survive the saving of the name
  // beside it.
  expect(JSON.parse(fileOf(javor))).toMatchObject({ name: "MUDr. Peter Javor", specialization: "001" });

  // Kept as text and not parsed, so even a file written again with its keys in another order would
  // be noticed.
  const afterAdmin = fileOf(lipova);
  await choose(doctor, "a_editor_prefs", "fontSize", "väčšia");
  await choose(doctor, "a_calendar_prefs", "slotDuration", "15");
  // Another window of his own.
  const { user } = await practice.call("GET", "/hello");
  // Carries only minTime. The doctor's open window doesn't know of it, and must not erase it when
  // it saves its own slotDuration.
  const other = { id: 1, props: { type: "a_calendar_prefs" }, value: { minTime: { value: "06:45" } } };
  await practice.call("POST", `/accounts/${user.id}/settings`, { a_calendar_prefs: [other] });
  await doctor.press("Control+Enter");
  await isLeft(doctor);
  expect(fileOf(lipova)).toBe(afterAdmin);
  // The labels chosen on the page are stored as values: "väčšia" becomes "qzt-bigger", and "15"
  // becomes the number 15. The time from the other window stands beside them.
  expect(await prefs()).toMatchObject({
    editor_prefs: { fontSize: "qzt-bigger" },
    calendar_prefs: { slotDuration: 15, minTime: "06:45" },
  });
  // A field that nobody filled in is not written down with some default.
  expect((await prefs()).calendar_prefs).not.toHaveProperty("maxTime");

  await openSettings(doctor);
  expect(await field(doctor, `${lipova}ceny_24`, "params").textContent()).toBe("cenaBodu=0,05");
  expect(await field(doctor, "a_editor_prefs", "fontSize").textContent()).toBe("väčšia");
  await doctor.press("Escape");
  await isLeft(doctor);
  expect(admin.faults).toEqual([]);
});

it("stay open as typed when the server can't be reached, and are saved later", async () => {
  await openSettings(doctor);
  await write(doctor, "a_details", "telephone", "+421900111222");
  await write(doctor, `${lipova}union`, "password", "tajne heslo");
  // Cut only after both fields are filled, so that it is the saving that fails and not the loading
  // of the page.
  practice.line.cut();
  await doctor.press("Control+Enter");
  await doctor.page.getByText("Chyba pri ukladaní konfigurácie").waitFor();
  await doctor.settled();
  // Read after the window has settled: the failure may neither close the page nor put the stored
  // value back.
  expect(await field(doctor, "a_details", "telephone").textContent()).toBe("+421900111222");
  practice.line.mend();
  await doctor.press("Control+Enter");
  await isLeft(doctor);
  // The message of the failed attempt goes with the successful one.
  await doctor.page.getByText("Chyba pri ukladaní konfigurácie").waitFor({ state: "detached" });
  expect((await practice.call("GET", "/hello")).user.telephone).toBe("+421900111222");
  expect(JSON.parse(fileOf(lipova)).config.union).toEqual({
    enable: 1,
    username: "lipova",
    password: "tajne heslo",
  });
  // Spreading turns each storage into a plain object that JSON can show. The password may be in
  // neither, although it was held in the page while the server was away.
  const kept = await doctor.page.evaluate(() => JSON.stringify([{ ...localStorage }, { ...sessionStorage }]));
  expect(kept).not.toContain("tajne");
});

it("ask before what was typed is lost with their page, and only then", async () => {
  const question = doctor.page.getByText("Nastavenia nie sú uložené.");
  await openSettings(doctor);
  // Walking through the fields changes nothing, so the key that follows has to leave the page
  // without a question.
  for (let count = 0; count < 40; count++) await doctor.page.keyboard.press("Tab");
  await doctor.press("F7");
  await isLeft(doctor);
  const telephone = () => field(doctor, "a_details", "telephone").textContent();
  await openSettings(doctor);
  const before = await telephone();
  await write(doctor, "a_details", "telephone", "+421900555666");
  await doctor.press("F7");
  await question.waitFor();
  // Enter takes the answer that keeps the page, as the number that is still in its field shows.
  await doctor.press("Enter");
  await question.waitFor({ state: "detached" });
  expect(await telephone()).toBe("+421900555666");
  await doctor.press("F8");
  await question.waitFor();
  // Only this button drops what was typed; the settings opened next show the former number again.
  await doctor.page.getByRole("button", { name: "Zahodiť" }).click();
  await isLeft(doctor);
  await openSettings(doctor);
  expect(await telephone()).toBe(before);
  await write(doctor, "a_details", "telephone", "+421900555666");
  // Escape is itself the decision to drop the changes, so it leaves without the question.
  await doctor.press("Escape");
  await isLeft(doctor);
  expect(await question.count()).toBe(0);
});

it("stay open when a price can't be read, say which, and store nothing until it can", async () => {
  await openSettings(doctor);
  await write(doctor, "a_details", "telephone", "+421900333444");
  const before = fileOf(lipova);
  // Pairs of what is typed and the part that the message has to quote. Only semicolons divide
  // variables: in the second text koef=1 can be read, while the comma before kapitaciaDospely
  // makes the rest one unreadable part.
  for (const [typed, unreadable] of [
    ["cenaBodu = 0,05 €", "cenaBodu = 0,05 €"],
    ["koef=1;cenaBodu=0,05, kapitaciaDospely=3,1", "cenaBodu=0,05, kapitaciaDospely=3,1"],
    ["cenaBodu 0,05", "cenaBodu 0,05"],
  ] as const) {
    await write(doctor, `${lipova}ceny_25`, "params", typed);
    await doctor.press("Control+Enter");
    await doctor.page.getByText(`Cenník pre ZP 25 má premennú "${unreadable}", ktorá`).waitFor();
    await doctor.settled();
  }
  expect(fileOf(lipova)).toBe(before);
  // The telephone was typed in the same form and could be read, but is not stored either: a
  // refused save stores no part of it. The number is still the one saved by an earlier test.
  expect((await practice.call("GET", "/hello")).user.telephone).toBe("+421900111222");
  await write(doctor, `${lipova}ceny_25`, "params", "cenaBodu = 0,05 ; kapitaciaDospely = 3,1;");
  await doctor.press("Control+Enter");
  await isLeft(doctor);
  const { cennikyVlastne } = JSON.parse(fileOf(lipova)).config;
  // Takes the three expected refusals, one for each unreadable text, out of the list; left there,
  // they would fail the check at the end of the file.
  expect(doctor.faults.splice(0)).toEqual(Array(3).fill(expect.stringMatching(/^422 .*settings$/)));
  // Blanks around the names, values and semicolons are gone from the stored text, but the closing
  // semicolon stays.
  expect(cennikyVlastne[25]).toEqual({ params: "cenaBodu=0,05;kapitaciaDospely=3,1;" });
  expect((await practice.call("GET", "/hello")).user.telephone).toBe("+421900333444");
});

it("lead back to the page before them, also when the key is held down", async () => {
  await doctor.open(practice.patients[0]!.id, "history");
  await openSettings(doctor);
  // Presses again and again, as a held key does, until the form is gone. A press may still come
  // after the save has begun, and must not lead further than the page before.
  while (await form(doctor).count()) await doctor.page.keyboard.press("Control+Enter");
  await doctor.settled();
  // Whoever goes on without a pause still means the settings, and the next test begins with a key.
  await doctor.press().pause(700);
  expect(await doctor.page.evaluate(() => location.hash)).toBe("#/patient/history");
});

it("are changed by the quick switch one by one", async () => {
  // As another window would have done it.
  const { user } = await practice.call("GET", "/hello");
  const section = { id: 1, props: { type: "a_calendar_prefs" }, value: { minTime: { value: "06:30" } } };
  await practice.call("POST", `/accounts/${user.id}/settings`, { a_calendar_prefs: [section] });
  const calendar = doctor.page.getByLabel("Ukázať kalendár v čakárni");
  // The switch lies in a menu that may be open already, and the shortcut is pressed only when it
  // isn't visible.
  if (!(await calendar.isVisible())) await doctor.press("Alt+m");
  await calendar.uncheck();
  // The switch may change only its own value: 06:30 was written a moment ago without the window
  // knowing it, and 15 was saved by the first test.
  await expect
    .poll(async () => (await prefs()).calendar_prefs)
    .toMatchObject({ showCalendarOnStack: 0, minTime: "06:30", slotDuration: 15 });
  await doctor.press("Escape");
});

it("keep each value on the line of its label, however wide the window is", async () => {
  await openSettings(doctor);
  // Gathers the names over all widths, from 1000 to 1360 in steps of 40, so that a failure lists
  // every torn field once.
  const torn = new Set<string>();
  for (let width = 1000; width < 1400; width += 40) {
    await doctor.page.setViewportSize({ width, height: 800 });
    const names = await form(doctor).evaluate((place) =>
      [...place.querySelectorAll("label:not(.section-label) + [data-name]")]
        .filter((value) => {
          // A label that wraps has one rectangle for each of its lines, and its value belongs
          // beside the last. With that line at 100 and 20 high, a value that begins at 105 stands
          // beside it, and one at 125 has slipped below. It counts as torn only if both would have
          // fitted into one line.
          const label = [...value.previousElementSibling!.getClientRects()].at(-1);
          const { top, width } = value.getBoundingClientRect();
          const section = value.parentElement!;
          // The client width includes the padding, so the left one is subtracted to get the room
          // that a line has.
          const line = section.clientWidth - parseFloat(getComputedStyle(section).paddingLeft);
          // A register with its court fills a line of its own.
          return label && label.width + width < line && top > label.top + label.height / 2;
        })
        .map((value) => value.getAttribute("data-name")!),
    );
    for (const name of names) torn.add(name);
  }
  expect([...torn]).toEqual([]);
  // The window is shared, so the next test gets a usual width back.
  await doctor.page.setViewportSize({ width: 1280, height: 800 });
  await doctor.press("Escape");
  await isLeft(doctor);
});

/** A picture, with what makes its file longer behind it. */
async function picture(name: string, width: number, height: number, ballast = 0) {
  // The page draws an empty canvas of the wanted size and encodes it, which gives a real PNG
  // without a file kept beside the tests.
  const address = await doctor.page.evaluate(
    ([w, h]) =>
      Object.assign(document.createElement("canvas"), { width: w, height: h }).toDataURL("image/png"),
    [width, height],
  );
  // What stands before the comma only describes the data; the picture itself follows it in base64.
  // Zero bytes put behind it make the file longer and leave its width and height as they were.
  const content = Buffer.from(address.split(",")[1]!, "base64");
  return { name, mimeType: "image/png", buffer: Buffer.concat([content, Buffer.alloc(ballast)]) };
}

it("hold the doctor's stamp, whose file goes only when the settings no longer name it", async () => {
  const { page } = doctor;
  // Looks into the folder on disc, so it shows which files really exist, whatever the gallery
  // displays.
  const stored = () => readdirSync(folder("binstore-files", "testContainer"));
  const stamp = () => JSON.parse(fileOf(lipova)).stamp;
  const files = page.locator(".files-panel");
  const openGallery = async () => {
    await openSettings(doctor);
    await field(doctor, lipova, "stamp").click();
    await doctor.press("Control+Space");
    // The gallery takes keys only when its toolbox has the focus; an Insert pressed earlier would
    // miss it.
    await page.waitForFunction(() => document.activeElement?.matches(".toolbox"));
  };
  const upload = async (...picked: Parameters<typeof picture>) => {
    const chosen = await picture(...picked);
    // The waiting begins before the key is pressed, otherwise the chooser could open before
    // anybody listens for it.
    const [chooser] = await Promise.all([page.waitForEvent("filechooser"), page.keyboard.press("Insert")]);
    await chooser.setFiles(chosen);
  };
  const save = async () => {
    // The first Escape closes only the gallery; the settings stay open to be saved.
    await doctor.press("Escape").pause(50);
    await doctor.press("Control+Enter");
    await isLeft(doctor);
  };

  await openGallery();
  await upload("siroka.png", 1001, 800);
  await page.getByText("Image is too big").waitFor();
  // Its width and height are small enough to pass, so here it is the three million added bytes
  // that get it refused.
  await upload("fotka.png", 900, 900, 3_000_000);
  await page.getByText("Súbor fotka.png je príliš veľký.").waitFor();
  await upload("pečiatka, nová.png", 300, 100);
  await files.getByAltText("pečiatka, nová.png").waitFor();
  // Neither of the refused pictures has reached the folder.
  expect(stored()).toEqual(["pečiatka, nová.png"]);
  await save();
  expect(stamp()).toBe("hx://pečiatka, nová.png");

  // Removed, but not saved. Keys under the question are the question's.
  await openGallery();
  await doctor.press("Delete");
  await page.getByRole("dialog").waitFor();
  await doctor.press("ArrowRight", "Delete", "Enter");
  await files.getByText("Miesto pre súbor").waitFor();
  await doctor.press("Escape").pause(50);
  await doctor.press("Escape");
  await isLeft(doctor);
  // Leaving without saving undoes the removal: the settings still name the stamp, so its file has
  // to be there.
  expect([stamp(), ...stored()]).toEqual(["hx://pečiatka, nová.png", "pečiatka, nová.png"]);

  // An upload that ends when its gallery was closed.
  await openGallery();
  // The promise runs its function at once, so release is the real one before anything can call it.
  // Until then the upload is held on its way to the server.
  let release = () => {};
  const isHeld = new Promise<void>((resolve) => {
    release = resolve;
  });
  await page.route("**/upload", async (route) => {
    await isHeld;
    await route.continue();
  });
  await upload("neskorá.png", 200, 200);
  await files.getByRole("status").waitFor();
  // Closes the gallery and opens it again while the upload is still held, so its end meets another
  // gallery than the one that began it.
  await doctor.press("Escape").pause(50);
  await doctor.press("Control+Space").pause(50);
  release();
  // The late file is stored all the same, but the gallery below may show only the stamp.
  await expect.poll(stored).toHaveLength(2);
  await files.getByRole("status").waitFor({ state: "detached" });
  expect(await files.locator("img").evaluateAll((all) => all.map((one) => one.getAttribute("alt")))).toEqual([
    "pečiatka, nová.png",
  ]);

  await doctor.press("Delete").pause(100);
  await page.getByRole("dialog").getByRole("button", { name: "Potvrdiť" }).click();
  await files.getByText("Miesto pre súbor").waitFor();
  await save();
  expect(stamp()).toBe("");
  // Only the file that the settings named before goes. The late one was never named by them and
  // stays.
  await expect.poll(stored).toEqual(["neskorá.png"]);
});

it("tell a doctor who is no administrator why his prices take no letters", async () => {
  const internist = await practice.openWindow("internista");
  await openSettings(internist);
  const variables = field(internist, `${javor}ceny_24`, "params");
  // Compared afterwards with the text after typing, as the message alone would not prove that the
  // letter was refused.
  const before = await variables.innerText();
  await variables.click();
  await internist.press("End").type("5");
  await internist.page.getByText("Mení to správca").waitFor();
  expect(await variables.innerText()).toBe(before);
  await internist.page.close();
});
