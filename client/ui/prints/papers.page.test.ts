/*
 * Writes visits as a doctor would, mostly by keyboard, prints them and checks the text, barcodes
 * or sheets that come out. All tests share one practice and one doctor's window, so each opens its
 * own patient first and closes its reports. `take` picks a search result; `choose` uses it to fill
 * a section, and `print` to open a report window. Instead of a printer, `printed` collects the
 * sheets together with the questions asked in between, and `refused` selects the question that is
 * answered with no.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { afterAll, expect, it } from "vitest";
import { startStandIn } from "../../../demo/services/start.ts";
import { openPractice, type Practice, type PracticeWindow } from "../../../test/practice.ts";
import { scannedCodes, toPdf } from "../../../test/report-window.ts";
import { shareForTries } from "../../../test/tries.ts";

let practice: Practice;
let doctor: PracticeWindow;
/** What reached the printer, sheet by sheet, and what the doctor was asked in between. */
const printed: string[] = [];
/**
 * A part of the question to dismiss. While it is empty, every dialog is accepted.
 */
let refused = "";

shareForTries(async () => {
  // The test of prescriptions leaves this set, so a setup that runs again has to begin with all
  // questions accepted.
  refused = "";
  const folder = mkdtempSync(join(tmpdir(), "olva-insurers-"));
  const insurers = await startStandIn("poistovne", folder);
  const { plugins } = insurers.settings["hxplugins"] as { plugins: { [key: string]: object } };
  practice = await openPractice({ plugins: { "vszp-predpis": plugins["vszp-predpis"] ?? {} } });
  doctor = await practice.openWindow("doktor", async (page) => {
    const context = page.context();
    // Set on the context and not on the page, because the reports open in windows of their own,
    // which need it as well.
    await context.exposeFunction("toPrinter", (text: string) => void printed.push(text));
    // An init script runs before the scripts of each new page, so a report that prints by itself
    // already finds the replacement.
    await context.addInitScript(() => {
      window.print = () => {
        // Sheets marked `__no_print` are left out. One call of `print` adds one entry, however
        // many sheets it has: they are joined by " | " and all white space within them is removed,
        // which is why the patterns below have none.
        const sheets = document.querySelectorAll(".sheet:not(.__no_print)");
        const texts = Array.from(sheets, (sheet) => sheet.textContent.replace(/\s+/g, ""));
        void (window as unknown as { toPrinter(text: string): void }).toPrinter(texts.join(" | "));
      };
    });
    // Once a listener is set, Playwright leaves the dialog to it, and the page stands still until
    // it is answered. The question is noted first, with "? " before it, so its place among the
    // printed sheets can be checked.
    context.on("page", (report) =>
      report.on("dialog", async (dialog) => {
        printed.push(`? ${dialog.message()}`);
        await (refused && dialog.message().includes(refused) ? dialog.dismiss() : dialog.accept());
      }),
    );
  });
  return async () => {
    await practice.close();
    await insurers.stop();
    rmSync(folder, { recursive: true });
  };
});
afterAll(() => expect(doctor.faults).toEqual([]));

const patientCalled = (name: string) => practice.patients.find(({ lastName }) => lastName === name)?.id ?? "";
/** Types into the search line, and takes the first row once that is the one. */
async function take(words: string, row: string): Promise<void> {
  // Enter takes whatever row is first. Without waiting for the expected one, a row left from a
  // shorter search text could be taken.
  await doctor.type(words).found();
  await doctor.page.locator(".result:first-child", { hasText: row }).waitFor();
  await doctor.press("Enter");
}
/**
 * For "vd" and "I10" it presses F1, types "vd." to start the section, then searches for "I10". It
 * ends in the editor, so that the next call can press F1 again.
 */
const choose = async (section: string, words: string, row: string) => {
  await doctor.press("F1").type(`${section}.`).found();
  await take(words, row);
  await doctor.inEditor();
};
/** The report window that opens for it. */
async function print(words: string, title: string): Promise<Page> {
  const report = await doctor.windowAfter(async () => {
    await doctor.press("Control+p");
    await take(words, title);
  });
  // The window exists before its content does; text read earlier could be empty.
  await report.locator(".sheet").first().waitFor();
  return report;
}

