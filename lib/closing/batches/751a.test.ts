/*
 * Sends the visits of a month through BulkBuilder751a and checks the text of its files, the
 * findings it tells and the amounts it keeps as facts for the rows. Records go in one by one with
 * addHr(), each awaited. Findings are read after filesOf() or finito(), when the rows have their
 * final order and numbers. Each batch gets a run of its own from claimsRun(), because files are
 * registered in the state of the run.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { content, type FieldDraft, pl, type SectionDraft, section, vd, vv } from "../../../test/builders.ts";
import {
  claimsRun,
  filesOf,
  findingsOf,
  javor,
  person,
  lipova as practitioner,
  visit,
} from "../../../test/claims.ts";
import { BulkBuilder751a } from "./751a.ts";

// Half past midnight, local time: in a zone further ahead of UTC it is still 1 April there, so the
// expected 20260402 shows that the day of sending is a local one.
beforeEach(() => vi.useFakeTimers({ now: new Date(2026, 3, 2, 0, 30), toFake: ["Date"] }));
afterEach(() => vi.useRealTimers());

const novak = person("Novák", "Ján");
/**
 * The spaces around the slash must vanish as well: the row holds 7652161232.
 */
const novakova = person("Nováková", "Zdenka", { gender: "female", rc: "765216 / 1232" });
const lines = (...text: string[]): string => text.join("\r\n");
/**
 * The header line of this doctor's files. His id has the same name in the helpers and is therefore
 * imported as practitioner.
 */
const lipova = "P90001|P90001020101|A90001020|1.00|202603|841||EUR|";

test("a month's visits become a file for each insurer and kind of insured", async () => {
  const batch = new BulkBuilder751a(claimsRun());
  // A bar separates fields and a line break separates rows, so neither may get from a name into
  // the file. This one becomes "Cierny ml. invalid, t.c. Zigmund".
  const cierny = person("Čierny|ml.,\r\ninvalid, t.č.", "Žigmund", { rc: "400101/123" });
  const huber = person("Huber", "Anna", { code: "1234567890-AT", rc: "", gender: "female" });
  const tulak = person("Neznámy", "Fero", { code: "BE4711", billTo: "24" });
  // A performance of this type leaves no row. Of the three in Huber's visit only 60 has one; 159
  // appears as the item IPP1 on that row.
  const soc = vv("71.DPN", { propType: "soc" }, 1);
  // They come in any order, and stand in the file by day and name.
  for (const item of [
    visit("31. 23:50", novakova, [vv("160", {}, 1), vd("Z00.0")]),
    visit("9. 8:00", novak, [vd("I10"), vv("5702", {}, 1), vd("E11.9"), vv("4571A", {}, 2)]),
    visit("9. 7:00", cierny, [vd("J06.9"), vv("1", {}, 3)]),
    visit("10. 8:00", huber, [vd("S93.4"), vv("60", {}, 1), vv("159", {}, 1), soc]),
    visit("10. 9:00", tulak, [vd("T14"), vv("60", {}, 1)]),
    visit("11. 9:00", novak, [vd("T14"), vv("1", {}, 1)], { _reportingMode: "rAmend" }),
    // Who pays himself is in no file.
    visit("12. 9:00", novak, [vd("T14"), vv("1", {}, 1)], { billTo: "0" }),
  ])
    await batch.addHr(item);

  expect(await filesOf(batch)).toEqual({
    "davka-101-751a-N-25.001": lines(
      "N|751a|90001020|20260402|1|4|0|0|2500|",
      lipova,
      "1|09|400101123|Cierny ml. invalid, t.c. Zigmund|J069|1|3|||N|240||||||||M||||||",
      "2|09|7602161237|Novak Jan|I10|5702|1|||N|180||||||||M||||||",
      "3|09|7602161237|Novak Jan|E119|4571a|2|||N|0||||||||M||||||",
      "4|31|7652161232|Novakova Zdenka|Z000|160|1|||N|540||||||||F||||||",
    ),
    "davka-101-751a-E-25.002": lines(
      "E|751a|90001020|20260402|2|1|0|0|2500|",
      lipova,
      "1|10||Huber Anna|S934|60|1|||N|440||IPP1|1.00|1.50||AT|1234567890|F||||||",
    ),
    "davka-101-751a-I-24.001": lines(
      "I|751a|90001020|20260402|1|1|0|0|2400|",
      lipova,
      "1|10||Neznamy Fero|T14|60|1|||N|430||||||||M||||||",
    ),
    "davka-101-751a-O-25.003": lines(
      "O|751a|90001020|20260402|3|1|0|0|2500|",
      lipova,
      "1|11|7602161237|Novak Jan|T14|1|1|||N|80||||||||M||||||",
    ),
  });
  // One entry for each file. Asking for the files once more must not register them again.
  expect(batch.run.masterState.filesIndex).toHaveLength(4);
  batch.toFiles();
  expect(batch.run.masterState.filesIndex).toHaveLength(4);
});

