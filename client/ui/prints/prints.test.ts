/*
 * Checks the prints below the level of the browser: when an entry is offered, how a search picks
 * and orders the entries, and which options, copies, offsets and data a page is given. Where
 * settings matter, a small object with getConfigJson takes the place of the configurator, so each
 * case states its saved values in full. Where a server is needed, a fake one answers from a table
 * and keeps the requests, so that tests can also tell what was asked or not asked. The search
 * tests replace environment.reportPages, which is shared, and put it back when they are done.
 */
import { afterAll, beforeAll, describe, expect, it, vi } from "vitest";
import { hr, patient, r, section, td } from "../../../test/builders.ts";
import { FakeDataServer } from "../../../test/fake-data-server.ts";
import { Workflows } from "../../../test/workflows.ts";
import { reportPages } from "../../reports/pages.config.ts";
import { environment } from "../libs/environment.ts";
import { configureEndpoint } from "../sagas/apis/endpoint.ts";
import templates from "../sagas/apis/templates.ts";
import type { PrintDefinition } from "./definition.ts";
import { fetchDoctors } from "./doctors.ts";
import prints, { listOfPrints } from "./index.ts";
import { chosenPatient } from "./list-options.ts";
import { takeOffsets } from "./print-configurator.ts";
import { resolvePrinterProfile } from "./run/profile.ts";
import { searchPrints } from "./run/search.ts";
import { copiesCount, SavedSettings } from "./saved-settings.ts";
import { printAmbulantnaKniha } from "./visit-list.ts";

/**
 * Entries without a payload or without a page add nothing, since flatMap drops the empty arrays.
 */
const pages = listOfPrints.flatMap(({ payloadSlim }) => payloadSlim?.src ?? []);

