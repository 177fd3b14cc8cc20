/*
 * Runs whole month closings through the REST app and compares what is claimed, invoiced and told
 * with what the stored visits call for. Each test starts its own app, with the March visits and
 * one reporting copy in it and the date held at the beginning of April 2026. Through the helpers a
 * test either closes the month and unpacks the files of the bundle, or only calculates it and
 * looks at the invoices. Many tests first change the app's configuration, price lists or patient
 * cards in place and then calculate again, so the change has to come before the request that is to
 * see it.
 */
import { readFile } from "node:fs/promises";
import { BlobReader, TextWriter, ZipReader } from "@zip.js/zip.js";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { BatchError, DavkaData, Doklad, SequenceEntry } from "../../../lib/closing/types.ts";
import type { ConfigEntry } from "../../../lib/practice/types.ts";
import { care } from "../../../shared/cs.ts";
import { content, type SectionDraft, section, td, vd, vv } from "../../../test/builders.ts";
import { javor, lipova, person, visit } from "../../../test/claims.ts";
import { type ClosingApp, startClosing } from "../../../test/closing.ts";

/**
 * A doctor of the second company. Closing under this identity gives that company's files and not
 * those of the first.
 */
const gastanova = "A90003008@P90002008201";

/**
 * Keeps the builder's defaults, which the expectations below show as code 7602161237 and insurer
 * 25.
 */
const novak = person("Novák", "Ján");
/**
 * Visits get their id from the last name and the day, so the space in this name also stands in the
 * id to which the reporting copy refers.
 */
const mala = person("Malá Veľká", "Ľudmila & Eva", {
  gender: "female",
  rc: "545216/1232",
  code: "5452161232",
});
const breza = person("Breza", "Emil", { rc: "800505/1238", code: "8005051238", billTo: "24" });
/**
 * Like the next patient, known by a code without an rc.
 */
const huber = person("Huber", "Anna", { code: "1234567890-AT", rc: "", gender: "female", billTo: "27" });
const tulak = person("Neznámy", "Fero", { code: "BE4711", rc: "", billTo: "24" });
/** Eleven months old on the last day of March, and a year on the day of the closing. */
const dieta = person("Malinová", "Ema", {
  code: "2504011233",
  rc: "255401/1233",
  birthDate: "2025-04-01",
  gender: "female",
});

/**
 * The day of the capitation is independent of the visit that records it: the first visit in March
 * carries one from 2020.
 */
const kp = (day: string) => section("kp", { date: [day, { propValue: day }] });
const drug = section("pl", { id: ["[0006] Diklofenak", { id: "0006", propSpUhr: "A" }], qty: "2" });
const sick = [
  section("pn", { id: "A123456", vyziadane_datum: ["", { propValue: "2026-03-05T08:00:00Z" }] }),
  vv("71.DPN", { propType: "soc", propBody: 130 }),
];
const followed = td("E11.9", {
  from: ["", { propValue: "2026-03-12T00:00:00Z" }],
  dispenzarizacia: ["áno", { propValue: 1 }],
  ok: ["Mesiac", { propValue: "M" }],
  frekvencia: ["3", { propValue: 3 }],
  dlzka: ["0", { propValue: 0 }],
});

/** A month in which everything happens. */
const visits = [
  visit("2. 8:00", novak, [kp("2020-01-15T09:00:00Z"), vd("I10"), vv("1", {}, 1)]),
  visit("31. 23:50", novak, [vd("Z00.0"), vv("160", {}, 1), vd("I10"), vv("5702", {}, 1), drug]),
  visit("3. 8:00", mala, [vd("J06.9"), vv("60", {}, 1), ...sick], { billTo: "25" }),
  // He changed his insurer between two visits.
  visit("4. 8:00", breza, [kp("2026-03-04T08:00:00Z"), vd("I10"), vv("60", {}, 1)], {
    billTo: "25",
  }),
  visit("20. 8:00", breza, [kp("2026-03-20T08:00:00Z"), vd("I10"), vv("62", {}, 2)]),
  visit("5. 8:00", huber, [vd("S93.4"), vv("60", {}, 1)]),
  visit("6. 8:00", tulak, [vd("T14"), vv("60", {}, 1)]),
  visit("7. 8:00", huber, [vd("T14"), vv("1", {}, 1)], { billTo: "0", hasOwnPayer: true }),
  visit(
    "12. 8:00",
    novak,
    [section("od", { reason: ["K", { propValue: "K" }] }), vd("E11.9"), vv("5702", {}, 1), followed],
    {
      ownerId: javor,
    },
  ),
  // Neither a cancelled visit nor one that is not finished is paid, but of the latter the doctor hears.
  visit("13. 8:00", mala, [kp("2026-03-13T08:00:00Z"), vd("I10"), vv("160", {}, 1)], {
    state: 2,
  }),
  visit("14. 8:00", mala, [vd("I10"), vv("160", {}, 1)], { state: 0 }),
  // Claimed before; what was amended since is claimed once more.
  visit("15. 8:00", mala, [vd("I10"), vv("1", {}, 1)], { timeReportProper: "2026-04-02" }),
  visit("16. 8:00", mala, [vd("I10"), vv("1", {}, 1)], { timeReportProper: "2026-04-02" }),
  visit("1. 0:00", novak, [vd("I10"), vv("1", {}, 9)], { time: "2026-03-31T22:00:00.000Z" }),
  visit("17. 8:00", dieta, [kp("2026-03-17T08:00:00Z"), vd("Z00.1"), vv("2", {}, 1)], {
    ownerId: gastanova,
  }),
];