test("drugs, supplements and scores follow the performance in which they were used", async () => {
  const batch = new BulkBuilder751a(claimsRun());
  // Takes only the id field from pl() and lays the given props over it. Quantity and payoff are
  // left out unless a test names them, so that the price can come from elsewhere.
  const drug = (code: string, fields: { [name: string]: FieldDraft }, props = {}) => {
    const { id } = pl(code, "AS").fields;
    return section("pl", { id: [id?.value ?? "", { ...id?.props, ...props }], ...fields });
  };
  // The text has a decimal comma, the value a point. Two pieces at 2.50 make the 5.00 of row 2.
  const ownPrice: FieldDraft = ["2,5", { propValue: "2.50" }];
  // A row has room for one item. IPP1 takes the place on the row of 60, so the two drugs behind it
  // get rows of their own that repeat the code with count 0, while 777 fits on the row of
  // performance 1. Its price is 2 × 0.335 = 0.67. Drug 888 is centrally bought and goes out with P
  // and 0.00, despite its own price. The drug before the first performance and the one behind 159
  // have no row.
  await batch.addHr(
    visit("9. 8:00", novak, [
      vd("I10"),
      drug("above", { qty: "1", payoff: "9" }),
      vv("60", {}, 1),
      drug("0005A", { qty: "2", payoff: ownPrice }),
      drug("0006", { qty: "3" }),
      vv("1", {}, 1),
      drug("777", { qty: "2" }, { propUzp_1zvj: 0.335 }),
      drug("888", { qty: "2", payoff: ownPrice, typ: ["Centrálny nákup ZP", { propValue: "P" }] }),
      vv("H0006", {}, 1),
      section("h-score", { risk: "4" }),
      vv("159", {}, 1),
      drug("ignored", { qty: "1", payoff: "9" }),
    ]),
  );
  // A second visit on the same day. Its row 7 carries no IPP1, and a finding says that this is
  // possible once a day.
  await batch.addHr(visit("9. 15:00", novak, [vd("I10"), vv("62", {}, 1)]));
  expect(await filesOf(batch)).toEqual({
    "davka-101-751a-N-25.001": lines(
      "N|751a|90001020|20260402|1|7|0|0|2500|",
      lipova,
      "1|09|7602161237|Novak Jan|I10|60|1|||N|440||IPP1|1.00|1.50||||M||||||",
      "2|09|7602161237|Novak Jan|I10|60|0|||N|0||C0005A|2.00|5.00||||M||||||",
      "3|09|7602161237|Novak Jan|I10|60|0|||N|0||C0006|3.00|1.86||||M||||||",
      "4|09|7602161237|Novak Jan|I10|1|1|||N|80||C777|2.00|0.67||||M||||||",
      "5|09|7602161237|Novak Jan|I10|1|0|||P|0||C888|2.00|0.00||||M||||||",
      "6|09|7602161237|Novak Jan|I10|H0006|1|||N|120||SKOR02|1.00|0.00||||M||||||",
      "7|09|7602161237|Novak Jan|I10|62|1|||N|210||||||||M||||||",
    ),
  });
  expect(findingsOf(batch)).toContain("IPP je možné len raz za deň | 09.03.2026 Novak Jan , nar. 76 ");
  const [{ _factIndex }] = batch.toMonthSummary() as [ReturnType<typeof batch.toMonthSummary>[0]];
  const { facts } = batch;
  // The sum is 5.00 + 1.86 + 0.67 + 0.00, the count is the number of pieces, 2 + 3 + 2 + 2. IPP is
  // not among them; it stands with the performances below.
  expect(facts.getFactGroup("pl", _factIndex).total(true)).toMatchObject({ sum: 7.53, count: 9 });
  const priced = facts.getFactGroup("gSpecialnaPolozka", _factIndex);
  // Each performance is its points times 0.04, for example 440 × 0.04 = 17.6. Row 1 has two facts,
  // the performance and its IPP. The rows that only carry a drug have none here.
  expect(priced.allFacts().map((fact) => [fact?.origin?.rowId, fact?.r?.label, fact?.r?.price])).toEqual([
    [1, "výkon", 17.6],
    [1, "IPP", 1.5],
    [4, "výkon", 3.2],
    [6, "výkon", 4.8],
    [7, "výkon", 8.4],
  ]);
});

