/** A month from its first calculation to its files, by keyboard alone. */
import { readFile } from "node:fs/promises";
import type { Page } from "playwright-core";
import { expect, it } from "vitest";
import { formatDay } from "../../../shared/date-math.ts";
import { hr, vd, vv } from "../../../test/builders.ts";
import { closeMonth, lastMonth, monthId, openMonthForm, runMonth } from "../../../test/claims-viewer.ts";
import { openPractice, type Practice, type PracticeWindow } from "../../../test/practice.ts";
import { shareForTries } from "../../../test/tries.ts";

/**
 * Follows a month through calculation, mending, refusal, closing and download, mostly with keys,
 * and then looks at what a closed month does to later work. The tests share one practice and one
 * window, and their order matters: the first closes the month, and the next two need it closed.
 * The visits are put in directly through the server's interface, whereas the viewer and dialogs
 * are worked as a doctor would. The last two tests cover a refused calculation and the dialog for
 * the insurer's files.
 */
let practice: Practice;
let doctor: PracticeWindow;

shareForTries(async () => {
  practice = await openPractice();
  doctor = await practice.openWindow();
  return () => practice.close();
});
/** LOOK=folder keeps pictures. */
const look = async (page: Page, name: string) => {
  const folder = process.env["LOOK"];
  if (folder) await page.screenshot({ path: `${folder}/${name}.png` });
};

const messages = () => doctor.page.locator(".messages, .right-panel, body").first().innerText();

