import type { Page } from "playwright-core";
import { afterAll, expect, it } from "vitest";
import { formatDateTime } from "../../../../lib/qzeditors/date-time.ts";
import { content, type FieldDraft, r, type SectionDraft, section, vd } from "../../../../test/builders.ts";
import { openPractice, type Practice, type PracticeWindow } from "../../../../test/practice.ts";
import { shareForTries } from "../../../../test/tries.ts";

let practice: Practice;
let window: PracticeWindow;
let page: Page;

const t = (text: string): SectionDraft => section("t", { t: text });
const store = (template: object) =>
  page.evaluate(
    `import("/sagas/apis/templates.ts").then(({ default: all }) => all.put(${JSON.stringify(template)}))`,
  );
const addRecord = (patientId: string, time: string, ...sections: SectionDraft[]) => {
  const owner = { ownerId: "A90001020@P90001020101", u: "doktor" };
  const record = { ...owner, time, type: "examination", state: 1, data: content(...sections) };
  return practice.call("POST", `/patients/${patientId}/hrs`, record);
};
/** The patients born from that year on, or before it. */
const bornSince = (year: number) =>
  practice.patients.filter((one) => Number(one.birthDate?.slice(0, 4)) >= year);
const bornBefore = (year: number) =>
  practice.patients.filter((one) => Number(one.birthDate?.slice(0, 4)) < year);

shareForTries(async () => {
  practice = await openPractice();
  window = await practice.openWindow();
  page = window.page;
  await store(control);
  await store(dose);
  return () => practice.close();
});
afterAll(() => expect(window.faults).toEqual([]));

const control = {
  _id: "kx",
  title: "Kontrola",
  shortcut: "kx",
  data: content(
    section("premenna", { name: "mg", type: ["číslo", { propValue: "number" }], value: "2,5" }),
    t("{{? vek &lt; 18}}"),
    t("Dieťa {{ p.meno }}"),
    t("{{:}}"),
    t("Dospelý {{ p.meno }}"),
    t("{{?}}"),
    section("vlozit", { title: "Dávka", vars: "mg" }),
    t("{{&lt; sessions|getSections('r')}}"),
  ),
};
const dose = {
  _id: "davka",
  title: "Dávka",
  data: content(
    section("premenna", { name: "mg", type: ["text", { propValue: "text" }] }),
    t("Dávka {{ var.mg }} mg"),
  ),
};

it("gives each patient a visit of his own, also when the next one comes while it is prepared", async () => {
  const child = bornSince(2015)[0]!;
  const [adult, next] = bornBefore(1990) as [(typeof practice.patients)[0], (typeof practice.patients)[0]];
  await addRecord(adult.id, "2024-05-06T08:00:00.000Z", vd("I10"), r("Paralen", "1-0-1"));

  await window.open(child.id);
  await window.type("kx#");
  await expect.poll(() => window.lines()).toEqual([`t: Dieťa ${child.firstName}`, "t: Dávka 2.5 mg"]);

  const slow = "**/terminology/codesystem/entities*";
  await page.route(slow, async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 1000));
    await route.continue();
  });
  await window.open(adult.id);
  await window.type("kx#").pause(300);
  await window.open(next.id);
  await window.press().pause(1500);
  expect(await window.lines()).toEqual(["t:"]);
  await page.unroute(slow);

  await window.open(adult.id);
  await window.press("Delete", "Delete", "Delete").type("kx#");
  await expect
    .poll(() => window.lines())
    .toEqual([
      `t: Dospelý ${adult.firstName}`,
      "t: Dávka 2.5 mg",
      expect.stringMatching(/^vd: \[I10\]/),
      expect.stringMatching(/^r: \[12345\] Paralen, 1-0-1/),
    ]);
});

it("dates a template within another and earlier certificates anew, and leaves a vaccination its day", async () => {
  const date = (day: string): FieldDraft => [
    `0${day}.05.2024`,
    { propValue: `2024-05-0${day}T08:00:00.000Z` },
  ];
  const leave = section("pn", { id: "A000123", date: date("1"), vychadzky_datum: date("2") });
  await store({ _id: "pnx", title: "Neschopenka", data: content(leave) });
  const earlier = t("{{&lt; sessions|getSections('oc', 'pot')}}");
  const around = content(section("vlozit", { title: "Neschopenka" }), earlier);
  await store({ _id: "dx", title: "Doklady", shortcut: "dx", data: around });
  const { id } = bornBefore(1990)[4]!;
  const [vaccination, certificate] = [
    section("oc", { datum: date("6") }),
    section("pot", { datum: date("6") }),
  ];
  await addRecord(id, "2024-05-06T08:00:00.000Z", vaccination, certificate);
  await window.open(id);
  await window.type("dx#");
  const today = formatDateTime(new Date(), "DD.MM.YYYY");
  await expect
    .poll(() => window.lines())
    .toEqual(expect.arrayContaining([`pn: ${today}, ${today}`, "oc: 06.05.2024", `pot: ${today}`]));
});