test("an emergency service and a practitioner are each claimed as what they are, whoever comes first", async () => {
  for (const isFirst of [false, true]) {
    // Made anew in each pass, since the configuration is changed in place below.
    const run = claimsRun();
    const { pzsConfig } = run.masterState.company;
    const { [practitioner]: settings, [javor]: service } = pzsConfig;
    Object.assign(service!, { care: 9 });
    if (isFirst) {
      // An object keeps string keys like these in the order of their insertion. Deleting the
      // practitioner and adding him again moves him behind the service, so the second pass meets
      // the service first.
      delete pzsConfig[practitioner];
      pzsConfig[practitioner] = settings!;
    }
    const batch = new BulkBuilder751a(run);
    for (const ownerId of [practitioner, javor])
      await batch.addHr(visit("9. 8:00", novak, [vd("I10"), vv("1", {}, 1), section("z-lab")], { ownerId }));
    // Field 5 is taken from the header and from each row, where it is the code of the performance.
    // The sample in z-lab adds 299a for the practitioner and nothing for the service, in both
    // orders.
    const claimed = Object.values(await filesOf(batch)).map((text) => {
      const [, header = "", ...rows] = text.split("\r\n");
      return [header.split("|")[5], ...rows.map((row) => row.split("|")[5])];
    });
    expect(claimed).toEqual([
      ["841", "1", "299a"],
      ["849", "1"],
    ]);
  }
});

test("a score goes out with its performance, wherever it was written", async () => {
  const score = section("h-score", { risk: "4" });
  const risk = vv("H0006", {}, 1);
  // The score stands before everything, between two performances, and behind a performance that is
  // not its own. Each time it must land on H0006.
  const orders: SectionDraft[][] = [
    [score, vd("I10"), vv("160", {}, 1), risk],
    [vd("I10"), vv("160", {}, 1), score, risk],
    [vd("I10"), vv("160", {}, 1), vd("E78.0"), risk, vv("1", {}, 1), score],
  ];
  for (const sections of orders) {
    const batch = new BulkBuilder751a(claimsRun());
    await batch.addHr(visit("9. 8:00", novak, sections));
    const [text = ""] = Object.values(await filesOf(batch));
    // Field 12 holds the item. Lines without one, the two at the top among them, drop out, so the
    // list shows which code carries the score and that it goes out once.
    const items = text.split("\n").flatMap((line) => {
      const [, , , , , code, , , , , , , item] = line.split("|");
      return item ? [`${code} ${item}`] : [];
    });
    expect(items).toEqual(["H0006 SKOR02"]);
  }
});

test("what is billed are the points that the batch claims", async () => {
  const batch = new BulkBuilder751a(claimsRun());
  // The record holds the general points; the second performance is in no code list.
  const record = visit("9. 8:00", novak, [
    vd("I10"),
    vv("5744", { propBody: 680 }, 1),
    vv("?", { propBody: 50 }, 1),
  ]);
  // Copied beforehand, because a comparison of the record with itself would hold even if addHr()
  // had changed it.
  const before = structuredClone(record);
  await batch.addHr(record);
  const [{ _factIndex }] = batch.toMonthSummary() as [ReturnType<typeof batch.toMonthSummary>[0]];
  const priced = batch.facts.getFactGroup("gSpecialnaPolozka", _factIndex).allFacts();
  // For 5744 the 700 points of the batch count and not the 680 of the record: 700 × 0.04 = 28. The
  // unknown performance has 0 points, while its price still follows the record, 50 × 0.04 = 2.
  expect(priced.map((fact) => [fact?.r?.bodyCelkom, fact?.r?.price])).toEqual([
    [700, 28],
    [0, 2],
  ]);
  expect(record).toEqual(before);
});

