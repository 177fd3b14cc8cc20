/*
 * Drives the waiting-room list in two windows, opened as "sestra" and "doktor", over one practice
 * and one locally started ecasenka service. A test acts by keys or mouse in one window or both,
 * then has `inStep` send the changes and wait until both show the same lines, which are compared
 * as plain text. The tests share the windows and the stored data, so their order counts: the first
 * expects an empty list, many later ones put a known list in place with `begin`, and patients,
 * visits and settings changed by one stay so for the next. Refusals gather in `faults`, which must
 * be empty at the end.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { isDeepStrictEqual } from "node:util";
import { afterAll, describe, expect, it } from "vitest";
import type { EcasenkaDeeds } from "../../../demo/services/ecasenka/index.ts";
import { type StandIn, startStandIn } from "../../../demo/services/start.ts";
import { strike } from "../../../test/keyboard.ts";
import { openPractice, type Practice, type PracticeWindow } from "../../../test/practice.ts";
import { shareForTries } from "../../../test/tries.ts";

/**
 * Undefined until the setup below has run. Read them inside tests and callbacks, not straight in
 * the body of a `describe`, which runs while tests are still being collected.
 */
let service: StandIn<EcasenkaDeeds>;
let practice: Practice;
let nurse: PracticeWindow;
let doctor: PracticeWindow;

shareForTries(async () => {
  const folder = mkdtempSync(join(tmpdir(), "olva-stack-"));
  service = await startStandIn("ecasenka", folder);
  // The address is known only after the service has started, so the settings for the practice are
  // put together here. The whole "qz" entry is replaced, and both its addresses lead to the same
  // service: one for the built-in panel, one for the page that a later test shows in a frame.
  const { ecasenkaUrl } = service.settings["qz"].installation;
  const installation = { ecasenkaUrl, stackWidgetUrl: `${ecasenkaUrl}/terminal/index` };
  practice = await openPractice({ settings: { ...service.settings, qz: { installation } } });
  [nurse, doctor] = await Promise.all([practice.openWindow("sestra"), practice.openWindow("doktor")]);
  for (const window of [nurse, doctor]) {
    await window.press("F7");
    // Being attached is enough here. The list is still empty, and Playwright doesn't count an
    // element without a size as visible.
    await window.page.locator(".stack-patients").waitFor({ state: "attached" });
    await window.settled();
  }
  // Takes things down in the reverse order of the setup: the practice that talks to the service
  // first, then the service, and its folder last.
  return async () => {
    await practice.close();
    await service.stop();
    rmSync(folder, { recursive: true });
  };
});
// Whatever a window has gathered in `faults` by now fails the run. A test that provokes a refusal
// on purpose must therefore take it out itself, with `faults.splice(0)`, and should check what it
// took.
afterAll(() => expect([...nurse.faults, ...doctor.faults]).toEqual([]));

/** Each line as it reads; a dash stands before the handled ones. */
const lines = ({ page }: PracticeWindow): Promise<string[]> =>
  page.locator(".patient-line").evaluateAll((all) =>
    all.map((line) => {
      // The live value of the field, not its attribute, so words that are typed but not yet saved
      // are read too. `evaluateAll` doesn't wait: on another page, or with nobody on the list, the
      // result is simply an empty array.
      const reason = line.querySelector("input")?.value;
      return `${line.matches(".past") ? "- " : ""}${line.querySelector("b")?.textContent}: ${reason}`;
    }),
  );
/** Whose line has the focus, or "in" whose the focused field is. */
const focus = ({ page }: PracticeWindow): Promise<string> =>
  page.evaluate(() => {
    // `closest` begins with the element itself, so a focused line gives its bare name, as "Breza
    // M", and the field inside that line gives "in Breza M". Focus outside the list falls back to
    // the tag, as in "in BODY".
    const { activeElement } = document;
    const line = activeElement?.closest(".patient-line");
    const name = line?.querySelector("b")?.textContent ?? activeElement?.tagName ?? "";
    return line === activeElement ? name : `in ${name}`;
  });

/** As the nurse does it: the patient is searched, put on the list by his key, and gets his reason. */
async function add(window: PracticeWindow, lastName: string, reason: string): Promise<void> {
  // Ends with the focus in the reason of the new line and waits for no saving. The next keys of
  // this window still go into that field, and the other room is sure to have the line only after
  // `inStep`.
  await window.press("Alt+h").type(`${lastName} `).found();
  await window.page.locator(".result", { hasText: lastName }).first().waitFor();
  await window.press("Alt+c").type(reason);
}

/** What both rooms show once each has sent its changes. */
const inStep = async (): Promise<string[]> => {
  // Both windows must have sent their changes before the comparison. Otherwise two lists could
  // look alike for a moment while a change is still on its way.
  for (const window of [nurse, doctor]) {
    await window.dispatch("sagaStackForceSave");
    await window.saved();
  }
  // The other room hears of a change some time later, so the comparison is repeated until it
  // holds. It proves that the rooms agree, not that they are right: the caller has to check the
  // returned lines.
  await expect.poll(async () => isDeepStrictEqual(await lines(doctor), await lines(nurse))).toBe(true);
  return lines(nurse);
};