it("gives a template its own variables also when it is found in the search line", async () => {
  await store({ ...dose, _id: "piata", title: "Piata dávka", vars: { mg: "5" } });
  await window.open(bornBefore(1990)[3]!.id);
  await window.press("F4");
  await page.locator(".editor-dropdown", { hasText: "hľadanie vzoru" }).waitFor();
  // While a new text waits, Enter only searches for it.
  await window.press("Enter").found().type("Piata").found();
  await page.locator(".search-results").getByText("Piata dávka").waitFor();
  await window.press("Enter");
  await expect.poll(() => window.lines()).toEqual(["t: Dávka 5 mg"]);
});

it("offers a template to those for whom it is meant", async () => {
  await store({ ...control, _id: "sx", title: "Pre seniorov", shortcut: "sx", if: "(vek > 60)" });
  const offered = async ({ id }: { id: string }) => {
    await window.open(id);
    await window.press("F4");
    await page.locator(".editor-dropdown", { hasText: "kx: Kontrola" }).waitFor();
    const isOffered = await page.getByText("sx: Pre seniorov").isVisible();
    await window.press("Escape");
    return isOffered;
  };
  expect(await offered(bornBefore(1950)[0]!)).toBe(true);
  expect(await offered(bornSince(2015)[0]!)).toBe(false);
});

it("leaves what was measured today, in the line of the template and in its walk, which ends with the record", async () => {
  const [patient, next] = bornBefore(1990).slice(6) as [{ id: string }, { id: string }];
  const checkup = [section("zfp", { sys: "130", diast: "80" }), t("Kontrola tlaku"), r("Paralen", "1-0-1")];
  await store({ _id: "tx", title: "Tlak", shortcut: "tx", data: content(...checkup) });
  const measured = async (pressure: { [field: string]: string }) => {
    // As in the visit before: still measured today.
    await addRecord(patient.id, "2026-05-06T08:00:00.000Z", section("zfp", pressure));
    const record = { ownerId: "A90001020@P90001020101", u: "doktor", type: "examination", state: 0 };
    const data = content(section("zfp", pressure));
    return practice.call("POST", `/patients/${patient.id}/hrs`, { ...record, time: new Date(), data });
  };
  const { id: sessionId } = await measured({ sys: "185", diast: "110" });
  await window.open(patient.id, "session", { sessionId });
  await window.press("Control+End", "Control+Enter").type("tx#");
  const written = [
    expect.stringMatching(/^zfp: 185, 110/),
    "t: Kontrola tlaku",
    expect.stringMatching(/^r: \[12345\] Paralen, 1-0-1/),
  ];
  await expect.poll(() => window.lines()).toEqual(written);

  const walk = page.getByTitle("Použitý vzor:");
  await store({ _id: "zx", title: "Len tlak", shortcut: "zx", data: content(checkup[0]!) });
  await window.press("F1").type("zx#");
  await expect.poll(() => window.lines()).toEqual(written.toSpliced(2, 0, "t:"));
  await window.press("F4").listed().type("tx").press("Control+Alt+d");
  await expect.poll(() => window.lines()).toEqual(written.toSpliced(2, 0, "t: Kontrola tlaku"));
  await walk.waitFor();
  await window.open(next.id);
  await window.type("Kašeľ").press("Tab").pause(300);
  expect(await window.lines()).toEqual(["t: Kašeľ", "t:"]);
  expect(await walk.count()).toBe(0);
  await window.press("F1", "F4").listed().type("tx").press("Control+Alt+d");
  await walk.waitFor();
  await window.open(next.id, "history");
  await expect.poll(() => walk.count()).toBe(0);
});

it("brings the sections of a kind from the patient's other records by one key", async () => {
  const patient = bornBefore(1990)[2]!;
  await addRecord(patient.id, "2024-05-06T08:00:00.000Z", section("oa", { text: "Astma" }));
  await addRecord(patient.id, "2023-05-06T08:00:00.000Z", section("oa", { text: "Alergia" }));
  await window.open(patient.id);
  await window.press("Control+Space").type("oa").press("Control+Alt+Shift+Space");
  await expect.poll(() => window.lines()).toEqual(["oa: Astma", "oa: Alergia"]);
});