test("of several diagnoses each holds for the performances behind it, and a laboratory sample is paid to the general practitioner", async () => {
  const batch = new BulkBuilder751a(claimsRun());
  const zLab = section("z-lab");
  // The first performance has no diagnosis before it and gets no row, as there are several to
  // choose from. The sample goes out with I10, the diagnosis of the claimed performance, although
  // E11 stands right before it.
  await batch.addHr(visit("2. 8:00", novak, [vv("1", {}, 1), vd("I10"), vv("5702", {}, 1), vd("E11"), zLab]));
  // The other doctor's visit has nothing but a diagnosis and a sample, so no second file is
  // expected.
  await batch.addHr(visit("3. 8:00", novak, [vd("J00"), zLab], { ownerId: javor }));
  const files = await filesOf(batch);
  expect(Object.values(files).map((text) => text.split("\r\n").slice(2))).toEqual([
    [
      "1|02|7602161237|Novak Jan|I10|5702|1|||N|180||||||||M||||||",
      "2|02|7602161237|Novak Jan|I10|299a|1|||N|15||||||||M||||||",
    ],
  ]);
});

/**
 * The second member is laid over the patient's card, the third over the record of the visit. The
 * findings are compared in their order, without the day and the patient.
 */
type Told = [what: string, card: object, record: object, findings: string[]];
// The visit is on 9 March unless a record gives another time. Days are local: 22:10 UTC on 31
// March is already 1 April in summer time, hence the wrong month. In the same way a capitation
// from 23:00 UTC on 28 February begins on 1 March, before the visit, and the differing insurer is
// told; one from 23:00 UTC on 9 March begins on the 10th, after it, and nothing is told. In the
// nested pairs the first code is that of the record, the second that of the card.
test.each<Told>([
  ["a doctor whom nobody knows", {}, { ownerId: "X1@Y2" }, ['neznámy vyšetrujúci lekár (kód "X1/Y2")']],
  [
    "a patient code that can't be read",
    { code: "?" },
    {},
    [
      "neznámy charakter dávky",
      "nepodarilo sa určiť charakter dávky (kód pacienta: ?)",
      "neznámy štát pacienta | 1",
    ],
  ],
  [
    "another code on the record",
    { code: "1" },
    { code: "?" },
    [
      "neznámy charakter dávky",
      "neznámy charakter dávky: kód pacienta(=1) sa nezhoduje s kodom na dekurze",
      "neznámy štát pacienta | 1",
    ],
  ],
  ["another month", {}, { time: "2026-03-31T22:10:00Z" }, ["zly timezone! [2026/04 !== 2026/03]"]],
  ["no birth number", { rc: "" }, {}, ["RČ pacienta je neznáme | 1"]],
  ["a homeless person without a number", { code: "BE" }, {}, ["BIČ cudzinca nie je neznáme | 1"]],
  [
    "a foreigner's number that was corrected on the card",
    { code: "1234567890-AT" },
    { code: "1234567809-AT" },
    [
      "tip: číslo poistenca na karte je iné (1234567890-AT), vykáže sa z dekurzu (1234567809-AT). Ak je nesprávne, opravte ho aj tam.",
    ],
  ],
  ...[
    ["BE003", "7602161237"],
    ["7602161237", "7602161237-CZ"],
    ["7602161237-CZ", "7602161237"],
    ["1234567890-AT", "1234567890-DE"],
  ].map(
    ([visits = "", cards = ""]): Told => [
      `who was claimed as ${visits}, and is ${cards} on his card by now,`,
      { code: cards },
      { code: visits },
      [
        `tip: číslo poistenca na karte je iné (${cards}), vykáže sa z dekurzu (${visits}). Ak je nesprávne, opravte ho aj tam.`,
      ],
    ],
  ),
  [
    "nothing of a birth number that was corrected on the card, from where it is claimed",
    { code: "7602161237" },
    { code: "7602161273" },
    [],
  ],
  [
    "the number of who had neither that nor an insurer when he came",
    { code: "7602161237" },
    { code: "BE003", billTo: "0" },
    [
      "tip: dekurz nemá poisťovňu, preto sa nevykáže. Na karte je ZP 25 a číslo poistenca 7602161237: ak ho má zaplatiť, doplňte ich v dekurze.",
    ],
  ],
  [
    "nothing of a foreigner's visit that isn't claimed",
    { code: "1234567890-AT" },
    { code: "1234567809-AT", data: content(vd("I10")) },
    [],
  ],
  [
    "an insurer that had changed before the visit",
    { billTo: "25", _kap: { zp: "25", d: "2026-02-28T23:00:00.000Z" } },
    { billTo: "24" },
    [
      "tip: poisťovňa na karte je iná (ZP 25), vykáže sa z dekurzu (ZP 24). Ak je nesprávna, opravte ju aj tam.",
    ],
  ],
  [
    "nothing of an insurer that changed after the visit",
    { billTo: "25", _kap: { zp: "25", d: "2026-03-09T23:00:00.000Z" } },
    { billTo: "24" },
    [],
  ],
  [
    "another insurer on the card of who is not capitated",
    {},
    { billTo: "27" },
    [
      "tip: poisťovňa na karte je iná (ZP 25), vykáže sa z dekurzu (ZP 27). Ak je nesprávna, opravte ju aj tam.",
    ],
  ],
  [
    "nothing of an insurer that may have changed on 1 January",
    {},
    { billTo: "27", time: "2025-12-09T08:00:00Z" },
    ["zly timezone! [2025/12 !== 2026/03]"],
  ],
  ["an insurer without a price list", {}, { billTo: "99", hasOwnPayer: true }, ["neznámy cenník pre ZP 99"]],
  [
    "an unknown performance, and a range of diagnoses",
    {},
    { data: content(vd("I10-I15"), vv("?", {}, 1)) },
    ["neznáme body výkonu | VV kód: ? | 1", "neplatny kod pre VD | 1"],
  ],
  [
    "a wrong formula in the price list",
    {},
    { data: content(vd("J00"), vv("3", {}, 1)) },
    // For the visit as a whole, and at its line.
    ["chybný vzorec v cenníku (konzultácia)", "chybný vzorec v cenníku (konzultácia) | 1"],
  ],
  [
    "a performance before the first of several diagnoses, and a drug before any performance",
    {},
    { data: content(vv("1"), vd("I10"), pl("0006", "A"), vv("60", {}, 1), vd("E11")) },
    [
      "výkon nemá pred sebou diagnózu, preto sa nevykáže: 1",
      "liek nemá pred sebou vykázaný výkon, preto sa nevykáže: 0006",
      "tip: pred výkonom chýba diagnóza | 1",
    ],
  ],
  // "ľ" is the key for 2 without Shift.
  [
    "a count that is no number",
    {},
    { data: content(vd("I10"), section("vv", { id: ["[5702]", { id: "5702" }], count: "ľ" })) },
    ["výkon bez počtu, preto sa neuhradí: 5702"],
  ],
  ["no diagnosis", {}, { data: content(vv("1")) }, ["dekurz s výkonmi bez diagnózy"]],
  [
    "a diagnosis that was only written, not chosen",
    {},
    { data: content(section("vd", { id: "tlak" }), vv("1")) },
    ["výkon nemá pred sebou diagnózu, preto sa nevykáže: 1"],
  ],
  [
    "drugs without price, code or the right payment",
    {},
    { data: content(vd("I10"), vv("1", {}, 1), pl("1", "I"), pl(""), section("h-score")) },
    [
      "liek bez sumy | kod lieku: 1 | 1",
      'tip: liek nevhodný pre PL? | kód: 1, spôsob úhrady: "I" | 1',
      "PL bez udania lieku | 2",
      "Pri výkone <strong>H0006</strong> je potrebné pridať aj sekciu <strong>h-score</strong> | 3",
    ],
  ],
])("%s is told", async (_what, fields, record, expected) => {
  const batch = new BulkBuilder751a(claimsRun());
  const mato = person("Mato", "Ivan", fields);
  // A record with data of its own replaces the sections given here, since its fields are laid over
  // the visit.
  await batch.addHr(visit("9. 8:00", mato, [vd("I10"), vv("1", {}, 1)], record));
  await batch.finito();
  // Cuts out the day and the patient but leaves what follows them, so "RČ pacienta je neznáme |
  // 09.03.2026 Mato Ivan , nar. 76  | 1" is compared as "RČ pacienta je neznáme | 1".
  const usual = / \| \d\d\.\d\d\.\d{4} Mato Ivan , nar\. 76 /;
  expect(findingsOf(batch).map((finding) => finding.replace(usual, ""))).toEqual(expected);
});

