/*
 * Drives the calendar page in browser windows against a running practice and compares what the
 * page shows with what the server has stored. One practice and one doctor's window are opened
 * before the tests and shared by them, so a test has to leave the connection, the chosen week and
 * the length of an appointment as the next one needs them. Appointments are wiped on the server
 * before each test, but the page is not told, which is why many tests first make it fetch anew.
 * Times are counted from the Monday that the page showed at the start. Helpers turn a time into a
 * place on the screen, open the form there and poll until page or server agrees.
 */
import { afterAll, beforeEach, describe, expect, it } from "vitest";
import { localIso } from "../../../shared/time-helper.ts";
import type { Patient } from "../../../shared/types/record.ts";
import { openPractice, type Practice, type PracticeWindow } from "../../../test/practice.ts";
import { shareForTries } from "../../../test/tries.ts";

let practice: Practice;
let doctor: PracticeWindow;
/** The first day of the shown week, at midnight. */
let monday: Date;

/**
 * Minutes are counted from midnight and may exceed an hour, since Date carries them over: at(9 *
 * 60 + 30, 1) is Tuesday 9:30. Days run over the end of a month in the same way. As local calendar
 * parts are given, not milliseconds added, 8:00 stays 8:00 across a change of the clocks.
 */
const at = (minutes: number, day = 0): Date =>
  new Date(monday.getFullYear(), monday.getMonth(), monday.getDate() + day, 0, minutes);

/**
 * Fits only where F8 leads to the lanes. While a form with typed text is waiting, F8 brings back
 * that form, so the tests of interruptions press the key themselves and wait for the form.
 */
const showCalendar = async (window: PracticeWindow) => {
  await window.press("F8");
  await isCalendar(window);
};
/**
 * Also the sign, after a booking, that the form has given way to the calendar again.
 */
const isCalendar = async ({ page }: PracticeWindow) => {
  await page.locator(".page-calendar .cal-lane").first().waitFor();
};

/**
 * Leaves the line of the field selected, so that what is typed next replaces it and Delete empties
 * it.
 */
const field = async ({ page }: PracticeWindow, name: string) => {
  await page.locator(`.appointment-edit [data-name="${name}"]`).click();
  await page.keyboard.press("End");
  await page.keyboard.press("Shift+Home");
};

/** The middle of a time's line on one of the shown days. */
async function placeOf({ page }: PracticeWindow, time: string, day = 0): Promise<{ x: number; y: number }> {
  // The function runs inside the page and sees nothing of this scope, so the time and the day are
  // handed over as arguments.
  return page.evaluate(
    async ([clockTime, column]) => {
      // The time has to be the beginning of a line, written with two digits: "07:10" looks for
      // "07:10:00". A time between two lines finds no element, and the next step throws.
      const slot = document.querySelector(`.cal-slot[data-time="${clockTime}:00"]`) as Element;
      // Once the lines are measured, the page goes to the time at which it was left.
      for (let place = Number.NaN; place !== slot.getBoundingClientRect().top; ) {
        // NaN equals nothing, so the first round is sure to run. Each round scrolls, notes where
        // the line stands and lets two pictures pass; if the page has moved the line meanwhile,
        // the condition fails to match and it is scrolled again. With "nearest", a line already in
        // view stays put.
        slot.scrollIntoView({ block: "nearest" });
        place = slot.getBoundingClientRect().top;
        await new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn)));
      }
      // Measured after the scrolling has come to rest, as these are coordinates of the window and
      // go stale with the next scroll. The height comes from the line, the side from the lane of
      // the day: day 1 is the second lane shown.
      const { top, height } = slot.getBoundingClientRect();
      const { left, width } = document
        .querySelectorAll(".cal-lane[data-date]")
        [column as number]!.getBoundingClientRect();
      return { x: left + width / 2, y: top + height / 2 };
    },
    [time, day] as const,
  );
}
/**
 * On an empty place this opens the form for a new appointment; while an appointment is being
 * moved, it names the new time instead.
 */
async function doubleClick(window: PracticeWindow, time: string, day = 0): Promise<void> {
  const { x, y } = await placeOf(window, time, day);
  await window.page.mouse.dblclick(x, y);
}
/** From the menu of whatever stands at a time. */
async function choose(window: PracticeWindow, time: string, entry: string, day = 0): Promise<void> {
  const { x, y } = await placeOf(window, time, day);
  // A menu closes when its place moves, and the page hears of that with its next picture.
  await window.page.evaluate(
    () => new Promise((drawn) => requestAnimationFrame(() => requestAnimationFrame(drawn))),
  );
  // Uses the place found before the wait, which holds because placeOf returned only after the line
  // had stopped moving.
  await window.page.mouse.click(x, y, { button: "right" });
  await window.page.locator(".context-menu li").getByText(entry, { exact: true }).click();
}
/**
 * Being visible is not enough: until the focus is inside the form, keys would go to whatever had
 * it before.
 */
