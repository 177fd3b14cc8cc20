/** What the doctor sees of closed visits on their way to the national system, with its gateway played. */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, afterEach, expect, it } from "vitest";
import type { EzdravieDeeds } from "../../../demo/services/ezdravie/index.ts";
import { type StandIn, startStandIn } from "../../../demo/services/start.ts";
import { openPractice, type Practice, type PracticeWindow } from "../../../test/practice.ts";
import { shareForTries } from "../../../test/tries.ts";

let gateway: StandIn<EzdravieDeeds>;
let practice: Practice;
let doctor: PracticeWindow;

// The gateway starts first because the practice is opened with its settings. The returned function
// takes things down in the opposite order, so the practice is closed while its gateway still
// answers, and the folder goes last.
shareForTries(async () => {
  const folder = mkdtempSync(join(tmpdir(), "olva-national-"));
  gateway = await startStandIn("ezdravie", folder);
  practice = await openPractice({
    plugins: { "ezdravie-vysetrenie": {}, "ezdravie-recovery": {} },
    settings: gateway.settings,
  });
  doctor = await practice.openWindow();
  return async () => {
    await practice.close();
    await gateway.stop();
    rmSync(folder, { recursive: true });
  };
});
// Called without an argument, behave ends the refusal or the holding that a test asked for, so a
// test that stops halfway does not pass it on to the next one.
afterEach(() => gateway.deeds.behave());
afterAll(() => expect(doctor.faults).toEqual([]));

const only = ["ZapisZaznamOVysetreni_v3"];
const idOf = (lastName: string) =>
  practice.patients.find((patient) => patient["lastName"] === lastName)?.id ?? "";
/**
 * The locator looks again at each use and matches part of the text. It can therefore be made
 * before its message exists, as the reminder is in the first test.
 */
const message = (text: string) =>
  doctor.page.locator(".messages").getByRole("option").filter({ hasText: text });

/** Writes a visit and closes it; nobody waits for the national system. */
async function closeVisit(lastName: string, text: string): Promise<void> {
  await doctor.open(idOf(lastName));
  await doctor.press().add("vd", "i10");
  await doctor.press("F1").type(`o.${text}`).press("F6");
  // No procedure was claimed.
  await doctor.page.getByRole("button", { name: "Pokračovať", exact: true }).waitFor();
  // Enter answers the question about the procedure, so the key may only come once its button is
  // there. Finding the text in the history afterwards shows that the visit is closed before the
  // caller goes on.
  await doctor.press("Enter");
  await doctor.page.locator(".history").getByText(text).waitFor();
}

const resend = async () => {
  await message("Máte neodoslané záznamy").getByLabel("Možnosti").click();
  await doctor.page.locator(".actions-dropdown").getByText("Teraz odoslať záznamy").click();
};

it("a refused visit is named with its reason until it is taken", async () => {
  const refused = { refusal: { code: "E5", text: "Chýba odbornosť" }, only };
  const reason = "E5 Chýba odbornosť";
  // The count is part of the text, so waiting for this reminder also checks that exactly one visit
  // is unsent.
  const reminder = message("Máte neodoslané záznamy (1) do eZdravie.");
  await gateway.deeds.behave(refused);
  await closeVisit("Breza", "nález");
  await message("Nepodarilo sa zapísať").dblclick();
  await doctor.page.frameLocator(".html-popup iframe").getByText(reason).waitFor();
  await doctor.press("Escape");

  // Another patient and a reload stand between the refusal and the reminder, so the reminder can't
  // rest on what the window still remembered of Breza.
  await doctor.open(idOf("Dubový"));
  await doctor.reload();
  await reminder.waitFor();
  const list = await doctor.windowAfter(() => reminder.press("Enter"));
  const row = list.locator(".grid-row");
  await row.waitFor();
  expect(await row.innerText()).toMatch(/Breza Milan 1982\s.*\s.*Lipová\s.*\shneď/);
  await row.getByText(reason).dblclick();
  const visit = doctor.page.locator(".history-entry").filter({ hasText: "nález" });
  await visit.waitFor();
  await list.close();
  // What is corrected there is what is sent.
  await doctor.settled();
  await doctor.press("Alt+Enter").inEditor();
  await doctor.page.locator(".session .dekurz").getByText("nález").click();
  await doctor.press("End").type(" s odbornosťou");
  await doctor.open(idOf("Dubový"));

  // The gateway has to accept again before the reload and the resending, or the corrected visit
  // would meet the same refusal.
  await gateway.deeds.behave();
  await doctor.reload();
  await resend();
  await reminder.waitFor({ state: "detached" });
  const sent = async () => (await gateway.deeds.records()).map(({ entry }) => entry);
  await expect.poll(sent).toContainEqual(expect.stringContaining("nález s odbornosťou"));
  await doctor.reload();
  // A count reads the page once and does not wait. The pause gives a reminder that comes late
  // after the reload the time to show itself.
  await doctor.press().pause(1000);
  expect(await reminder.count()).toBe(0);

  await gateway.deeds.behave(refused);
  await closeVisit("Topoľ", "iný nález");
  await doctor.reload();
  // Refused once more, and then not sent within the hour.
  for (const _press of [1, 2]) {
    // The number in the reminder stays at one in both rounds: Breza's visit was taken before, and
    // Topoľ's is still waiting.
    await resend();
    await doctor.press().pause(1500);
    expect(await reminder.count()).toBe(1);
  }
});

it("a late answer names its own patient, and what it prints is his", async () => {
  // The answer is held back until behave is called again below. In between, Breza's visit is
  // closed and a sentence is begun for Dubový, so the answer arrives while somebody else is on the
  // screen.
  await gateway.deeds.behave({ holds: true, only });
  await closeVisit("Breza", "nález Brezy");
  await doctor.open(idOf("Dubový"));
  await doctor.type("o.veta Dubového");
  // The window drops whom it no longer shows.
  await doctor.dispatch("redCleanPatientData", idOf("Breza") as never);
  await gateway.deeds.behave();
  const question = message("Želáte si tlačiť ?");
  await question.getByText("Breza Milan 1982").waitFor();
  const paper = await doctor.windowAfter(async () => {
    await question.dblclick();
    await doctor.press().found().press("Enter");
  });
  await paper.locator(".sheet").first().waitFor();
  const text = await paper.locator(".sheet").first().innerText();
  expect(text).toContain("Milan Breza");
  expect(text).toContain("nález Brezy");
  await paper.close();
  // Printing for Breza must not cost Dubový his unfinished sentence, which is looked for among his
  // records with state 0, those still open.
  const records = await practice.records(idOf("Dubový"));
  expect(JSON.stringify(records.filter(({ state }) => state === 0))).toContain("veta Dubového");
});

it("a wrong insurer is seen when his patient opens, also in a smaller window", async () => {
  await practice.call("PATCH", "/patients", { id: idOf("Dubový"), billTo: "2400" });
  await doctor.open(idOf("Dubový"));
  const warning = message("nesprávna ZP");
  await warning.waitFor();
  // Playwright also calls a row visible when it is scrolled out of its list. The edges of the row
  // are therefore compared with those of its parent, with one pixel allowed for rounding.
  const isSeen = () =>
    warning.evaluate((element) => {
      const [list, row] = [element.parentElement!, element].map((one) => one.getBoundingClientRect());
      return row!.bottom <= list!.bottom + 1 && row!.top >= list!.top - 1;
    });
  await expect.poll(isSeen).toBe(true);
  await doctor.page.setViewportSize({ width: 1280, height: 600 });
  await doctor.press().pause(300);
  expect(await isSeen()).toBe(true);
});
