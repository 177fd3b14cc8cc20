/*
 * Checks in one shared window how numbers of sick leaves are completed, continued and drawn. The
 * tests' single story builds on its own earlier steps: each number typed or drawn for one patient
 * decides what the next one may get, so the order of the patients matters.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import { openPractice, type Practice, type PracticeWindow } from "../../../test/practice.ts";

let practice: Practice;
let doctor: PracticeWindow;

beforeAll(async () => {
  practice = await openPractice();
  doctor = await practice.openWindow("doktor");
});
afterAll(async () => {
  await practice.close();
  expect(doctor.faults).toEqual([]);
});

const number = () => doctor.page.locator('.session section[data-type="pn"] [data-name="id"]');
const messages = () => doctor.page.locator(".messages [role=option]", { hasText: "pn-cislo" });

/** Opens the patient and writes a sick leave with the keys. */
async function write(patient: number, keys: (window: PracticeWindow) => PromiseLike<unknown>): Promise<void> {
  await doctor.open(practice.patients[patient]!.id);
  await doctor.type("pn.").inEditor();
  await keys(doctor);
}
/**
 * Leaving the field with Tab is what completes a typed number: A450 becomes A000450, with the
 * digits filled up to six.
 */
const type = (text: string) => (window: PracticeWindow) => window.type(text).press("Tab");
const draw = (window: PracticeWindow) => window.press("F2");

it("an old number of a sick leave gives nobody a number that another one has", async () => {
  await write(0, type("A450"));
  await expect.poll(() => number().textContent()).toBe("A000450");
  await write(1, type("A17"));
  await expect.poll(() => number().textContent()).toBe("A000017");
  const offer = messages().getByText("Pokračovať číslom A000018");
  await offer.waitFor();
  // The message has not taken the keys.
  await doctor.type("1.2.2026").press("Tab");
  expect((await doctor.lines()).join()).toContain("01.02.2026");

  // The highest number so far counts, not the latest: after A000450 and then A000017, the drawn
  // one is A000451.
  await write(2, draw);
  await expect.poll(() => number().textContent()).toBe("A000451");

  // A new block has lower numbers.
  await write(3, type("A100"));
  // Accepting the offer moves the sequence down to the new block, so the next draw gives A000101
  // and not A000452.
  await messages().getByText("Pokračovať číslom A000101").click();
  await messages().getByText('bude "A000101"').waitFor();
  await write(4, draw);
  await expect.poll(() => number().textContent()).toBe("A000101");
});