/** The day's list as a test finds it, in lines like those of `lines`. */
async function begin(...wanted: string[]): Promise<void> {
  // For "- Topoľ O: PN" the groups are "- ", "Topoľ" and "PN", so `past` is true and the reason is
  // "PN"; without the dash the first group is undefined and `past` is false. The last name must be
  // one word, followed by a one-letter initial, and must be found in `practice.patients`. Entries
  // are keyed by the query with the patient's code, so the same patient given twice would leave
  // one entry.
  const entries = wanted.map((line, order) => {
    const [, dash, name, reason] = /^(- )?(\S+) .: (.*)$/.exec(line)!;
    const { code, firstName, lastName } = practice.patients.find((patient) => patient.lastName === name)!;
    const query = `@pacient kod=${code}`;
    return [query, { query, code, firstName, lastName, reason, order, past: dash !== undefined }] as const;
  });
  // Sends what the test before left unsaved. Sent later, it could get into the new list.
  await inStep();
  await practice.call("POST", "/stacks/start-new", { patients: Object.fromEntries(entries) });
  // Both windows have to be on the waiting room by now, since a window on another page has no
  // lines and this would wait in vain. Tests that follow work on a card or a record press F7 in
  // both first.
  for (const window of [nurse, doctor]) await expect.poll(() => lines(window)).toEqual(wanted);
}

it("is ordered and cleared by keyboard, and every room sees it", async () => {
  // No `begin` here: these four make up the whole list, in this order, because nobody was on it
  // before.
  await add(nurse, "Breza", "odbery");
  await add(nurse, "Slivka", "teplota");
  await add(nurse, "Agát", "recept");
  await add(nurse, "Topoľ", "PN");
  await inStep();

  expect(await focus(doctor)).toBe("Breza M");
  // Called by their reasons, the lines start as odbery, teplota, recept, PN. ArrowDown chooses
  // teplota, Control+ArrowDown moves it behind recept, Control+Home moves it to the very front.
  // ArrowUp from the first line goes round to the last, PN, and Control+ArrowUp moves that before
  // recept. The result is teplota, odbery, PN, recept.
  await doctor.press("ArrowDown", "Control+ArrowDown", "Control+Home", "ArrowUp", "Control+ArrowUp");
  expect(await focus(doctor)).toBe("Topoľ O");
  expect(await lines(doctor)).toEqual([
    "Slivka T: teplota",
    "Breza M: odbery",
    "Topoľ O: PN",
    "Agát D: recept",
  ]);
  // Shift+Tab turns the chosen line from waiting to handled, or back. PN is handled first, then
  // teplota, and the focus stays with teplota although its line moves down among the handled ones.
  await doctor.press("Shift+Tab", "Home", "Shift+Tab");
  expect(await focus(doctor)).toBe("Slivka T");
  // The next handled line is PN, which goes back to waiting, behind recept. Home then chooses
  // odbery, the one to be deleted below.
  await doctor.press("ArrowDown", "Shift+Tab", "Home");
  // Held for a moment, a key means one patient.
  const { keyboard } = doctor.page;
  // Without a release in between, Playwright sends the second and third Delete as repeats of a
  // held key. If repeats counted, recept and PN would be gone as well.
  for (const key of ["Control", "Delete", "Delete", "Delete"]) await keyboard.down(key);
  for (const key of ["Delete", "Control"]) await keyboard.up(key);
  await doctor.press().pause(300);
  expect(await focus(doctor)).toBe("Agát D");
  expect(await inStep()).toEqual(["Agát D: recept", "Topoľ O: PN", "- Slivka T: teplota"]);
});

it("leaves the field that is written in alone, whatever the other room does meanwhile", async () => {
  await begin("Agát D: recept", "Topoľ O: PN", "- Slivka T: teplota");
  // The handled line is the last one. Made to wait again, it joins the end of those who wait, so
  // the order stays and only the dash goes.
  await doctor.press("End", "Shift+Tab");
  expect(await inStep()).toEqual(["Agát D: recept", "Topoľ O: PN", "Slivka T: teplota"]);
  await nurse.page.locator(".patient-line input").nth(2).click();
  await nurse.press("End").type(" od pondelka");
  // Puts the line the nurse is writing in first. From here on index 0 is hers, and index 1 is the
  // one that read "recept".
  await doctor.press("End", "Control+Home");
  await doctor.page.locator(".patient-line input").nth(1).fill("odbery");
  // This is the field the nurse has open, and her words must win over it: "cudzie" is not in the
  // final list. The line at index 1, which she doesn't touch, does take the doctor's text.
  await doctor.page.locator(".patient-line input").nth(0).fill("cudzie");
  await doctor.press("Escape").pause(1100);
  await doctor.saved();
  await expect.poll(async () => (await lines(nurse))[1]).toBe("Agát D: odbery");
  // His line has moved under his hands, and what he deletes there is a word.
  await nurse.type(" xyz").press("Control+Backspace", "Home", "Control+Delete").type("TT");
  expect(await focus(nurse)).toBe("in Slivka T");
  await nurse.press("Escape");
  expect(await inStep()).toEqual(["Slivka T: TT od pondelka ", "Agát D: odbery", "Topoľ O: PN"]);
});

it("hears the click that ends one reason, and begins another one", async () => {
  await begin("Slivka T: teplota", "Agát D: odbery", "Topoľ O: PN");
  const reasons = nurse.page.locator(".patient-line input");
  await reasons.nth(0).click();
  await nurse.press("End").type(" 39");
  // The click itself ends the first reason, with no Escape or Tab before it. It has to save " 39"
  // and still land in the third field, even if the list is drawn anew in between.
  await reasons.nth(2).click();
  await nurse.press("End").type(" od pondelka");
  // The same from a field to a name: the click must choose the second line, so that Shift+Tab
  // handles that one and not the line just written in.
  await nurse.page.locator(".patient-line .name").nth(1).click();
  await nurse.press("Shift+Tab");
  expect(await inStep()).toEqual(["Slivka T: teplota 39", "Topoľ O: PN od pondelka", "- Agát D: odbery"]);
});