describe("the list", () => {
  it("has each title once, as settings are stored under it, and an entry for each page that is built", () => {
    // The number has to grow with the list. An added print whose title is already taken would
    // leave the set as it was.
    expect(new Set(listOfPrints.map(({ title }) => title)).size).toBe(73);
    // These two are printed by the monthly closing.
    const ofClosing = ["davka-soc-poist", "doklady"];
    // One direction only: each built page needs an entry or a place in the closing, while an entry
    // may name a page that is not built yet.
    expect([...pages, ...ofClosing]).toEqual(expect.arrayContaining([...reportPages]));
  });

  // The services are those enabled in the doctor's own config, and billTo is the patient's
  // insurer; some prints depend on both.
  const insured = (billTo: string, ...services: string[]) => ({
    u: { identity: { config: Object.fromEntries(services.map((name) => [name, { enable: 1 }])) } },
    p: patient({ billTo }),
  });
  const proposal = (id: string) => section("z-navrh", { id });
  const noRecord = "je nutné otvoriť dekurz";
  // The answer false offers the print, a text withholds it and says why, and true withholds it
  // without a reason. One proposal with the id "5" leaves nothing to register, but an empty id
  // beside it makes the print available again.
  it.each<[string, object, string | boolean]>([
    ["Recept", {}, noRecord],
    ["Recept", { s: hr(section("r-ml")) }, false],
    ["Recept", { s: hr(td("I10")) }, "dekurz neobsahuje žiadny recept"],
    ["Potvrdenie", { s: { data: { pot: [] } } }, false],
    ["Informovaný súhlas - jednoduchý", {}, noRecord],
    ["Informovaný súhlas - jednoduchý", { s: hr() }, false],
    ["Návrh na zaradenie do dispenzárnej starostlivosti", { s: hr() }, "dekurz neobsahuje sekciu td"],
    [
      "Návrh na zaradenie do dispenzárnej starostlivosti",
      { s: hr(td("I10"), td("E11", { dispenzarizacia: ["nie", { propValue: 0 }] })) },
      "žiadna td neobsahuje dispenzarizaciu",
    ],
    [
      "Návrh na zaradenie do dispenzárnej starostlivosti",
      { s: hr(td("I10", { dispenzarizacia: ["áno", { propValue: 1 }] })) },
      false,
    ],
    ["Žiadanka RTG,USG,..", { s: hr(section("z-rtg")) }, false],
    ["Žiadanka na CT vyšetrenie", { s: hr(section("z-rtg")) }, "dekurz neobsahuje sekciu z-ct-vysetrenie"],
    ["Dôvera - Elektronická pobočka", insured("25", "blo"), false],
    ["DôveraPomáha", insured("25", "blo"), true],
    ["DôveraPomáha", insured("24"), true],
    ["DôveraPomáha", insured("2400", "blo"), false],
    [
      "Dôvera - Evidovanie návrhu ZS",
      { ...insured("24", "blo"), s: hr(proposal("5")) },
      "dekurz obsahuje len navrhy s vyplneným evid. číslom od ZP",
    ],
    ["Dôvera - Evidovanie návrhu ZS", { ...insured("24", "blo"), s: hr(proposal("5"), proposal("")) }, false],
    ["Lieková karta, Prehľad interakcií (služby ZP - VšZP, Dôvera)", insured("2521", "vszp"), false],
    ["Lieková karta, Prehľad interakcií (služby ZP - VšZP, Dôvera)", insured("27", "union"), true],
    ["eZdravie - Zoznam predpísaných liekov", insured("2700", "union"), false],
    ["eZdravie - Zoznam predpísaných liekov", { p: { billTo: "25" } }, "pacient nie je znamy"],
    ["eVyšetrenie - opis môjho záznamu", { s: hr() }, "vybraný dekurz nie je uzavretý"],
    ["eVyšetrenie - opis môjho záznamu", { s: { ...hr(), state: 1 } }, "eZdravie install ID nie je známy"],
    ["Odoslaná faktúra", {}, "je nutné otvoriť záznam histórie"],
    ["Odoslaná faktúra", { s: hr() }, "záznam musí byť typu doklad"],
    ["Odoslaná faktúra", { s: { ...hr(), type: "accounting-document" } }, false],
  ])("offers %s to %j: %s", (title, data, answer) => {
    const print = listOfPrints.find((entry) => entry.title === title);
    // A title that is not in the list gives undefined, which is none of the answers, so a misspelt
    // one fails too.
    expect(print?.isDisabled?.(data)).toBe(answer);
  });
});