const form = async ({ page }: PracticeWindow) => {
  await page.locator(".appointment-edit").waitFor();
  await page.waitForFunction(() => document.activeElement?.closest(".appointment-edit"));
};
/**
 * The footer names the ways of saving that are on offer at the moment, so its text tells whether
 * booking through the record is possible.
 */
const keys = ({ page }: PracticeWindow) => page.locator(".appointment-edit footer").innerText();

/** "7:15 Hruška Andrej - Kontrola" for each appointment of a shown day. */
const shown = ({ page }: PracticeWindow, day = 0): Promise<string[]> =>
  page.evaluate((column) => {
    // A day without a lane gives an empty list, the same as a day without appointments.
    const lane = document.querySelectorAll(".cal-lane[data-date]")[column];
    const events = [...(lane?.querySelectorAll(".cal-event") ?? [])];
    return events.map((event) =>
      [...event.querySelectorAll(".cal-time, .cal-name, .cal-title")]
        .map((part) => part.textContent)
        .join(" "),
    );
  }, day);
/**
 * Polls, because the page draws after the server has answered. The expected list may hold matchers
 * such as expect.stringMatching in place of plain texts.
 */
const shows = (window: PracticeWindow, expected: string[], day = 0) =>
  expect.poll(() => shown(window, day)).toEqual(expected);

// biome-ignore lint/suspicious/noExplicitAny: whatever is stored
const stored = (): Promise<any[]> => practice.call("GET", "/appointments");

shareForTries(async () => {
  practice = await openPractice();
  doctor = await practice.openWindow();
  // The lanes must be there before the date is read from the first of them, and every time built
  // by `at` rests on that date.
  await showCalendar(doctor);
  const date = await doctor.page.locator(".cal-lane[data-date]").first().getAttribute("data-date");
  // With a time but no zone, the text is read as local midnight. A bare date would be read as UTC
  // and could fall on another local day.
  monday = new Date(`${date}T00:00`);
  return () => practice.close();
});
// Checked once for the whole run of the shared window. Windows that a test opens for itself are
// not covered by this.
afterAll(() => expect(doctor.faults).toEqual([]));
// Deletes behind the page's back: the window may go on showing an old appointment until it fetches
// again.
beforeEach(async () => {
  for (const { id } of await stored()) await practice.call("DELETE", `/appointments/${id}`);
});

/** An appointment that another room has made. */
const make = (start: number, data: object = {}) =>
  practice.call("POST", "/appointments/calendar", {
    title: "Slivka Tobias - Kontrola",
    patient: "Slivka Tobias",
    type: "K",
    typeText: "Kontrola",
    start: localIso(at(start)),
    end: localIso(at(start + 20)),
    ref: { source: "calendar", objId: "o1", patientId: practice.patients[5]!.id },
    ...data,
  });
/**
 * Pretends that the window got the focus back, upon which the page fetches the appointments again.
 * Without it, the page need not know yet what was made or deleted directly on the server.
 */
const comeBack = ({ page }: PracticeWindow) => page.evaluate(() => dispatchEvent(new Event("focus")));