it("takes the focus only when nothing else has it", async () => {
  await begin("Slivka T: teplota", "Agát D: odbery", "Topoľ O: PN");
  await nurse.press("Home", "Alt+h").type("Bre");
  // Moves PN to the front, so the nurse's list changes while she is typing in the search bar. Her
  // "z" must still get there and make "Brez".
  await doctor.press("End", "Control+Home");
  await inStep();
  await nurse.type("z");
  expect(await nurse.page.locator(".search-bar").textContent()).toContain("Brez");
  await nurse.press("Escape");
  // Once the search is left, the focus goes back to the line she chose with Home, though another
  // one is first by now.
  await expect.poll(() => focus(nurse)).toBe("Slivka T");
});

it("loses nothing while the line to the server is down", async () => {
  await begin("Topoľ O: PN", "Slivka T: teplota", "Agát D: odbery");
  // Both rooms go on working with the line cut: the nurse rewrites teplota, the doctor deletes
  // odbery and handles PN. As they touch different lines, the merged list must hold all three
  // changes.
  practice.line.cut();
  await nurse.page.locator(".patient-line input").nth(1).fill("písané bez siete");
  await nurse.press("Escape");
  await doctor.press("End", "Control+Delete", "Home", "Shift+Tab").pause(1500);
  practice.line.mend();
  expect(await inStep()).toEqual(["Slivka T: písané bez siete", "- Topoľ O: PN"]);
});

it("keeps everybody when the title of one of them is written after he came", async () => {
  await begin("Topoľ O: PN");
  const { id } = practice.patients.find(({ lastName }) => lastName === "Agát")!;
  // The title is changed on the card before the patient is on the list. Opening him again further
  // down puts him there as handled and without a reason, and that must push out neither of the two
  // who wait.
  await nurse.open(id, "demographics");
  await nurse.saved();
  await nurse.page.getByLabel("Titul", { exact: true }).fill("MVDr.");
  await nurse.press("Tab");
  await nurse.saved();
  await nurse.press("F7");
  await add(nurse, "Breza", "odbery");
  await nurse.press("Escape");
  await nurse.open(id);
  await nurse.press("F7");
  await nurse.page.locator(".patient-line").first().waitFor();
  expect(await inStep()).toEqual(["Topoľ O: PN", "Breza M: odbery", "- Agát D: "]);
});

it("keeps everybody else when a line is taken away while the other room writes into it", async () => {
  await begin("Agát D: odbery", "Topoľ O: PN", "Slivka T: teplota");
  // A promise runs its callback at once, so `letGo` is already the real resolver when the route
  // below is set up. The empty function is there for the type checker.
  let letGo = (): void => {};
  const deleted = new Promise<void>((resolve) => {
    letGo = resolve;
  });
  await nurse.page.route("**/stacks/data", async (route) => {
    // Holds back just what the nurse's window writes; her reads go through. The doctor's deletion
    // thus reaches the server before her change to the same line. `inStep` has to stay behind
    // `letGo()`, because it waits for her saving.
    if (route.request().method() === "POST") await deleted;
    await route.continue();
  });
  await nurse.page.locator(".patient-line input").first().fill("odbery nalačno");
  await add(nurse, "Breza", "odbery");
  await nurse.press("Escape").pause(900);
  await doctor.page.locator(".patient-line .name").first().click();
  await doctor.press("Control+Delete");
  await doctor.saved();
  letGo();
  expect(await inStep()).toEqual(["Topoľ O: PN", "Slivka T: teplota", "Breza M: odbery"]);
  await nurse.page.unrouteAll({ behavior: "wait" });
  // Her late write to the deleted line is refused, exactly once, and the other patient she added
  // meanwhile is kept all the same. `splice` empties the list for the check at the end.
  expect(nurse.faults.splice(0)).toEqual([expect.stringMatching(/^422 .*stacks/)]);
});

it("keeps what was written a moment before the page is loaded anew", async () => {
  await begin("Slivka T: písané bez siete", "- Topoľ O: PN");
  const before = await lines(nurse);
  // Nothing ends the writing here, neither Escape nor a pause, so the words must get out while the
  // page is going away.
  await nurse.page.locator(".patient-line input").first().fill("posledné slová");
  await nurse.reload();
  await nurse.page.locator(".patient-line").first().waitFor();
  // Swaps the part after the name: "Slivka T: písané bez siete" becomes "Slivka T: posledné
  // slová". The replacement further down does the reverse and cuts off the name to get the old
  // reason back.
  expect(await inStep()).toEqual([before[0]!.replace(/: .*/, ": posledné slová"), ...before.slice(1)]);
  await nurse.page.locator(".patient-line input").first().fill(before[0]!.replace(/.*: /, ""));
  await nurse.press("Escape");
  expect(await inStep()).toEqual(before);
});

it("opens a patient with his reason as the title of the visit", async () => {
  await begin("Slivka T: písané bez siete", "- Topoľ O: PN");
  await doctor.press("Home");
  // Enter and the text go straight to the Playwright keyboard one after the other. Keys typed
  // before the editor is there must be kept and end up in the new visit, while the reason becomes
  // its summary.
  await doctor.page.keyboard.press("Enter");
  // Fast hands don't wait until he is found.
  await doctor.page.keyboard.type("Pacient");
  await expect.poll(() => doctor.lines()).toEqual(["t: Pacient"]);
  expect(await doctor.page.getByLabel("Zhrnutie").inputValue()).toBe("písané bez siete");
  await doctor.press("F7");
  await doctor.page.locator(".patient-line").first().waitFor();
});