/** Ticks the visit of that day in the history, and leads to the new template's page. */
async function makeOf(day: string): Promise<void> {
  await page.locator(".history-header", { hasText: day }).getByRole("checkbox").check();
  const make = page.locator(".speed-dial-actions-dropdown li", { hasText: "Vytvoriť vzor z dekurzu" });
  await window.press("Alt+Shift+A");
  await make.click();
  await page.locator("[name=title]").waitFor();
}

/** The template that is open can be called by that shortcut then. */
const name = async (title: string, shortcut: string) => {
  await page.locator("[name=title]").fill(title);
  await page.locator("[name=shortcut]").fill(shortcut);
  const found = `import("/sagas/apis/templates.ts").then(({ default: all }) => all.getByShortcut("${shortcut}"))`;
  await expect.poll(() => page.evaluate(found)).toHaveLength(1);
};

it("is made of a visit without what belongs to its patient, and the next words are written behind it", async () => {
  const [first, next] = bornBefore(1990).slice(8) as [{ id: string }, { id: string }];
  const day = (expr?: string): FieldDraft => [
    "06.05.2026",
    { propValue: "2026-05-06T08:00:00.000Z", ...(expr && { expr }) },
  ];
  const remark = section("oa", { text: "Astma" }, { comment: "dlhuje za výpis", priority: 2 });
  const referral = section("od", {
    reason: ["na základe odoslania lekárom", { propValue: "O" }],
    datum: day("=v"),
  });
  const appointment = section("obj", { text: "kontrola", time: day() });
  await addRecord(first.id, "2026-05-06T08:00:00.000Z", vd("I10"), referral, appointment, remark);
  await window.open(first.id, "history");
  await makeOf("06.05.26");
  await name("Z dekurzu", "zdek");

  await window.open(next.id);
  await window.type("zdek#");
  await expect.poll(async () => (await window.lines()).length).toBe(4);
  await page.keyboard.type("Kontrola o tyzden.", { delay: 60 });
  await window.saved();
  const { data } = (await practice.records(next.id)).find(({ state }) => !state)!;
  const fields = (code: string) =>
    Object.fromEntries(
      Object.entries(data![code]![0]!.value).flatMap(([name, { value }]) => (value ? [[name, value]] : [])),
    );
  expect(fields("t")).toEqual({ t: "Kontrola o tyzden.<br>" });
  expect(fields("od")).toEqual({ reason: "na základe odoslania lekárom" });
  expect(fields("obj")).not.toHaveProperty("time");
  expect(data!["oa"]![0]!.props).toEqual({ type: "oa" });
});

it("is made of an invoice with the invoice's own sections, and numbers the next one by today's pattern", async () => {
  const [{ id }, next] = bornBefore(1990).slice(10) as [{ id: string }, { id: string }];
  const head = section("doklad", {
    typ: ["Faktúry", { propValue: "fa0" }],
    cs: ["FA-26-1", { propName: "fa0", propPattern: "FA-{RR}-{N}" }],
    ks: "0308",
  });
  const invoice = content(head, section("riadok", { text: "Potvrdenie" }));
  const record = { ownerId: "A90001020@P90001020101", u: "doktor", state: 1, data: invoice };
  const time = "2026-05-06T08:00:00.000Z";
  await practice.call("POST", `/patients/${id}/hrs`, { ...record, time, type: "accounting-document" });
  await window.open(id, "history");
  await makeOf("06.05.26");
  expect(await page.getByRole("button", { name: /Typ záznamu/ }).getAttribute("aria-label")).toContain(
    "oklad",
  );
  const sections = page.locator(".record-text section");
  await expect
    .poll(() => sections.allTextContents())
    .toEqual([/0308/, /Potvrdenie/].map((text) => expect.stringMatching(text)));
  await name("Faktúra za potvrdenie", "fpot");

  await window.open(next.id);
  await window.type("fpot#");
  await page.locator(".messages").getByText("Najprv zmeňte typ záznamu").waitFor();
  await page.getByRole("button", { name: "Typ záznamu" }).click();
  await page.locator(".actions-dropdown").getByText("účtovný doklad").click();
  await window.press("Escape").inEditor().type("fpot#");
  await expect.poll(() => window.lines()).toContainEqual(expect.stringContaining("Potvrdenie"));
  await page.locator(".session [data-name=cs]").click();
  await window.press("Control+Space");
  const proposal = page.getByRole("dialog").getByLabel("Výsledné číslo");
  await expect.poll(() => proposal.inputValue()).toMatch(/^20\d{6}$/);
  await window.press("Control+Enter").inEditor();
  await window.saved();
  const sessionId = await page.evaluate(() => window.ui["sessionDataModel"].id);
  const stored = await practice.call("GET", `/patients/${next.id}/hrs/${sessionId}`);
  expect(stored.data.doklad[0].value.cs.value).toMatch(/^20\d{6}$/);
});
