/*
 * Works through the forms of templates and masks as a user does, mostly by keyboard, and compares
 * the outcome with what the store holds. A test usually puts a template into the store, opens its
 * form by route, changes something and leaves with F7 or F8. The heading of the next screen tells
 * that the form has been left, and then the stored template is read back. Writing to the store
 * while a form is open plays another window. One practice and one window serve all tests.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, it } from "vitest";
import { content, r, type SectionDraft, section, vd } from "../../../../test/builders.ts";
import { openPractice, type Practice, type PracticeWindow } from "../../../../test/practice.ts";

let practice: Practice;
let window: PracticeWindow;
let page: Page;

beforeAll(async () => {
  practice = await openPractice();
  window = await practice.openWindow();
  page = window.page;
});
// Closing comes first, so that faults which turn up during it are counted, and a failed check does
// not leave the practice open.
afterAll(async () => {
  await practice.close();
  expect(window.faults).toEqual([]);
});

const t = (text: string): SectionDraft => section("t", { t: text });
/**
 * Runs `script` in the page, on the store module that is served there; within it `store` is that
 * module, not the helper below. Ids and titles are pasted in as source text, so they must not
 * contain a double quote.
 */
const call = (store: "templates" | "masks", script: string) =>
  page.evaluate(`import("/sagas/apis/${store}.ts").then(({ default: store }) => ${script})`) as Promise<
    // biome-ignore lint/suspicious/noExplicitAny: whatever is stored
    any
  >;
/** As another window does it. */
const store = (template: object) => call("templates", `store.put(${JSON.stringify(template)})`);
const stored = (id: string) => call("templates", `store.getById("${id}")`);
/**
 * Undefined when no template has the title, which is how a test proves a deletion.
 */
const withTitle = async (title: string) => (await call("templates", `store.getByTitle("${title}")`))[0]?.doc;
/**
 * Resolves when the focus is inside the form. Keys pressed earlier would go to whatever had the
 * focus before.
 */
const open = async (route: string, id: string) => {
  await window.dispatch("sagaNavigateTo", { route, params: { id } });
  await page.locator(".document-form:visible").waitFor();
  await page.waitForFunction(() => document.activeElement?.closest(".document-form"));
};
/**
 * The tests press F7 or F8 and wait here before they read the store, so that leaving the form is
 * finished.
 */
const isOn = (title: string) => page.locator(".top-bar h1").getByText(title, { exact: true }).waitFor();
const dialog = () => page.getByRole("dialog");
/**
 * The values are markup: a "<" reads as "&lt;", and one line break is taken off each. Without a
 * section `t` the result is undefined.
 */
const texts = ({ data }: { data: { t?: { value: { t: { value: string } } }[] } }) =>
  data.t?.map(({ value }) => value.t.value.replace("<br>", ""));

it("keeps a new template that is written by keyboard alone, with the condition under which it is offered", async () => {
  await window.press("Alt+h").type("@vzor Opar").press("Control+Shift+Insert").pause(300);
  await window.press("ArrowDown", "Enter");
  // The title came with the command, so writing goes on at the shortcut.
  await page.waitForFunction(() => document.activeElement?.getAttribute("name") === "shortcut");
  // Variables are split at the bars and trimmed: "b = 2" gives b with "2", and "d=x=y" keeps "x",
  // the part up to the second equals sign. The blank tag between two bars is dropped.
  await window.type("op").press("Tab", "Tab").type("a=1|b = 2|c|d=x=y").press("Tab").type("koža| |deti");
  // The condition is written as a line of the content. It ends up in `if` as "(vek < 15)" and also
  // stays in the text.
  await window.press("Tab").type("{{?? vek < 15 }}").press("Control+Insert").type("Opar ustupuje.");
  await window.press("F8");
  await isOn("Kalendár");
  const template = await withTitle("Opar");
  expect(template).toMatchObject({
    shortcut: "op",
    vars: { a: "1", b: "2", d: "x" },
    tags: ["koža", "deti"],
    if: "(vek < 15)",
  });
  expect(texts(template)).toEqual(["{{?? vek &lt; 15 }}", "Opar ustupuje."]);
});