it("writes and prints prescriptions by keyboard alone, each kind on its own paper", async () => {
  await doctor.open(patientCalled("Breza"));
  await choose("vd", "I10", "I10");
  await choose("r", "morfilip", "MORFILIP");
  await choose("r", "vitakapky", "VITAKAPKY");
  // The list is emptied in place, so the counts below begin from zero. The caller closes the
  // window, as the printing is still going on when this returns.
  const printAll = async () => {
    printed.length = 0;
    const report = await print("recept", "Recept");
    await report.keyboard.press("Control+p");
    return report;
  };
  const blue = expect.stringContaining("? Vložte recepty s modrým pruhom");
  // There is no "|" on either side, so it matches one sheet alone. The diagnosis I10 and the code
  // 0006 run together because the spaces are gone.
  const ordinary = expect.stringMatching(/^[^|]*I100006VITAKAPKYD3[^|]*$/);
  const report = await printAll();
  // Three entries: the ordinary sheet, the question about the paper, and the controlled drug,
  // whose three sheets come from one call of `print`.
  await expect.poll(() => printed.length).toBe(3);
  expect(printed).toEqual([ordinary, blue, expect.stringMatching(/^([^|]*I100005MORFILIP[^|]*\|?){3}$/)]);
  await report.close();

  // Refusing the paper with the blue stripe must keep the controlled drug from being printed,
  // while the ordinary sheet is already out.
  refused = "modrým";
  const other = await printAll();
  await expect.poll(() => printed.length).toBeGreaterThan(1);
  // A print that must not happen cannot be polled for, so it gets half a second in which it could
  // still appear.
  await other.waitForTimeout(500);
  expect(printed).toEqual([ordinary, blue]);
});

it("gives the patient all papers of a visit that the insurer has answered", async () => {
  const id = patientCalled("Klenová");
  await doctor.open(id);
  // Gives the user in this window an installation number, which the voucher's number contains:
  // 02700, then 90001, then eleven digits.
  await doctor.page.evaluate(`import("/reducers/current-user.ts").then(({ cuUpdated, selCurrentUser }) => {
    const user = { ...selCurrentUser(ui.Store.instance.getState()), ispzsInstallId: "90001" };
    ui.Store.instance.dispatch(cuUpdated({ user }));
  })`);
  // Each drug also gets its dosage, and Tab leaves the field so that the next F1 starts a new
  // section.
  const prescribe = async (section: string, words: string, row: string) => {
    await choose(section, words, row);
    await doctor.type("1-0-0").press("Tab");
  };
  await choose("vd", "M17", "M17");
  await prescribe("r", "vitakapky", "VITAKAPKY");
  await prescribe("r", "ramikor", "RAMIKOR");
  // Goes back from the editor's end to a field of the last prescription and picks Vrbová there,
  // which makes RAMIKOR the recommended drug among those checked below.
  await doctor.press("Tab", "Tab", "Tab", "F2").found();
  await take("vrbova", "Vrbová");
  await prescribe("r-p", "aspivita", "ASPIVITA");
  await prescribe("r", "morfilip", "MORFILIP");
  await choose("pp", "obvaz", "Obväz");
  await doctor.press("F1").type("vl.Prosim o vysetrenie").press("F1").type("pn.A1");
  // Its own diagnosis stays empty.
  await doctor.press("F1", "F2").listed().type("rtg").press("Enter").found();
  await doctor.press("Escape").inEditor().press("Tab").type("Hrudnik");

  // Runs of white space become one space, so the patterns need not know how the paper breaks its
  // lines.
  const textOf = async (words: string, title: string) => {
    const report = await print(words, title);
    const text = (await report.locator("body").innerText()).replace(/\s+/g, " ");
    await report.close();
    return text;
  };
  // The number has to be the last thing on the paper. If it is not there, the result is undefined,
  // which the first expectation after it catches.
  const voucherNumber = async () =>
    /eZdravie ID: (0270090001\d{11})$/.exec(await textOf("vymenny", "Výmenný list - poukaz"))?.[1];
  const number = await voucherNumber();
  expect(number).toBeDefined();
  // Two more saves after the number was given: the voucher may already be in the patient's hand,
  // so neither they nor the closing may change it.
  for (const text of ["Este", " nieco"]) {
    await doctor.press("F1").type(text);
    await doctor.saved();
  }

  await doctor.press("F6");
  await doctor.page.getByText("Kontrola dekurzu").waitFor();
  await doctor.press("Enter");
  // State 1 marks the closed visit, and the section "pp" tells it from other records of the
  // patient.
  const closed = async () =>
    (await practice.records(id)).find(({ data, state }) => state === 1 && data?.["pp"]);
  // Enter only starts the closing. The barcodes are read from the stored record, so it has to be
  // there first.
  await expect.poll(closed).toBeDefined();
  await doctor.page.locator(".history").first().waitFor();
  await doctor.settled();
  expect(await voucherNumber()).toBe(number);

  const { data = {} } = (await closed()) ?? {};
  const barcodes = (code: string) => data[code]?.map(({ value }) => value["barcode"]?.value);
  // Reads the codes from the finished PDF, one list for each page, so an empty list means a page
  // without any code.
  const scanned = async (words: string, title: string) => {
    const report = await print(words, title);
    const codes = scannedCodes(await toPdf(report));
    await report.close();
    return codes;
  };
  // In the order in which they were written: VITAKAPKY, RAMIKOR, MORFILIP. ASPIVITA was written
  // under "r-p" and is not among them.
  const [ordinary, recommended, controlled] = barcodes("r") ?? [];
  expect(await scanned("recept", "Recept")).toEqual(
    // The recommended drug with its back side, the one that the patient pays, and three blue stripes
    [recommended, "", ordinary, "", controlled, controlled, controlled].map((code) => (code ? [code] : [])),
  );
  // One page, with the codes of all its items in a single list.
  expect(await scanned("pomocka", "Lekársky poukaz")).toEqual([barcodes("pp")]);
  // M17 was searched for, and M17.9 is the diagnosis that reaches the paper.
  expect(await textOf("docasnej", "Potvrdenie o dočasnej PN")).toContain("M17.9");
  // The request's own diagnosis was left empty, so the one of the visit has to stand in for it.
  expect(await textOf("rtg", "Sprievodný list k RTG")).toMatch(/diagnóza: M17.9 .*vyšetrená: Hrudnik/);
  // Eight windows, each in its own time
}, 300_000);