it("a finding is mended from the viewer, the month calculated again, closed, and its files downloaded", async () => {
  // The identity of the logged-in user is read from the page's store, so that the visits created
  // below belong to him.
  const { ci } = await doctor.page.evaluate(() => {
    const { Store } = window.ui;
    return Store.instance.getState().get("currentUser").get("user");
  });
  const patient = practice.patients.find(({ billTo }) => billTo === "25");
  // The builder's id is left out, and the one that the server answers with is used from here on.
  const { id: _, ...record } = hr(vd("Z00.0"), vv("160", {}, 1), vv("62"));
  const visit = { patientId: patient?.id, code: patient?.code, billTo: "25", time: lastMonth.toISOString() };
  const { id } = await practice.call("POST", "/hrs", {
    ...record,
    ...visit,
    ownerId: ci,
    state: 1,
    type: "session",
  });
  const viewer = await runMonth(doctor);
  await look(viewer, "overview");
  await viewer.locator("nav button", { hasText: "Globálne chyby" }).click();
  // Keys go to whatever has the focus, so each change of view waits until loading is over and the
  // grid has taken it.
  await viewer.locator("main:not(.busy) .grid:focus").waitFor();
  await look(viewer, "findings");
  await viewer.locator("nav button", { hasText: "Výkony" }).focus();
  await viewer.keyboard.press("Enter");
  await viewer.locator("main:not(.busy) .grid:focus").waitFor();
  await viewer.locator("[data-filter=zp]").focus();
  // In a focused select, a typed letter jumps to an option that begins with it.
  await viewer.keyboard.type("V");
  await viewer.locator(".grid").focus();
  await look(viewer, "insurer");
  // Walks to a row as a user would: a row at index 3 takes three presses down and Enter. It relies
  // on the first row being the current one at the start.
  const openRow = async (text: string) => {
    const rows = await viewer.locator(".grid-row").allInnerTexts();
    const place = rows.findIndex((row) => row.includes(text));
    expect(place, text).toBeGreaterThan(-1);
    for (let step = 0; step < place; step++) await viewer.keyboard.press("ArrowDown");
    await viewer.keyboard.press("Enter");
  };
  // On the first days of a month, the last one has batches of other doctors, too.
  await openRow("Lipová");
  await viewer.locator(".file", { hasText: "VšZP" }).waitFor();
  await look(viewer, "batch");
  // Batches hold names without accents. Decomposing splits a letter such as Š into S and a mark,
  // and the marks are then removed.
  await openRow((patient?.lastName ?? "").normalize("NFD").replace(/\p{M}/gu, ""));
  await doctor.page
    .getByText(patient?.lastName ?? "")
    .first()
    .waitFor();
  await look(doctor.page, "visit");
  // Changes the visit behind the viewer's back. Even a new summary, which touches no performance,
  // has to make the calculated month out of date.
  await practice.call("PATCH", `/hrs/${id}`, { summary: "opravené" });

  await closeMonth(viewer, () => look(viewer, "close"));
  await expect.poll(messages).toContain('Spustite znova "Uzatvorenie mesiaca"');
  await look(doctor.page, "refused");

  const again = await runMonth(doctor);
  // Another window issues an invoice from the same sequence meanwhile.
  const other = await practice.server.openWindow("doktor");
  // Taken after the calculation and before closing, so a number that the viewer had reserved
  // earlier would now clash with it.
  const issued = await other.call("POST", "/sequences/sequence", {
    sequencePattern: "{RRRR}{NNNN}",
    perIco: true,
    date: new Date().toISOString(),
  });
  const download = doctor.page.waitForEvent("download");
  await closeMonth(again);
  const file = await readFile(await (await download).path());
  // Zip archives begin with the letters PK.
  expect(file.subarray(0, 2).toString()).toBe("PK");
  const months = await practice.call("GET", "/months/list?contextId=auto");
  expect(months[monthId].isFinalized).toBe(true);
  const numbers = months[monthId].seqIdx.list.map(({ result }: { result: string }) => result);
  // The answer may be one number or a list of them; flattening copes with both.
  const [taken] = [issued].flat();
  expect(taken).toMatch(/^\d{8}$/);
  // A set drops duplicates, so the sizes agree only if no number was given twice. With 20240001
  // taken and 20240002 and 20240003 on the invoices, the set has 3 members, which is 2 + 1.
  expect(new Set([...numbers, taken]).size).toBe(numbers.length + 1);
  // The month's first invoice directly follows the number taken meanwhile, which shows that its
  // numbers are drawn on closing and not during the calculation.
  expect(Number(numbers[0])).toBe(Number(taken) + 1);
  await expect.poll(messages).not.toContain("Spustite znova");
  expect(await messages()).toContain("Prehliadač nevytvorí faktúry na papier.");
  await look(doctor.page, "closed");

  // Who finishes a visit only now hears that it is too late.
  const [, other25] = practice.patients.filter(({ billTo }) => billTo === "25");
  const late = { ...record, ...visit, patientId: other25?.id, code: other25?.code, ownerId: ci, state: 0 };
  const { id: lateId } = await practice.call("POST", "/hrs", { ...late, type: "session" });
  // Not by `open`, which waits for the editor: the question may be there before.
  const lateVisit = { patientId: other25?.id, changeMode: "session", sessionId: lateId };
  await doctor.dispatch("sagaSwitchCurrentPatient", lateVisit);
  // Waits for the question to disappear, too, so that the Enter meant for one can't answer the
  // next.
  const confirm = async (text: string) => {
    const dialog = doctor.page.getByText(text);
    await dialog.waitFor();
    await look(doctor.page, "late");
    await doctor.press().read().press("Enter");
    await dialog.waitFor({ state: "detached" });
  };
  await confirm("Pracujete so starším dekurzum");
  await doctor.inEditor();
  await doctor.press("F6");
  // Finishing asks twice: first whether to finish at all, then about the closed month. The order
  // of these two lines is part of what is tested.
  await confirm("Ste si istý, že chcete uzavrieť vyšetrenie?");
  await confirm(`mesiac ${monthId} je už uzavretý`);

  // Who changes one that was claimed reads the same in the list of messages, and goes on writing.
  await doctor.open(patient?.id ?? "", "history");
  await doctor.page.evaluate((visitId) => window.ui["createCbNavigateToEditClosedDekurz"](visitId)(), id);
  await doctor.page.locator(".session .dekurz [data-name=count]").first().click();
  // Adds a digit to the claimed count, turning 1 into 12, and then moves to the end of the text to
  // write there.
  await doctor.press("End").type("2").press("Control+End").type("Kontrola");
  await doctor.saved();
  const message = doctor.page.getByText("Zmena dekurzu z");
  await message.waitFor();
  await look(doctor.page, "changed");
  // Typed without clicking back into the text. It arrives right after the earlier word only if the
  // message left the focus alone.
  await doctor.type(" o týždeň.");
  await doctor.saved();
  expect(await doctor.page.locator(".session .dekurz").innerText()).toContain("Kontrola o týždeň.");
  // The second save of the same visit must not add another message.
  expect(await message.count()).toBe(1);
});