it("changes in a stored template only what was changed, also beside another window", async () => {
  // Holds what the form could not write back by itself: from "x=y" in its field it would read just
  // "x", as the test before shows, and the last section is of no kind used elsewhere here.
  const old = {
    _id: "starý",
    title: "Starý",
    vars: { a: "x=y" },
    data: {
      ...content(t("prvá"), t("druhá"), t("tretia")),
      zaniknutá: [{ id: 7, order: 3, props: {}, value: {} }],
    },
  };
  await store(old);
  await open("template", "starý");
  // Moving about changes nothing, so leaving must not save.
  await window.press("ArrowDown", "ArrowUp", "F8");
  await isOn("Kalendár");
  const { _rev, ...untouched } = await stored("starý");
  // The revision begins with its count of writes: still 1 after the form was opened and left.
  expect([_rev[0], untouched]).toEqual(["1", old]);

  await open("template", "starý");
  await window.press("End").type("!").pause(100);
  const [first, second] = old.data["t"]!;
  const rewritten = { ...first!, value: { t: { ...first!.value["t"]!, value: "Naša prvá" } } };
  // The stored template is spread first, so its current `_rev` goes along and this counts as the
  // next revision. It rewrites the first text, drops the third and adds a summary while the form
  // holds an unsaved "!".
  await store({
    ...(await stored("starý")),
    summary: "inde",
    data: { ...old.data, t: [rewritten, second] },
  });
  await window.press("F7");
  await isOn("Čakáreň");
  const both = await stored("starý");
  // Both changes meet in one text: "prvá!" from here and "Naša prvá" from there give "Naša prvá!".
  // The third text stays dropped, although the open form still had it.
  expect(texts(both)).toEqual(["Naša prvá!", "druhá"]);
  expect(both).toMatchObject({ summary: "inde", vars: old.vars, data: { zaniknutá: old.data.zaniknutá } });
  await page.getByText("Vzor medzitým upravili aj inde.").waitFor();
});

it("asks before a template without a title is dropped, and stays where it was", async () => {
  await open("template", "new");
  // Five tabs lead from the title, which stays empty, to the content.
  await window.press("Tab", "Tab", "Tab", "Tab", "Tab").type("Dlhý text").press("F8");
  await dialog().getByText("Vzor nemá titul").waitFor();
  // Enter takes the answer that has the focus, which is to stay; further down, Tab moves to the
  // other one, which leaves.
  await window.press("Enter");
  await dialog().waitFor({ state: "detached" });
  await isOn("Vzory");
  expect(page.url()).toContain("#/template/new");
  await page.waitForFunction(() => document.activeElement?.getAttribute("name") === "title");
  await window.press("F8");
  await dialog().waitFor();
  await window.press("Tab", "Enter");
  await isOn("Kalendár");
  // With nothing written there is nothing to lose, so no question comes.
  await open("template", "new");
  await window.press("F8");
  await isOn("Kalendár");
});

const inMenu = (label: string) => page.locator(".speed-dial-actions-dropdown li", { hasText: label });
const choose = async (label: string) => {
  await window.press("Alt+Shift+A");
  await inMenu(label).click();
};