it("leaves no visit with somebody whose card was only looked at", async () => {
  await begin("Ibišová V: nová adresa");
  const { id } = practice.patients.find(({ lastName }) => lastName === "Ibišová")!;
  const summary = doctor.page.getByLabel("Zhrnutie");
  const look = async (words: string) => {
    // The locator must match one element, as Playwright refuses to click when there are several.
    // That holds because `begin` left a single line.
    await doctor.page.locator(".patient-line .name").dblclick();
    await doctor.inEditor();
    expect(await summary.inputValue()).toBe("nová adresa");
    if (words) await summary.fill(words);
    await doctor.press("F7");
    await doctor.page.locator(".patient-line").first().waitFor();
    await doctor.settled();
    await doctor.saved();
    // Gives the summaries of the visits in state 0. Just looking leaves none, so the second look
    // starts from the reason on the list again; a rewritten summary is enough to keep the visit.
    return (await practice.records(id)).filter(({ state }) => state === 0).map((record) => record.summary);
  };
  expect(await look("")).toEqual([]);
  expect(await look("zmenila adresu")).toEqual(["zmenila adresu"]);
});

it("keeps whoever waits when a second card of his is deleted into which his identifier was typed", async () => {
  await begin("Agát D: odbery");
  const { page } = nurse;
  const { code, firstName, lastName, birthDate } = practice.patients.find((one) => one.lastName === "Agát")!;
  const card = { code: "DRUHA1", firstName, lastName, birthDate, billTo: "25" };
  // Made through the service, not the page, so there are two cards with the same name and birth
  // date but different codes. The list knows the patient by the code of the first one.
  const { id } = await practice.call("POST", "/patients", card);
  // Where the next print on his paper card begins.
  const info = (deed: string) =>
    page.evaluate(`import("/sagas/apis/hx-patient.ts").then((all) => all.${deed})`);
  // Stored under the code of the first card. The second card gets the same code typed in and is
  // then deleted, so anything cleaned up by code instead of by card would take this value and the
  // line in the waiting room along.
  await info(`hxUpdatePatientInfo("${code}", { line: "31" })`);
  await nurse.open(id, "demographics");
  // The code belongs to the first card, so saving is refused and a message appears. The rejected
  // code stays on the open card, and that is the state in which it is deleted.
  await page.locator('.demographics [name="code"]').fill(code!);
  await nurse.press("Tab");
  const message = page.locator(".messages [role=option]", { hasText: "Duplicitný kód pacienta" });
  await message.waitFor();
  // Another patient is opened first, so that "Otvoriť" in the message really has to lead back. He
  // also gets a handled line this way, seen in the result below.
  await nurse.open(practice.patients.find((one) => one.lastName === "Breza")!.id, "history");
  await message.getByText("Otvoriť").click();
  await page.locator(".patient-header", { hasText: "Agát" }).waitFor();
  await nurse.settled();
  await nurse.press("Alt+Shift+a", "F2");
  await page.getByText("Zmazať pacienta").click();
  // The question has to have the focus before the name is typed, or the keys would go elsewhere.
  // "Agat" without the accent is accepted for "Agát".
  await page.waitForFunction(() => document.activeElement?.matches("[role=dialog] input"));
  await nurse.type("Agat").press("Enter");
  await page.locator(".patient-line").first().waitFor();
  expect(await inStep()).toEqual(["Agát D: odbery", "- Breza M: "]);
  expect(await practice.call("GET", `/patients?filter={"where":{"id":"${id}"}}`)).toEqual([]);
  expect(await info(`hxFetchPatientInfo("${code}")`)).toMatchObject({ line: "31" });
  // Comparing sets lets the same refusal come more than once, as saving may be tried again, while
  // a different fault still fails the test.
  expect(new Set(nurse.faults.splice(0))).toEqual(new Set([expect.stringMatching(/^422 .*patients/)]));
});

it("offers in the menu of a line what can be done with it", async () => {
  await begin("Slivka T: písané bez siete", "- Topoľ O: PN");
  const menuOf = async (place: number) => {
    await doctor.page.locator(".patient-line").nth(place).click({ button: "right" });
    const labels = await doctor.page.locator(".context-menu .label").allTextContents();
    await doctor.press("Escape");
    return labels;
  };
  const always = ["Otvoriť pacienta", "Informácie"];
  // One who waits can be moved earlier or later or marked as handled. One who is handled has no
  // turn to change and can just be put back to wait.
  expect(await menuOf(0)).toEqual([...always, "Vybav skôr", "Vybav neskôr", "Vybavené", "Zmazať z čakárne"]);
  expect(await menuOf(1)).toEqual([...always, "Čakajúci", "Zmazať z čakárne"]);
});