let rest: ClosingApp;
beforeEach(async () => {
  // Only Date is faked, so timers and requests go on as usual. It is half past midnight local
  // time, when in UTC the day before has not ended yet: whatever takes the day from UTC would show
  // here.
  vi.useFakeTimers({ now: new Date(2026, 3, 2, 0, 30), toFake: ["Date"] });
  rest = await startClosing();
  await rest.store(visits);
  // Lies over the visit of the 16th and replaces its diagnosis and service with J00 and 63. The
  // visit itself counts as claimed already, so it is the copy that brings it into the batches
  // again.
  await rest.models.hrReporting.create({
    originHrId: "Malá Veľká16",
    patientId: "Malá Veľká",
    type: "session",
    time: "2026-03-16T08:00:00Z",
    ownerId: lipova,
    mode: "rAmend",
    data: visit("16. 8:00", mala, [vd("J00"), vv("63", {}, 1)]).hr.data,
  });
});
afterEach(async () => {
  await rest.close();
  vi.useRealTimers();
});

/**
 * The common request. Tests spread it and override single keys; the spread is shallow, so a test
 * that gives its own config replaces faOpts as a whole, with the date of sending and the days
 * until payment.
 */
const asked = {
  contextId: "auto",
  refDate: "2026/03",
  config: { faOpts: { datumOdoslania: "05.04.2026", dniSplatnosti: 14 } },
};

/**
 * Calculates anew, closes the month of the identity's company and returns the files of the served
 * bundle by name. Directories are kept as names with an empty text.
 */
const close = async (identity: string): Promise<Map<string, string>> => {
  const request = { ...asked, reset: true, close: true, serveBundle: true };
  const { body } = await rest.post("/months/finishContext", request, { headers: { identity } });
  const entries = await new ZipReader(new BlobReader(await (await fetch(body.zipUrl)).blob())).getEntries();
  const texts = entries.map(async (entry) => [
    entry.filename,
    entry.directory ? "" : await entry.getData(new TextWriter()),
  ]);
  return new Map((await Promise.all(texts)) as [string, string][]);
};

/**
 * Makes one line of each finding from message, comment and row, leaving out what is empty.
 * Findings about the whole batch come before those of its reports.
 */
const findings = (text: string): string => {
  const { globalErrors, reports }: DavkaData = JSON.parse(text);
  const lineOf = ({ message, comment, row }: BatchError) =>
    [message, comment, row].filter(Boolean).join(" | ");
  return [...globalErrors, ...reports.flatMap(({ errors }) => errors)].map(lineOf).join("\n");
};

/** All files but the pages in one text; of those for the viewer only what was found wrong. Carriage returns are seen. */
const shown = (files: Map<string, string>): string =>
  [...files]
    .filter(([name]) => !name.endsWith(".js"))
    .sort(([a], [b]) => (a < b ? -1 : 1))
    .map(
      ([name, text]) =>
        `=== ${name}\n${name.startsWith("print-") ? findings(text) : text.replaceAll("\r", "␍")}\n`,
    )
    .join("\n");

it("what can't be read is told, the rest is claimed, and the month is not closed", async () => {
  // Both methods are kept before they are spied on, so the spies can hand their first calls to the
  // real ones.
  const { patient, hr } = rest.models;
  // First they are read for the comparison with what stands there when the month is closed: by visits, then all.
  const readPatients = patient.batchLoadPatientData;
  const patients = vi.spyOn(patient, "batchLoadPatientData");
  // Answers given "once" are used up in order: two real reads, then the failure, and after that
  // the original again. The number of real reads must match how often the calculation reads before
  // the step that is to fail; if that changes, the failure hits another step.
  patients.mockImplementationOnce(readPatients).mockImplementationOnce(readPatients);
  patients.mockRejectedValueOnce(new Error("disk error"));
  const readCopies = hr.batchLoadHrReporting;
  const copies = vi.spyOn(hr, "batchLoadHrReporting");
  // One real read and then the failure, since the copies are read once for the comparison.
  copies.mockImplementationOnce(readCopies).mockRejectedValueOnce(new Error("disk error"));
  const { body } = await rest.post("/months/makeContext", asked);
  patients.mockRestore();
  copies.mockRestore();
  // Batches have a title and invoices do not, which is how the tests tell them apart in the common
  // list of files.
  const batches: DavkaData[] = body.files.filter(({ title }: Partial<DavkaData>) => title);
  // What was lost is named by its range, so the user knows which patients and visits are missing.
  // The same two texts must return in the refusal below.
  const left = ["pacienti 1 až 6", "dekurzy od 02.03.2026 do 31.03.2026 (11)"];
  const told = batches.flatMap(({ title, globalErrors }) =>
    globalErrors.map(({ message }) => [title, message]),
  );
  expect(told).toEqual([
    ["Kapitácie", `${left[0]}: údaje sa nepodarilo načítať (disk error)`],
    ["Sociálna poisťovňa", `${left[1]}: údaje sa nepodarilo načítať (disk error)`],
    ["Výkony", "dekurz s výkonmi nie je uzavretý, preto sa nevykáže"],
  ]);
  // The failures elsewhere must not cost the services their reports.
  expect(batches.find(({ title }) => title === "Výkony")?.reports).toHaveLength(6);

  // The spies are gone by now and no reset is asked for, so the refusal rests on what the first
  // calculation kept, not on a new failure.
  const refused = await rest.post("/months/finishContext", { ...asked, close: true });
  expect([refused.status, refused.body.error.message]).toEqual([
    422,
    `Mesiac 2026/03 nie je možné uzavrieť, lebo časť údajov sa nepodarilo načítať: ${left.join(", ")}. Je potrebné ho prepočítať. Spustite znova "Uzatvorenie mesiaca" s voľbou "Prepočítať?" áno.`,
  ]);
});

