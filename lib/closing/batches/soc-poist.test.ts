/*
 * Feeds made-up visits of March 2026 to the social insurance builder and checks the XML, the
 * report lines, the billed facts and the findings. The cases are a month with two doctors, one
 * without visits, a service that lacks nearly everything, and a price list without rules. The
 * clock stands still, because today's date goes into the head of the report.
 */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { XmlDocument } from "libxml2-wasm";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type SectionDraft, section, vv } from "../../../test/builders.ts";
import { claimsRun, filesOf, findingsOf, javor, lipova, person, visit } from "../../../test/claims.ts";
import { BulkSocPoistBuilder } from "./soc-poist.ts";

// Only Date is faked: timers stay real, so awaited code that depends on one still goes on. Month 3
// is April.
beforeEach(() => vi.useFakeTimers({ now: new Date(2026, 3, 2), toFake: ["Date"] }));
afterEach(() => vi.useRealTimers());

const novak = person("Novák", "Ján");
const soc = (code: string, props = {}) => vv(code, { propType: "soc", ...props });
const pn = (id: string, requested = ""): SectionDraft =>
  section("pn", { id, ...(requested && { vyziadane_datum: ["", { propValue: requested }] }) });
const tdpn = (id: string) => section("t-preukaz-trvania-dpn", { id });

test("all services of the company stand in one document, by birth number", async () => {
  const batch = new BulkSocPoistBuilder(claimsRun({ datumOdoslania: new Date(2026, 3, 5) }));
  // The name must lose its accents and yet bring & and < through the XML. The birth number sorts
  // her before Novák, whose visit is added first.
  const mala = person("Malá Veľká", "Ľudmila & <Eva>", { rc: "545216/1232", gender: "female", billTo: "24" });
  for (const item of [
    visit("5. 8:00", novak, [pn("A123456", "2026-03-04T23:00:00Z"), soc("71.DPN", { propBody: 130 })]),
    visit("6. 8:00", mala, [pn("B1"), tdpn("C2"), soc("71.TDPN")], { ownerId: javor }),
    visit("7. 8:00", novak, [vv("1")]),
  ])
    await batch.addHr(item);
  const { "soc-poist-xml.xml": xml = "" } = await filesOf(batch);
  expect(xml).toBe(readFileSync(join(import.meta.dirname, "soc-poist.golden.xml"), "utf8"));
  // The document's memory lies in WebAssembly, so it is disposed of explicitly when the test ends.
  using document = XmlDocument.fromString(xml);
  expect(document.get("//Meno")?.content).toBe("Ludmila & <Eva>");

  const [report] = batch.toDataFile().reports;
  expect(report).toMatchObject({ fileName: "davka-90001020-sp.json", reportKey: "2026/03|90001020||sp|*" });
  // 130 points at 0.05 make 6.5, and 70 make 3.5. C2 of the TDPN wins over B1 of the PN, and 23:00
  // UTC on 4 March is already 5 March in local time. The head has the 2 April of the clock, not
  // the 5 April of the run.
  expect(report?.content).toEqual([
    "|90001020|20260402|1|2|2500|",
    "|P90001|P90001020101|202603|",
    `Malá Veľká6/${javor}/0|1|5452161232|Mala Velka Ludmila & <Eva>|TDPN|C2|06032026||X90009001|71|70|0.05|3.5|`,
    `Novák5/${lipova}/0|2|7602161237|Novak Jan|DPN|A123456|05032026|05032026|X90009001|71|130|0.05|6.5|`,
  ]);
  const [summary] = batch.toMonthSummary();
  expect(summary).not.toHaveProperty("zp");
  const billed = batch.facts.getFactGroup("gSocPoist", summary?._factIndex);
  expect(billed.total()).toMatchObject({ sum: 10, count: 2 });
  // Facts keep the order in which the visits were added, while rowId follows the sorted lines:
  // Novák came first and stands in row 2.
  expect(billed.allFacts().map((fact) => fact?.origin)).toEqual([
    { fn: "davka-90001020-sp.json", rowId: 2, contextId: "sp" },
    { fn: "davka-90001020-sp.json", rowId: 1, contextId: "sp" },
  ]);
});

test("a month without such services gives an empty document", async () => {
  const { "soc-poist-xml.xml": xml } = await filesOf(new BulkSocPoistBuilder(claimsRun()));
  expect(xml).toMatch("<PocetZV>0</PocetZV>\n</ZZDRoot>\n");
});

test("what is missing is told, and the service is listed all the same", async () => {
  const batch = new BulkSocPoistBuilder(claimsRun({ pzsId: "P90002008201" }));
  await batch.addHr(
    visit("5. 8:00", novak, [pn("", "2026-03-06"), soc("71")], { ownerId: "A90003008@P90002008201" }),
  );
  await batch.finito();
  // The price list is not blamed here: without points there is nothing to price, and that has its
  // own finding.
  expect(findingsOf(batch).map((finding) => finding.replace(/ \| 05\..* nar\. 76 /, ""))).toEqual([
    "neznámy posudkový lekár | 1",
    "neznáma hodnota bodu (pozri posudkový lekár) | 1",
    'sekcia "<strong>pn</strong>" nemá vyplnené "<strong>Číslo potvrdenia PN</strong>" | 1',
    "sekcia PN: dátum vyžiadania nesmie byť väčší ako dátum výkonu | 1",
    "chýba PN | 1",
    "neznáme body pre výkon 71 | 1",
    "chýba skratka | 1",
  ]);
  // Two head lines and the service itself.
  expect(batch.toDataFile().reports[0]?.content).toHaveLength(3);
});

test("a service for which the price list has no rule is told, as nobody would pay for it", async () => {
  const batch = new BulkSocPoistBuilder(claimsRun());
  const lists = await batch.company.configHelper.getPriceBuilders(lipova);
  // Emptied in place, which works only as long as addHr gets the same price list object for this
  // doctor.
  lists?.["soc"]?.data.vykon?.splice(0);
  await batch.addHr(visit("5. 8:00", novak, [pn("A1"), soc("71.DPN", { propBody: 130 })]));
  expect(findingsOf(batch)).toEqual([
    expect.stringContaining("cenník Soc.Poisťovne nedáva cenu výkonu 71 | 05.03.2026"),
  ]);
});