it("means nobody else when the other room takes the chosen one away, or has handled him", async () => {
  await begin("Slivka T: písané bez siete", "- Topoľ O: PN");
  const before = await lines(doctor);
  await add(nurse, "Breza", "odbery");
  await inStep();
  await doctor.press("Home", "ArrowDown");
  expect(await focus(doctor)).toBe("Breza M");
  await nurse.page.locator(".patient-line", { hasText: "Breza" }).locator(".name").click();
  await nurse.press("Control+Delete");
  await inStep();
  // The chosen line is gone by now. Neither the deletion nor Enter may pass to a neighbour, so the
  // list stays as it was; an arrow key then goes on from the place where the line had been.
  await doctor.press("Control+Delete", "Enter").pause(300);
  expect(await lines(doctor)).toEqual(before);
  await doctor.press("ArrowDown");
  expect(await focus(doctor)).toBe("Topoľ O");

  // The menu is opened while its line still waits, and the nurse handles the patient before the
  // doctor chooses "Vybavené". The choice must set that state, not turn it round, or he would be
  // waiting again.
  await doctor.page.locator(".patient-line").first().click({ button: "right" });
  await nurse.press("Home", "Shift+Tab");
  await expect.poll(() => lines(doctor)).not.toEqual(before);
  await doctor.page.locator(".context-menu").getByText("Vybavené").click();
  expect((await inStep()).filter((line) => !line.startsWith("- "))).toEqual([]);
  await doctor.page.locator(".patient-line", { hasText: "Slivka" }).locator(".name").click();
  await doctor.press("Shift+Tab");
  expect(await inStep()).toEqual(before);
});

it("begins anew with who waits first when F7 asks for it where it is shown already", async () => {
  await begin("- Topoľ O: PN", "- Slivka T: teplota");
  await doctor.press("Home");
  await add(nurse, "Breza", "odbery");
  await inStep();
  // Nobody else comes under his hand by himself.
  expect(await focus(doctor)).toBe("Topoľ O");
  // The new patient waits, so he stands before the two who are handled. F7 on the page already
  // shown chooses him, and Enter opens him and not the one chosen before.
  await doctor.press("F7", "Enter");
  await expect.poll(() => doctor.page.locator(".patient-header h2").textContent()).toContain("Breza");
  await doctor.press("F7");
  await expect.poll(() => focus(doctor)).toBe("Breza M");
});

it("asks whether those who wait go on into a new day", async () => {
  await begin("Slivka T: písané bez siete", "- Topoľ O: PN");
  const empty = async (window: PracticeWindow) => {
    await window.press("Alt+h").type(" ").press("Control+Shift+Insert");
    await window.page.getByText("Vyprázdniť čakáreň").click();
  };
  await empty(nurse);
  await nurse.page.getByRole("dialog").waitFor();
  // Escape means that nothing happens, so both lines are still there. With Enter those who wait
  // are taken over and the handled ones fall away.
  await nurse.press("Escape");
  await nurse.page.getByRole("dialog").waitFor({ state: "detached" });
  expect(await lines(nurse)).toHaveLength(2);
  await empty(nurse);
  await nurse.page.getByRole("dialog").waitFor();
  await nurse.press("Enter");
  await expect.poll(() => lines(doctor)).toEqual(["Slivka T: písané bez siete"]);
});

describe("the waiting-room service", () => {
  const next = ({ page }: PracticeWindow) => page.getByRole("button", { name: "Ďalší" });
  const people = ({ page }: PracticeWindow) => page.locator(".ecasenka .people");
  // Counts all such requests since the service started. Tests compare the number before and after
  // and don't rely on the total.
  const calls = async () =>
    (await service.deeds.seen()).filter((request) => request.startsWith("dalsi")).length;

  it("calls one person by a double click, and opens him", async () => {
    const born = practice.patients.find(({ lastName }) => lastName === "Breza")?.code?.slice(0, 6);
    await expect
      .poll(() => people(nurse).nth(1).innerText())
      .toContain(`1. Breza, Milan, ${born}, kontrola tlaku`);
    const before = await calls();
    // A double click is also two single clicks, and each of them could call somebody. The
    // difference of one below shows that nobody else was called.
    await next(doctor).nth(1).dblclick();
    await doctor.inEditor();
    await doctor.page.locator(".patient-header", { hasText: "Breza" }).waitFor();
    await expect.poll(() => people(nurse).nth(1).innerText()).not.toContain("Breza");
    expect((await calls()) - before).toBe(1);
  });

  it("is asked for nobody while the line is down, and says why when it refuses", async () => {
    const before = await calls();
    practice.line.cut();
    await expect.poll(() => next(nurse).first().getAttribute("aria-disabled")).toBe("true");
    // `force` skips Playwright's own checks, which could wait for the disabled button. The click
    // has to arrive and be ignored by the page.
    await next(nurse).first().click({ force: true });
    practice.line.mend();
    await expect.poll(() => next(nurse).first().getAttribute("aria-disabled")).toBe("false");
    await service.deeds.behave({ refusal: "Ordinácia už nepracuje.", only: ["dalsi"] });
    await next(nurse).first().click();
    await nurse.page.getByText("Ordinácia už nepracuje.").first().waitFor();
    // The one request is the refused one. The click made while the line was cut must not be sent
    // later either.
    expect((await calls()) - before).toBe(1);
  });

  it("gives way to the page of another one, where a workstation was told so", async () => {
    // Nothing below takes this key out again, so the nurse's window keeps the frame in later
    // tests; checks of the built-in panel belong before this or in the doctor's window. Going to
    // the calendar and back has the page built anew.
    await nurse.page.evaluate(() => localStorage.setItem("stackThirdpartyWidget", "1"));
    await nurse.press("F8");
    await nurse.page.locator(".page-calendar .cal-lane").first().waitFor();
    await nurse.press("F7");
    await nurse.page.frameLocator("iframe").getByRole("heading", { name: "Ambulancia" }).waitFor();
    expect(await nurse.page.locator(".ecasenka").count()).toBe(0);
  });

  it("leaves the page with the calendar, and comes back with it", async () => {
    await doctor.press("F7");
    await doctor.page.locator(".ecasenka").waitFor();
    await doctor.press("Control+k");
    await doctor.page.locator(".ecasenka").waitFor({ state: "detached" });
    await doctor.press("Control+k");
    await doctor.page.locator(".ecasenka").waitFor();
    // The second one counts, though the first is still being saved.
    let saved = 0;
    doctor.page.on("response", (answer) => {
      if (answer.url().endsWith("/settings")) saved++;
    });
    // Both presses come without waiting for an answer. Two saved settings and a panel that is
    // there again show that the second press was neither dropped nor overtaken by the first.
    for (const _ of ["away", "back"]) await doctor.page.keyboard.press("Control+k");
    await expect.poll(() => saved).toBe(2);
    await expect.poll(() => doctor.page.locator(".ecasenka").count()).toBe(1);
  });
});