/** Rows of the invoices by their file names, and what the overview says. */
const simulate = async (more: object = {}) => {
  // Calculates without closing, so it can be called several times in a test. What is passed in is
  // spread last and may override even reset.
  const { status, body } = await rest.post("/months/makeContext", { ...asked, reset: true, ...more });
  // Thrown with the server's message; otherwise a refused request would show up only as a missing
  // list of files.
  if (status !== 200) throw new Error(body.error.message);
  const invoices: Partial<Doklad>[] = body.files.filter(({ type }: Partial<Doklad>) => type === "fa0");
  return {
    invoices: Object.fromEntries(
      invoices.map((invoice) => [
        rest.models.doklad.getPathInfo(invoice as Doklad).fn,
        invoice.rows?.map(({ sectionLabel, label, desc, sum }) =>
          [sectionLabel, label, desc, sum].filter(Boolean).join(" | "),
        ),
      ]),
    ),
    overview: body.overview.main as string,
  };
};

/**
 * Gives the object that the running app uses and not a copy, so an assignment to it takes effect
 * with the next calculation.
 */
const configOf = (key: string): ConfigEntry => rest.app.get("pzsConfig")[key] as ConfigEntry;

it("a practice without a general doctor bills drugs and its catchment area", async () => {
  // Changes the kind of care of one doctor only. The rows below are grouped under the identities
  // of both, each group opened by the doctor's own.
  configOf(lipova).care = care.LSPP;
  const { config } = configOf("P90001020101");
  // The contract number contains markup, to show that it is escaped in the invoice's message; the
  // empty date leaves the gap of two spaces after it.
  Object.assign(config?.zp?.["25"] ?? {}, { spadCount: 1200, contractId: "<b>1", contractDate: "" });
  const { invoices } = await simulate();
  expect(invoices["fa-25-N-101.json"]).toEqual([
    lipova,
    "za podané lieky | 1.24",
    "špeciálne položky",
    "IPP | počet: 2 | 3.00",
    "prevencia | počet: 1 | 32.40",
    "výkon | počet: 2 | 24.80",
    javor,
    "špeciálne položky",
    "výkon | počet: 1 | 7.20",
    "spádové územie | 0.05",
    "spádové územie | 0.05",
  ]);
  const [{ header } = {}] = await rest.models.doklad.find({
    where: { ref: { zp: "25", charakterDavky: "N" } },
  });
  expect(header?.message).toContain("zmluvy č.&lt;b&gt;1  fakturujem");
});

it("two parts of one company have an invoice and a number each", async () => {
  // Equal numbers make one company of two parts. Both invoices then name both parts, 101 and 201,
  // and only the part to which they belong keeps the file names distinct.
  configOf("P90002008201").ico = configOf("P90001020101").ico as string;
  const { invoices } = await simulate();
  expect(Object.keys(invoices).filter((fn) => fn.startsWith("fa-25-N"))).toEqual([
    "fa-25-N-P90001-101-201.json",
    "fa-25-N-P90002-101-201.json",
  ]);
  const { "2026/03": month } = (await rest.get("/months/list")).body;
  // A set drops duplicates, so equal sizes mean that no number of the sequence was given twice.
  const list: SequenceEntry[] = month.seqIdx.list;
  expect(new Set(list.map(({ val }) => val)).size).toBe(list.length);
});

it("all may be claimed under one doctor, and the overview says who examined", async () => {
  // The second doctor's visits go under the first, so his heading leaves the invoice; the overview
  // gains a column that keeps him visible.
  const { invoices, overview } = await simulate({ config: { faOpts: { lekarId: lipova } } });
  expect(invoices["fa-25-N-101.json"]).not.toContain(javor);
  expect(overview).toContain('<td class="">vyšetril</td>');
  expect(overview).toContain("Javor [001@101]");
});