describe("a search", () => {
  const workflows = new Workflows();
  const built = environment.reportPages;
  // Gives the name, followed by the reason where there is one, as in "Recept: je nutné otvoriť
  // dekurz".
  const find = (...words: string[]) =>
    prints
      .search({ words } as never)
      .items.map(({ displayName, displaySubtitle }) =>
        [displayName, displaySubtitle].filter(Boolean).join(": "),
      );

  beforeAll(async () => {
    await workflows.start();
  });
  afterAll(async () => {
    environment.reportPages = built;
    await workflows.stop();
  });

  it("lists what can be printed; with a star also the rest, and why not", () => {
    // Counts the pages of all entries as built, so the result does not depend on what the build
    // holds at the moment.
    environment.reportPages = pages;
    const withoutRecord = [
      "Prehľad zdravotnej starostlivosti",
      "Ambulantná kniha - tlač/export",
      "Sumárne prehľady ambulancie (.xlsx)",
      "Zoznam pacientov - tlač/export",
      "Uzatvorenie mesiaca",
      "Posuň číselný rad",
      "Kalendár - Objednávky na deň",
      "Prehliadať tabuľkové dáta",
    ];
    expect(find()).toEqual(withoutRecord);
    // Eight entries need no record, and the ninth is the first of those that are listed only with
    // the star.
    expect(find("*").slice(0, 9)).toEqual([...withoutRecord, "Recept: je nutné otvoriť dekurz"]);
    expect(find("*")).not.toContain("Maintenance");
    // The words are alternatives, not conditions: each brings its own entry. Capitals and accents
    // make no difference.
    expect(find("ZOZNAM", "kalendar")).toEqual([withoutRecord[3], withoutRecord[6]]);
    // The star may stand between the words and does not lift the filter: of the withheld entries
    // only the one that matches is added.
    expect(find("ambul", "*", "umrtna")).toEqual([
      ...withoutRecord.slice(1, 3),
      "Úmrtná správa: je nutné otvoriť dekurz",
    ]);
  });

  it("begins with the paper whose name was typed", () => {
    // Reduced to a title and an action, no entry can be withheld, so the order alone is tested.
    const all = listOfPrints.map(({ title }) => ({ title, executeReport: () => {} }));
    const first = (typed: string) =>
      searchPrints(all, { words: typed.toLowerCase().split(" ") }).items[0]?.displayName;
    expect(first("žiadanka na ct")).toBe("Žiadanka na CT vyšetrenie");
    expect(first("žiadanka o mr")).toBe("Žiadanka o vyšetrenie magnetickou rezonanciou (MR)");
    // All words of "Výmenný list" stand in "Výmenný list - poukaz", too, which comes first in the list.
    for (const { title } of listOfPrints) expect(first(title)).toBe(title);
  });

  it("leaves out sections that are named by their codes or by the doctor's shortcuts", async () => {
    vi.spyOn(templates, "getByTitle").mockResolvedValue([]);
    const value = { print: [{ value: { hideSekcie: { value: "PN, usg.,, r. " } } }] };
    const item = { _getConfigurator: () => ({ getConfigJson: async () => ({ value }) }) };
    const finding = listOfPrints.find(({ payloadSlim }) => payloadSlim?.src === "nalez");
    const data = await finding?.payloadSlim?.mergeDataOnExecFn?.(item as never, {});
    // The typed list loses its spaces, full stops, capitals and the empty item between the two
    // commas. The shortcut usg stays and also brings the code of its section, so three items typed
    // become four.
    expect(data).toMatchObject({ hideSekcie: "pn,usg,z-ultrazvukove-vysetrenie,r", copiesCount: 1 });
  });

  // A number with a unit, zero, a negative one and a decimal comma: each must be refused, not read
  // as far as it goes.
  it.each(["14 dní", "0", "-3", "1,5"])("calculates no month that is payable in %j days", async (days) => {
    const { requests } = workflows.server;
    // The server is shared with the other tests, so only the requests added from here on count.
    const before = requests.length;
    const epoch = { month: { value: "február", props: { propValue: "2026/02" } } };
    const sent = { value: "05.03.2026", props: { propValue: "2026-03-05T00:00:00.000Z" } };
    const opts = { datumOdoslania: sent, dniSplatnosti: { value: days } };
    const value = { epoch: [{ value: epoch }], opts: [{ value: opts }] };
    const item = { _getConfigurator: () => ({ getConfigJson: async () => ({ value }) }) };
    const closing = listOfPrints.find(({ title }) => title === "Uzatvorenie mesiaca");
    const running = closing?.payloadSlim?.mergeDataOnExecFn?.(item as never, {});
    await expect(running).rejects.toThrow(`"${days}" nie je počet dní splatnosti`);
    // The days are checked before anything is asked of the server, so a refused closing has set
    // nothing going there.
    expect(requests).toHaveLength(before);
  });

  it("asks once for the doctors who recommended something; without them the paper is printed all the same", async () => {
    const { answers, requests } = workflows.server;
    const doctors = { lekar: { "A1/P1": { displayName: "MUDr. Lipa" } } };
    answers.set("GET terminology/codesystem/entities", doctors);
    const by = (id: string, idPzs?: string) =>
      r("Paralen", "", { recommendedBy: ["MUDr.", { id, ...(idPzs && { idPzs }) }] });
    // Of the four, two share one doctor, one names nobody and one gives a doctor without a
    // workplace. That leaves a single request for two: lekar/A1/P1 and lekar/A2.
    const prescriptions = hr(by("A1", "P1"), r("Ibalgin"), by("A2"), by("A1", "P1"));
    expect(await fetchDoctors(prescriptions)).toEqual(doctors);
    const asked = requests.filter(({ path }) => path.startsWith("terminology")).map(({ path }) => path);
    expect(asked.map(decodeURIComponent)).toEqual([
      "terminology/codesystem/entities?entity[]=lekar/A1/P1&entity[]=lekar/A2",
    ]);
    workflows.server.areReadsCut = true;
    // The failed request gives an empty object and no error, so the paper can go on without the
    // names.
    expect(await fetchDoctors(prescriptions)).toEqual({});
    workflows.server.areReadsCut = false;
  });

  it("offers no print whose page is still to come", () => {
    // With a single page built, other entries that need one stay away even with the star, which
    // otherwise lists what is withheld.
    environment.reportPages = ["potvrdenie"];
    expect(find("potvrdenie", "*")).toEqual(["Potvrdenie: je nutné otvoriť dekurz"]);
  });
});