it("leads on to the patient who is called while it still opens, not back to the last one", async () => {
  const [last, next] = ["Bukový", "Lipnická"].map(
    (name) => practice.patients.find(({ lastName }) => lastName === name)!,
  ) as [Practice["patients"][number], Practice["patients"][number]];
  const { page } = doctor;
  await doctor.open(last.id);
  await doctor.type("Kasel");
  // Each request for patient data takes 400 ms longer, so F7, the search and the new text all fall
  // into the time while something is still loading.
  await page.route("**/api/patients/**", async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 400));
    await route.continue();
  });
  await page.keyboard.press("F7");
  await page.keyboard.press("Alt+h");
  await page.keyboard.type(`${next.code} `);
  await page.keyboard.press("Enter");
  await page.keyboard.type("Teplota");
  await expect.poll(() => doctor.lines()).toEqual(["t: Teplota"]);
  await doctor.saved();
  await page.unrouteAll({ behavior: "wait" });
  const written = async ({ id }: { id: string }) =>
    (await practice.records(id)).find(({ state }) => state === 0)?.data?.["t"]?.[0]?.value["t"]?.value;
  // The stored visits are read, not the screen: each patient must have his own word. Text typed
  // too early for the new one could otherwise end up with the last.
  expect([await written(last), await written(next)]).toEqual(["Kasel<br>", "Teplota<br>"]);
});

it("carries out menus and keys of two strokes that were pressed while the patient still opened", async () => {
  const patient = practice.patients.find(({ lastName }) => lastName === "Orech")!;
  const { page } = doctor;
  await page.route("**/api/patients/**", async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 400));
    await route.continue();
  });
  await doctor.press("Alt+h").type(`${patient.code} `).found();
  // Alt+k is the first of two strokes, so Alt+k Alt+h and Alt+k Alt+v are pairs and their order
  // matters. They are pressed while the patient's data is held back.
  for (const key of ["Enter", "Alt+m", "Escape", "Alt+k", "Alt+h", "Alt+k", "Alt+v"])
    await page.keyboard.press(key);
  // Fifteen characters at 60 ms take about 900 ms, longer than the delay of 400 ms, so typing can
  // start before the patient is there and go on after. No letter may be lost at the change.
  await page.keyboard.type("Teplota a kasel", { delay: 60 });
  await expect.poll(() => doctor.lines()).toEqual(["t: Teplota a kasel"]);
  await page.unrouteAll({ behavior: "wait" });
});

it("takes a patient from his record, and what is typed next for his reason", async () => {
  const { id } = practice.patients.find(({ lastName }) => lastName === "Malinová")!;
  await doctor.open(id);
  await doctor.type("Kasel.");
  await doctor.page.keyboard.press("Alt+c");
  await doctor.page.keyboard.type("kontrola", { delay: 60 });
  await expect.poll(() => lines(doctor)).toContain("Malinová L: kontrola");
  await doctor.open(id);
  // The record still has just its own text: none of the letters typed after Alt+c stayed there.
  expect(await doctor.lines()).toEqual(["t: Kasel."]);
});

it("takes a new patient whose card was read, and what is typed next for his reason", async () => {
  const { page } = nurse;
  for (const window of [nurse, doctor]) await window.press("F7").pause(300);
  await begin("Agát D: recept");
  await nurse.press("Alt+h").type("8206035002").press("Enter").found();
  await nurse.press("Control+Insert");
  await page.getByLabel("Meno", { exact: true }).click();
  // Without a last name he can't be stored, and stays on his card.
  await strike(page, [..."ján", "Alt+c", ..."kontrola"], () => 100);
  await page.waitForTimeout(1000);
  await strike(page, ["Tab", ..."novotný", "Alt+c", ..."kontrola"], () => 60);
  await expect.poll(() => focus(nurse)).toBe("in Novotný J");
  expect(await inStep()).toEqual(["Agát D: recept", "Novotný J: kontrola"]);
  const stored = await practice.call("GET", "/patients");
  expect(stored.filter(({ code }: { code: string }) => code === "8206035002")).toMatchObject([
    { firstName: "Ján", lastName: "Novotný" },
  ]);
  // His card is refused until it has a name.
  expect(nurse.faults.splice(0).filter((fault) => !/^422 .*patients$/.test(fault))).toEqual([]);
});

it("goes on with a reason while the card that was open before is still being saved", async () => {
  const { page } = nurse;
  for (const window of [nurse, doctor]) await window.press("F7").pause(300);
  await begin("Bukový F: recept", "Agát D: recept");
  await nurse.open(practice.patients.find(({ lastName }) => lastName === "Bukový")!.id, "demographics");
  await page.getByLabel("Priezvisko").fill("Bukovský");
  // Leaves the changed card at once, without waiting for it to be saved. When the new last name
  // comes back, it must change that patient's line and leave the focus in the reason being
  // written.
  await add(nurse, "Orech", "");
  await strike(page, [..."kontrola"], () => 60);
  expect(await inStep()).toEqual(["Bukovský F: recept", "Agát D: recept", "Orech V: kontrola"]);
});