it("the statistics count the company's records", async () => {
  const { status } = await rest.post("/months/makeContext", { ...asked, contextId: "stats", reset: true });
  expect(status).toBe(200);
  const file = rest.app.olvaPath("uzavierka", "90001020", "202603", "stats-2026-03.json");
  // Of the fifteen visits stored, one falls on the first of April and one belongs to the other
  // company's doctor, which leaves 13; the canceled and the unfinished one count here. They are
  // spread over five patients, and the most for one are the five visits of mala. The count of 6
  // fits all the patients stored.
  expect(JSON.parse(await readFile(file, "utf8")).total).toMatchObject({
    "@patient-count": 6,
    byMonth: { "2026/03": { "@sum-hr-count": 13 } },
    " ALL": { "@sum-patient-count": 5, "@hr-count-max": 5 },
  });
});

it("stored variables that the price lists can't use are told", async () => {
  const lists = configOf(lipova).config?.cenniky;
  // Here spad is used by the formula that is set below and so is not told. The name written with
  // spaces before the equals sign is, and so is kapitaciaDieta, which no rule asks for.
  Object.assign(lists?.["25"] ?? {}, { params: "cenaBodu = 0,05;spad=0,04 ; kapitaciaDieta=4" });
  // Neither a value with a currency sign nor a name in the wrong case is accepted.
  Object.assign(lists?.["27"] ?? {}, { params: "cenaBodu=0,05 €;cenabodu=0,05" });
  // Both doctors get the formula, which spans two lines to show that a line break does not hide
  // the variable in it.
  for (const doctor of [lipova, javor]) {
    const builders = await rest.app.get("configHelper").getPriceBuilders(doctor);
    Object.assign(builders?.["25"]?.data.pacient?.[0] ?? {}, { calc: "1 *\nspad" });
  }
  const { body } = await rest.post("/months/makeContext", { ...asked, reset: true });
  const batch: DavkaData = body.files.find(({ title }: Partial<DavkaData>) => title === "Výkony");
  const told = batch.globalErrors.map(({ message, comment }) => `${comment}: ${message}`);
  const unused = (payer: string, variable: string) =>
    `ZP ${payer}: premenná cenníka "${variable}" sa nepoužila. Opravte ju v Nastaveniach, napr. cenaBodu=0,05.`;
  // Each variable is told once, with the text as it was typed, so that it can be found in the
  // settings.
  expect(told.filter((finding) => finding.includes("premenná"))).toEqual([
    unused("25", "cenaBodu = 0,05"),
    unused("25", "kapitaciaDieta=4"),
    unused("27", "cenaBodu=0,05 €"),
    unused("27", "cenabodu=0,05"),
  ]);
});

it("a month's visits become the batches and invoices of each company, to the byte", async () => {
  // The texts are compared with whole files, which is asynchronous: without await a difference
  // would not fail the test. Carriage returns are made visible beforehand, so a changed line
  // ending counts as a difference.
  await expect(shown(await close(lipova))).toMatchFileSnapshot("golden/lipa.txt");
  await expect(shown(await close(gastanova))).toMatchFileSnapshot("golden/gastan.txt");
});

it("the IČO of somebody who has left the server is no former one of the company", async () => {
  await close(lipova);
  const { doklad } = rest.models;
  const [invoice] = await doklad.find();
  // The copy must be a new document, so the revision and the old id are taken off before it is
  // created with an id of its own and a foreign number in its header.
  const { _rev, _id, ...others } = invoice!;
  await doklad.create({ ...others, id: "0", header: { ...others.header, from: { ico: "90009999" } } });
  // April is calculated with that invoice in the store; the empty list below shows that it gives
  // rise to no finding.
  const { body } = await rest.post("/months/makeContext", { ...asked, refDate: "2026/04", reset: true });
  const batch: DavkaData = body.files.find(({ title }: Partial<DavkaData>) => title === "Výkony");
  expect(batch.globalErrors.map(({ message }) => message)).toEqual([]);
});

it("a practice that joins another company after its own closing is paid once for whom it holds", async () => {
  // Finds the invoices that bill the capitation of adults by the label of their row, whichever
  // insurer they are for.
  const paidIn = (files: Map<string, string>) =>
    [...files].flatMap(([name, text]) =>
      name.startsWith("fa-") && text.includes('"18 - 62 rokov"') ? name : [],
    );
  expect(paidIn(await close(lipova))).toEqual(["fa-24-N-101.json", "fa-25-N-101.json"]);
  // Done between the two closings: the first ran under the old company, and the second now covers
  // the doctor as a member of the new one.
  configOf("P90001020101").ico = configOf("P90002008201").ico as string;
  const files = await close(gastanova);
  expect(paidIn(files)).toEqual([]);
  // The list of those whose diagnoses are followed costs nobody anything.
  expect([...files.keys()].filter((name) => name.startsWith("davka-101"))).toEqual([
    "davka-101-799a-N-25-pocet.001",
  ]);
  // The finding names the number under which the capitation was claimed, which is the one the
  // first closing used.
  expect(findings(files.get("print-mc-kap.json") ?? "")).toBe(
    "kapitácia je už vykázaná pod IČO 90001020, preto sa nevykáže znova | MUDr. Katarína Lipová",
  );
});