it("prints the one of two requests whose name was typed", async () => {
  // A new visit is forced, so that only the requests written below are in it.
  await doctor.open(patientCalled("Slivka"), "session", { forcePrepareNewSession: true });
  // All three are in the visit at once; with a single request, a wrong choice between similar
  // names could not show.
  for (const section of ["vysetrenie ct", "rezonancie", "vymenny"]) {
    await doctor.press("F1", "F2").listed().type(section).press("Enter").inEditor().press("Escape");
  }
  for (const [words, title, heading] of [
    ["žiadanka na ct", "Žiadanka na CT vyšetrenie", /CT/],
    ["žiadanka o vyšetrenie mr", "Žiadanka o vyšetrenie magnetickou rezonanciou (MR)", /magnetick/i],
  ] as const) {
    const report = await print(words, title);
    expect(await report.innerText("body")).toMatch(heading);
    await report.close();
  }
  // Without a look at the list
  for (const [words, heading] of [
    ["vysetrenie mr", /magnetick/i],
    ["vymenny list", /eZdravie ID/],
  ] as const) {
    // Enter follows the typing at once, without waiting for the results. What counts is the typed
    // text, not the row that happened to be first.
    const report = await doctor.windowAfter(() => doctor.press("Control+p").type(words).press("Enter"));
    await report.locator(".sheet").first().waitFor();
    expect(await report.innerText("body")).toMatch(heading);
    await report.close();
  }
});

