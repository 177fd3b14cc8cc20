/** A laboratory sets its tables with blanks: wherever a doctor reads one, each finding stands under its own germ. */
import type { Locator } from "playwright-core";
import { afterAll, beforeAll, beforeEach, expect, it } from "vitest";
import { ProcessorDasta } from "../../../hx-plugins/lab-sync/import/dasta.ts";
import { buildHr } from "../../../hx-plugins/lab-sync/import/record.ts";
import { formatDateTime } from "../../../lib/qzeditors/date-time.ts";
import { openPractice, type Practice, type PracticeWindow } from "../../../test/practice.ts";

/** As wide as laboratories set their texts. */
const culture = `
                                        Escherichia coli      Proteus mirabilis     Enterococcus
Ampicilín                               rezistentná           citlivý               intermediárny
Amoxicilín s kyselinou klavulánovou     citlivá               citlivý               citlivý`;
/**
 * The day of the test, in the form in which the laboratory's file below writes its dates.
 */
const today = formatDateTime(new Date(), "YYYY-MM-DD");
/**
 * Builds one result of the laboratory's file. The name serves both as its key and as its label, so
 * the tests can look for it on the page.
 */
const result = (kind: string, name: string, content: string) =>
  `<vr typpol_fh="${kind}" klic_nclp="${name}"><nazev_lclp>${name}</nazev_lclp><dat_du>${today}</dat_du>${content}</vr>`;

let practice: Practice;
let doctor: PracticeWindow;
let patientId: string;
/**
 * Counted over the whole file and never set back, so each test and each repeated try gets a code
 * of its own: the first is 7501011001, the next 7501011002.
 */
let tries = 0;
beforeAll(async () => {
  practice = await openPractice();
  doctor = await practice.openWindow();
});
/** A test that is tried again finds nothing of what it wrote before. */
beforeEach(async () => {
  const code = `750101${1000 + ++tries}`;
  const patient = { code, firstName: "Eva", lastName: "Nová", billTo: "25" };
  patientId = (await practice.call("POST", "/patients", patient)).id;
  // Sent through the plugin's own reader, so the table takes the way of a real delivery. It stands
  // beside a plain number, which gives the record two results under one heading.
  const [results] = new ProcessorDasta().processXmlString(`<dasta>
    <pm sr_lekar="A90001020" sr_kod="P90001020101"/><is sr_kod="L1"><as><vnitrni>Údolie</vnitrni></as>
    <ip><rodcis>${code}</rodcis><v dat_vb="${today}">
      ${result("B", "Kultivácia", `<vrb><text><ptext>${culture}</ptext></text></vrb>`)}
      ${result("1", "CRP", "<vrn><hodnota>5</hodnota></vrn>")}
    </v></ip></is></dasta>`);
  // Whatever empty value comes back becomes undefined, so that the next line can ask for hr
  // without failing here.
  const built = buildHr(results!, "a.xml", {}) || undefined;
  await practice.call("POST", "/hrs/byPatientCode", { patientCode: code, data: built?.hr });
  // The window was opened before this patient existed, so it is loaded again.
  await doctor.reload();
});
afterAll(() => practice.close());