it("a capitated patient for whom nobody would pay is told", async () => {
  // The card loses its insurer while the capitation from 2020 stays, so there is no price list in
  // which the patient could be looked up.
  await rest.models.patient.updateAttributes("Novák", { billTo: "" });
  // The builders are changed in place, so the missing rule is seen by the calculations that
  // follow.
  const builders = await rest.app.get("configHelper").getPriceBuilders(lipova);
  // The list forgets the adults.
  builders?.["24"]?.data.pacient?.splice(3, 1);
  // With reset each call calculates anew and sees the latest change of the card.
  const told = async () => {
    const request = { ...asked, refDate: "2026/04", reset: true };
    const { body } = await rest.post("/months/makeContext", request);
    const batch: DavkaData = body.files.find(({ title }: Partial<DavkaData>) => title === "Kapitácie");
    return batch.globalErrors.map(({ message, comment }) => `${comment}: ${message}`);
  };
  const breza =
    "Breza Emil, kód 8005051238: pacient bez cenovej skupiny: cenník pre ZP 24 preňho nemá pravidlo";
  expect(await told()).toEqual([
    "Novák Ján, kód 7602161237: pacient bez cenovej skupiny: neznáma poisťovňa",
    breza,
  ]);
  // So older versions wrote the general insurer.
  await rest.models.patient.updateAttributes("Novák", { billTo: "BE25" });
  // "BE25" is taken for insurer 25, so novak is no longer named, while breza still has no matching
  // rule.
  expect(await told()).toEqual([breza]);
});

it("who is listed with one insurer and billed to another is told, until he is capitated anew", async () => {
  const listed = async () => {
    const { body } = await rest.post("/months/makeContext", { ...asked, refDate: "2026/04", reset: true });
    const batch: DavkaData = body.files.find(({ title }: Partial<DavkaData>) => title === "Kapitácie");
    return batch.globalErrors.map(({ message, comment }) => `${comment}: ${message}`);
  };
  const told = (card: string) => [
    `Novák Ján, kód 7602161237: kapitácia: ZP 25, karta pacienta: ${card}. Je potrebné zapísať novú kapitáciu odo dňa, keď sa poisťovňa zmenila.`,
  ];
  // "0" stands on the card for no insurer and is told as such. In the next step another insurer is
  // named by its number, and the capitation remains with 25 in both cases.
  await rest.models.patient.updateAttributes("Novák", { billTo: "0" });
  expect(await listed()).toEqual(told("žiadna"));
  await rest.models.patient.updateAttributes("Novák", { billTo: "27" });
  expect(await listed()).toEqual(told("ZP 27"));
  const time = "2026-04-09T08:00:00Z";
  // The builder's _id is passed on as id when the record is created. With it comes a capitation of
  // the 9th of April under insurer 27, which now agrees with the card.
  const { _id, ...record } = visit("9. 8:00", novak, [kp(time)], { time, billTo: "27" }).hr;
  await rest.models.hr.create({ ...record, id: _id });
  // Awaited here, so that the following calculation finds the patient's info with the new
  // capitation.
  await rest.models.patientInfo.buildByPatientCode(novak.code ?? "", lipova, true);
  expect(await listed()).toEqual([]);
  const { invoices } = await simulate({ refDate: "2026/04" });
  expect(invoices["fa-27-N-101.json"]).toContain("18 - 62 rokov | 1 x 2.60 | 2.60");
});

it("doctors are paid for those whom they hold also when nobody came, and not for less than what was mended since", async () => {
  const april = { refDate: "2026/04" };
  // Without an insurer novak drops out, which leaves only breza on the invoice of 24.
  await rest.models.patient.updateAttributes("Novák", { billTo: "" });
  const { invoices } = await simulate(april);
  expect(invoices).toEqual({
    "fa-24-N-101.json": [lipova, "kapitácie", "18 - 62 rokov | 1 x 2.60 | 2.60"],
  });
  // The card changes after the calculation and the request does not ask for a reset. Closing must
  // be refused, because the stored result no longer matches the data.
  await rest.models.patient.updateAttributes("Novák", { billTo: "25" });
  const { body } = await rest.post("/months/finishContext", { ...asked, ...april, close: true });
  expect(body.error?.message).toContain("Údaje mesiaca 2026/04 sa od posledného výpočtu zmenili.");
});