it("shows the card, and comments on the record, of the one who is still looked for, not of the one who is open", async () => {
  const [open, next] = practice.patients.slice(-2) as [{ id: string }, Practice["patients"][number]];
  const { page } = doctor;
  await doctor.open(open.id);
  // The search answers 300 ms later, so the keys after Enter come while the old patient is still
  // the open one. They must wait for the one who was looked for.
  await page.route("**/search/multi?*", async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 300));
    await route.continue();
  });
  await page.keyboard.press("Alt+h");
  await page.keyboard.type(`${next.code} `);
  for (const key of ["Enter", "Alt+k", "Alt+u"]) await page.keyboard.press(key);
  await expect.poll(() => page.url()).toContain("patient/demographics");
  expect(await page.getByLabel("Priezvisko", { exact: true }).inputValue()).toBe(next.lastName);

  await doctor.open(open.id);
  await page.keyboard.press("Alt+h");
  await page.keyboard.type(`${next.code} `);
  for (const key of ["Enter", "Control+m"]) await page.keyboard.press(key);
  await page.getByText("Upraviť komentár").waitFor();
  await page.keyboard.press("Escape");
  expect(await page.locator(".patient-header").textContent()).toContain(next.lastName);
  await page.unrouteAll({ behavior: "wait" });
});

it("knows who waits also when his birth number is corrected: his turn, his reason, and how to open him", async () => {
  const { id, code } = practice.patients.find(({ lastName }) => lastName === "Malinová")!;
  for (const window of [nurse, doctor]) await window.press("F7").pause(300);
  await begin("Agát D: recept", "Malinová L: kontrola", "Topoľ O: PN");
  const before = await inStep();
  const reason = doctor.page.locator(".patient-line", { hasText: "Malinová" }).locator("input");
  await nurse.open(id, "demographics");
  const correct = async (rc: string) => {
    await nurse.page.getByLabel("Rodné číslo", { exact: true }).fill(rc);
    await nurse.press("Tab");
    return nurse.page.getByLabel("Identifikátor pacienta/IČP").inputValue();
  };
  // An unfinished or empty birth number leaves the identifier alone. A full one becomes the
  // identifier without its slash: "855314/0013" gives "8553140013".
  for (const rc of ["855314/99", ""]) expect(await correct(rc)).toBe(code);
  expect(await correct("855314/0013")).toBe("8553140013");
  // The doctor writes into his line meanwhile.
  await reason.click();
  // The pause lets the first words be saved; the next ones come around the time the nurse's
  // correction arrives. As the list is keyed by the code, his line gets a new key under the
  // doctor's hands, and all three pieces must end up in it.
  await doctor.press("End").type(" a recept").pause(900);
  await doctor.type(" hneď");
  await nurse.saved();
  await doctor.type(", ráno").press("Escape");
  await nurse.press("F7").pause(300);
  const isHis = (line: string) => line.includes("Malinová");
  expect(await inStep()).toEqual(before.map((line) => (isHis(line) ? `${line} a recept hneď, ráno` : line)));
  await nurse.page.locator(".patient-line", { hasText: "Malinová" }).locator(".name").click();
  await nurse.press("Enter");
  await nurse.inEditor();
  expect(await nurse.page.locator(".patient-header").textContent()).toContain("Malinová");
  expect(await practice.call("GET", `/patients/${id}`)).toMatchObject({
    code: "8553140013",
    rc: "855314/0013",
  });
});

it("has one line of him also when the doctor has him open while his birth number is corrected", async () => {
  const { id } = practice.patients.find(({ lastName }) => lastName === "Lipnická")!;
  await doctor.open(id);
  await doctor.type("Kašeľ");
  await doctor.saved();
  await nurse.open(id, "demographics");
  await nurse.page.getByLabel("Rodné číslo", { exact: true }).fill("966026/9278");
  await nurse.press("Tab").pause(300);
  await nurse.saved();
  // The doctor's open record takes over the new number without being opened again. Had it kept the
  // old code, Alt+c below would put a second line on the list.
  await doctor.page.locator(".patient-header", { hasText: "9660269278" }).waitFor();
  await doctor.press("Alt+k", "Alt+u");
  await expect
    .poll(() => doctor.page.getByLabel("Rodné číslo", { exact: true }).inputValue())
    .toBe("966026/9278");
  // Into the waiting room from there.
  await doctor.press("Alt+c").pause(300);
  for (const window of [doctor, nurse]) await window.press("F7").pause(300);
  expect((await inStep()).filter((line) => line.includes("Lipnická"))).toEqual(["Lipnická K: "]);
});