/** Whether each finding stands under its germ, and the germs in one line, below what stands before the table. */
const isAligned = (place: Locator, before?: string) =>
  place.evaluate((element, caption) => {
    // Measures the first letter of the first place where the text occurs. The text has to lie
    // within one text node; if none holds it, an error shows what was there instead, so a missing
    // table can't pass as an aligned one.
    const placeOf = (text: string): DOMRect => {
      const walker = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
      const range = document.createRange();
      while (walker.nextNode()) {
        const { data } = walker.currentNode as Text;
        if (!data.includes(text)) continue;
        range.setStart(walker.currentNode, data.indexOf(text));
        range.setEnd(walker.currentNode, data.indexOf(text) + 1);
        return range.getBoundingClientRect();
      }
      throw new Error(`"${text}" is not in "${element.textContent}"`);
    };
    // Less than one pixel apart counts as under each other, which leaves room for rounding.
    const isUnder = (text: string, germ: string) => Math.abs(placeOf(text).left - placeOf(germ).left) < 1;
    // Without a caption there is nothing to stand below, and the check passes.
    const isBelow = !caption || placeOf("Escherichia").top > placeOf(caption).top + 5;
    // Takes the second word of Proteus mirabilis: if the name were broken into two lines, its top
    // would differ from the others and the set would have more than one member.
    const isInLine =
      new Set(["Escherichia", "mirabilis", "Enterococcus"].map((germ) => placeOf(germ).top)).size === 1;
    // The three findings of the Ampicilín row, all different, so that each first occurrence is the
    // one meant. The row below has "citlivá" in its first column, which "citlivý" doesn't match.
    const findings = { rezistentná: "Escherichia", citlivý: "Proteus", intermediárny: "Enterococcus" };
    return Object.entries(findings).every(([finding, germ]) => isUnder(finding, germ)) && isInLine && isBelow;
  }, before);

it("in the history, in the record itself and on paper", async () => {
  await doctor.open(patientId, "split");
  const history = doctor.page.locator(".dekurz section[data-type=lv]", { hasText: "Kultivácia" });
  await history.waitFor();
  // The caption is the name of the result, so the table has to begin on a line below it.
  expect(await isAligned(history, "Kultivácia")).toBe(true);

  const records = await practice.records(patientId);
  const { id: sessionId } = records.find(({ type }) => type === "lab-results")!;
  await doctor.open(patientId, "session", { sessionId });
  const edited = doctor.page.locator(".session .dekurz section[data-type=lv]", { hasText: "Kultivácia" });
  expect(await isAligned(edited, "Kultivácia")).toBe(true);

  // The print opens in a window of its own, where the same measuring is done on the paper's
  // layout.
  const report = await doctor.windowAfter(async () => {
    await doctor.press("Control+p");
    await doctor.type("celý dekurz").found().press("Enter");
  });
  const printed = report.locator(".dekurz section[data-type=lv]", { hasText: "Kultivácia" });
  await printed.waitFor();
  expect(await isAligned(printed, "Kultivácia")).toBe(true);
  await report.close();
});

it("in a record whose heading stays the same one while somebody writes into it, and another one marks it as read", async () => {
  const stored = async () => (await practice.records(patientId)).find(({ type }) => type === "lab-results")!;
  const { id: hrId } = await stored();
  await doctor.open(patientId, "session", { sessionId: hrId });
  // Home puts the caret before the laboratory's name, so the heading is extended and not replaced.
  await doctor.press("Tab", "Home").type("Laboratórium ").inEditor();
  // Marks the section with the number 0, which is the heading being written into, while the doctor
  // still has the record open.
  const read = { hrId, action: "sectionPriority", payload: { priority: 0 }, sectionId: 0 };
  await practice.call("POST", "/hrs/alter", { bulkPayload: [read] });
  // Goes on at the same caret after the record was changed on the server, which must neither move
  // the caret nor drop the earlier word.
  await doctor.type("Nové ");
  // Leaves the record for another patient, and the text typed last has to be stored nevertheless.
  await doctor.open(practice.patients[4]!.id);
  await doctor.saved();
  const { "b-lv": blocks = [], lv = [] } = (await stored()).data ?? {};
  // One heading, still with its number 0 and with both typed words before the original name. A
  // second one would mean that the change of the other user had split it.
  expect(blocks.map(({ id, value }) => [id, value["lab"]?.value])).toEqual([[0, "Laboratórium Nové Údolie"]]);
  expect(blocks[0]?.props).not.toHaveProperty("priority");
  // Both results refer to their heading by its number. With another number there they would lose
  // the laboratory and the date they belong to.
  expect(lv.map(({ props }) => props.parent)).toEqual([0, 0]);
});