it("a closed month is shown with its files, also when it was to be calculated anew", async () => {
  const viewer = await runMonth(doctor);
  // A month that is closed offers no button for closing it again.
  expect(await viewer.locator("[data-do=finalize]").count()).toBe(0);
  const download = doctor.page.waitForEvent("download");
  await viewer.getByRole("button", { name: "Uložiť všetko" }).click();
  await download;
  await viewer.close();
});

it("whoever has looked at a closed month doesn't get old figures of the next one", async () => {
  // A locator looks the element up at each use, so this one serves both openings of the form.
  const calculates = doctor.page.locator(".editor-page [data-name=reset]");
  await openMonthForm(doctor);
  await doctor.press("Tab", "Tab", "Space");
  expect(await calculates.innerText()).toBe("nie");
  const viewer = await doctor.windowAfter(() => doctor.press("Control+p"));
  await viewer.locator("main:not(.busy)").waitFor();
  expect(await viewer.locator("[data-do=finalize]").count()).toBe(0);
  await viewer.close();
  await openMonthForm(doctor);
  // The "nie" chosen for the closed month wasn't kept: the form offers a new calculation again.
  expect(await calculates.innerText()).toBe("áno");
  await doctor.press("Escape");
});

it("a refusal is seen also from the calendar, which has no place for messages", async () => {
  await doctor.press("F8");
  await doctor.page.locator(".page-calendar .cal-lane").first().waitFor();
  const error = { statusCode: 422, message: "Uzatvorenie mesiaca už prebieha" };
  // Answers a single request in the server's place. The later ones get through, so the next test
  // can calculate for real.
  await doctor.page.route(
    "**/months/makeContext",
    (route) => route.fulfill({ status: 422, json: { error } }),
    {
      times: 1,
    },
  );
  await openMonthForm(doctor);
  await doctor.press("Control+p");
  const refusal = doctor.page.locator("[role=dialog]", { hasText: error.message });
  await refusal.waitFor();
  await doctor.press().read().press("Enter");
  await refusal.waitFor({ state: "detached" });
});

it("the insurer's batch files are asked for by keys", async () => {
  const { call } = await practice.server.openWindow("doktor");
  const faOpts = { datumOdoslania: formatDay(new Date()), dniSplatnosti: "14", lekarId: null };
  // Prepares the month through the server alone, without a viewer, since the dialog needs a
  // calculated one to offer.
  await call("POST", "/months/makeContext", { contextId: "auto", refDate: monthId, config: { faOpts } });
  // The function runs inside the page and can't see the test's variables, so the month is handed
  // over as an argument.
  await doctor.page.evaluate((obdobie) => {
    const { qzMsgPrint2Ui } = window as unknown as { qzMsgPrint2Ui(action: string, payload: object): void };
    qzMsgPrint2Ui("SAGA_UZAVIERKA_REMOTE_DIALOG", { contextId: "auto", obdobie });
  }, monthId);
  const dialog = doctor.page.locator(".month-remote-zp");
  await dialog.locator("header", { hasText: monthId }).waitFor();
  await dialog.locator("[name=monthId] option", { hasText: monthId }).waitFor({ state: "attached" });
  await doctor.press("Alt+p").type("2").press("Alt+m").type("2").press("Alt+k");
  const answer = JSON.parse(await dialog.locator("pre").innerText());
  expect(answer).toMatchObject({ ico: "90001020", zp: "24", check: {} });
  // No alert may be there before sending, so the one awaited next must come from the key pressed
  // in between.
  expect(await dialog.getByRole("alert").count()).toBe(0);
  await doctor.press("Alt+o");
  await dialog.getByRole("alert").filter({ hasText: "Nič sa neodoslalo." }).waitFor();
  await look(doctor.page, "remote");
  await doctor.press("Escape");
  await dialog.waitFor({ state: "detached" });
});
