/*
 * Drives the client through a Playwright page to check what a template writes into a patient's
 * visit when it is called by its shortcut and "#", from the search line or by a key. The tests
 * share one practice, one window and one page, so a template stored by one test is still there for
 * later ones. Templates are put into the client's own store by evaluating code in the page, or
 * made from a past visit through the interface, while earlier visits are posted to the server.
 * Results are read as lines on the screen, or from the patient's record with state 0 once the
 * window has saved.
 */
import type { Page } from "playwright-core";
import { afterAll, expect, it } from "vitest";
import { addDuration, formatDateTime } from "../../../../lib/qzeditors/date-time.ts";
import type { SectionEntry } from "../../../../shared/types/record.ts";
import {
  content,
  type FieldDraft,
  r,
  type SectionDraft,
  section,
  vd,
  vv,
} from "../../../../test/builders.ts";
import { openPractice, type Practice, type PracticeWindow } from "../../../../test/practice.ts";
import { shareForTries } from "../../../../test/tries.ts";

let practice: Practice;
let window: PracticeWindow;
let page: Page;

/**
 * Builds one text section; its text may hold template expressions in double braces.
 */
const t = (text: string): SectionDraft => section("t", { t: text });
/**
 * The import path is resolved by the page and not by the test process, so the template lands in
 * the store that the client itself uses. JSON.stringify turns it into a literal inside the
 * evaluated source, which means that only plain JSON data survives the trip.
 */
const store = (template: object) =>
  page.evaluate(
    `import("/sagas/apis/templates.ts").then(({ default: all }) => all.put(${JSON.stringify(template)}))`,
  );
/**
 * Posts a past visit with state 1. The tests look for the visit being written by a falsy state, so
 * these records are never mistaken for it.
 */
const addRecord = (patientId: string, time: string, ...sections: SectionDraft[]) => {
  const owner = { ownerId: "A90001020@P90001020101", u: "doktor" };
  const record = { ...owner, time, type: "examination", state: 1, data: content(...sections) };
  return practice.call("POST", `/patients/${patientId}/hrs`, record);
};
/** The patients born from that year on, or before it. */
const bornSince = (year: number) =>
  practice.patients.filter((one) => Number(one.birthDate?.slice(0, 4)) >= year);
/**
 * A patient without a birth date is in neither list: Number(undefined) is NaN, and both
 * comparisons with NaN are false.
 */
const bornBefore = (year: number) =>
  practice.patients.filter((one) => Number(one.birthDate?.slice(0, 4)) < year);

// The templates control and dose are declared further down. They are read here only after the
// first awaits, when the module has been evaluated, so the order in the file does no harm. The
// returned function closes the practice.
shareForTries(async () => {
  practice = await openPractice();
  window = await practice.openWindow();
  page = window.page;
  await store(control);
  await store(dose);
  return () => practice.close();
});
// Faults gather over the whole run, so one that is raised in an earlier test fails here, at the
// end.
afterAll(() => expect(window.faults).toEqual([]));