describe("an appointment is booked", () => {
  it("for as long as the page says, also after an impossible length and another setting", async () => {
    const length = doctor.page.getByLabel("Trvanie vyšetrenia");
    // The valid length comes first, so that there is something to fall back to when 0 is refused.
    await length.fill("25");
    await doctor.press("Tab");
    await length.fill("0");
    await doctor.press("Tab");
    await doctor.press("F7");
    const beside = doctor.page.locator(".day-calendar");
    await beside.waitFor();
    // Hides the day's calendar and then shows it again. This changes another setting while the
    // refused 0 was the last thing entered; the length must still read 25 afterwards.
    await doctor.press("Control+k");
    await beside.waitFor({ state: "detached" });
    await doctor.press("Control+k");
    await beside.waitFor();
    await showCalendar(doctor);
    expect(await length.inputValue()).toBe("25");
    // Puts back five minutes for the tests that follow: later ones book at 14:00, 14:05 and 14:10
    // without overlapping.
    await length.fill("5");
    await doctor.press("Tab");
  });

  it("after an interruption, which takes nothing away but a form that nobody wrote into", async () => {
    await doctor.open(practice.patients[3]!.id);
    await showCalendar(doctor);
    await doubleClick(doctor, "07:10");
    await form(doctor);
    // Nothing was written into the form for 07:10, so it is dropped here, and showCalendar finds
    // the lanes and not the form.
    await doctor.open(practice.patients[4]!.id);
    await showCalendar(doctor);
    await doubleClick(doctor, "07:40");
    await form(doctor);
    await field(doctor, "text");
    await doctor.type("nalacno");
    // Twice, since a form that survives one interruption could still be lost or handed to the
    // wrong patient at the second.
    for (const interrupting of [5, 6]) {
      await doctor.open(practice.patients[interrupting]!.id);
      await doctor.press("F8");
      await form(doctor);
      await doctor.page.getByRole("heading", { name: "Rozpísaný termín" }).waitFor();
    }
    await doctor.press("Shift+Enter");
    await isCalendar(doctor);
    // The appointment belongs to the patient for whom the form was opened, number 4, and not to 5
    // or 6, who were opened in between. The list has a single entry, so the abandoned form for
    // 07:10 left nothing behind.
    const ref = expect.objectContaining({ patientId: practice.patients[4]!.id });
    await expect
      .poll(stored)
      .toEqual([expect.objectContaining({ start: localIso(at(7 * 60 + 40)), description: "nalacno", ref })]);
  });

  it("alone, with the open record, and with a record of its own", async () => {
    const patient = practice.patients[3]!;
    const name = `${patient.lastName} ${patient.firstName}`;
    await doctor.open(patient.id);
    // Gives the open record a line of its own, so that the second booking can be seen to be added
    // below it and not to replace it.
    await doctor.type("Kontrola po liecbe");
    await showCalendar(doctor);
    await doubleClick(doctor, "07:10");
    await form(doctor);
    await doctor.press("Shift+Enter");
    await isCalendar(doctor);
    await shows(doctor, [`7:10 - Ordinácia ${name} - Objednanie`]);

    await doubleClick(doctor, "07:20");
    await form(doctor);
    // The three ways differ by the key: Shift+Enter stores the appointment alone, Control+Enter
    // writes it into the open record and goes to the editor, Alt+Enter makes a separate record.
    await doctor.press("Control+Enter");
    await doctor.inEditor();
    expect(await doctor.lines()).toEqual([
      "t: Kontrola po liecbe",
      expect.stringMatching(/^obj: Objednanie, Ordinácia, .* 07:20, 5, 1, 0$/),
    ]);
    await showCalendar(doctor);
    await doubleClick(doctor, "07:30");
    await form(doctor);
    await doctor.press("Alt+Enter");
    // Saving goes on after the key, so the third appointment is awaited on the server before the
    // records are read.
    await expect.poll(async () => (await stored()).length).toBe(3);
    await doctor.settled();
    const records = await practice.records(patient.id);
    // The open record also holds an appointment by now but is of another type, so exactly one is
    // left here.
    const own = records.filter(({ type }) => type === "appointment");
    expect(own.map(({ summary, state }) => [summary, state])).toEqual([["Kalendár - Objednanie", 1]]);
    await showCalendar(doctor);
    await shows(
      doctor,
      ["7:10", "7:20", "7:30"].map((time) => `${time} - Ordinácia ${name} - Objednanie`),
    );
  });

  it("by telephone for whoever is found, in place of the patient who was open last", async () => {
    const [last, other] = [practice.patients[3]!, practice.patients[7]!];
    await doctor.open(last.id);
    await showCalendar(doctor);
    await doubleClick(doctor, "08:00");
    await form(doctor);
    // Somebody stands at the door.
    await field(doctor, "text");
    await doctor.type("nalacno");
    await doctor.open(practice.patients[4]!.id);
    await doctor.press("F8");
    await form(doctor);
    // The Tab from this field leads to the one in which the patient is searched.
    await field(doctor, "style");
    await doctor.press("Tab").type(`${other.lastName} ${other.firstName}`).found();
    // He is highlighted, but not taken yet: the last patient would be booked.
    const { x, y } = (await doctor.page
      .getByRole("button", { name: "Shift + Enter Objednať" })
      .boundingBox())!;
    await doctor.page.mouse.click(x + 5, y + 5);
    // Still being in the form shows that the click on the button booked nobody while the choice
    // was open.
    await doctor.press().inForm();
    await field(doctor, "contact");
    // Now the search is started afresh and Enter takes the highlighted patient, after which the
    // same booking goes through.
    await doctor.press("Delete", "F2").type(`${other.lastName} ${other.firstName}`).found();
    await doctor.press("Enter").inForm();
    await doctor.press("Shift+Enter");
    await isCalendar(doctor);
    await shows(doctor, [`8:00 - Ordinácia ${other.lastName} ${other.firstName} - Objednanie`]);
    expect((await stored())[0].ref.patientId).toBe(other.id);
  });

  it("only when nothing is missing, and through the record of nobody else", async () => {
    await doctor.open(practice.patients[3]!.id);
    await showCalendar(doctor);
    await choose(doctor, "09:00", "Objednať");
    await form(doctor);
    // All three ways are offered while the patient has an open record. The s flag lets the dots
    // run across the line breaks of the footer.
    expect(await keys(doctor)).toMatch(/podľa definície.*cez dekurz.*v samostatnom/s);
    // Nobody of that name is found, so he types it.
    const contact = doctor.page.locator('.appointment-edit [data-name="contact"]');
    await contact.click();
    // Escape closes the search without taking anybody, and the form must stay open.
    await doctor.type("Neznama").found().press("Escape").inForm();
    await field(doctor, "duration");
    await contact.click();
    // The angle brackets check that a typed name is shown letter by letter and not taken for
    // markup.
    await doctor.press().pause(50).type("Neznama <Eva>").press("Shift+Tab");
    await doctor.page.locator('[data-name="contact"]').getByText("Neznama <Eva>", { exact: true }).waitFor();
    // A name that belongs to no patient has no record to write into, so that way of saving
    // disappears from the footer.
    await expect.poll(() => keys(doctor)).not.toContain("dekurz");
    await field(doctor, "duration");
    // With the length emptied, the key must name what is missing and store nothing.
    await doctor.press("Delete", "Shift+Enter");
    await doctor.page.getByText("chýba: trvanie").waitFor();
    expect(await stored()).toEqual([]);
    await field(doctor, "duration");
    await doctor.type("15");
    await field(doctor, "contact");
    await doctor.press("Delete", "F2").type("Pan z Brna").found().press("Control+Shift+Insert");
    await doctor.page.getByText("Zapamätať v objednávke").click();
    await doctor.page.locator('[data-name="contact"]').getByText("Pan z Brna").waitFor();
    await doctor.press("Shift+Enter");
    await isCalendar(doctor);
    await shows(doctor, ["9:00 - Ordinácia Pan z Brna - Objednanie"]);
    // The fifteen minutes typed after the refusal count: from 9:00 the end is 9:15.
    expect(await stored()).toEqual([
      expect.objectContaining({ patient: "Pan z Brna", end: localIso(at(9 * 60 + 15)) }),
    ]);
  });
});