it.each([
  ["no profile at all", null, null, false],
  [
    "an empty one, saved along with the options",
    { profileId: "", printerId: "", x: null, y: null },
    null,
    false,
  ],
  [
    "its printer alone, which leaves the page its margins",
    { printerId: "HP", x: null },
    null,
    { printerId: "HP" },
  ],
  ["offsets as typed", { printerId: "HP", x: "3", y: null }, null, { printerId: "HP", x: 3, y: 0 }],
  ["a stored profile by name", { profileId: "A", x: 9 }, "B", { printerId: "a", x: 1, y: 2 }],
  [
    "its own values where that name is gone",
    { profileId: "C", x: 9, y: 1 },
    "B",
    { profileId: "C", x: 9, y: 1 },
  ],
  ["its own before the active one", { x: 9, y: 0 }, "B", { x: 9, y: 0 }],
  ["the active one", null, "B", { printerId: "b", x: 0, y: 0 }],
  ["nothing when the active one is not stored for it", null, "C", false],
])("a print takes %s", (_, own, active, profile) => {
  // A stored profile named by the print comes first, so A gives 1 and 2 despite the 9 saved beside
  // it. If the name is gone, as with C, the print's own values count. The active profile has its
  // turn only when the print has none, and an unknown one gives false.
  const stored = { A: { printerId: "a", x: 1, y: 2 }, B: { printerId: "b", x: 0, y: 0 } };
  expect(resolvePrinterProfile(own as never, stored, active)).toEqual(profile);
});

it.each<[string, "never set up" | "as its form opens", object]>([
  ["Recept", "never set up", { autoprint: 0, pzshide: 0, m: {} }],
  ["Žiadanka - Medirex", "never set up", { offsetTopBarcode: 0, offsetLeftBarcode: 0, horizontalBarcode: 0 }],
  ["Sprievodný list k ultrazvukovému / USG / sono vyšetreniu", "never set up", { version: 1, background: 0 }],
  [
    "Sprievodný list k ultrazvukovému / USG / sono vyšetreniu",
    "as its form opens",
    { version: "1", background: "1" },
  ],
  ["Výmenný list - poukaz", "never set up", { igaz: 0, background: 0, isPoukaz: true }],
  [
    "Príkaz na dopravu osoby zo zdravotných dôvodov",
    "never set up",
    { igaz: 0, horizontal: 0, copiesCount: 1 },
  ],
  ["Príkaz na dopravu osoby zo zdravotných dôvodov", "as its form opens", { igaz: "0", copiesCount: 1 }],
  ["Návrh na kúpeľnu starostlivosť", "as its form opens", { autoprint: "", copiesCount: 1 }],
])("gives the page of %s, %s, its options", async (title, state, options) => {
  const { setup, payloadSlim } = listOfPrints.find((entry) => entry.title === title) as PrintDefinition;
  // Null stands for settings never saved, where the fallbacks in the code count, mostly numbers.
  // The form's own defaults are texts, which is why version is 1 in one case and "1" in the other.
  const value = state === "never set up" ? null : setup?.editorDef(title).value;
  const item = { _getConfigurator: () => ({ getConfigJson: async () => ({ value }) }) };
  expect(await payloadSlim?.mergeDataOnExecFn?.(item as never, { s: hr() })).toMatchObject(options);
});

