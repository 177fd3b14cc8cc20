/*
 * Drives the reporting page in a real window and compares what it shows with what the practice has
 * stored. One patient and one record are made for all tests, which run in order and leave the page
 * at their end. The third test drops the copy it made, and the last one counts on that when it
 * takes the first copy of the list.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import { content, section, vd, vv } from "../../../../test/builders.ts";
import { openPractice, type Practice, type PracticeWindow } from "../../../../test/practice.ts";

let practice: Practice;
let window: PracticeWindow;
let patient: string;
let record: { id: string };

const copies = () => practice.call("GET", "/hrReportings");
const isWritable = () =>
  window.page.locator(".reporting .dekurz[contenteditable]").first().getAttribute("contenteditable");
/**
 * Gives one line for each section, its type and the text of its first named field, such as "vv:
 * [60]".
 */
const lines = () =>
  window.page
    .locator(".reporting .dekurz[contenteditable] section")
    .evaluateAll((sections) =>
      sections.map(
        (one) => `${(one as HTMLElement).dataset["type"]}: ${one.querySelector("[data-name]")?.textContent}`,
      ),
    );

beforeAll(async () => {
  practice = await openPractice();
  // Compared as text, which works with the year in front: "1989-12-31" is taken, "1990-01-01" is
  // not.
  patient = practice.patients.find(({ birthDate }) => String(birthDate) < "1990")!.id;
  record = await practice.call("POST", `/patients/${patient}/hrs`, {
    ownerId: "A90001020@P90001020101",
    u: "doktor",
    time: new Date().toISOString(),
    type: "examination",
    state: 1,
    billTo: "25",
    summary: "Kontrola",
    data: content(section("z", { z: "Bez nálezu" }), vd("I10"), vv("60")),
  });
  window = await practice.openWindow("admin");
});
afterAll(async () => {
  await practice.close();
  expect(window.faults).toEqual([]);
});

/**
 * Polls until sections are there, since the copy is filled only after the page has opened.
 */
const openCopy = async (): Promise<void> => {
  await window.open(patient, "history");
  await window.page.locator(".history-header").first().click();
  await window.press().pause(200);
  await window.press("Control+Alt+Enter");
  await expect.poll(lines).not.toEqual([]);
};
/**
 * Waits until the page is gone and the window has settled, so that what is read from the practice
 * afterwards includes the last save.
 */
const leave = async (): Promise<void> => {
  await window.press("Alt+x");
  await window.page.locator(".reporting").waitFor({ state: "detached" });
  await window.settled();
};

it("changes nothing by being looked at", async () => {
  const before = await practice.records(patient);
  await openCopy();
  // Only a writable copy could be changed by being looked at, so the test waits for that state
  // before it leaves.
  await expect.poll(isWritable).toBe("true");
  expect(await lines()).toEqual(["vd: [I10]", "vv: [60]"]);
  await leave();
  expect(await copies()).toEqual([]);
  expect(await practice.records(patient)).toEqual(before);
});

it("keeps a question open when it turns out meanwhile that it may be corrected", async () => {
  const { page } = window;
  let answer = () => {};
  // Requests for months wait for this promise, so the test itself decides when the page learns
  // that the copy may be corrected.
  const isHeld = new Promise<void>((resolve) => {
    answer = resolve;
  });
  await page.route("**/api/months/**", async (route) => {
    await isHeld;
    await route.continue();
  });
  await openCopy();
  // Pressed while that request is still held, so the question opens before the copy is writable.
  await window.press("Control+Shift+Delete");
  const question = page.getByText("Obsah výkazníctva bude zrušený.");
  await question.waitFor();
  answer();
  await expect.poll(isWritable).toBe("true");
  await window.press("Escape");
  await question.waitFor({ state: "detached" });
  // Otherwise the route would stay in place for the tests that follow.
  await page.unroute("**/api/months/**");
  await leave();
});

it("is corrected apart from its record, by who may do so, and can be dropped", async () => {
  const before = await practice.records(patient);
  await openCopy();
  await expect.poll(isWritable).toBe("true");
  // Two tabs lead to the count of the procedure, as the stored value "2" below shows.
  await window.press("Tab", "Tab").type("2");
  await leave();
  const [copy] = await copies();
  expect(copy).toMatchObject({
    originHrId: record.id,
    mode: "rProper",
    data: { vv: [{ value: { count: { value: "2" } } }] },
  });
  expect(await practice.records(patient)).toEqual(before);

  const doctor = await practice.openWindow();
  await doctor.open(patient, "history");
  await doctor.page.locator(".history-header").first().click();
  await doctor.press("Control+Alt+Enter");
  await doctor.page.locator(".reporting section").first().waitFor();
  // The pause is longer than the 800 ms after which the editor is read, so text that got in would
  // have reached the model by then.
  await doctor.press("F1").type("Text").pause(1000);
  expect(await doctor.page.locator(".reporting").textContent()).not.toContain("Text");
  await doctor.press("Alt+x");
  await doctor.page.locator(".reporting").waitFor({ state: "detached" });
  await doctor.settled();
  // The whole copy is compared, so nothing of it may have changed through the doctor's visit.
  expect(await copies()).toEqual([copy]);

  await openCopy();
  await window.press("Control+Shift+Delete");
  await window.page.getByText("Obsah výkazníctva bude zrušený.").waitFor();
  await window.press().press("Enter");
  // Dropping asks twice: the first answer only leads to this second question.
  await window.page.getByText("Ste si istý").waitFor();
  await window.press().press("Tab", "Enter");
  await window.page.locator(".reporting").waitFor({ state: "detached" });
  await window.settled();
  expect(await copies()).toEqual([]);
});

it("keeps sections that are not corrected here as they are", async () => {
  // This mode also shows the sections that can't be corrected, here "z", which the proper copy
  // leaves out.
  await window.open(patient, "rAdditive", { sessionId: record.id, allowEditClosed: true });
  await expect.poll(isWritable).toBe("true");
  expect(await lines()).toEqual(["z: Bez nálezu", "vd: [I10]", "vv: [60]"]);
  await window.page.locator('.reporting [data-name="count"]').first().click();
  await window.type("3");
  await leave();
  const { data } = (await practice.records(patient)).find(({ id }) => id === record.id)!;
  const [copy] = await copies();
  // Only the end of the count is checked, because the click may put the caret behind a value that
  // is already there: "1" would become "13".
  expect(copy).toMatchObject({
    mode: "rAdditive",
    data: { z: data!["z"], vv: [{ value: { count: { value: expect.stringMatching(/3$/) } } }] },
  });
});