it("prints the older visit on which the history's cursor was left", async () => {
  const { id = "", code } = practice.patients.find(({ lastName }) => lastName === "Topoľ") ?? {};
  // `day` is taken off in minutes, so visit 1 is the newest and visit 3 the oldest, three minutes
  // ago.
  for (const day of [1, 2, 3]) {
    const t = {
      id: 1,
      order: 0,
      props: { type: "t" },
      value: { t: { value: `Návšteva ${day}`, props: {} } },
    };
    const visit = {
      type: "examination",
      time: new Date(Date.now() - day * 60_000),
      state: 1,
      data: { t: [t] },
    };
    // Each visit is awaited before the next, so they are stored one after another.
    await practice.call("POST", "/hrs/byPatientCode", { patientCode: code, data: visit });
  }
  await doctor.open(id);
  // Today's visit has a text of its own, so a print that loses the history's cursor shows as
  // "Dnesna".
  await doctor.type("Dnesna");
  await doctor.press("Alt+k", "Alt+h").pause(1000).press("ArrowDown", "ArrowDown");
  // Covers the list of the same name from above and gives the first visit text found on the paper:
  // "Návšteva 2", "Dnesna" or undefined.
  const printed = async () => {
    const report = await print("celý dekurz", "Opis - Tlač celý dekurz");
    const text = await report.innerText("body");
    await report.close();
    return /Návšteva \d|Dnesna/.exec(text)?.[0];
  };
  expect(await printed()).toBe("Návšteva 2");
  // Opens the print's options and leaves them by Escape. The focus has to return to the same
  // header, and the next print to the same visit.
  await doctor
    .press("Control+p")
    .type("celý dekurz")
    .found()
    .press("Control+Shift+p")
    .inForm()
    .press("Escape");
  await doctor.page.locator(".history-header.focused").waitFor();
  expect(await printed()).toBe("Návšteva 2");
  // Leaves the history by the given keys, comes back with Alt+k, Alt+h and prints. Alt+k is the
  // first half of a two-key command, so no pause follows it, while the other keys get a second to
  // take effect.
  const returnBy = async (...away: string[]) => {
    for (const key of away) await doctor.press(key).pause(key === "Alt+k" ? 0 : 1000);
    await doctor.press("Alt+k", "Alt+h");
    await doctor.page.locator(".history-header.focused").waitFor();
    await doctor.settled();
    return printed();
  };
  // Three ways out: F8 alone, the two-key command alone, and both in turn. The cursor has to
  // outlast each of them.
  for (const away of [["F8"], ["Alt+k", "Alt+u"], ["F8", "Alt+k", "Alt+u"]]) {
    expect(await returnBy(...away), away.join()).toBe("Návšteva 2");
  }
  // Beside the record, the list may have the keys, too.
  const readBeside = async () => {
    await doctor.press("Alt+k", "Alt+r").inEditor();
    await doctor.settled();
    await doctor.page.locator(".history-header").nth(3).click();
    // No hand presses a key while it lets the mouse go.
    await doctor.press().pause(300);
  };
  await readBeside();
  // Going away and back alone keeps the clicked visit.
  expect(await returnBy("F8")).toBe("Návšteva 3");
  await readBeside();
  // Writing in the record ends the reading of the old visit, so now today's is printed.
  await doctor.press("F1").type(" pise");
  expect(await returnBy("Alt+k", "Alt+u")).toBe("Dnesna");
});

/** Goes on to the field as the doctor does, past the searches that open on the way, and presses the keys there. */
async function fill(field: string, ...keys: string[]): Promise<void> {
  // The caret's text begins with the name of its field, which tells when to stop. An open search
  // takes one step to close with Escape, and the next step presses Tab.
  for (let step = 0; !(await doctor.caret()).startsWith(`${field}:`); step++) {
    // A field that is missing or already passed would make the loop endless; so it fails after 60
    // steps and names the field.
    expect(step, field).toBeLessThan(60);
    const isSearching = await doctor.page.locator(".search-bar.open").isVisible();
    await doctor.press(isSearching ? "Escape" : "Tab").pause(isSearching ? 200 : 30);
  }
  for (const key of keys) {
    // "F2", "ArrowDown" and "Enter" are pressed as keys, anything else is typed as text:
    // "perindopril" is written, while `first` goes one row down and confirms.
    await (/^(F2|ArrowDown|Enter)$/.test(key) ? doctor.press(key) : doctor.type(key)).pause(300);
  }
}
const first = ["ArrowDown", "Enter"];
const second = ["ArrowDown", "ArrowDown", "Enter"];
/**
 * `words` go into the search, `title` is the row expected first, and `says` has to match the text
 * of the whole paper.
 */