test("a record without its patient, and one whose insurer is not known, have no rows", async () => {
  const batch = new BulkBuilder751a(claimsRun());
  // With no patient to name, the finding shows the patient's code and the summary of the record,
  // without its accents.
  await batch.addHr(visit("9. 8:00", undefined, [vd("I10"), vv("1")], { summary: "Bolesť" }));
  await batch.addHr(visit("9. 8:00", novak, [vd("I10"), vv("1")], { billTo: "" }));
  expect(await filesOf(batch)).toEqual({});
  expect(findingsOf(batch)).toEqual([
    'neznámy predmetný pacient | 09.03.2026 kod pcaienta: 7602161237  - "Bolest"',
    "poistovňa pacienta nie je uvedená | 09.03.2026 Novak Jan , nar. 76 ",
  ]);
});

test("all records may be claimed under one doctor, and the viewer still finds who examined", async () => {
  // With lekarId the record of one doctor is claimed under another. The report and the fact name
  // the latter as owner.
  const merged = new BulkBuilder751a(claimsRun({ lekarId: "A90001020" }));
  await merged.addHr(
    visit("9. 8:00", novak, [vd("I10"), vv("1", {}, 1)], { ownerId: javor, _reportingId: "r1" }),
  );
  await merged.finito();
  const [report] = merged.toDataFile().reports;
  expect(report?.ref).toMatchObject({ ownerId: "A90001020@P90001020101" });
  // The third line of the content is the first row. In front of its usual fields stands a
  // reference that names the record and the doctor who examined, which the text of the files
  // doesn't have.
  expect(report?.content[2]).toMatch(/^Novák9\/A90002001@P90001020101\/1\|1\|09\|/);
  expect(merged.facts.getFact(0)?.src).toEqual({
    hrId: "Novák9",
    patientId: "Novák",
    ownerId: "A90001020@P90001020101",
    oown: javor,
  });
});