it("a score stays with its performance, wherever it was written and whatever is reported differently", async () => {
  const time = "2026-05-05T08:00:00Z";
  // Puts the additional sections between the two services, so the score can follow its service in
  // one visit and come before everything in the other.
  const data = (...more: SectionDraft[]) => content(vd("I10"), vv("H0006", {}, 1), ...more, vv("1", {}, 1));
  const score = section("h-score", { risk: "4" });
  const usual = content(score, vd("I10"), vv("160", {}, 1), vv("H0006", {}, 1));
  await rest.store([
    visit("5. 8:00", novak, [], { time, data: data(score) }),
    visit("6. 8:00", novak, [], { time: "2026-05-06T08:00:00Z", data: usual }),
  ]);
  const copy = { originHrId: "Novák5", patientId: "Novák", type: "session", time, ownerId: lipova };
  // The copy repeats the visit of the 5th without the score. The first row below has it all the
  // same: leaving it out of a copy does not take it from the service.
  await rest.models.hrReporting.create({ ...copy, mode: "rProper", data: data() });
  const { body } = await rest.post("/months/makeContext", { ...asked, refDate: "2026/05" });
  const { reports }: DavkaData = body.files.find(({ title }: Partial<DavkaData>) => title === "Výkony");
  // The first two lines of the batch are skipped, and of each row only columns 5 to 15 are
  // compared. The score stands with H0006 in both visits and with no other service.
  expect(reports[0]?.content.slice(2).map((line) => line.split("|").slice(5, 16).join("|"))).toEqual([
    "I10|H0006|1|||N|120||SKOR02|1.00|0.00",
    "I10|1|1|||N|80||||",
    "I10|160|1|||N|540||||",
    "I10|H0006|1|||N|120||SKOR02|1.00|0.00",
  ]);
});

it("who changed his insurer after the month is paid for by the old one", async () => {
  // The first two rows, the doctor and the heading of the section, are cut off so that only the
  // amounts are compared.
  const capitated = async () => {
    const { invoices } = await simulate({ refDate: "2026/12" });
    return Object.entries(invoices).map(([fn, rows]) => [fn, ...(rows ?? []).slice(2)]);
  };
  const one = "18 - 62 rokov | 1 x 2.60 | 2.60";
  // Insurer 24 pays for breza and dlhy, 2 x 2.60 = 5.20, and 25 for novak alone. The same result
  // is expected before and after the changes made for January.
  const both = [
    ["fa-24-N-101.json", "18 - 62 rokov | 2 x 2.60 | 5.20"],
    ["fa-25-N-101.json", one],
  ];
  // Only his capitation is older than his insurer.
  const dlhy = person("Dlhý", "Karol", { rc: "811105/1233", code: "8111051233", billTo: "24" });
  // Gives the visit its real time; the day in the call of visit then serves only for the id.
  const at = (time: string, billTo: string) => ({ time, billTo });
  // Capitated under 25 in 2021 but seen in November under 24, so in December 24 pays for him: the
  // insurer of the later visit counts, not the one at the capitation.
  await rest.store([
    visit("1. 8:00", dlhy, [kp("2021-02-01T08:00:00Z")], at("2021-02-01T08:00:00Z", "25")),
    visit("2. 8:00", dlhy, [vd("I10")], at("2026-11-02T08:00:00Z", "24")),
  ]);
  expect(await capitated()).toEqual(both);

  await rest.models.patient.updateAttributes(breza._id, { billTo: "27" });
  for (const [who, billTo] of [
    [breza, "27"],
    [dlhy, "24"],
  ] as const) {
    // 23:00 UTC on the last of December is midnight of the first of January in local time, so this
    // capitation belongs to the new year and must leave December alone.
    const january = visit("4. 8:00", who, [kp("2026-12-31T23:00:00Z")], at("2027-01-04T08:00:00Z", billTo));
    const { _id, ...record } = january.hr;
    // The suffix is needed because breza has a visit on the 4th of March, from which the same id
    // would arise.
    await rest.models.hr.create({ ...record, id: `${_id}-2027` });
    await rest.models.patientInfo.buildByPatientCode(who.code ?? "", lipova, true);
  }
  expect(await capitated()).toEqual(both);
});