it("that can't be saved comes back with all that was typed", async () => {
  // A failed save has two signs, the message and the form with the focus in it. Both are awaited,
  // as the next keys go straight into the form.
  const returned = async (what = "Server nepotvrdil uloženie termínu") => {
    await doctor.page.getByText(`${what}, skúste to znova.`).waitFor();
    await form(doctor);
  };
  const note = "Nalačno, výsledky z Brna & zoznam liekov. ".repeat(3).trim();
  // The text is stored as markup, so the typed "&" is expected back as "&amp;".
  const description = note.replaceAll("&", "&amp;");
  await doctor.open(practice.patients[3]!.id);
  await showCalendar(doctor);
  await doubleClick(doctor, "10:00");
  await form(doctor);
  await field(doctor, "text");
  await doctor.type(note);
  // From here until the line is mended, saving has to fail. Both ways of saving are tried on the
  // same form, one after the other.
  practice.line.cut();
  await doctor.press("Shift+Enter");
  await returned();
  // Through the open record, which can't be saved, so that the appointment has not left.
  await doctor.press("Control+Shift+Enter");
  await returned("Termín sa neuložil");
  practice.line.mend();
  // The page needs a moment to notice that the connection is back; saving earlier could fail once
  // more.
  await doctor.page.locator(".topBarNormal").waitFor();
  await field(doctor, "duration");
  await doctor.type("25").press("Shift+Enter");
  await isCalendar(doctor);
  // One entry in the list means that the two failed attempts left no second appointment. The end
  // at 10:25 comes from the new length, the description from what was typed before the first
  // failure.
  await expect.poll(stored).toMatchObject([{ description, end: localIso(at(10 * 60 + 25)) }]);

  await shows(doctor, [expect.stringMatching(/^10:00 /)]);
  await choose(doctor, "10:00", "Upraviť");
  await form(doctor);
  const [{ id }] = await stored();
  // Deleted on the server while the form is open, so the page saves a change to something that no
  // longer exists.
  await practice.call("DELETE", `/appointments/${id}`);
  await field(doctor, "duration");
  await doctor.type("30").press("Control+Enter");
  await returned("Termín sa neuložil");
  // The form has turned from changing into booking: the next key stores a new appointment with the
  // old note and the length of 30.
  expect(await keys(doctor)).toContain("Objednať");
  await doctor.press("Shift+Enter");
  await isCalendar(doctor);
  await expect.poll(stored).toMatchObject([{ description, end: localIso(at(10 * 60 + 30)) }]);
});

it("is booked for a new patient, who got his code a moment ago, by his own id", async () => {
  await doctor.dispatch("sagaCreatePatient", { query: "Nový Peter" });
  await expect.poll(() => doctor.page.locator("input[name=lastName]").inputValue()).toBe("Nový");
  // Until then a hand could reach nothing there.
  await doctor.settled();
  await doctor.page.locator("input[name=code]").fill("7602161237");
  await doctor.press("Tab");
  // Asks the server each time, as the patient gets there some time after the code was entered.
  // Until then it gives undefined, which the poll below waits out.
  const find = async () =>
    (await practice.call("GET", "/patients")).find((one: Patient) => one.code === "7602161237");
  await expect.poll(find).toBeDefined();
  await showCalendar(doctor);
  await doubleClick(doctor, "08:00");
  await form(doctor);
  // The record can be used for booking, so the new patient counts as a known one and not as a mere
  // name.
  expect(await keys(doctor)).toContain("cez dekurz");
  await doctor.press("Shift+Enter");
  await isCalendar(doctor);
  await shows(doctor, ["8:00 - Ordinácia Nový Peter - Objednanie"]);
  expect((await stored())[0].ref.patientId).toBe((await find()).id);
});