test("findings and amounts follow their rows into the order of the file, and invoice numbers come later", async () => {
  const batch = new BulkBuilder751a(claimsRun());
  // Added first, but sorted behind Novák on the same day. His missing birth number must therefore
  // be told for row 2, not for row 1.
  const noRc = person("Žák", "Adam", { rc: "" });
  await batch.addHr(visit("9. 8:00", noRc, [vd("I10"), vv("5702", {}, 1)]));
  await batch.addHr(visit("9. 9:00", novak, [vd("I10"), vv("1", {}, 2)]));
  await batch.finito();
  const summary = batch.toMonthSummary();
  expect(findingsOf(batch)).toEqual(["RČ pacienta je neznáme | 09.03.2026 Zak Adam , nar. 76  | 2"]);
  const facts = batch.facts.getAll().filter(({ r }) => r);
  // The facts stay in the order in which the records were added; only their row numbers follow the
  // sorting. The error stays with the fact of 5702.
  expect(facts.map(({ origin, r, errors }) => [origin?.rowId, r?.code, errors?.length])).toEqual([
    [2, "5702", 1],
    [1, "1", undefined],
  ]);

  const placeholder = "0123456789abcdef0123456789abcdef";
  // The summary entries go back with an invoice number, which fills the field between 841 and EUR
  // in the header. It is empty in the files of the other tests.
  batch.updateCislaFaInOwnReports(summary.map((entry) => ({ ...entry, cisloFa: placeholder })));
  expect(batch.toDataFile().reports[0]?.content[1]).toBe(
    `|P90001|P90001020101|A90001020|1.00|202603|841|${placeholder}|EUR|`,
  );
});