it("a December visit that is written after New Year, with the new insurer, is told and moves no capitation", async () => {
  // Moves the faked date past New Year, so that the records created below count as written after
  // it. The app started by beforeEach keeps running.
  vi.setSystemTime(new Date(2027, 0, 3, 9));
  // Gathers three views of December: findings, who is claimed with which insurer, and which
  // invoices hold exactly one capitated adult. The lines claimed start with the record's id up to
  // the first slash, which is why the ids below begin with "late".
  const december = async () => {
    const { body } = await rest.post("/months/makeContext", { ...asked, refDate: "2026/12", reset: true });
    const batches: DavkaData[] = body.files.filter(({ title }: Partial<DavkaData>) => title);
    const { invoices } = await simulate({ refDate: "2026/12" });
    return {
      told: batches.flatMap(({ globalErrors }) => globalErrors.map(({ message }) => message)),
      claimed: batches.flatMap(({ reports }) =>
        reports.flatMap(({ ref, content }) =>
          content.filter((line) => line.startsWith("late")).map((line) => `${line.split("/")[0]}: ${ref.zp}`),
        ),
      ),
      capitated: Object.keys(invoices).filter((fn) =>
        invoices[fn]?.includes("18 - 62 rokov | 1 x 2.60 | 2.60"),
      ),
    };
  };
  const performed = [vd("I10"), vv("5702", {}, 1)];
  // Stored while the card still says 24, as a December visit with the old insurer.
  await rest.store([visit("9. 8:00", breza, performed, { time: "2026-12-09T08:00:00Z" })]);
  await rest.models.patient.updateAttributes(breza._id, { billTo: "27" });
  // Each as a window writes it now: with the insurer of the card.
  for (const [id, who, time, sections] of [
    ["late Breza", { ...breza, billTo: "27" }, "2026-12-29T08:00:00Z", performed],
    ["late Novák", novak, "2026-12-29T09:00:00Z", performed],
    ["capitation", { ...breza, billTo: "27" }, "2027-01-03T08:00:00Z", [kp("2026-12-31T23:00:00Z")]],
  ] as const) {
    // The ids are chosen by hand, since those from name and day would not begin with "late".
    const { _id, ...record } = visit("1. 8:00", who, [...sections], { time }).hr;
    await rest.models.hr.create({ ...record, id });
  }
  await rest.models.patientInfo.buildByPatientCode(breza.code ?? "", lipova, true);
  const capitated = ["fa-24-N-101.json", "fa-25-N-101.json"];
  // The visit is claimed with 27 as it was written, but the finding names the insurer that applied
  // then. The one of novak was written just as late and is not told, since his insurer did not
  // change. Neither visit moves a capitation.
  expect(await december()).toEqual({
    told: [
      "dekurz zapísaný po Novom roku má ZP 27 z dnešnej karty, ale vtedy mal pacient ZP 24. Opravte ju v dekurze.",
    ],
    claimed: ["late Breza: 27", "late Novák: 25"],
    capitated,
  });
  // Corrected in the record and not on the card. hasOwnPayer is set along with it, and both the
  // finding and the claim then follow the record.
  await rest.models.hr.updateAttributes("late Breza", { billTo: "24", hasOwnPayer: true });
  expect(await december()).toEqual({
    told: [],
    claimed: ["late Breza: 24", "late Novák: 25"],
    capitated,
  });
});

it("a patient with two cards is capitated once, and insurers hear only of visits that they pay", async () => {
  // Two cards with the same code and rc and different last names; as ids follow the name, they are
  // two patients to the store.
  const cards = ["Dvojitá", "Dvojitá-Nová"].map((lastName) =>
    person(lastName, "Iva", { code: "9052021236", rc: "905202/1236", gender: "female", billTo: "27" }),
  );
  const leaving = person("Odchádzajúci", "Ivo", { code: "9002021235", rc: "900202/1235", billTo: "27" });
  // The zero is part of the template, so only days from 1 to 9 give a valid time.
  const at = (day: number, billTo = "27") => ({ time: `2026-09-0${day}T08:00:00Z`, billTo });
  await rest.store([
    ...cards.map((card) => visit("1. 8:00", card, [kp("2026-09-01T08:00:00Z")], at(1))),
    visit("2. 8:00", leaving, [kp("2026-09-02T08:00:00Z")], at(2)),
    visit("3. 8:00", leaving, [section("xkp", { date: ["", {}] })], at(3, "0")),
  ]);
  const { body } = await rest.post("/months/makeContext", { ...asked, refDate: "2026/09" });
  const batch: DavkaData = body.files.find(({ title }: Partial<DavkaData>) => title === "Kapitácie");
  const told = batch.globalErrors.map(({ message, comment }) => `${comment}: ${message}`);
  // Other patients may have findings of their own in this month, so only those of the three cards
  // are compared.
  expect(told.filter((finding) => /^(Dvoj|Odch)/.test(finding))).toEqual([
    "Odchádzajúci Ivo, kód 9002021235: zrušenie kapitácie sa nevykáže, lebo dekurz nemá poisťovňu",
    "Dvojitá-Nová Iva, kód 9052021236: rovnaký kód pacienta má aj iná karta, preto sa táto nevykáže. Opravte kód pacienta, alebo zmažte kartu, ktorá je navyše.",
  ]);
  // One file only: the capitation taken back has no insurer in its record, so no batch is made
  // that would report it.
  expect(batch.reports.map(({ fileName }) => fileName)).toEqual(["davka-101-748n-N-27-prirastok.001"]);
  const invoices: Partial<Doklad>[] = body.files.filter(({ type }: Partial<Doklad>) => type === "fa0");
  const capitated = invoices.flatMap(({ ref, rows = [] }) => (ref?.zp === "27" ? rows : []));
  // Three cards were capitated under 27 in this month, yet a single person is billed.
  expect(capitated.flatMap(({ desc }) => desc ?? [])).toEqual(["1 x 2.60"]);
});