it("in the overview, and in a text into which results are inserted", async () => {
  // No record is named, so the results are inserted into a new one and not into the laboratory's.
  await doctor.open(patientId, "session", { sessionId: null });
  await doctor
    .press("F9")
    .listed()
    .press("ArrowDown", "ArrowDown", "Enter")
    .found()
    .press("Enter")
    .inEditor();
  const text = doctor.page.locator(".session .dekurz div.FieldHtml", { hasText: "Kultivácia" });
  await text.waitFor();
  expect(await isAligned(text, "Kultivácia")).toBe(true);
  await doctor.saved();

  await doctor.press("Alt+s");
  await doctor.page.locator(".overview select").selectOption("lv");
  await doctor.page.locator(".overview-table .info").first().hover();
  // The tooltip is measured without a caption: only the columns and the line of the germs count.
  expect(await isAligned(doctor.page.locator(".tooltip", { hasText: "Proteus" }))).toBe(true);
});

it("in a text into which it was copied from the history", async () => {
  await doctor.open(patientId, "split");
  const shown = doctor.page.locator(".history .in-columns", { hasText: "Proteus" });
  // The mouse works with coordinates of the visible window, so the table has to be in view before
  // its box is measured.
  await shown.scrollIntoViewIfNeeded();
  const { x, y, width, height } = (await shown.boundingBox())!;
  const { mouse } = doctor.page;
  // Drags from just inside the upper left corner to just inside the lower right one, so that the
  // selection holds the table and little else. The steps give the page movements in between, as a
  // hand would.
  await mouse.move(x + 1, y + 3);
  await mouse.down();
  await mouse.move(x + width - 3, y + height - 3, { steps: 5 });
  await mouse.up();
  await doctor.press("Control+c");
  await doctor.open(patientId, "session", { sessionId: null });
  // The copied piece goes into a plain text of a new record, where the columns have to come from
  // what the clipboard brought along.
  await doctor.type("o.").press("Control+v");
  const text = doctor.page.locator(".session .dekurz div.FieldHtml", { hasText: "Proteus" });
  await text.waitFor();
  expect(await isAligned(text)).toBe(true);
});

it("in a text into which the whole record was copied as text, for an e-mail too", async () => {
  const records = await practice.records(patientId);
  const { id: sessionId } = records.find(({ type }) => type === "lab-results")!;
  await doctor.open(patientId, "session", { sessionId });
  await doctor.press("Control+KeyA", "Control+Shift+KeyC");
  // The browser lets a page read the clipboard only with this permission; the pasting below
  // doesn't go through it.
  await doctor.page.context().grantPermissions(["clipboard-read"]);
  const copied = await doctor.page.evaluate(() => navigator.clipboard.readText());
  // Every blank has to be in the copied text, because an e-mail has nothing else to hold the
  // columns in place.
  expect(copied).toContain(culture.trimEnd());
  await doctor.open(patientId, "session", { sessionId: null });
  await doctor.type("o.").press("Control+v");
  const text = doctor.page.locator(".session .dekurz div.FieldHtml", { hasText: "Proteus" });
  await text.waitFor();
  expect(await isAligned(text)).toBe(true);
});

it("on a request, into whose finding the doctor has put it", async () => {
  await doctor.open(patientId, "session", { sessionId: null });
  await doctor
    .type("o.")
    .press("F9")
    .listed()
    .press("ArrowDown", "ArrowDown", "Enter")
    .found()
    .press("Enter")
    .inEditor();
  // The table has to be in the record before the request is written, since the print takes its
  // finding from there.
  await doctor.page.locator(".session .dekurz div.FieldHtml", { hasText: "Kultivácia" }).waitFor();
  await doctor.press("F1").type("vl.Prosim o vysetrenie");
  const report = await doctor.windowAfter(async () => {
    await doctor.press("Control+p");
    await doctor.type("vymenny list poukaz").found().press("Enter");
  });
  // On the form the finding has a place of its own with its own width, so the columns are measured
  // there again.
  const finding = report.locator(".place", { hasText: "Kultivácia" });
  await finding.waitFor();
  expect(await isAligned(finding, "Kultivácia")).toBe(true);
  await report.close();
});