describe("a stored appointment", () => {
  const drag = async (from: string, to: string, day = 0, meanwhile = async () => {}) => {
    // Both places are measured before the button goes down, so the two times have to fit on the
    // screen together: scrolling to the second would spoil the first.
    const [start, end] = [await placeOf(doctor, from), await placeOf(doctor, to, day)];
    await doctor.page.mouse.move(start.x, start.y);
    await doctor.page.mouse.down();
    // A short way first, in small steps, so that the page takes it for dragging and not for a
    // click; then on to the target.
    await doctor.page.mouse.move(start.x, start.y + 12, { steps: 3 });
    await doctor.page.mouse.move(end.x, end.y, { steps: 8 });
    // Runs with the button still held, so a test can change things on the server in the middle of
    // a drag.
    await meanwhile();
    await doctor.page.mouse.up();
  };

  it("takes along what another room wrote into it; one that is gone stays away", async () => {
    const { id, ...made } = await make(8 * 60);
    await showCalendar(doctor);
    await comeBack(doctor);
    await shows(doctor, ["8:00 Slivka Tobias - Kontrola"]);
    const longer = { description: "nalačno", end: localIso(at(8 * 60 + 45)) };
    await drag("08:00", "09:30", 1, async () => {
      // The other room adds a note and lengthens the appointment from 20 to 45 minutes while it
      // hangs on the mouse.
      await practice.call("PUT", `/appointments/calendar/${id}`, { ...made, id, ...longer });
      // The waiting starts before the page is made to fetch; otherwise a quick answer could slip
      // by unnoticed.
      const news = doctor.page.waitForResponse(/appointments/);
      await comeBack(doctor);
      await (await news).finished();
      await doctor.press().pause(100);
    });
    // The drop sets the start, and the length comes from the other room's change: Tuesday 9:30
    // plus 45 minutes is 10:15. The 20 minutes known when the drag began would give 9:50.
    await expect
      .poll(async () => (await stored())[0])
      .toMatchObject({
        id,
        start: localIso(at(9 * 60 + 30, 1)),
        end: localIso(at(10 * 60 + 15, 1)),
        description: "nalačno",
      });
    await shows(doctor, ["9:30 Slivka Tobias - Kontrola"], 1);

    await choose(doctor, "09:30", "Presunúť termín", 1);
    await doctor.page.getByText(/Presunúť termín: Slivka Tobias, .* 09:30/).waitFor();
    // Not before: the page may hear of it, and then has nothing left to choose.
    await practice.call("DELETE", `/appointments/${id}`);
    await doubleClick(doctor, "08:10");
    await doctor.page.getByText("Termín sa neuložil: medzitým ho niekto zmazal.").waitFor();
    await shows(doctor, [], 1);
    expect(await stored()).toEqual([]);
  });

  it("stays where it is when somebody else is chosen before its new time", async () => {
    await make(8 * 60);
    await showCalendar(doctor);
    await comeBack(doctor);
    await shows(doctor, ["8:00 Slivka Tobias - Kontrola"]);
    await choose(doctor, "08:00", "Presunúť termín");
    await doctor.page.getByText("Presunúť termín: Slivka Tobias").waitFor();
    // Choosing another patient ends the moving, so the double click that follows opens a form for
    // him.
    await doctor.press("Alt+h").type("javorina").found().press("Enter");
    await doctor.page.locator(".bar-chip", { hasText: "Javorina Roman" }).waitFor();
    await doubleClick(doctor, "09:00");
    await form(doctor);
    await doctor.press("Shift+Enter");
    await isCalendar(doctor);
    // Sorted, because the order in which the server lists them doesn't matter here. Pairs are
    // compared as text, so the name decides.
    await expect
      .poll(async () => (await stored()).map(({ patient, start }) => [patient, start]).sort())
      .toEqual([
        ["Javorina Roman", localIso(at(9 * 60))],
        ["Slivka Tobias", localIso(at(8 * 60))],
      ]);
  });

  it("stays in the calendar of a colleague, unless another one is chosen", async () => {
    // Another time than before: the page may still show what that test has left.
    await make(10 * 60, { cal: "ultrazvuk" });
    await comeBack(doctor);
    // The first round changes the note alone and the calendar must stay as it was; the second also
    // picks another calendar. Each round starts from what the one before has stored.
    for (const [note, cal] of [
      ["nalačno", "ultrazvuk"],
      ["odber", "ordinacia"],
    ] as const) {
      await shows(doctor, ["10:00 Slivka Tobias - Kontrola"]);
      await choose(doctor, "10:00", "Upraviť");
      await form(doctor);
      await field(doctor, "text");
      await doctor.type(note);
      if (cal === "ordinacia") {
        await field(doctor, "cal");
        await doctor.press("Control+Space").listed().press("ArrowDown", "Enter");
      }
      await doctor.press("Control+Enter");
      await isCalendar(doctor);
      await expect.poll(stored).toMatchObject([{ description: note, cal }]);
    }
  });

  it("has all its changes after two interruptions, and stays in the colleague's calendar", async () => {
    await make(11 * 60, { cal: "ultrazvuk" });
    await comeBack(doctor);
    await shows(doctor, ["11:00 Slivka Tobias - Kontrola"]);
    await choose(doctor, "11:00", "Upraviť");
    await form(doctor);
    // Each round changes another field and then leaves the page, so the note has to survive the
    // second interruption as well.
    for (const [name, value] of [
      ["text", "nalačno"],
      ["duration", "30"],
    ] as const) {
      await field(doctor, name);
      await doctor.type(value).press("F7");
      await doctor.page.locator(".page-stack").waitFor();
      await doctor.press("F8");
      await doctor.page.getByRole("heading", { name: "Rozpísaný termín" }).waitFor();
      await form(doctor);
    }
    await doctor.press("Control+Enter");
    await isCalendar(doctor);
    // Thirty minutes from 11:00, as typed in the second round, in place of the twenty it was made
    // with.
    const end = localIso(at(11 * 60 + 30));
    await expect.poll(stored).toMatchObject([{ description: "nalačno", end, cal: "ultrazvuk" }]);
  });

  it("goes back where it was when it can't be saved", async () => {
    await make(8 * 60);
    await comeBack(doctor);
    await shows(doctor, ["8:00 Slivka Tobias - Kontrola"]);
    practice.line.cut();
    await drag("08:00", "09:00");
    await doctor.page.getByText("Termín sa neuložil: spojenie so serverom prerušené").waitFor();
    await shows(doctor, ["8:00 Slivka Tobias - Kontrola"]);
    // The practice is shared with the tests after this one, so the connection is restored and the
    // page given time to see it.
    practice.line.mend();
    await doctor.page.locator(".topBarNormal").waitFor();
  });

  it("of a record that is passed on to another patient is the record's no longer", async () => {
    // The one before looked the same.
    await comeBack(doctor);
    await shows(doctor, []);
    const { id } = await make(8 * 60, {
      ref: { source: "session", hrId: "h1", objId: "o1", patientId: practice.patients[5]!.id },
    });
    await comeBack(doctor);
    await shows(doctor, ["8:00 Slivka Tobias - Kontrola"]);
    await choose(doctor, "08:00", "Upraviť");
    await form(doctor);
    // The length is worked out from start and end, which `make` sets twenty minutes apart.
    expect(await doctor.page.locator('.appointment-edit [data-name="duration"]').innerText()).toBe("20");
    await field(doctor, "contact");
    const other = practice.patients.find(({ lastName }) => lastName === "Borievková")!;
    await doctor.press("Delete", "F2").type(other.lastName as string);
    await doctor.page.locator(".result", { hasText: other.lastName as string }).waitFor();
    await doctor.press("Enter");
    await form(doctor);
    await doctor.press("Control+Enter");
    await isCalendar(doctor);
    const name = `${other.lastName} ${other.firstName}`;
    await shows(doctor, [`8:00 ${name} - Kontrola`]);
    // The link to the record is gone: the source is the calendar, there is no hrId, and the objId
    // is a different one, so a later change of that record can't be matched to this appointment by
    // it.
    await expect
      .poll(async () => (await stored())[0].ref)
      .toEqual({ source: "calendar", objId: expect.not.stringMatching(/^o1$/), patientId: other.id });

    await choose(doctor, "08:00", "Zmazať");
    await doctor.page.getByText("Ste si istý, že chcete zmazať termín?").waitFor();
    await doctor.press("Enter");
    await shows(doctor, []);
    expect((await stored()).map((one) => one.id)).not.toContain(id);
  });
});

