/** What plugins say, from the first look to the answer. */
import { existsSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import type { UiMessagePayload } from "../../../../../shared/types/ui-message.ts";
import { leaveDocument } from "../../../../../test/browser.ts";
import { openPractice, type Practice, type PracticeWindow } from "../../../../../test/practice.ts";

/**
 * One practice and one window serve the whole file. Messages, tasks and the open patient carry
 * over from test to test, so the order of the tests matters.
 */
let practice: Practice;
let doctor: PracticeWindow;

beforeAll(async () => {
  const payment = ["UI_PAYMENT_REGISTER", "UI_PAYMENT_REGISTER_CONTACT_ACTUALIZATION"];
  const names = ["HELLO", "UI_GET_DEBT", "UI_CALL_EVYSETRENIE", ...payment];
  const subscribeTo = Object.fromEntries(names.map((name) => [name, null]));
  const data = ["messages", "filter", "_input", "n"];
  practice = await openPractice({ plugins: { spravy: { subscribeTo, data } } });
  doctor = await practice.openWindow();
  await doctor.open(practice.patients[0]!.id);
  // `connected` is a const declared further down. It can be used here because the hook runs only
  // after the whole module has been evaluated.
  await connected();
});
afterAll(async () => {
  await practice.close();
  // Checked once for all the tests: a fault on the page in any of them shows up here, not in the
  // test that caused it.
  expect(doctor.faults).toEqual([]);
});

const send = (...messages: UiMessagePayload[]) =>
  doctor.dispatch("sagaRealtimeMessageSend", { msg: "HELLO", data: { messages } });
// biome-ignore lint/suspicious/noExplicitAny: whatever the plugin got
const heard = (): [string, any][] => {
  // The log holds one JSON pair of name and data per line. Without a file nothing has been heard
  // yet; an empty file splits into one empty string, which must be dropped because JSON.parse
  // would throw on it.
  const log = join(practice.server.root, "spravy.log");
  const lines = existsSync(log) ? readFileSync(log, "utf8").trim().split("\n") : [];
  return lines.filter(Boolean).map((line) => JSON.parse(line));
};
const list = () => doctor.page.locator(".messages .rows");
/**
 * hasText ignores case and accepts a part of the text, so a short text may match several rows.
 */
const row = (text: string) => list().getByRole("option").filter({ hasText: text });
const dialog = () => doctor.page.getByRole("dialog");
const closed = () => dialog().waitFor({ state: "detached" });

describe("a document in a frame", () => {
  // The button speaks to the page only by postMessage. Its payload "Z7" should reach the plugin as
  // the filter { IDZaznamuVysetrenia: "Z7" }.
  const html = `<!doctype html><p>Nález</p><button onclick='parent.postMessage({action: "detailVysetrenia", payload: "Z7"}, "*")'>Detail</button>`;

  it("closes with Escape also after a click into it, and may ask for another examination", async () => {
    await send({ id: "nalez", text: "Prišiel nález", html });
    const frame = doctor.page.frameLocator(".html-popup iframe");
    await row("Prišiel nález").dblclick();
    // The click puts the focus inside the frame, whose key events don't bubble into the page
    // around it. Closing with Escape has to work from there too.
    await frame.getByText("Nález").click();
    await leaveDocument(doctor.page);

    await row("Prišiel nález").focus();
    await doctor.press("Enter");
    await frame.getByText("Detail").click();
    await closed();
    const asked = () => heard().filter(([name]) => name === "UI_CALL_EVYSETRENIE");
    await expect
      .poll(asked)
      .toEqual([["UI_CALL_EVYSETRENIE", expect.objectContaining({ filter: { IDZaznamuVysetrenia: "Z7" } })]]);

    // A frame that is no document of a message asks in vain.
    await doctor.page.evaluate(() => {
      const other = document.createElement("iframe");
      other.setAttribute("sandbox", "allow-scripts");
      other.srcdoc = `<script>parent.postMessage({ action: "detailVysetrenia", payload: "X" }, "*")</script>`;
      document.body.append(other);
    });
    // That something does not happen can't be polled for, so the test waits a fixed time and then
    // finds just the one request from before.
    await doctor.press().pause(500);
    expect(asked()).toHaveLength(1);
  });
});

it("names the patient of an answer that came too late, and opens only what is about the present one", async () => {
  const [open, other] = practice.patients as [{ id: string }, { id: string }];
  const record = { text: "Záznam o vyšetrení", autoOpen: true };
  // The three differ in whom they are about: another patient, the open one, and nobody. The first
  // two both ask to open by themselves, and only the second may.
  await send(
    { ...record, id: "neskoro", html: "<p>cudzí nález</p>", patient: other.id },
    { ...record, id: "vcas", html: "<p>vlastný nález</p>", patient: open.id },
    { id: "uzavierka", text: "Uzatvorenie mesiaca už prebieha", patient: "" },
  );
  await doctor.page.frameLocator(".html-popup iframe").getByText("vlastný nález").waitFor();
  await doctor.press().read().press("Escape");
  await closed();
  await row("iný pacient").waitFor();
  // Exactly one row names another patient: neither the open patient's own answer nor the message
  // with an empty patient may be marked so.
  expect(await row("iný pacient").count()).toBe(1);
});

it("tells a father's answer from that of his son, who has the same name", async () => {
  const smreks = practice.patients.filter(({ lastName }) => lastName === "Smrek");
  // Both share a surname, so the birth date decides; the earlier one comes first and is the
  // father's.
  const [father, son] = smreks.sort((a, b) => (a.birthDate! < b.birthDate! ? -1 : 1));
  await doctor.open(father!.id);
  // The son is opened last, so the answer is about a patient who is no longer the open one. The
  // year of birth in the row is what tells the two apart.
  await doctor.open(son!.id);
  await send({ id: "karta", text: "lieková karta", patient: father!.id });
  await row(`Smrek Ján ${new Date(father!.birthDate!).getFullYear()}`).waitFor();
});

it("searches for a field of the record that an answer is about, and for no field of the next patient's", async () => {
  const [open, other] = practice.patients as [{ id: string }, { id: string }];
  await doctor.open(open.id);
  await doctor.press("F1").type("r.").found().press("Escape").inEditor();
  // The messages have to name a section that really exists in the open record, so its id is read
  // from the page.
  const section = await doctor.page.locator('.session section[data-type="r"]').getAttribute("data-x-id");
  // Both messages point to the same field of the same section. Just the patient differs, so the
  // patient alone decides whether the search is for the field.
  const generics = { search: "@liek paralen", field: "id", section: section as string };
  await send(
    { ...generics, id: "own", text: "Generiká", patient: open.id },
    { ...generics, id: "late", text: "Neskoré generiká", patient: other.id },
  );
  // The search bar's state is read directly: hasToken tells whether a chosen result would go into
  // a waiting field.
  const isForField = () =>
    doctor.page.evaluate(() => window.ui["getVmRef"](window.ui["vmRegister"].searchBar).state.hasToken);
  for (const [text, isOwn] of [
    ["Neskoré generiká", false],
    ["Generiká", true],
  ] as const) {
    // Exact, because "Generiká" would otherwise also match "Neskoré generiká", and a locator with
    // two matches can't be clicked.
    await list().getByText(text, { exact: true }).dblclick();
    await doctor.page.locator(".search-bar.open").waitFor();
    await doctor.press().found();
    expect(await isForField()).toBe(isOwn);
    await doctor.press("Escape").inEditor();
  }
});

it("offers by the right button what the keys do, and shows the entries of a menu", async () => {
  await send(
    { id: "a", text: "Prvá správa", when: "2026-01-05T08:09:00Z" },
    { id: "b", text: "Druhá správa", dropdown: [{ label: "Ponúknuté" }] },
    { id: "c", text: "Tretia správa", html: "x" },
  );
  const menu = doctor.page.locator(".context-menu .label");
  await row("Tretia správa").click({ button: "right" });
  // toEqual compares the order as well, so a new or moved menu entry has to be entered here.
  expect(await menu.allTextContents()).toEqual([
    "Zobraziť správu",
    "Zmazať správu",
    "Kopírovať správu",
    "Kopirovat text spravy",
  ]);
  await menu.getByText("Zmazať správu").click();
  await row("Tretia správa").waitFor({ state: "detached" });
  // Who came to the list by keys stays there.
  await send({ id: "d", text: "Štvrtá správa" });
  await row("Štvrtá správa").focus();
  await doctor.press("Control+Delete");
  // "Tretia správa" was deleted above, so the focus passes from the fourth message to the second.
  await doctor.page.waitForFunction(() => document.activeElement?.textContent?.includes("Druhá správa"));

  await row("Druhá správa").getByLabel("Ponuka").click();
  await doctor.page.locator(".actions-dropdown").getByText("Ponúknuté").click();

  // Without this permission the page's readText below could be refused.
  await doctor.page.context().grantPermissions(["clipboard-read"]);
  await row("Prvá správa").click({ button: "right" });
  await menu.getByText("Kopírovať správu").click();
  const copied = () => doctor.page.evaluate(() => navigator.clipboard.readText());
  // The hour is left open because it depends on the time zone of the browser; 08:09 UTC may show
  // as 09:09. The date and the minutes are fixed.
  await expect.poll(copied).toMatch(/^Modul: spravy\nID: a\nČas: 05\.01\.2026 \d\d:09\nPrvá správa$/);

  await row("Prvá správa").focus();
  const { keyboard } = doctor.page;
  await keyboard.down("Control");
  for (const _time of [1, 2, 3]) {
    // Pressing down again without letting go gives repeated keydown events, as a held key does.
    // Only the first may delete, so "Druhá správa" must survive the other two.
    await keyboard.down("Delete");
    await doctor.page.waitForTimeout(100);
  }
  for (const key of ["Delete", "Control"]) await keyboard.up(key);
  expect(await row("Prvá správa").count()).toBe(0);
  expect(await row("Druhá správa").count()).toBe(1);
});

it("deletes one message by a double click, and not the next one unread", async () => {
  const texts = ["Prvý výsledok", "Druhý výsledok"];
  await send(...texts.map((text) => ({ id: text, text })));
  // After the first click the row below may move up under the pointer, where the second click
  // would hit its remove button.
  await row("Prvý výsledok").locator(".remove").dblclick();
  await row("Prvý výsledok").waitFor({ state: "detached" });
  expect(await row("Druhý výsledok").count()).toBe(1);
});

it("lets the arrows walk through failed work, also after a look at a page without it", async () => {
  await doctor.page.evaluate(() => {
    // The tasks are put straight into the page's store, so no plugin has to do real work for them.
    for (const text of ["Prvá úloha", "Druhá úloha"])
      window.ui["Store"].instance.dispatch({ type: "REMOTE_START", payload: { id: text, text } });
  });
  await doctor.page.getByTitle("Spracovanie").click();
  const task = (text: string) => doctor.page.locator(".tasks").getByRole("option", { name: text });
  await task("Druhá úloha").waitFor();
  // F8 leads to a page without the tasks and F7 back to them. The arrows are tried only after this
  // round, when the list has been shown anew.
  await doctor.press("F8");
  await task("Druhá úloha").waitFor({ state: "detached" });
  await doctor.press("F7");
  await task("Prvá úloha").focus();
  await doctor.press("ArrowDown");
  await doctor.page.waitForFunction(() => document.activeElement?.textContent?.includes("Druhá úloha"));
  // Opens the first patient again, since later tests need a record on the page and take
  // patients[0] for the open one.
  await doctor.open(practice.patients[0]!.id);
});

it("brings a warning into sight that comes below a long list, unless somebody reads there", async () => {
  const isSeen = async (id: string) => {
    // Gives the page a moment to scroll before the row is measured.
    await doctor.press().pause(50);
    return row(id).evaluate((element) => {
      const [seen, place] = [element.parentElement!, element].map((box) => box.getBoundingClientRect());
      // The row counts as seen when its lower edge is not below that of its parent; the extra
      // pixel allows for fractions. With the parent ending at 700, a row ending at 700.6 is seen
      // and one ending at 740 is not.
      return place!.bottom <= seen!.bottom + 1;
    });
  };
  const warn = async (id: string) => {
    await send({ id, text: `Recept odmietnutý ${id}`, severity: 5 });
    await row(id).waitFor();
    return isSeen(id);
  };
  const resize = (height: number) => doctor.page.setViewportSize({ width: 1280, height });
  // The focus goes into the record, so that nobody counts as reading in the list.
  await doctor.page.locator(".session .dekurz").focus();
  await send(...Array.from({ length: 25 }, (_, n) => ({ id: `n${n}`, text: `Oznam ${n}.` })));
  await row("Oznam 24.").waitFor();
  // Ordinary notices must not move the list, however many come; the warning sent next must.
  expect(await list().evaluate(({ scrollTop }) => scrollTop)).toBe(0);
  expect(await warn("w1")).toBe(true);
  // The summary above takes more room once it is ready.
  await resize(600);
  expect(await isSeen("w1")).toBe(true);
  await list().hover();
  await doctor.page.mouse.wheel(0, -5000);
  // The wheel call returns before the scrolling is done, hence the poll. From here on the reader
  // has chosen the place, and a change of the window's height must not pull the warning back.
  await expect.poll(() => isSeen("w1")).toBe(false);
  await resize(500);
  expect(await isSeen("w1")).toBe(false);
  await resize(800);
  // The focus in the first row also counts as reading there, so the second warning stays out of
  // sight, even after the resize.
  await row("Oznam 0.").focus();
  expect(await warn("w2")).toBe(false);
  await resize(600);
  expect(await isSeen("w2")).toBe(false);
  await resize(800);
  // The same 25 ids with `true` in place of a text take the notices away again, so later tests
  // start with a shorter list.
  await send(...Array.from({ length: 25 }, (_, n) => ({ id: `n${n}`, text: true as const })));
  await row("Oznam 24.").waitFor({ state: "detached" });
});

/** Answers go out again. */
const connected = () =>
  doctor.page.waitForFunction(() => {
    // This function runs in the browser, where the test's own imports and variables don't exist,
    // so it takes what it needs from window.ui.
    const { Store, selIsPrimusConnected } = window.ui;
    return selIsPrimusConnected(Store.instance.getState());
  });

it("keeps a question whose answer can't be sent, also one that was only a dialog", async () => {
  const actions = [{ code: "UI_GET_DEBT", title: "Zaplatiť", payload: { n: 7 } }];
  await send({ id: "q", dialog: { body: "Zaplatí pacient dlh?", only: true }, actions });
  const question = doctor.page.getByRole("alertdialog");
  await question.getByText("Zaplatí pacient dlh?").waitFor();
  // While the question is only a dialog it has no row. It gets one after the failed answer, and
  // the second attempt below starts from there.
  expect(await row("Zaplatí").count()).toBe(0);
  practice.line.cut();
  await doctor.press().pause(300);
  await question.getByRole("button", { name: "Zaplatiť" }).click();
  await dialog().getByText("Odpoveď sa neodoslala").waitFor();
  await doctor.press().read().press("Enter");
  await closed();
  practice.line.mend();

  const answered = () => heard().filter(([name]) => name === "UI_GET_DEBT");
  // The answer given while the line was cut must not have reached the plugin, so the single entry
  // expected at the end comes from the second attempt.
  expect(answered()).toEqual([]);
  await connected();
  await row("Zaplatí pacient dlh?").getByLabel("Možnosti").click();
  await doctor.page.locator(".actions-dropdown").getByText("Zaplatiť").click();
  await expect.poll(answered).toEqual([["UI_GET_DEBT", expect.objectContaining({ n: 7 })]]);
});

it("shows no work as going on whose end was told to a broken connection", async () => {
  const { page } = doctor;
  await page.evaluate(() => {
    const { instance } = window.ui["Store"];
    for (const id of ["uloženie predpisov", "zápis vyšetrenia"])
      instance.dispatch({ type: "REMOTE_START", payload: { id, text: id } });
    // Ended with an error, this task stays in the list; the other one is still going on when the
    // line breaks.
    instance.dispatch({ type: "REMOTE_END", payload: { id: "zápis vyšetrenia", error: true } });
  });
  const tasks = () =>
    page.evaluate(() => {
      const items: { id: string }[] = window.ui["Store"].instance.getState().get("tasks").get("items");
      return items.map(({ id }) => id);
    });
  // arrayContaining, because tasks from earlier tests may still be in the list.
  expect(await tasks()).toEqual(expect.arrayContaining(["uloženie predpisov", "zápis vyšetrenia"]));
  practice.line.cut();
  // The page has to notice the break before the line is mended, otherwise there would be no
  // reconnection to test.
  await page.getByText("Spojenie so serverom je prerušené").waitFor();
  practice.line.mend();
  await connected();
  const left = await tasks();
  expect(left).toContain("zápis vyšetrenia");
  expect(left).not.toContain("uloženie predpisov");
});

it("writes contacts into the card of their own patient, though another one is open", async () => {
  const [open, other] = practice.patients as [{ id: string }, { id: string }];
  // The payload names the second patient while the first one is open, and `_input` picks the form
  // that is asked for.
  const payload = { patient: { id: other.id }, _input: "contact_details" as const };
  await send({
    id: "p",
    text: "Úhrada",
    actions: [{ code: "UI_PAYMENT_REGISTER", title: "Uhradiť", payload }],
  });
  await row("Úhrada").getByLabel("Možnosti").click();
  await doctor.page.locator(".actions-dropdown").getByText("Uhradiť").click();
  // Typing must wait until the focus is in the form, or the digits would go elsewhere.
  await doctor.page.waitForFunction(() => document.activeElement?.closest(".editor-page"));
  await doctor.type("0900111222");
  const choose = async (label: string) => {
    await doctor.press("Alt+Shift+a");
    await doctor.page.locator(".actions-dropdown").getByText(label, { exact: true }).click();
  };
  // The first attempt fails and is reported, yet the form stays open with the number typed, so the
  // same choice can be made again.
  practice.line.cut();
  await choose("Aktualizovať v karte pacienta");
  await row("Kontaktné údaje sa nezapísali").waitFor();
  practice.line.mend();
  await choose("Aktualizovať v karte pacienta");
  await row("Kontaktné údaje boli úspešne aktualizované").waitFor();
  const payments = () => heard().filter(([name]) => name === "UI_PAYMENT_REGISTER_CONTACT_ACTUALIZATION");
  // Asks the server, not the window, so it proves what was really stored.
  const telephone = async (id: string) => (await practice.call("GET", `/patients/${id}`)).telephone;
  expect(await telephone(other.id)).toBe("0900111222");
  expect(await telephone(open.id)).not.toBe("0900111222");
  await connected();
  // The key is pressed twice before the page has gone: the payment is registered once.
  await doctor.page.evaluate(() => {
    const key = { key: "Enter", code: "Enter", ctrlKey: true, bubbles: true, cancelable: true };
    // Both events are sent within one call, so the second comes before the page has had time to
    // close the form.
    for (const _ of [1, 2]) document.activeElement?.dispatchEvent(new KeyboardEvent("keydown", key));
  });
  await doctor.inEditor();
  await expect.poll(payments).toHaveLength(1);
  await doctor.press().pause(500);
  expect(payments()).toHaveLength(1);
});