it("each visit that nobody would pay is named once, and one that the patient pays himself is not", async () => {
  const performance = [vd("I10"), vv("62", {}, 1)];
  // The day is pasted into the time as it is and must therefore have two digits.
  const june = (day: number, who: typeof novak, sections: SectionDraft[], more: object = {}) =>
    visit(`${day}. 8:00`, who, sections, { time: `2026-06-${day}T08:00:00Z`, ...more });
  await rest.store([
    june(21, novak, [...performance, ...sick], { billTo: "" }),
    june(22, novak, performance, { billTo: "", state: 0 }),
    june(23, novak, [vd("I10")], { billTo: "" }),
    june(24, novak, performance, { billTo: "0", hasOwnPayer: true }),
    // His card has got its insurer since.
    june(28, novak, performance, { billTo: "0" }),
    june(25, novak, [...performance, ...sick], { billTo: "0", state: 0 }),
    // Only one of the two doctors has agreed on prices with his insurer.
    june(26, huber, [...performance, vv("1", {}, 1)]),
    june(27, huber, [...performance, vv("1", {}, 1)], { ownerId: javor }),
  ]);
  const lists = await rest.app.get("configHelper").getPriceBuilders(javor);
  // Removes the list of insurer 27 for one doctor only, so the same kind of visit is paid on the
  // 26th and has no price on the 27th.
  delete lists?.["27"];
  const { body } = await rest.post("/months/makeContext", { ...asked, refDate: "2026/06" });
  const batches: DavkaData[] = body.files.filter(({ title }: Partial<DavkaData>) => title);
  const named = batches.flatMap(({ title, globalErrors, reports }) =>
    [...globalErrors, ...reports.flatMap(({ errors }) => errors)].map(({ message, sessionId }) =>
      [title, sessionId, message].join(" | "),
    ),
  );
  // Left out are the 23rd, which has no service, the 24th, which the patient pays himself, the
  // 25th, which is unfinished and has "0" for its insurer, and the 26th, for which there is a
  // price list. The visit of the 27th has two services without a price and is still named once.
  expect(named).toEqual([
    "Výkony | Novák22 | dekurz s výkonmi nie je uzavretý, preto sa nevykáže",
    "Výkony | Novák21 | poistovňa pacienta nie je uvedená",
    "Výkony | Huber27 | neznámy cenník pre ZP 27",
    "Výkony | Novák28 | dekurz nemá poisťovňu, preto sa nevykáže. Na karte je ZP 25: ak ho má zaplatiť, doplňte ju v dekurze.",
  ]);
});

it("who finishes a visit after its month was closed hears that nobody will pay for it", async () => {
  const performance = [vd("I10"), vv("62", {}, 1)];
  // Unfinished unless a test says otherwise. Months must have one digit and days two, because the
  // zero before the month is part of the template.
  const summer = (month: number, day: number, more: object = {}, sections = performance) =>
    visit(`${day}. 8:00`, breza, sections, { time: `2026-0${month}-${day}T08:00:00Z`, state: 0, ...more });
  // Each visit differs from the one on the 11th in one respect: already finished, without an
  // insurer in two spellings, without a service, in June, in August, or finished in the midst of
  // the closing.
  await rest.store([
    summer(7, 10, { state: 1 }),
    summer(7, 11),
    summer(7, 12, { billTo: "0" }),
    summer(7, 13, { billTo: "" }),
    summer(7, 14, {}, [vd("I10")]),
    summer(6, 15),
    summer(8, 16),
    summer(7, 17),
  ]);
  const frames: unknown[][] = [];
  // Replaces the app's channel to the user interface, so the frames can be examined with all their
  // arguments.
  rest.app.set("hxToUI", (...frame) => void frames.push(frame));
  const told = () => frames.filter(([type]) => type === "SAGA_SESSION_UNCLAIMED");
  const warning = (time: string) => {
    const payload = { month: "2026/07", time, patient: "Breza Emil" };
    return ["SAGA_SESSION_UNCLAIMED", payload, { identity: lipova }, 1];
  };

  const faOpts = { ...asked.config.faOpts, datumOdoslania: "05.08.2026" };
  const july = { ...asked, refDate: "2026/07", close: true, config: { faOpts } };
  // A colleague finishes one while the invoices get their numbers.
  const { doklad } = rest.models;
  // Kept before the spy, so that the replacement can still draw a real number.
  const draw = doklad.getNextSequence;
  // Numbers are drawn after the visits were read, so a visit finished at this moment is missing
  // from the claim although the month is only just being closed. It has to be told like one
  // finished later.
  const numbers = vi.spyOn(doklad, "getNextSequence").mockImplementationOnce(async (...args) => {
    await rest.patch("/hrs", { id: "Breza17", state: 1 });
    return draw(...args);
  });
  expect((await rest.post("/months/finishContext", july)).body._final).toBe(true);
  numbers.mockRestore();
  // The warning may come after the answer to the request, so it is waited for.
  await expect.poll(told).toMatchObject([warning("2026-07-17T08:00:00Z")]);
  frames.length = 0;

  // It was claimed, and only opened again.
  await rest.patch("/hrs", { id: "Breza10", state: 0, grantSave: 1 });
  // The 11th comes last: once its warning has arrived, a wrong one for an earlier visit would most
  // likely be in the list too and make it too long. No warning is due for the 10th, which was
  // claimed, for the 12th and 13th, which have no insurer, for the 14th without a service, or for
  // the two in months that are not closed.
  for (const day of [10, 12, 13, 14, 15, 16, 11]) {
    const { body } = await rest.patch("/hrs", { id: `Breza${day}`, state: 1 });
    expect(body.state).toBe(1);
  }
  await expect.poll(told).toMatchObject([warning("2026-07-11T08:00:00Z")]);
});