/**
 * Puts the main features into one template: a number variable, a branch on age, another template
 * inserted by its title with a variable handed over, and sections fetched from earlier visits. For
 * a child the first branch gives "Dieťa" and the name, for an adult the part after {{:}} is taken.
 * The value "2,5" is declared as a number and therefore reaches the inserted text as 2.5.
 */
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
/**
 * Declares mg without a value, so the number in its text has to come from outside: from the vars
 * of the inserting section, or from the template's own vars when it is called alone.
 */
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
  // Gives the adult something for getSections('r') to find. The child gets no such record, and
  // only two lines are expected there.
  await addRecord(adult.id, "2024-05-06T08:00:00.000Z", vd("I10"), r("Paralen", "1-0-1"));

  await window.open(child.id);
  await window.type("kx#");
  await expect.poll(() => window.lines()).toEqual([`t: Dieťa ${child.firstName}`, "t: Dávka 2.5 mg"]);

  const slow = "**/terminology/codesystem/entities*";
  // Holds each matching request back for a second, which leaves time to change the patient while
  // the template is still being prepared.
  await page.route(slow, async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 1000));
    await route.continue();
  });
  await window.open(adult.id);
  await window.type("kx#").pause(300);
  await window.open(next.id);
  // The wait of 1500 ms outlasts the delay of 1000 ms, so a late result would have arrived by now.
  // The lines are then read once: a poll would pass on the first look, before anything late could
  // show.
  await window.press().pause(1500);
  expect(await window.lines()).toEqual(["t:"]);
  // The page is shared, so the delay would otherwise slow the rest of this test and those after
  // it.
  await page.unroute(slow);

  await window.open(adult.id);
  // One Backspace for each of the three characters of "kx#" that stayed in the adult's visit when
  // it was left. The vd line is expected along with the r line, although the template asks for 'r'
  // alone.
  await window.press("Backspace", "Backspace", "Backspace").type("kx#");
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
  // Takes a single digit, because the zero in front is fixed: "6" gives the text 06.05.2024 and
  // the value 2024-05-06T08:00:00.000Z.
  const date = (day: string): FieldDraft => [
    `0${day}.05.2024`,
    { propValue: `2024-05-0${day}T08:00:00.000Z` },
  ];
  const leave = section("pn", { id: "A000123", date: date("1"), vychadzky_datum: date("2") });
  await store({ _id: "pnx", title: "Neschopenka", data: content(leave) });
  const earlier = t("{{&lt; sessions|getSections('oc', 'pot')}}");
  // The dated section sits one level down, inside an inserted template, while the certificates
  // come from the patient's earlier visit. Both ways have to reach the same dating.
  const around = content(section("vlozit", { title: "Neschopenka" }), earlier);
  await store({ _id: "dx", title: "Doklady", shortcut: "dx", data: around });
  const { id } = bornBefore(1990)[4]!;
  const [vaccination, certificate] = [
    section("oc", { datum: date("6") }),
    section("pot", { datum: date("6") }),
  ];
  // Both sections carry 6 May. Afterwards pot must show today and oc must still show 06.05.2024,
  // so the result depends on the kind of section and not on the date it had.
  await addRecord(id, "2024-05-06T08:00:00.000Z", vaccination, certificate);
  await window.open(id);
  await window.type("dx#");
  const today = formatDateTime(new Date(), "DD.MM.YYYY");
  // arrayContaining ignores order and further lines, but each listed line must match in full. The
  // two different days of the pn section, 1 and 2 May, both become today.
  await expect
    .poll(() => window.lines())
    .toEqual(expect.arrayContaining([`pn: ${today}, ${today}`, "oc: 06.05.2024", `pot: ${today}`]));
});