type Paper = [words: string, title: string, says: RegExp];

// Each row is one patient with one section, its fields and the papers made from it. The fields
// have to stand in the order of the form, because `fill` moves only forward. Text between "~" in
// the patterns is what the paper strikes out.
it.each<[who: string, patient: string, section: string, fields: string[][], papers: Paper[]]>([
  [
    "gun owner",
    "Gaštan",
    "zbrane",
    [
      ["EC", "F2"],
      ["sposobily", ...second],
      ["lieky", "perindopril"],
    ],
    [
      [
        "drzanie",
        "Preukaz pre držanie zbrane",
        /POSUDKU: \d{6}-\d{3} .*Emil Gaštan.* ~spôsobilý~ \/ nespôsobilý/,
      ],
      ["zbrojny", "Zbrojný preukaz", /číslo: \d{6}-\d{3} .*Emil Gaštan.* perindopril/],
    ],
  ],
  [
    "driver",
    "Breza",
    "vodica",
    [
      ["posudzovany", "AM, B a T"],
      ["sposobily", "AM, B a T"],
      ["EC", "F2"],
      ["vodic_skupiny", "1"],
    ],
    [
      ["vodica", "Doklad o spôsobilosti vodica", /Milan Breza .*AM, B a T/],
      ["a4", "format A4", /číslo: \d{6}-\d{3} .*Milan Breza/],
      ["motorovych", "Čestné vyhlásenie", /Milan Breza .*vodič skupiny: 1/],
    ],
  ],
  [
    "cook",
    "Lopúchová",
    "zdravotny preukaz",
    [
      ["druh_prace", "kucharka"],
      ["doba_urcita", ...first],
    ],
    [["zdravotny", "Zdravotný preukaz", /Silvia Lopúchová .*Druh práce: kucharka/]],
  ],
  [
    "new employee",
    "Orech",
    "posudok",
    [
      ["EC", "F2"],
      ["profesia", "skladnik"],
      ["zaver", ...first],
    ],
    [
      [
        "konkretnej",
        "Posudok o zdravotnej",
        /\d{6}-\d{3} .*Viktor Orech .*skladnik .* a\) Spôsobilý .*~b\) Spôsobilý/,
      ],
    ],
  ],
  [
    "patient for the magnetic resonance",
    "Šípková",
    "rezonancie",
    [["implantaty", "ziadne"]],
    [["rezonanciou", "Žiadanka o vyšetrenie magnetickou", /gravidita pacientky: ?ziadne Epikríza/]],
  ],
  [
    "death",
    "Javorina",
    "umrtia",
    [
      ["umrtie_adresa", "B. Bystrica"],
      ["pricina_III", ...second],
      ["policia", ...first],
      ["policia_utvar", "OO PZ"],
    ],
    [
      ["umrtny", "Úmrtný list", /Roman Javorina .*B\. Bystrica/],
      ["umrtna", "Úmrtná správa", /Roman Javorina .*OO PZ/],
    ],
  ],
])("examines by keyboard and prints all papers: %s", async (_who, patient, section, fields, papers) => {
  await doctor.open(patientCalled(patient), "session", { forcePrepareNewSession: true });
  // The pauses let the list of sections open and settle on the typed name before Enter takes it.
  await doctor.press("F2").pause(600).type(section).pause(600).press("Enter").pause(500);
  for (const [field = "", ...keys] of fields) await fill(field, ...keys);
  for (const [words, title, says] of papers) {
    const report = await print(words, title);
    // Plain text loses the strike-through, so it is marked in the page before reading. For the gun
    // owner the second choice gives "~spôsobilý~ / nespôsobilý": the word that does not apply is
    // struck, and without the marks both choices would read the same.
    await report.evaluate(() => {
      for (const struck of document.querySelectorAll("s, .struck"))
        struck.textContent = `~${struck.textContent?.trim()}~`;
    });
    const text = (await report.locator("body").innerText()).replace(/\s+/g, " ");
    expect(text).toMatch(says);
    await report.close();
  }
});