it("tells in the waiting room who of today's patients has come", async () => {
  const now = new Date();
  // Five minutes apart from 8:00 on; the twelfth ends at minute 60, which Date turns into 9:00.
  // These are appointments of the real present day, not of the shown Monday.
  const today = (minutes: number) =>
    localIso(new Date(now.getFullYear(), now.getMonth(), now.getDate(), 8, minutes));
  const booked = practice.patients.slice(0, 12);
  for (const [index, { id, lastName }] of booked.entries()) {
    // The twelfth entry is an absence and not a visit, so it must not be counted among the
    // patients.
    const isAbsence = index === 11 ? { type: "L", typeText: "", display: 0 } : {};
    const times = { start: today(index * 5), end: today(index * 5 + 5) };
    // The start given to `make` is of no account, as the times in the data replace it.
    await make(0, { title: lastName, patient: lastName, ref: { patientId: id }, ...times, ...isAbsence });
  }
  const keys = booked.slice(0, 5).map(({ code }) => `@pacient kod=${code}`);
  const patients = Object.fromEntries(
    booked.slice(0, 5).map(({ code, lastName }, index) => [keys[index], { code, lastName, reason: "" }]),
  );
  // Two have already been seen and three are waiting; together they are the five who have come.
  const [past, waiting] = [keys.slice(0, 2), keys.slice(2)];
  await practice.call("POST", "/stacks/start-new", {
    pastPatientsList: past,
    patientsList: waiting,
    patients,
  });
  await doctor.press("F7");
  const counts = doctor.page.locator(".day-calendar .counts");
  // Twelve entries less the absence are 11 booked, 5 have come and 6 are still expected.
  await expect.poll(async () => (await counts.innerText()).split(/\s+/)).toEqual(["11", "-", "5", "=", "6"]);
  expect(await doctor.page.locator(".patient-past").count()).toBe(2);
  await doctor.page.getByText("Lekár neprítomný").waitFor();
  await doctor.page.locator(".day-calendar").getByRole("button", { name: "Nasledujúci" }).click();
  await expect.poll(() => counts.innerText()).toBe("0");
  // The repeated fetch leaves the day that was chosen.
  const title = doctor.page.getByTitle("Zvoliť dátum");
  const tomorrow = await title.innerText();
  await comeBack(doctor);
  await doctor.settled();
  expect(await title.innerText()).toBe(tomorrow);
});