it("gives a template its own variables also when it is found in the search line", async () => {
  // The new _id keeps the stored dose template from being replaced. There is no shortcut, so this
  // one is called by its title, and its own vars supply the 5 that dose leaves open.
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

it("has its words written over where the doctor has found something else, and keeps the hours that it names", async () => {
  const { id } = bornBefore(1990)[10]!;
  // Returns the filled fields of the last section of that kind in the open visit, as plain name
  // and value pairs. It waits for the save first, because it reads from the server. A kind that is
  // missing gives an empty object.
  const written = async (code: string) => {
    await window.saved();
    const { data } = (await practice.records(id)).find(({ state }) => !state)!;
    const values = Object.entries(data![code]?.at(-1)?.value ?? {});
    return Object.fromEntries(values.flatMap(([name, { value }]) => (value ? [[name, value]] : [])));
  };
  const heart = section("ekg", { rytmus: "sínusový", fr: "70", zaver: "v norme" });
  await store({ _id: "ekgx", title: "EKG", shortcut: "ekgx", data: content(heart) });
  const stay = section("pot", { od: "7:30", do: "13:00" });
  await store({ _id: "potx", title: "Stacionár", shortcut: "potx", data: content(stay) });

  await window.open(id);
  await window.type("ekgx#");
  await expect.poll(() => window.lines()).toEqual(["ekg: sínusový, 70, v norme"]);
  // The typing starts right after the template is written, without a click or a selection: each
  // Tab moves one field on, and what is typed replaces the template's value. The third field is
  // not typed into and keeps "v norme".
  await window.type("fibrilácia").press("Tab").type("110").press("Tab");
  expect(await written("ekg")).toEqual({ rytmus: "fibrilácia", fr: "110", zaver: "v norme" });

  await window.press("F1").type("potx#");
  const today = formatDateTime(new Date(), "DD.MM.YYYY");
  // The template names only the hours. Today's date is added beside them, and 7:30 and 13:00 stay
  // as they were written.
  await expect.poll(() => window.lines()).toContain(`pot: 7:30, 13:00, ${today}`);
  // These words must go into a text section and not over the hours, so pot and t are both checked
  // below.
  await window.type("Kontrola o tyzden.");
  expect(await written("pot")).toEqual({ od: "7:30", do: "13:00", datum: today });
  expect(await written("t")).toEqual({ t: "Kontrola o tyzden.<br>" });
});

it("offers a template to those for whom it is meant", async () => {
  // Same content as control, but with a condition on age. Only the condition can make the
  // difference between the two patients.
  await store({ ...control, _id: "sx", title: "Pre seniorov", shortcut: "sx", if: "(vek > 60)" });
  const offered = async ({ id }: { id: string }) => {
    await window.open(id);
    await window.press("F4");
    // control has no condition and is listed for everyone. Once it shows, the list is filled, and
    // only then does a missing "sx" mean something, since isVisible answers at once without
    // waiting.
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
  // Stores the same pressure twice: in a past visit with state 1, and in an open one with state 0
  // and the present time. The result is that of the second call, whose id is used to open the
  // visit.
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
  // The pressure stays 185/110 although the template brings 130/80. The text and the medicine,
  // which were not there before, are added.
  const written = [
    expect.stringMatching(/^zfp: 185, 110/),
    "t: Kontrola tlaku",
    expect.stringMatching(/^r: \[12345\] Paralen, 1-0-1/),
  ];
  await expect.poll(() => window.lines()).toEqual(written);

  const walk = page.getByTitle("Použitý vzor:");
  // Holds the pressure section alone. As that is already measured, calling it adds nothing and
  // leaves one empty text line behind.
  await store({ _id: "zx", title: "Len tlak", shortcut: "zx", data: content(checkup[0]!) });
  await window.press("F1").type("zx#");
  // toSpliced returns a copy, so written can be used again. Index 2 lies between the text and the
  // medicine: zfp, t, the empty t, r.
  await expect.poll(() => window.lines()).toEqual(written.toSpliced(2, 0, "t:"));
  // This key combination goes through the template step by step. The measured pressure is passed
  // over, and the empty text is the first place to be filled.
  await window.press("F4").listed().type("tx").press("Control+Alt+d");
  await expect.poll(() => window.lines()).toEqual(written.toSpliced(2, 0, "t: Kontrola tlaku"));
  await walk.waitFor();
  await window.open(next.id);
  await window.type("Kašeľ").press("Tab").pause(300);
  // If the walk were still running, Tab would bring the template's next section here. The pause
  // gives it time to do so before the single reading.
  expect(await window.lines()).toEqual(["t: Kašeľ", "t:"]);
  expect(await walk.count()).toBe(0);
  // Begins a second walk, this time to see it end when the same patient's history is opened
  // instead of another patient.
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
  // The newer record comes first: Astma from 2024, then Alergia from 2023.
  await expect.poll(() => window.lines()).toEqual(["oa: Astma", "oa: Alergia"]);
});

/** Ticks the visit of that day in the history, and leads to the new template's page. */
async function makeOf(day: string): Promise<void> {
  await page.locator(".history-header", { hasText: day }).getByRole("checkbox").check();
  // A locator is looked up only when it is used, so it can be defined before the keys below open
  // the menu.
  const make = page.locator(".speed-dial-actions-dropdown li", { hasText: "Vytvoriť vzor z dekurzu" });
  await window.press("Alt+Shift+A");
  await make.click();
  await page.locator("[name=title]").waitFor();
}

/** The template that is open can be called by that shortcut then. */
const name = async (title: string, shortcut: string) => {
  await page.locator("[name=title]").fill(title);
  await page.locator("[name=shortcut]").fill(shortcut);
  // Asks the page's own store until exactly one template answers to the shortcut. This shows that
  // the typed title and shortcut have been taken over before the caller leaves the page, and a
  // shortcut used twice would fail.
  const found = `import("/sagas/apis/templates.ts").then(({ default: all }) => all.getByShortcut("${shortcut}"))`;
  await expect.poll(() => page.evaluate(found)).toHaveLength(1);
};

it("is made of a visit without what belongs to its patient, and the next words are written behind it", async () => {
  const [first, next] = bornBefore(1990).slice(8) as [{ id: string }, { id: string }];
  // Adds expr only when one is given: spreading undefined adds no key. The referral's date thus
  // carries an expression and the appointment's time does not, and neither may reach the next
  // patient.
  const day = (expr?: string): FieldDraft => [
    "06.05.2026",
    { propValue: "2026-05-06T08:00:00.000Z", ...(expr && { expr }) },
  ];
  // The comment and the priority are properties of the section and not fields of it. They are
  // checked at the end through props, where only the type may be left.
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
  // The source visit had four sections, and each gives a line. Waiting for all of them keeps the
  // typing from starting in the middle of the insertion.
  await expect.poll(async () => (await window.lines()).length).toBe(4);
  // Goes straight to the keyboard, so the words land wherever the template has left the caret.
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

/** The texts of a stored visit, without empty ones. */
async function storedTexts(patientId: string): Promise<{ [code: string]: { [field: string]: string }[] }> {
  await window.saved();
  // Needs an open visit: without one, the destructuring throws. A visit that has no data yet gives
  // an empty object.
  const { data = {} } = (await practice.records(patientId)).find(({ state }) => !state)!;
  const texts = ({ value }: SectionEntry) =>
    Object.fromEntries(
      Object.entries(value).flatMap(([name, { value: text }]) => {
        // The editor leaves a line break at the end of a text. It is cut off before the check for
        // emptiness, so a field with nothing but a break counts as empty. A section without any
        // text stays in the list as {}.
        const plain = text.replace(/<br>$/, "");
        return plain ? [[name, plain]] : [];
      }),
    );
  return Object.fromEntries(
    Object.entries(data).flatMap(([code, list]) =>
      Array.isArray(list) ? [[code, (list as SectionEntry[]).map(texts)]] : [],
    ),
  );
}

it("brings the doctor's words of a visit to the next patient, and nothing that was found out about the first one", async () => {
  const [first, next] = bornBefore(1990).slice(10) as [{ id: string }, { id: string; gender?: string }];
  // The first patient's visit is given the opposite sex, so a copied value cannot pass by chance:
  // for a woman the source says Muž, and Žena must be stored.
  const isWoman = next.gender === "female";
  const since: FieldDraft = ["05.03.2011", { propValue: "2011-03-05T11:00:00.000Z" }];
  const smoker = (cigarettes: string, from: FieldDraft) =>
    section("ab", { fajciar: ["Áno", { propValue: 1 }], cigariet: cigarettes, fajciardlzka: from });
  // The next patient's own earlier findings. The allergy and the ten cigarettes since 2011 must
  // turn up in the new visit in place of the first patient's values.
  await addRecord(
    next.id,
    "2025-05-06T08:00:00.000Z",
    section("aa", { text: "PENICILÍN: opuch tváre" }),
    smoker("10", since),
  );
  // Mixes the doctor's words with findings, often within one section: of echog the conclusion may
  // be carried over but not the EF of 45, and of the health card the occupation but not the
  // number.
  await addRecord(
    first.id,
    "2026-05-07T08:00:00.000Z",
    section("aa", { text: "Neguje." }),
    smoker("40", ["01.01.1999", { propValue: "1999-01-01T11:00:00.000Z" }]),
    section("zfp", { sys: "130", diast: "80" }),
    section("holter", { c_sys: "131" }),
    section("echog", { EF: "45", zaver: "Dobrá funkcia ĽK" }),
    section("b-lv", { lab: "AlphaLAB" }),
    section("lv", { id: ["[S-GLU] Glukóza", { id: "S-GLU" }], value: "7,1" }),
    section("ko", { meno: "Jana Malá", tel: "0900 123 456" }),
    section("t-zdravotny-preukaz", { op: "EA123456", druh_prace: "kuchár" }),
    section("t-stratifikacia-cmp", {
      pohlavie: isWoman ? ["Muž", { propValue: 0 }] : ["Žena", { propValue: 1 }],
      diabet: ["áno", { propValue: 1 }],
      pocet: "1",
    }),
    t("Srdce bez šelestu"),
    vd("I10"),
    vv("62"),
  );
  await window.open(first.id, "history");
  await makeOf("07.05.26");
  await name("Prehliadka", "preh");
  await window.press("F7");
  await page.locator(".page-stack").waitFor();

  await window.open(next.id);
  await window.type("preh#");
  await expect.poll(async () => (await window.lines()).length).toBeGreaterThan(5);
  const written = await storedTexts(next.id);
  // toMatchObject lets further fields pass, so {} for zfp and holter proves only that one such
  // section exists. That their values are gone is shown by the search through the whole text
  // below.
  expect(written).toMatchObject({
    aa: [{ text: "PENICILÍN: opuch tváre" }],
    ab: [{ fajciar: "Áno", cigariet: "10", fajciardlzka: "05.03.2011" }],
    zfp: [{}],
    holter: [{}],
    echog: [{ zaver: "Dobrá funkcia ĽK" }],
    "t-zdravotny-preukaz": [{ druh_prace: "kuchár" }],
    "t-stratifikacia-cmp": [{ pohlavie: isWoman ? "Žena" : "Muž", diabet: "nie" }],
    t: [{ t: "Srdce bez šelestu" }],
    vd: [{ id: "[I10] Primárna artériová hypertenzia" }],
    vv: [{ id: "[62] Cielené vyšetrenie" }],
  });
  expect(JSON.stringify(written)).not.toMatch(/Neguje|130|131|45|7,1|AlphaLAB|Malá|EA123456|1999/);

  // Once more in the same visit, and again when its doctor has written what holds today.
  const again = async (times: number) => {
    await window.press("Control+End", "Control+Enter").type("preh#");
    await expect.poll(async () => (await storedTexts(next.id))["vd"]?.length).toBe(times);
    return (await storedTexts(next.id))["aa"]?.[0]?.["text"];
  };
  expect(await again(2)).toBe("PENICILÍN: opuch tváre");
  await page.locator('.session section[data-type="aa"] [data-name="text"]').click();
  await window.press("End").type(", vyvrátené");
  // What was added in this visit takes precedence over the earlier record and is not overwritten
  // by the third call.
  expect(await again(3)).toBe("PENICILÍN: opuch tváre, vyvrátené");

  await practice.endVisits(window, next);
  await window.open(next.id);
  await window.press("F4").listed().type("preh").press("Control+Alt+d");
  // In a new visit the walk writes only its first section, and the allergy reads as in the 2025
  // record, without the words added above.
  await expect.poll(() => window.lines()).toEqual(["aa: PENICILÍN: opuch tváre"]);
});

it("takes its summary and kind along when it is taken back, but not what the doctor has written himself", async () => {
  const [patient, next] = bornBefore(1990).slice(12) as [{ id: string }, { id: string }];
  const vaccination = { title: "Očkovanie", type: "medication", summary: "Očkovanie proti chrípke" };
  await store({ ...vaccination, _id: "ockx", shortcut: "ockx", data: content(t("Očkovaný")) });
  await store({ _id: "diax", title: "DM", shortcut: "diax", summary: "Diabetes", data: content(t("Cukor")) });
  const summary = page.locator(".session").getByLabel("Zhrnutie");
  const type = page.locator(".session").getByRole("button", { name: /Typ záznamu/ });
  // Summary, kind and lines together, so that one comparison shows whether they change as one. The
  // kind is what follows the last colon and space in the button's label.
  const shown = async () => [
    await summary.inputValue(),
    (await type.getAttribute("aria-label"))?.replace(/.*: /, ""),
    ...(await window.lines()),
  ];
  await window.open(patient.id);
  // The kind before any template is called, kept to compare with after the undo.
  const [, ordinary] = await shown();
  await window.type("ockx#");
  const vaccinated = ["Očkovanie proti chrípke", "medikácia", "t: Očkovaný"];
  await expect.poll(shown).toEqual(vaccinated);
  // One undo takes back the text, the summary and the kind in a single step, and one redo brings
  // all three again.
  await window.press("Control+z");
  await expect.poll(shown).toEqual(["", ordinary, "t: ockx#"]);
  await window.press("Control+Shift+z");
  await expect.poll(shown).toEqual(vaccinated);
  await window.press("Control+z").pause(100);
  await window.press("Backspace", "Backspace", "Backspace", "Backspace", "Backspace").type("diax#");
  // This template has a summary but no type, so the kind stays the ordinary one.
  await expect.poll(shown).toEqual(["Diabetes", ordinary, "t: Cukor"]);
  await window.saved();
  const [record] = (await practice.records(patient.id)).filter(({ state }) => !state);
  expect(record).toMatchObject({ summary: "Diabetes" });

  await window.open(next.id);
  await window.type("ockx#");
  await expect.poll(shown).toEqual(vaccinated);
  await summary.fill("Očkovanie rodiny");
  // Moves the focus from the summary back to the text, so that the undo applies to the template
  // and not to the words just filled in.
  await page.locator(".session .dekurz [data-name]").first().click();
  await window.press("Control+z");
  // The kind goes back, but the summary no longer holds the template's words and is therefore left
  // alone.
  await expect.poll(shown).toEqual(["Očkovanie rodiny", ordinary, "t: ockx#"]);
});

it("works out for each visit what was written on its page: days from today, and numbers", async () => {
  const { id } = bornBefore(1990)[14]!;
  await window.dispatch("sagaNavigateTo", { route: "template", params: { id: "new" } });
  await page.locator("[name=title]").fill("Kontrola o štvrťrok");
  await page.locator("[name=shortcut]").fill("stv");
  const text = page.locator(".document-form .dekurz");
  await text.locator("[data-name]").first().click();
  // "o 3 mesiace" is entered on the template's page, but the date must be counted from the day of
  // the visit.
  await window.type("k.").press("Escape", "Tab").type("o 3 mesiace").press("Tab").pause(100);
  await window
    .press("Control+End", "Control+Enter")
    .type("zfp.")
    .type("={{ p.vek > 20 ? 120 : 90 }}")
    .press("Tab");
  await window.type("80").press("Tab").pause(100);
  // In floating point 1.1 * 3 is 3.3000000000000003; the visit must show 3.3.
  await window.press("Control+End", "Control+Enter").type("{{ 1.1 * 3 }} mg");
  await window.press("F7");
  await page.locator(".page-stack").waitFor();

  await window.open(id);
  await window.type("stv#");
  await expect.poll(async () => (await window.lines()).length).toBeGreaterThan(2);
  const inThreeMonths = formatDateTime(addDuration(new Date(), { months: 3 }), "DD.MM.YYYY");
  expect(await storedTexts(id)).toMatchObject({
    k: [{ after: inThreeMonths }],
    zfp: [{ sys: "120", diast: "80" }],
    t: [{}, { t: "3.3 mg" }],
  });
  // The visit holds finished values: 120 for a patient over 20, and no field that still carries
  // its expression.
  expect(await page.locator(".session [data-expr]").count()).toBe(0);
});

it("is made of an invoice with the invoice's own sections, and numbers the next one by today's pattern", async () => {
  const [{ id }, next] = bornBefore(1990).slice(15) as [{ id: string }, { id: string }];
  // The source invoice carries its own number pattern, FA-{RR}-{N}. The number proposed for the
  // next invoice must have another form, 20 and six digits, so the stored pattern may not be
  // carried over.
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
  // Leaves out the first letter, so that the label matches whether it is written with a capital or
  // not.
  expect(await page.getByRole("button", { name: /Typ záznamu/ }).getAttribute("aria-label")).toContain(
    "oklad",
  );
  const sections = page.locator(".record-text section");
  // Exactly two sections, in the order of the invoice: an empty text section beside them would
  // fail the comparison.
  await expect
    .poll(() => sections.allTextContents())
    .toEqual([/0308/, /Potvrdenie/].map((text) => expect.stringMatching(text)));
  await name("Faktúra za potvrdenie", "fpot");

  await window.open(next.id);
  // The first call is made in an ordinary visit and only brings the message to change the kind.
  // The shortcut is typed again after the kind has been changed.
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
  // The function runs in the page, where window is the browser's global object and not the
  // PracticeWindow of this file.
  const sessionId = await page.evaluate(() => window.ui["sessionDataModel"].id);
  const stored = await practice.call("GET", `/patients/${next.id}/hrs/${sessionId}`);
  expect(stored.data.doklad[0].value.cs.value).toMatch(/^20\d{6}$/);
});