it("has twins as soon as their cards are saved, tells them apart, and says when both got one birth number", async () => {
  const { page } = nurse;
  for (const window of [nurse, doctor]) await window.press("F7").pause(300);
  await begin("Agát D: recept");
  const ids: string[] = [];
  for (const [firstName, code, keys] of [
    ["Adela", "BE900001", "Control+Insert"],
    ["Anna", "BE900002", "Control+Alt+Insert"],
  ] as const) {
    await nurse.press("Alt+h").type(`Malinka ${firstName}`).found();
    await nurse.press(keys);
    const number = page.getByLabel("Identifikátor pacienta/IČP");
    await page.getByText("Povinný údaj.").first().waitFor();
    // The new card asks for the address: it would take the number's keys.
    await page.waitForFunction(() => document.activeElement?.matches('[name="address"]'));
    await number.fill(code);
    await page.getByLabel("Dátum narodenia").fill("01.12.2020");
    await nurse.press("Tab");
    await nurse.saved();
    ids.push(
      (await practice.call("GET", "/patients")).find((patient: { code: string }) => patient.code === code).id,
    );
    await nurse.press("F7").pause(300);
  }
  // Both have the same last name, so the lines show full first names in place of the usual
  // initial. `begin` can't read such lines back.
  expect(await inStep()).toEqual(["Agát D: recept", "- Malinka Anna: ", "- Malinka Adela: "]);

  const told = page.locator(".messages .rows > div", { hasText: "Malinka" });
  for (const [place, id] of ids.entries()) {
    await nurse.open(id, "demographics");
    await page.getByLabel("Rodné číslo", { exact: true }).fill("206201/1006");
    await nurse.press("Tab");
    await nurse.saved();
    // The first pass has place 0: one card with the number gives no message. The second has place
    // 1: now both have it, and one message names them both.
    await expect.poll(() => told.count()).toBe(place);
  }
  for (const name of ["Malinka Adela", "Malinka Anna"]) expect(await told.innerText()).toContain(name);
  // The first six digits of the number go with the date: 206201 with 01.12.2020, 206202 with
  // 02.12.2020. The new date therefore clashes until the number is changed too, which also ends
  // the message about the shared one.
  await page.getByLabel("Dátum narodenia").fill("02.12.2020");
  await nurse.press("Tab");
  await page.getByText("Nezodpovedá rodnému číslu.").waitFor();
  await page.getByLabel("Rodné číslo", { exact: true }).fill("206202/1005");
  await nurse.press("Tab");
  await nurse.saved();
  await expect.poll(() => told.count()).toBe(0);
  expect(await page.getByText("Nezodpovedá rodnému číslu.").count()).toBe(0);
});

it("takes a new patient from his card at once, and nobody else of his name while that has no number", async () => {
  const { page } = nurse;
  for (const window of [nurse, doctor]) await window.press("F7").pause(300);
  await begin("Agát D: recept");
  await nurse.press("Alt+h").type("Breza Milan").found();
  await nurse.press("Control+Insert");
  await page.getByText("Povinný údaj.").first().waitFor();
  await page.waitForFunction(() => document.activeElement?.matches('[name="address"]'));
  // Another patient of the same name is already stored. Without a number the new card can't be
  // saved, and Alt+c has to stay here instead of putting that other one on the list.
  await nurse.press("Alt+c").pause(1000);
  expect(await page.locator(".top-bar h1").textContent()).toBe("Pacient");
  await page.getByLabel("Rodné číslo", { exact: true }).fill("150203/1003");
  await nurse.press("Tab");
  await page.keyboard.press("Alt+c");
  await page.keyboard.type("prvy raz", { delay: 60 });
  await expect.poll(() => lines(nurse)).toEqual(["Agát D: recept", "Breza M: prvy raz"]);
  // The year of birth tells the new patient from his namesake: it comes from the number just
  // typed, 150203/1003.
  expect(await page.locator(".patient-line", { hasText: "Breza M" }).innerText()).toContain("2015");
  await inStep();
});

describe("a request for a prescription", () => {
  /** As from the list of requests, by a double click. */
  const takeUp = (query: string, ref: string) =>
    doctor.dispatch("sagaSearchEmit", {
      query,
      isOpen: true,
      rerun: true,
      follow: "open-session",
      context: "grid-view-patient",
      contextParams: { sections: { t: "Liek: Paralen", link: { label: "ecasenka", ref } } },
    });

  // Three ways of leaving a search that found nobody. Each has a patient of its own, because the
  // record must hold nothing but "Teplota" at the end; a leftover request would add the
  // prescription's line to it.
  it.each([
    ["at once", "Lopúchová", ["Alt+h"]],
    ["after Escape", "Tŕňová", ["Escape", "Alt+h"]],
    ["by another text", "Rakytová", ["Control+a"]],
  ])(
    "goes to nobody when its number is unknown and the next patient is called %s",
    async (_name, lastName, keys) => {
      const { code } = practice.patients.find((patient) => patient.lastName === lastName)!;
      await doctor.press("F7").pause(300);
      await takeUp("9901019999", "7");
      await doctor.press().found();
      await doctor.page.locator(".search-bar [contenteditable], .search-bar input").first().focus();
      await doctor
        .press(...keys)
        .type(`${code} `)
        .found()
        .press("Enter")
        .inEditor();
      await doctor.settled();
      await doctor.type("Teplota");
      expect(await doctor.lines()).toEqual(["t: Teplota"]);
    },
  );

  it("opens the visit that holds it already when it is taken up again", async () => {
    const { id, code } = practice.patients.find(({ lastName }) => lastName === "Jedľa")!;
    for (const _time of ["first", "again"]) {
      await takeUp(code!, "8");
      await expect.poll(() => doctor.lines()).toContain("t: Liek: Paralen");
      await doctor.settled();
      await doctor.saved();
      await doctor.press("F7").pause(300);
    }
    const open = (await practice.records(id)).filter(({ state }) => state === 0);
    // `toMatchObject` also compares the length of arrays, so this means one visit in state 0 with
    // one link in it, although the request was taken up twice.
    expect(open).toMatchObject([{ data: { link: [{}] } }]);
  });
});