it("counts days over any page, and goes to one of them", async () => {
  await showCalendar(doctor);
  await doctor.press("Control+Shift+k");
  const dialog = doctor.page.getByRole("dialog", { name: "Kalendár a výpočty" });
  await dialog.getByText("Potvrdiť").waitFor();
  // The shortcut must not reach the page below the dialog. The pause gives a wrong reaction time
  // to show.
  await doctor.press("Control+Digit3").pause(50);
  expect(await dialog.isVisible()).toBe(true);
  const month = dialog.locator(".month-table").nth(2);
  // The exact name matters: "1" would otherwise also match 10 to 19, 21 and 31.
  const click = (day: string) => month.getByRole("button", { name: day, exact: true }).click();
  const days = dialog.getByLabel("počet dní");
  await click("3");
  await days.fill("14");
  // 3 and 14 days make 17.
  expect(await month.locator(".selected-date-until").innerText()).toBe("17");
  await click("10");
  await click("1");
  // The order of the clicks doesn't matter: from the 10th back to the 1st are 9 days.
  expect(await days.inputValue()).toBe("9");
  // A second click within this time would be a double one.
  await doctor.press().pause(350);
  // Clicking a chosen end again takes it away: the 10th remains and there is no number of days.
  await click("1");
  expect([await days.inputValue(), await month.locator(".selected-date-until").innerText()]).toEqual([
    "",
    "10",
  ]);
  const wednesday = month.locator("tbody tr:nth-child(2) td:nth-child(3) button");
  // The button says "4" where the date in the calendar ends in "-04".
  const date = (await wednesday.innerText()).padStart(2, "0");
  await wednesday.dblclick();
  await dialog.waitFor({ state: "detached" });
  await doctor.page.locator(`.cal-day-head[data-date$="-${date}"]`).waitFor();
  // Back to the present week, since the following tests look for their times in the week of
  // `monday`.
  await doctor.page.getByTitle("Zvoliť dátum").click();
  await doctor.page.getByText("dnes", { exact: true }).click();
  const first = localIso(monday).slice(0, 10);
  await doctor.page.locator(`.cal-day-head[data-date="${first}"]`).waitFor();
});

it("shows both rooms what either of them books, and after ten steps the right week, filled", async () => {
  await comeBack(doctor);
  await shows(doctor, []);
  const nurse = await practice.openWindow("sestra");
  await showCalendar(nurse);
  for (const [window, time] of [
    [doctor, "08:00"],
    [nurse, "08:05"],
  ] as const) {
    await doubleClick(window, time);
    await form(window);
    await window.press("Shift+Enter");
    await isCalendar(window);
  }
  await expect.poll(async () => (await stored()).length).toBe(2);
  for (const window of [doctor, nurse]) {
    await comeBack(window);
    // Only the times are compared; the rest of the text depends on whom each window had open.
    await expect
      .poll(async () => (await shown(window)).map((text) => text.split(" ")[0]))
      .toEqual(["8:00", "8:05"]);
  }

  // Seventy days are ten weeks, so this one stands on the Monday that ten steps forward lead to.
  await make(8 * 60, { start: localIso(at(8 * 60, 70)), end: localIso(at(8 * 60 + 5, 70)) });
  // All ten clicks fall within one call, with no time for an answer in between. Late answers for
  // the weeks passed over must not displace the last one.
  await nurse.page.getByRole("button", { name: "Nasledujúci" }).evaluate((button: HTMLElement) => {
    for (let step = 0; step < 10; step++) button.click();
  });
  await shows(nurse, ["8:00 Slivka Tobias - Kontrola"]);
  // The check at the end covers the doctor's window alone, so this one is checked before it
  // closes.
  expect(nurse.faults).toEqual([]);
  await nurse.page.context().close();
});

