/** The claims viewer stays open while the doctor works on in the main window: what he closes is what he sees there. */
import { mkdtempSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it } from "vitest";
import { installDemo } from "../../../demo/install.ts";
import { removeAccents } from "../../../shared/remove-accents.ts";
import { content, vd, vv } from "../../../test/builders.ts";
import { closeMonth, lastMonth, monthId, runMonth } from "../../../test/claims-viewer.ts";
import { openPractice, type Practice, type PracticeWindow } from "../../../test/practice.ts";
import { shareForTries } from "../../../test/tries.ts";

/**
 * Two companies share one doctor, and the tests switch the main window between them while a claims
 * viewer stays open on a month already calculated. The first test proves that sending and closing
 * follow the viewer and not the main window. The second changes a visit after the calculation and
 * expects closing to be refused until the month is run again. Results are checked on the server
 * and in the batch files on disk, not only on the screen.
 */
const lipa = { name: "Lipová", identity: "A90001020@P90001020101", ico: "90001020" };
const gastan = { name: "Gaštanová", identity: "A90003008@P90002008201", ico: "90002008" };

let practice: Practice;
let doctor: PracticeWindow;

/** The demo practice, whose doctor also works for the other company. */
shareForTries(async () => {
  const root = join(mkdtempSync(join(tmpdir(), "olva-closing-")), "data");
  installDemo(root, { password: "heslo" });
  const file = join(root, "config-pzs/P90002008201-A90003008.json");
  const settings = JSON.parse(readFileSync(file, "utf8"));
  // Gives the doctor a role in the second company. It is written before the practice opens, so
  // that the server starts with it.
  settings.accounts.doktor = ["lekar"];
  writeFileSync(file, JSON.stringify(settings));
  practice = await openPractice({ root });
  doctor = await practice.openWindow();
  return () => practice.close();
});

/** A visit of the last month, in which "160" was done `count` times. Gives the patient's name as batches have it. */
async function examine(identity: string, count: number): Promise<string> {
  const patients = practice.patients.filter(({ billTo }) => billTo === "25");
  // The count also picks the patient: visits with a count of 1 and of 2 belong to different
  // people, so the second test can find its own by name.
  const { id: patientId, code, billTo, lastName, firstName } = patients[count]!;
  const data = content(vd("Z00.0"), vv("160", {}, count));
  const visit = { patientId, code, billTo, time: lastMonth.toISOString(), state: 1, type: "session", data };
  await practice.call("POST", "/hrs", { ...visit, ownerId: identity });
  return removeAccents(`${lastName} ${firstName}`);
}

async function workAs({ name, identity }: { name: string; identity: string }): Promise<void> {
  const avatar = doctor.page.getByLabel("Vybrať identitu");
  await doctor.press("Alt+i").listed();
  await doctor.page.locator(".actions-dropdown").getByText(name).click();
  // The switch takes a while, and going on before the title shows the new identity would let the
  // next step run under the old one.
  await expect.poll(() => avatar.getAttribute("title")).toContain(identity);
}

/**
 * Asks through a window opened for that identity, so the answer doesn't depend on whom the main
 * window works as. A month that the list doesn't have counts as not closed.
 */
const isClosed = async ({ identity }: { identity: string }): Promise<boolean> => {
  const { call } = await practice.server.openWindow("doktor", identity);
  return Boolean((await call("GET", "/months/list"))[monthId]?.isFinalized);
};
/**
 * Reads the files anew on each call. The month must have been calculated before, otherwise the
 * folder isn't there and reading it throws. In latin1 every byte is one character, so no byte can
 * fail to decode.
 */
const linesOf = ({ ico }: { ico: string }): string[] => {
  const folder = join(practice.server.root, "uzavierka", ico, monthId.replace("/", ""));
  const batches = readdirSync(folder).filter((fn) => /^davka-.*-751a-.*\.\d{3}$/.test(fn));
  return batches.flatMap((fn) => readFileSync(join(folder, fn), "latin1").split("\r\n"));
};

it("closes the month of the practice that it shows, whoever works in the main window by now", async () => {
  await examine(lipa.identity, 1);
  await examine(gastan.identity, 1);
  await workAs(gastan);
  const first = await runMonth(doctor);
  await workAs(lipa);

  // The dialog opens in the main window, which by now works as the other company, yet its answer
  // has to carry the number of the viewer's.
  await first.getByRole("button", { name: "El. podanie" }).click();
  const dialog = doctor.page.locator(".month-remote-zp");
  // Options of a closed select don't count as visible, so the wait is for their presence only.
  await dialog.locator("[name=monthId] option", { hasText: monthId }).waitFor({ state: "attached" });
  await doctor.press("Alt+p").type("2").press("Alt+m").type("2").press("Alt+k");
  await expect.poll(() => dialog.locator("pre").innerText()).toContain(gastan.ico);
  await doctor.press("Escape");
  await dialog.waitFor({ state: "detached" });

  await workAs(gastan);
  const viewer = await runMonth(doctor);
  await workAs(lipa);
  const downloads: string[] = [];
  // Listens from before the first click, as the names of both downloads are examined: one from
  // saving everything, one from closing.
  doctor.page.on("download", (download) => downloads.push(download.suggestedFilename()));
  await viewer.getByRole("button", { name: "Uložiť všetko" }).click();
  await expect.poll(() => downloads.length).toBe(1);
  await closeMonth(viewer);
  await expect.poll(() => downloads.length, { timeout: 60_000 }).toBe(2);
  expect(downloads.join()).not.toContain(lipa.ico);
  expect([await isClosed(gastan), await isClosed(lipa)]).toEqual([true, false]);
});

it("a performance that was mended just before is not claimed as it was", async () => {
  const name = await examine(lipa.identity, 2);
  const viewer = await runMonth(doctor);
  // A line with |160|2| gives "2", and lines without the performance give nothing.
  const claimed = () => linesOf(lipa).flatMap((line) => /\|160\|(\d)\|/.exec(line)?.[1] ?? []);
  // Makes sure that the old count really got into the files, otherwise its absence at the end
  // would prove nothing.
  expect(claimed()).toContain("2");
  await viewer.locator("nav button", { hasText: "Výkony" }).click();
  await viewer.locator("main:not(.busy) [data-filter=zp]").selectOption({ label: "VšZP N - SK poistenci" });
  await viewer.locator(".grid-row", { hasText: "Lipová" }).first().dblclick();
  await viewer.locator(".file", { hasText: "VšZP" }).waitFor();
  await viewer.locator(".grid-row", { hasText: name }).first().dblclick();
  const count = doctor.page.locator("section[data-type=vv] [data-name=count]").first();
  await count.waitFor();
  await doctor.press("Alt+Enter").inEditor();
  await count.click();
  // Replaces the last digit, so 2 becomes 1 in the visit while the viewer still holds the batch
  // with 2.
  await doctor.press("End", "Backspace").type("1");
  await closeMonth(viewer);
  await doctor.page.getByText('Spustite znova "Uzatvorenie mesiaca"').waitFor();
  expect(await isClosed(lipa)).toBe(false);

  const download = doctor.page.waitForEvent("download");
  // Calculates again from the mended visit. Only this run may close the month, and its files no
  // longer carry the count of 2.
  await closeMonth(await runMonth(doctor));
  await download;
  expect(await isClosed(lipa)).toBe(true);
  expect(claimed()).not.toContain("2");
});