it("copies, exports and deletes what is shown, and begins anew when it is gone", async () => {
  await store({
    _id: "vzorový",
    title: "Vzorový",
    shortcut: "vz",
    summary: "Zhrnutie",
    data: content(t("text")),
  });
  await open("template", "vzorový");
  // After a reload the form has to find its template again from the address.
  await page.reload();
  await window.shown();
  await page.locator("[name=title]").waitFor();
  expect(await page.locator("[name=title]").inputValue()).toBe("Vzorový");

  await choose("Kopírovať");
  // The copy puts the focus into the title; typing before that would miss it.
  await page.waitForFunction(() => (document.activeElement as HTMLInputElement)?.name === "title");
  expect(await page.locator(".document-form").getByLabel("Zhrnutie").inputValue()).toBe("Zhrnutie");
  // The original already has the shortcut "vz". The form says so but does not forbid it: the copy
  // is stored with it.
  await window.type("Kópia").press("Tab").type("vz");
  await page.getByText("Skratka už je používaná.").waitFor();
  await window.press("F8");
  await isOn("Kalendár");
  const copy = await withTitle("Kópia");
  expect([copy.shortcut, texts(copy)]).toEqual(["vz", ["text"]]);

  await open("template", copy._id);
  // An empty title is not kept, not even when the export is asked for: the store still has "Kópia"
  // after it.
  await page.locator("[name=title]").fill("");
  await choose("Exportovať");
  await dialog().getByText("Export vzoru").waitFor();
  await window.press("Escape");
  expect((await stored(copy._id)).title).toBe("Kópia");
  await page.locator("[name=title]").fill("Kópia");
  await choose("Zmazať");
  await dialog().getByText("Ste si istý").waitFor();
  await window.press("Tab", "Enter");
  // The empty title shows that a new form has begun. Leaving it must not bring the deleted
  // template back, which the last line checks.
  await expect.poll(() => page.locator("[name=title]").inputValue()).toBe("");
  await window.press("F8");
  await isOn("Kalendár");
  expect(await withTitle("Kópia")).toBeUndefined();
});

it("leaves a shared template as its collection has it, but for what concerns its use here", async () => {
  const data = content(t("Viróza"), t("s teplotou"), r("Paralen", "1-0-1"), vd("J06"));
  // What differs from the template of one's own below is `source`, and with it the content must
  // withstand every attempt that follows.
  const shared = { _id: "spoločný", title: "Viróza", shortcut: "vi", source: "demo/vzory", data };
  await store(shared);
  await store({ _id: "vlastný", title: "Vlastný", data: content(t("moje"), vd("I10")) });
  const into = (words: string) => page.locator(".document-form:visible .dekurz").getByText(words).click();
  const leave = async () => {
    await window.press("F7");
    await isOn("Čakáreň");
  };
  await open("template", "vlastný");
  await into("moje");
  // Pressed twice, Control+a takes in the whole content: at the end of this test Delete then
  // leaves nothing but the newly typed text.
  await window.press("Control+a", "Control+a", "Control+c");
  await leave();
  // Tried once from a line of text and once from a medicine, as these are different kinds of
  // sections.
  for (const words of ["s teplotou", "1-0-1"]) {
    await open("template", "spoločný");
    await into(words);
    await window.type("a hlien");
    // Pasting, joining or splitting lines, and deleting everything, each after a fresh click into
    // the content.
    for (const keys of [["Control+v"], ["End", "Backspace", "Enter"], ["Control+a", "Control+a", "Delete"]]) {
      await into(words);
      await window.press(...keys);
    }
    await leave();
    expect(await stored("spoločný")).toMatchObject(shared);
  }
  // The shortcut concerns the use here, so it may change: "vi" becomes "vir" while the rest stays
  // equal.
  await open("template", "spoločný");
  await page.getByLabel("Skratka").click();
  await window.press("End").type("r");
  await leave();
  expect(await stored("spoločný")).toMatchObject({ ...shared, shortcut: "vir" });
  // The same keys do change a template of one's own, so the content above was held back and not
  // just missed by the keys.
  await open("template", "vlastný");
  await into("moje");
  await window.press("Control+a", "Control+a", "Delete").type("nové");
  await leave();
  expect(texts(await stored("vlastný"))).toEqual(["nové"]);
});

it("asks before other sections replace the content, and tells when somebody else has deleted all of it", async () => {
  await store({ _id: "druhý", title: "Druhý", type: "check", data: content(t("text")) });
  await open("template", "druhý");
  const change = async (type: string) => {
    await page.getByRole("button", { name: /Typ záznamu/ }).click();
    await page.locator(".actions-dropdown li", { hasText: type }).click();
  };
  // The first change of type goes through without a question; the second would replace the
  // content, so it asks.
  await change("vyšetrenie");
  await page.getByRole("button", { name: "Typ záznamu: vyšetrenie" }).waitFor();
  await change("účtovný doklad");
  await dialog().getByText("vymaže jeho aktuálny obsah").waitFor();
  await window.press("Enter");
  await page.getByRole("button", { name: "Typ záznamu: účtovný doklad" }).waitFor();
  // Removed while its form is open with an unsaved change, so saving on the way out has to fail.
  // The user is told, and can still leave.
  await call("templates", 'store.remove("druhý")');
  await window.press("F7");
  await dialog().getByText("Vzor sa nepodarilo uložiť.").waitFor();
  await window.press("Tab", "Enter");
  await isOn("Čakáreň");
});