it("books the time that is pointed at, however few lines the day has", async () => {
  const { user } = await practice.call("GET", "/hello");
  // 17:30 is the start of a line with both lengths: from 7:30 it is 600 minutes, 20 lines of 30 or
  // 30 lines of 20. placeOf needs such a time.
  for (const slot of [30, 20]) {
    const value = {
      minTime: { value: "07:30" },
      slotDuration: { value: String(slot), props: { propValue: slot } },
    };
    const section = { id: 1, props: { type: "a_calendar_prefs" }, value };
    await practice.call("POST", `/accounts/${user.id}/settings`, { a_calendar_prefs: [section] });
    // A new window for each round, opened after the settings are stored, so that it starts with
    // them.
    const window = await practice.openWindow();
    await showCalendar(window);
    await doubleClick(window, "17:30");
    await form(window);
    const time = window.page.locator('.appointment-edit [data-name="time"]');
    expect(await time.innerText()).toContain("17:30");
    await window.page.context().close();
  }
});

it("stays at the afternoon in which the last one was booked, to the line", async () => {
  const { page } = doctor;
  const lane = page.locator(".page-calendar .cal-lane[data-date]").first();
  // So that there is room below it.
  await placeOf(doctor, "15:00");
  const { x, y } = await placeOf(doctor, "14:00");
  // The place is not measured again. The clicks hit 14:00, 14:05 and 14:10 only if the calendar
  // comes back from the form scrolled exactly as before.
  for (const below of [0, 1, 2]) {
    // At the same place of the screen, a line further down each time.
    await page.mouse.dblclick(x, y + below * 17);
    await form(doctor);
    await doctor.press("Shift+Enter");
    await isCalendar(doctor);
  }
  await shows(
    doctor,
    ["14:00", "14:05", "14:10"].map((time) => expect.stringMatching(`^${time} `)),
  );
  // The lane scrolls with the content, so its upper edge tells how far the calendar is scrolled.
  const top = (await lane.boundingBox())?.y;
  await doctor.press("F7");
  // Waits until the calendar is really gone, so that its return is a fresh one and not the old
  // lane found again.
  await lane.waitFor({ state: "detached" });
  await showCalendar(doctor);
  await expect.poll(async () => (await lane.boundingBox())?.y).toBe(top);
});

it("follows the present week, and stays with one that somebody has chosen", async () => {
  // The clock is set up before the test uses the page. The time is a Friday afternoon, in the week
  // of Monday the 4th.
  const other = await practice.openWindow("doktor", (page) =>
    page.clock.install({ time: new Date("2027-01-08T17:00") }),
  );
  const { page } = other;
  const firstDay = () => page.locator(".cal-lane[data-date]").first().getAttribute("data-date");
  const wakeAt = async (time: string) => {
    // Setting the time fires no timers, so the page learns of the new day through the focus.
    await page.clock.setSystemTime(new Date(time));
    await comeBack(other);
  };
  await showCalendar(other);
  // Weekends are hidden.
  await wakeAt("2027-01-09T10:00");
  // Nothing is expected to change on Saturday, and a poll would succeed at once, so a wrong jump
  // gets some time to happen.
  await other.press().pause(200);
  expect(await firstDay()).toBe("2027-01-04");
  await wakeAt("2027-01-11T07:00");
  await expect.poll(firstDay).toBe("2027-01-11");
  await other.press("F7");
  await page.locator(".page-calendar").waitFor({ state: "detached" });
  // The week changes while the calendar is closed and no focus is reported; opening it must be
  // enough to reach the 18th.
  await page.clock.setSystemTime(new Date("2027-01-18T07:00"));
  await showCalendar(other);
  expect(await firstDay()).toBe("2027-01-18");
  // Going back by hand makes the 11th a chosen week. From then on neither the focus two weeks
  // later nor leaving and returning may move it.
  await page.locator(".page-calendar .calendar-bar").getByLabel("Predchádzajúci").click();
  await expect.poll(firstDay).toBe("2027-01-11");
  await wakeAt("2027-01-25T07:00");
  await other.press("F7");
  await page.locator(".page-calendar").waitFor({ state: "detached" });
  await showCalendar(other);
  expect(await firstDay()).toBe("2027-01-11");

  // Of a week that holds today, its day is today.
  await page.clock.setSystemTime(new Date("2027-01-12T07:00"));
  await other.press("F7");
  await page.locator(".page-calendar").waitFor({ state: "detached" });
  await showCalendar(other);
  await page.locator(".calendar-bar").getByRole("button", { name: "Týždeň" }).click();
  await page.getByText("Deň", { exact: true }).click();
  // The shown week begins on the 11th, but the view of a single day opens on Tuesday the 12th, the
  // day the clock says.
  await expect.poll(firstDay).toBe("2027-01-12");
  await page.context().close();
});