it("makes a printer profile of the offsets that older versions kept among the options", () => {
  const old = (left: string, top: string) => {
    const offsets = { offsetLeft: { value: left }, offsetTop: { value: top } };
    const value = { print: [{ value: { ...offsets, copies: { value: "2" } } }] } as never;
    // The value is returned too, because takeOffsets removes the offsets from the very object it
    // is given.
    return [takeOffsets(value, "Recept"), value] as const;
  };
  const [profile, rest] = old("0", "5");
  // One offset other than zero is enough for a profile; the "0" beside it becomes the number 0.
  expect(profile).toEqual({ printId: "Recept", profileId: null, x: 0, y: 5 });
  expect(rest).toEqual({ print: [{ value: { copies: { value: "2" } } }] });
  // "0" and an empty text both count as zero, and a profile that moves nothing is not made.
  expect(old("0", "")[0]).toBeNull();
});

it("reads saved options, with a fallback for those that were never saved", () => {
  const saved = {
    print: [{ value: { copies: { value: "3" }, x: { value: "x", props: { propValue: 1 } } } }],
  };
  const settings = new SavedSettings(saved as never);
  // The field x has a text and a propValue: shown gives the text "x", chosen gives 1. The field
  // igaz was never saved, so the fallback 0 comes back.
  expect([settings.shown("x"), settings.chosen("x"), settings.chosen("igaz", 0)]).toEqual(["x", 1, 0]);
  expect(copiesCount(settings)).toBe(3);
  expect(copiesCount(new SavedSettings(null))).toBe(1);
});

it.each([
  ["0", ["open"]],
  [1, ["open", "cancelled"]],
  [null, ["open", "cancelled"]],
])("lists of the answered visits those of the state %j", async (hrState, listed) => {
  const server = new FakeDataServer();
  configureEndpoint({ server: await server.start() });
  // Asked for open ones, the server answers all that are not closed.
  server.answers.set("GET hrs/query", [
    { _id: "open", state: 0 },
    { _id: "cancelled", state: 2 },
  ]);
  const days = { examinedFrom: "2026-03-11", examinedUntil: "2026-03-12" };
  const options = { ...days, billTo: null, patientId: null, hrState, filterSections: [], show: [] };
  const list = await printAmbulantnaKniha(options);
  // Both visits are in the answer each time, so it is the list that leaves out the cancelled one,
  // and only for the state "0". With 1 or null the answer is passed on as it came.
  expect(list && list.hrs.map(({ _id }) => _id)).toEqual(listed);
  await server.stop();
});

it("finds the patient of a list however his code is typed", async () => {
  const server = new FakeDataServer();
  configureEndpoint({ server: await server.start() });
  server.answers.set("GET patients", [{ id: "p1" }]);
  // Typed in small letters, with a space inside and one at the end. The server must be asked for
  // AAB123-CZ: the spaces go, the letters become capitals and the hyphen stays.
  const typed = { filter: [{ value: { patientId: { value: "aab 123-cz " } } }] };
  expect(await chosenPatient(new SavedSettings(typed as never))).toBe("p1");
  // The & closes the code, so a space left at its end would be noticed.
  expect(decodeURIComponent(server.requests[0]?.path ?? "")).toContain("[code]=AAB123-CZ&");
  await server.stop();
});