it("shows the history through a mask, saved, loaded in the wizard, and back after a restart", async () => {
  const [patient] = practice.patients;
  const time = "2026-05-06T08:00:00.000Z";
  const record = { ownerId: "A90001020@P90001020101", time, type: "examination", state: 1 };
  const data = content(vd("I10"), r("Paralen", "1-0-1"), section("o", { o: "Nález" }));
  await practice.call("POST", `/patients/${patient!.id}/hrs`, { ...record, data });
  // Types of the sections that are displayed in the entry of that day. `offsetParent` is null for
  // an element hidden by style, so those fall out; while the entry is missing the list is empty.
  const visible = () =>
    page.evaluate((day) => {
      const entry = [...document.querySelectorAll(".history-entry")].find((one) =>
        one.textContent?.includes(day),
      );
      const sections = entry?.querySelectorAll<HTMLElement>(".preview-record section") ?? [];
      return [...sections].filter((one) => one.offsetParent).map((one) => one.dataset["type"]);
    }, "06.05.26");

  await window.open(patient!.id, "history");
  await window.press("Alt+h").type("@maska Len lieky").press("Control+Shift+Insert").pause(300);
  await window.press("ArrowDown", "Enter");
  await isOn("Masky");
  await page.waitForFunction(() => document.activeElement?.getAttribute("name") === "description");
  await page.locator('section[data-type="r"] [data-name="hide"]').click();
  await window.press("Space");
  // Hiding "*" covers all sections, and "r" named beside it becomes the exception: of "vd", "r"
  // and "o" just "r" is left.
  await page.locator('section[data-type="*"] [data-name="hide"]').click();
  await window.press("Space", "F8");
  await isOn("Kalendár");

  await window.press("Alt+Shift+F");
  await isOn("Editor");
  await window.press("Alt+Shift+A").pause(200);
  await window.press("ArrowDown", "ArrowDown", "Enter");
  await page.locator(".search-results").getByText("Len lieky").waitFor();
  await window.press("Enter").pause(300);
  await window.press("Control+Enter");
  await isOn("Pacient");
  await expect.poll(visible).toEqual(["r"]);
  expect(await page.locator(".mask-panel [name=hide]").inputValue()).toBe("*,r");

  // A restart shows the record in full again; the mask is not applied until Alt+f calls it back.
  await window.reload();
  await window.open(patient!.id, "history");
  await expect.poll(visible).toEqual(["vd", "r", "o"]);
  await window.press("Alt+f");
  await expect.poll(visible).toEqual(["r"]);
});

it("keeps what is written when the tab is closed, and fields that another window has changed meanwhile", async () => {
  await store({ _id: "otvorený", title: "Otvorený", data: content(t("prvá")) });
  // Installed before the form opens, so that the form's timers run on this clock and ten seconds
  // pass at once.
  await page.clock.install();
  await open("template", "otvorený");
  await window.press("End").type("x");
  await page.clock.runFor(10_000);
  // The form is still open: the text is stored by the passing of time, without leaving.
  await expect.poll(async () => texts(await stored("otvorený"))).toEqual(["prváx"]);
  // Just the title changes elsewhere. The next save has to bring it into the form and keep the
  // typed letters, and typing must go on where it was, which gives "prváxyz".
  await store({ ...(await stored("otvorený")), title: "Premenovaný" });
  await window.type("y");
  await page.clock.runFor(10_000);
  await expect.poll(() => page.locator("[name=title]").inputValue()).toBe("Premenovaný");
  await window.type("z");
  await page.clock.runFor(10_000);
  await expect.poll(async () => texts(await stored("otvorený"))).toEqual(["prváxyz"]);
  // The window outlives this test, so time must flow again.
  await page.clock.resume();
});
