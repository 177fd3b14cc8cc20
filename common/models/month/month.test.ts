/*
 * Drives the month routes over HTTP against a started test app, with a small context that writes
 * three invoices in place of real batches. The tests share that app, its database, its folder and
 * `config`, so they must run one after the other; what they alter is put back by themselves or by
 * the setup before the next. The usual path is a preview, then a close, then a look at the numbers
 * in the answer. Much of it is about invoice numbers: which comes next, what a typed one may do,
 * and what becomes of them when a run breaks off halfway.
 */
import { existsSync } from "node:fs";
import { rm } from "node:fs/promises";
import { join } from "node:path";
import { BlobReader, TextWriter, ZipReader } from "@zip.js/zip.js";
import { afterAll, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { MonthContextBase } from "../../../lib/closing/contexts/base.ts";
import { preparePrintDataForDoklad } from "../../../lib/closing/jobs.ts";
import { UzavierkyIndex } from "../../../lib/closing/month-index.ts";
import { contextHandlers } from "../../../lib/closing/plan.ts";
import type { FileMap, SequenceRegister } from "../../../lib/closing/types.ts";
import type { ConfigEntry, PzsConfig } from "../../../lib/practice/types.ts";
import { PriceBuilder } from "../../../shared/price-builder.ts";
import { hr, section } from "../../../test/builders.ts";
import { startClinicalApp } from "../../../test/clinical-app.ts";
import type { TestRestApp } from "../../../test/rest-app.ts";
import { account } from "../account/model.ts";
import { attachment } from "../attachment/model.ts";
import { doklad } from "../doklad/model.ts";
import { sequence } from "../sequence/model.ts";
import { month } from "./model.ts";

/**
 * What stands behind the @ is the key of the entry in `config` that holds the company's `ico` and
 * sequences.
 */
const lipa = "A90001020@P90001020101";
const gastan = "A90003008@P90002008201";
const sequences = { fa0: { pattern: "{RRRR}-{NNN}" } };
/**
 * One `ico` is a number and the other a string, so both forms of the setting are exercised. The
 * two patterns differ, which lets a test tell from a number whose sequence it came from.
 */
const config = {
  P90001020101: { code: "P90001020101", ico: 90001020, sequences },
  P90002008201: { code: "P90002008201", ico: "90002008", sequences: { fa0: { pattern: "G{NNN}" } } },
  [lipa]: { name: "MUDr. Lipová", pzs: "P90001020101", care: 1 },
  [gastan]: { name: "MUDr. Gaštanová", pzs: "P90002008201", care: 1 },
};
/**
 * Kept as one mock for the whole run, because the app gets hold of it once, at the start; tests
 * change only its answer.
 */
const getPriceBuilders = vi.fn();

/** Writes an invoice for each insurer, as the contexts of the batches do. */
class Invoices extends MonthContextBase {
  override async make() {}

  /**
   * Runs in a simulation too: after a mere preview three documents are found. A document, an entry
   * in the register, a fact and a file are written for each insurer, and all four carry the same
   * placeholder, by which the number can be put in later.
   */
  override async close() {
    const { doklad } = this.models;
    const { sequenceRegister, monthId, facts } = this.masterState;
    for (const zp of ["24", "25", "27"]) {
      const ref = { context: "davka-test", month: monthId, zp, charakterDavky: "N" };
      const val = `placeholder${zp}`;
      const header = { from: { ico: this.company.ico }, to: {}, cisloFa: val, message: null };
      await doklad.create(doklad.initDoc({ ref, header }));
      const sequence = this.company.configHelper.getSequencePattern(this.pzsId, "fa0");
      const d = this.options.datumOdoslania.toISOString();
      // Insurer 24 gets an invoice without a number, hence the empty string at the head of the
      // expected lists. With 15 typed, 25 gets 2026-015 and 27 gets 2026-016.
      const needsFa = zp !== "24";
      sequenceRegister.list.push({ contextId: "test", sequence, d, zp, val, pzsId: this.pzsId, needsFa });
      facts.updateFact(null, { type: "money", r: { total: "1.00", sequence: val } });
      const fn = `fa-${zp}.json`;
      this.masterState.filesIndex.push({ type: "doklad", fn });
      this.files.files[fn] = JSON.stringify(preparePrintDataForDoklad({ header }));
      // The file lies flat in the bundle; this command has it copied into a folder named after the
      // insurer.
      this.files.postproc.push({ cmd: "cp", title: fn, src: fn, dest: `${zp}/${fn}` });
    }
  }

  /**
   * The content is handed over as a function here, while `close` puts in finished strings, so both
   * forms of a file are covered.
   */
  override async toFiles(): Promise<FileMap> {
    const fn = "print-mc-test.json";
    this.masterState.filesIndex.push({ type: "print", fn });
    return { files: { [fn]: () => JSON.stringify({ title: "Skúška" }) }, postproc: [] };
  }
}

let rest: TestRestApp;
/**
 * Whatever is sent to the window, one list of arguments a call. It is not emptied between tests,
 * so look at its end.
 */
const frames: unknown[][] = [];

beforeAll(async () => {
  // Makes "test" a known `contextId`; one without a handler is refused.
  contextHandlers["test"] = { Context: Invoices };
  // A property defined this way is not enumerable, so code that walks the entries of the settings
  // doesn't meet the function among them. The spread copies one level only: the entries remain
  // those of `config`, which is how a test changes a setting under the running app.
  const pzsConfig = Object.defineProperties({ ...config }, { getPriceBuilders: { value: getPriceBuilders } });
  rest = await startClinicalApp({
    models: [month, doklad, sequence, attachment, account],
    settings: {
      pzsConfig: pzsConfig as unknown as PzsConfig,
      hxToUI: (...frame: unknown[]) => frames.push(frame),
    },
  });
  // Sent with the requests unless a test gives its own: `identity` decides the company, `spark`
  // comes back in the frame for the window.
  rest.headers["identity"] = lipa;
  rest.headers["spark"] = "window-1";
});
afterAll(() => rest.close());

beforeEach(async () => {
  // A test that failed may have left its spies behind, so they go first. The shared mock then gets
  // its plain answer again: no error, no notes.
  vi.restoreAllMocks();
  getPriceBuilders.mockReset().mockImplementation(async () => ({ _hasError: false, _info: [] }));
  // Price builders are cached by identity. Without dropping the entry, a new answer of the mock
  // would not be asked for.
  delete rest.app.get("configHelper").getCachedPriceBuilders()[lipa];
  delete (config.P90001020101 as ConfigEntry).config;
  // Emptying the database is not enough, as the numbers of a closed month outlive its documents.
  // With folder and sequences both gone, numbering starts at 000 again.
  await rm(rest.app.olvaPath("uzavierka"), { recursive: true, force: true });
  for (const model of ["month", "doklad", "sequence", "hr", "patient"] as const)
    await rest.models[model].destroyAll();
});

/**
 * The spread in the two helpers below is shallow: a `config` in `more` replaces this one whole,
 * and `datumOdoslania` with it, unless it is given again.
 */
const asked = { contextId: "test", refDate: "2026/03", config: { faOpts: { datumOdoslania: "05.04.2026" } } };
const simulate = (more: object = {}) => rest.post("/months/makeContext", { ...asked, ...more });
const close = (more: object = {}) => rest.post("/months/finishContext", { ...asked, close: true, ...more });
const folderOf = (ico: string) => rest.app.olvaPath("uzavierka", ico, "202603");
/**
 * Files without a header, such as the print file, are passed over, so what is left is the invoice
 * numbers in the order of the files.
 */
const numbersIn = ({ body }: { body: { files: { header?: { cisloFa: string } }[] } }) =>
  body.files.flatMap(({ header }) => (header ? [header.cisloFa] : []));
/**
 * An answer that wrongly succeeds becomes [200, undefined], so the comparison fails and shows the
 * status.
 */
const refused = async (answer: Promise<{ status: number; body: { error?: { message: string } } }>) => {
  const { status, body } = await answer;
  return [status, body.error?.message];
};

it("a month is simulated, closed and fetched, and then stays as it is", async () => {
  // `close` is sent on purpose and must have no effect. No number is drawn for a preview: the
  // invoices show 2026XXX, and the next one is only announced. With `n` at -1 nothing has been
  // given out yet, so 000 comes next.
  const preview = await simulate({ close: true });
  expect(preview.body).toMatchObject({
    monthId: "2026/03",
    _faSequence: "{RRRR}-{NNN}",
    _final: false,
    files: [
      { title: "Skúška", money: [{ r: { sequence: "" } }, { r: { sequence: "2026XXX" } }, {}] },
      {},
      {},
      {},
    ],
    overview: { main: expect.stringContaining("<table") },
    _nextSequence: "2026-000",
    _nextSequenceInfo: { pattern: "2026-###", nPart: "000", n: -1 },
  });
  expect(numbersIn(preview)).toEqual(["", "2026XXX", "2026XXX"]);

  const { body: bundle } = await close({ serveBundle: true, config: { faOpts: { setSequence: "15" } } });
  expect(bundle).toEqual({ zipFn: "ico90001020-test-202603.zip", zipUrl: expect.any(String) });
  // The window that asked is told where to fetch the bundle, by the `spark` and `identity` of its
  // own request.
  expect(frames.at(-1)).toEqual([
    "PROCESS_BUNDLE",
    { url: bundle.zipUrl },
    { spark: "window-1", identity: lipa },
    1,
  ]);
  const blob = await (await fetch(bundle.zipUrl)).blob();
  const entries = await new ZipReader(new BlobReader(blob)).getEntries();
  expect(entries.map(({ filename }) => filename).sort()).toEqual(
    [
      "_overview.json",
      "_post-proc.json",
      "davka-soc-poist.report.js",
      "doklady.report.js",
      "fa-24.json",
      "fa-25.json",
      "fa-27.json",
      "print-mc-test.json",
    ].sort(),
  );
  const invoice = entries.find(({ filename }) => filename === "fa-27.json");
  // The placeholder must be gone from the packed file as well. 27 is the second numbered invoice
  // after 15, hence 16.
  expect(invoice && !invoice.directory && (await invoice.getData(new TextWriter()))).toContain('"2026016"');
  // Once fetched, the bundle disappears. That may happen a moment after the answer is out, so the
  // test polls instead of asking once.
  await expect.poll(async () => (await fetch(bundle.zipUrl)).status).toBe(404);

  const { body: list } = await rest.get("/months/list?contextId=auto");
  expect(list).toMatchObject({ "2026/03": { isFinalized: true, seqIdx: { start: 15 } } });
  expect(list["2026/03"].seqIdx.list.map(({ result }: { result: string }) => result)).toEqual([
    "",
    "2026-015",
    "2026-016",
  ]);
  // Not even `reset` opens a closed month again.
  const closed = [422, "Tento mesiac je už uzavretý. Nie je možné ho prepočítať."];
  expect(await refused(close())).toEqual(closed);
  expect(await refused(simulate({ reset: true }))).toEqual(closed);

  // Its documents are gone, but its numbers are not.
  await rest.models.month.destroyAll();
  const again = await simulate();
  expect(again.body).toMatchObject({ _final: true, _nextSequence: false });
  expect(numbersIn(again)).toEqual(["", "2026015", "2026016"]);
  // Three and not six: calculating again must not double the invoices.
  expect(await rest.models.doklad.find()).toHaveLength(3);
  expect(existsSync(join(folderOf("90001020"), "_render"))).toBe(false);
});

it("what can't be meant is refused before anything is touched", async () => {
  await simulate();
  const opts = (faOpts: object) => ({ config: { faOpts } });
  // "constructor" is a name that plain objects inherit, so a bare lookup among handlers could find
  // something under it. Days that don't exist must be refused rather than rolled over, as 30
  // February 2026 would become 2 March.
  const bad: [object, string | RegExp][] = [
    [{ refDate: "../../x" }, 'neznáme obdobie "../../x"'],
    [{ refDate: "2026/13" }, 'neznáme obdobie "2026/13"'],
    [{ refDate: "2026-02-30" }, 'neznáme obdobie "2026-02-30"'],
    [{ contextId: "748n" }, "neznámy kontext uzávierky '748n'"],
    [{ contextId: "constructor" }, "neznámy kontext uzávierky 'constructor'"],
    [opts({ setSequence: "1.5" }), '"1.5" nie je číslo, od ktorého sa dá číslovať'],
    [opts({ datumOdoslania: "31.02.2026" }), 'neznámy dátum odoslania "31.02.2026"'],
    [opts({ lekarId: gastan }), `lekár ${gastan} nepatrí subjektu s IČO "90001020"`],
  ];
  // Sent with `reset`, so a check that came too late would already have cost the calculated month.
  // Afterwards that month must still be listed, and no other beside it.
  for (const [more, message] of bad)
    expect(await refused(close({ reset: true, ...more }))).toEqual([422, message]);
  expect(Object.keys((await rest.get("/months/list")).body)).toEqual(["2026/03"]);

  const { sequences: own } = config.P90001020101;
  config.P90001020101.sequences = {} as typeof own;
  const unnumbered = await refused(simulate());
  // Put back before the expectation, so that a failure there doesn't spoil the tests that follow.
  config.P90001020101.sequences = own;
  expect(unnumbered).toEqual([422, 'pre subjekt s IČO "90001020" nie je zadaná sekvencia pre číslo faktúry']);
  // The month of the local clock, not that of Greenwich.
  const late = new Date(2026, 2, 31, 23, 50).toISOString();
  // Where the clock is five hours behind Greenwich, 23:50 on 31 March is written as 04:50 on 1
  // April. Read without turning it back to local time, that would give 2026/04.
  expect((await simulate({ refDate: late })).body.monthId).toBe("2026/03");
});

it("there is one closing at a time, and a failed one lets the next in", async () => {
  // Which of the two wins is not settled, so the statuses are sorted and the loser is looked up.
  const [first, second] = await Promise.all([simulate(), simulate()]);
  expect([first.status, second.status].sort()).toEqual([200, 422]);
  const loser = first.status === 422 ? first : second;
  expect(loser.body.error.message).toBe("Uzatvorenie mesiaca už prebieha");

  delete rest.app.get("configHelper").getCachedPriceBuilders()[lipa];
  const notes = [{ zp: "25", msg: "chýbajúci cenník" }];
  getPriceBuilders.mockImplementation(async () => ({ _hasError: true, _info: notes }));
  const message = `Chyba v cenníkoch! lekár: ${lipa}. chýbajúci cenník, ZP: 25`;
  expect(await refused(simulate({ reset: true }))).toEqual([422, message]);
  getPriceBuilders.mockImplementation(async () => ({ _hasError: false, _info: [] }));
  // Had the failed run kept its hold, this would be refused as already running.
  expect((await simulate()).status).toBe(200);
  expect(await rest.models.doklad.find()).toHaveLength(3);
});

it("a close that failed while numbering goes on where it was, and gives no number twice", async () => {
  const { doklad } = rest.models;
  const draw = doklad.getNextSequence;
  const numbers = vi.spyOn(doklad, "getNextSequence");
  // The first invoice draws a real number, the second fails. So 000 is spent on March while the
  // month stays open.
  numbers.mockImplementationOnce(draw).mockRejectedValueOnce(new Error("disk full"));
  expect(await refused(close())).toEqual([500, "disk full"]);
  numbers.mockRestore();
  // February closes in between and takes 001 and 002. When March goes on, it keeps 000 and its
  // second invoice gets 003; the typed 1 is ignored because numbering has begun.
  expect(numbersIn(await close({ refDate: "2026/02" }))).toEqual(["", "2026001", "2026002"]);
  expect((await rest.get("/months/list")).body["2026/03"].isFinalized).toBe(false);
  // What is typed comes too late.
  const typed = { config: { faOpts: { ...asked.config.faOpts, setSequence: 1 } } };
  expect(numbersIn(await close(typed))).toEqual(["", "2026000", "2026003"]);
});

it("a typed number holds for the whole month, also when the disk fails behind its first invoice", async () => {
  const typed = (setSequence: number, refDate = "2026/03") =>
    close({ refDate, config: { faOpts: { datumOdoslania: "05.04.2026", setSequence } } });
  // Somebody has mistyped the number of a document.
  const { data } = hr(section("doklad", { cs: ["2026-900", { propName: "fa0" }] }));
  const document = { type: "accounting-document", time: "2026-03-07T09:00:00.000Z", state: 0, ownerId: lipa };
  await rest.models.hr.create({ ...document, patientId: "p", data });
  // The mistyped 900 doesn't pull the sequence along: 4 typed gives 004 and 005, and 006 comes
  // next.
  expect(numbersIn(await typed(4))).toEqual(["", "2026004", "2026005"]);

  // Taken before the spy is set, so that the mock can still do the real writing.
  const write = UzavierkyIndex.prototype.writeSequenceIndex;
  const disk = vi.spyOn(UzavierkyIndex.prototype, "writeSequenceIndex");
  const isNumbered = ({ list }: SequenceRegister) => list.filter(({ result }) => result).length;
  // Lets the writing fail as soon as `count` entries have a number, but only for a register that
  // has a `start`. With 0 it fails before the first number, with 2 after both, and with infinity
  // not at all. It has to be a `function`, since the real method needs the index as `this`.
  const failFrom = (count: number) =>
    disk.mockImplementation(async function (this: UzavierkyIndex, month, register) {
      if (register.start !== null && isNumbered(register) >= count) throw new Error("disk full");
      await write.call(this, month, register);
    });
  failFrom(0);
  expect(await refused(typed(60, "2026/04"))).toEqual([500, "disk full"]);
  // The failure came before a number was drawn, so the typed 60 has left no trace: 006 is still
  // next.
  expect((await simulate({ refDate: "2026/04" })).body._nextSequence).toBe("2026-006");
  failFrom(2);
  // This time 060 and 061 are drawn before the writing fails. They stay with April, so May gets
  // 062 and 063, April later its own two in spite of the typed 80, and June 064 and 065.
  expect(await refused(typed(60, "2026/04"))).toEqual([500, "disk full"]);
  failFrom(Number.POSITIVE_INFINITY);
  // Meanwhile another month goes on, and what is typed now comes too late.
  expect(numbersIn(await close({ refDate: "2026/05" }))).toEqual(["", "2026062", "2026063"]);
  expect(numbersIn(await typed(80, "2026/04"))).toEqual(["", "2026060", "2026061"]);
  expect(numbersIn(await close({ refDate: "2026/06" }))).toEqual(["", "2026064", "2026065"]);

  // Who has it calculated again, as is usual, gets the same numbers, unless others have been drawn since.
  const breakOff = async (refDate: string, from = 2) => {
    failFrom(from);
    expect(await refused(typed(70, refDate))).toEqual([500, "disk full"]);
    failFrom(Number.POSITIVE_INFINITY);
  };
  const july = { refDate: "2026/07", reset: true };
  // Broken off after one number or after both, a recalculated July is offered 070 again, as
  // nothing else has been drawn.
  for (const from of [1, 2]) {
    await breakOff(july.refDate, from);
    expect((await simulate(july)).body._nextSequence).toBe("2026-070");
  }
  const draw = () =>
    rest.models.sequence.getNextSequence("P90001", '"fa0"', "2026-04-05", undefined, 1, true, true);
  // July had 070 and 071, and the foreign draw takes 072. Going back to 070 would now give a
  // number twice, so 073 is offered.
  await breakOff(july.refDate);
  await draw();
  expect((await simulate(july)).body._nextSequence).toBe("2026-073");
  // Or just now, while years of documents are looked through.
  await breakOff(july.refDate);
  const list = UzavierkyIndex.prototype.listMonths;
  // Slips the draw into the middle of the run, just before the months are listed. The real method
  // is held in `list`, or the mock would lose it.
  vi.spyOn(UzavierkyIndex.prototype, "listMonths").mockImplementationOnce(async function (
    this: UzavierkyIndex,
  ) {
    await draw();
    return list.call(this);
  });
  expect((await simulate(july)).body._nextSequence).toBe("2026-073");
  disk.mockRestore();
});

it("a typed number gives no invoice the number of another one", async () => {
  const from = (setSequence: number | string, refDate: string, datumOdoslania = "05.04.2026") =>
    close({ refDate, config: { faOpts: { datumOdoslania, setSequence } } });
  const taken = (number: string, by: string) => [
    422,
    `Číslo ${number} už má ${by}. Spustite znova "Uzatvorenie mesiaca" a zadajte iné číslo faktúry, alebo ponechajte navrhnuté.`,
  ];
  expect(numbersIn(await from("7", "2026/02"))).toEqual(["", "2026007", "2026008"]);
  // 6 would give 006 and 007, and February has 007. One clash refuses the whole close, and
  // February remains the last closed month.
  expect(await refused(from("6", "2026/03"))).toEqual(taken("2026007", "faktúra za mesiac 2026/02"));
  expect((await rest.get("/months/last?context=test")).body).toBe("2026/02");

  const record = { patientId: "p", type: "accounting-document", time: "2026-04-07T09:00:00.000Z", state: 0 };
  const numbered = (cs: string, props = {}) => hr(section("doklad", { cs: [cs, props] }));
  const store = ({ data }: ReturnType<typeof hr>, ownerId = lipa) =>
    rest.models.hr.create({ ...record, data, ownerId });
  // Only the first of these stands in the way. The second belongs to another sequence and the
  // third to the other company, so 001 and 002 can still be given to invoices.
  await store(numbered("2026-004", { propName: "fa0" }));
  await store(numbered("2026-001", { propName: "prijem" }));
  await store(numbered("2026-002"), gastan);
  // 3 would give 003 and 004, and the second is taken by the document.
  expect(await refused(from("3", "2026/03"))).toEqual(taken("2026004", "účtovný doklad z 07.04.2026"));
  expect((await rest.get("/months/list")).body["2026/03"].isFinalized).toBe(false);

  // A gap is filled, and the sequence goes on where it was.
  expect(numbersIn(await from("1", "2026/03"))).toEqual(["", "2026001", "2026002"]);
  // February had reached 008, so filling the gap at 001 and 002 leaves 009 as the next.
  expect((await simulate({ refDate: "2026/04" })).body._nextSequence).toBe("2026-009");
  // Somebody has set the counter back.
  await rest.models.sequence.resetSequence("P90001", "fa0", null, 5);
  expect((await simulate({ refDate: "2026/04" })).body).toMatchObject({
    _nextSequence: "2026-006",
    _nextSequenceInfo: { nPart: "006" },
  });
  // Since the preview a document got the number.
  await store(numbered("2026-006", { propName: "fa0" }));
  // The counter stands at 5, but 006 now belongs to the document and 007 and 008 to February, so
  // the numbers go on at 009.
  expect(numbersIn(await close({ refDate: "2026/04" }))).toEqual(["", "2026009", "2026010"]);
  // Each year may begin anew.
  expect(numbersIn(await from("1", "2026/12", "05.01.2027"))).toEqual(["", "2027001", "2027002"]);
  const next = await simulate({ refDate: "2027/01", config: { faOpts: { datumOdoslania: "05.02.2027" } } });
  expect(next.body._nextSequence).toBe("2027-003");
});

it("claims whose records, patients or settings have changed since are built anew before they are closed", async () => {
  const { hr, hrReporting, patient } = rest.models;
  const novak = await patient.create({ code: "7602161237", lastName: "Novák" });
  // `more` comes last, so a caller can override the state or add data.
  const visit = (ownerId: string, more: object = {}) =>
    hr.create({
      patientId: novak.id,
      time: "2026-03-10T09:00:00.000Z",
      type: "session",
      ownerId,
      state: 1,
      ...more,
    });
  const stale = [
    422,
    "Údaje mesiaca 2026/03 sa od posledného výpočtu zmenili. Pred uzavretím je potrebné ho prepočítať. " +
      'Spustite znova "Uzatvorenie mesiaca" s voľbou "Prepočítať?" áno.',
  ];
  const { id } = await visit(lipa);
  await simulate();
  // The order matters, as the changes build on one another. The last is a visit in state 0 that
  // counts because it carries a `kp`; the bare one stored at the end of the test does not.
  const changes = [
    () => hr.updateAttributes(id, { summary: "opravené" }),
    () => hrReporting.create({ originHrId: id, patientId: "p", type: "session", mode: "rProper" }),
    () => visit(lipa),
    // What the preview misses is often a birth number, or the agreement with an insurer.
    () => patient.updateAttributes(novak.id, { rc: "760216/1237" }),
    async () => void Object.assign(config.P90001020101, { config: { zp: { soc: { contractId: "1" } } } }),
    async () => {
      const cenniky = { 25: { params: "cenaBodu=0,05" } };
      // Relies on the `config` object that the change before has put there. Without it the price
      // list would go into a throwaway object and nothing would have changed.
      Object.assign((config.P90001020101 as ConfigEntry).config ?? {}, { cenniky });
    },
    // A new price list, or new parameters of it, are in force from the next start.
    async () => {
      const list = new PriceBuilder({ vykon: [{ label: "body", if: "", value: 0.05, calc: "cena" }] });
      getPriceBuilders.mockImplementation(async () => ({ 25: list, _hasError: false, _info: [] }));
      // Dropping the cached entry stands for the restart, after which the builders are asked for
      // anew.
      delete rest.app.get("configHelper").getCachedPriceBuilders()[lipa];
    },
    () => visit(lipa, { state: 0, data: { kp: [{ id: 1, order: 0, props: { type: "kp" }, value: {} }] } }),
  ];
  for (const change of changes) {
    await change();
    expect(await refused(close())).toEqual(stale);
    // Calculating again makes the present state the new basis, so the next change is tested by
    // itself.
    expect((await simulate({ reset: true })).status).toBe(200);
  }
  // Neither an unfinished visit nor the other company's work is claimed, nor does a batch name a telephone.
  await patient.updateAttributes(novak.id, { telephone: "0900" });
  await visit(lipa, { state: 0 });
  await visit(gastan);
  expect((await close()).body._final).toBe(true);
});

it("what was filled in otherwise since the calculation counts, or the month isn't closed", async () => {
  const faOpts = { datumOdoslania: "05.04.2026", dniSplatnosti: "14", lekarId: lipa };
  await simulate({ config: { faOpts } });
  // The message names each differing field. `null` for `lekarId` is a change from the one
  // calculated with.
  const changes: [object, string][] = [
    [{ datumOdoslania: "06.04.2026" }, "Dátum odoslania"],
    [{ dniSplatnosti: 30 }, "Počet dní splatnosti"],
    [{ lekarId: null, dniSplatnosti: 30 }, "Počet dní splatnosti, Zjednotiť pod lekára"],
  ];
  for (const [change, what] of changes) {
    expect(await refused(close({ config: { faOpts: { ...faOpts, ...change } } }))).toEqual([
      422,
      `Mesiac 2026/03 bol vypočítaný s iným údajom: ${what}. Pred uzavretím je potrebné ho prepočítať. ` +
        'Spustite znova "Uzatvorenie mesiaca" s voľbou "Prepočítať?" áno.',
    ]);
  }
  // An option left out doesn't count as changed, and 14 equals the "14" of the calculation.
  expect((await close({ config: { faOpts: { dniSplatnosti: 14 } } })).body._final).toBe(true);
});

it("two companies of one server close their months apart", async () => {
  const other = { headers: { identity: gastan } };
  await simulate();
  const { body } = await rest.post("/months/finishContext", { ...asked, close: true }, other);
  // The other company draws from its own pattern and its own counter.
  expect(numbersIn({ body })).toEqual(["", "G000", "G001"]);
  expect((await rest.get("/months/list", other)).body["2026/03"].isFinalized).toBe(true);
  expect((await rest.get("/months/list")).body["2026/03"].isFinalized).toBe(false);
  expect((await simulate({ reset: true })).status).toBe(200);
  const issuers = (await rest.models.doklad.find()).map(({ header }) => header.from["ico"]);
  // Calculating one company's month with `reset` has replaced its own three invoices and left the
  // other's alone.
  expect(issuers.sort()).toEqual([...Array(3).fill("90001020"), ...Array(3).fill("90002008")]);
});

it("the number shown is the one that comes next, also in another part of the company", async () => {
  const part = config.P90002008201;
  // Both entries now have the same `ico`, so the second identity works in the first one's company
  // but keeps its own pattern. The number shown must follow that pattern. The old value is put
  // back before the expectations.
  part.ico = String(config.P90001020101.ico);
  const other = { headers: { identity: gastan } };
  const preview = await rest.post("/months/makeContext", asked, other);
  const closed = await rest.post("/months/finishContext", { ...asked, close: true }, other);
  part.ico = "90002008";
  expect(preview.body._nextSequence).toBe("G000");
  expect(numbersIn(closed)).toEqual(["", "G000", "G001"]);
});

it("lists an insurer's batch files and the last closed month", async () => {
  const ask = (more: object) => rest.post("/months/remoteDavka", { zp: "25", refDate: "2026/03", ...more });
  expect(await refused(ask({ action: "send" }))).toEqual([
    422,
    'za dané obdobie "2026/03" ešte nie je urobená uzávierka. nie je možné pokračovať, kým tak neurobíte.',
  ]);
  await simulate();
  // A simulated month is not a closed one, so there is nothing to return yet.
  expect((await rest.get("/months/last?context=test")).status).toBe(204);
  expect((await ask({ action: "send" })).body).toEqual({ ico: "90001020", zp: "25", send: {}, files: [] });
  // "ico" is also a field of the answer; as an action it is unknown and refused.
  expect((await ask({ action: "ico" })).status).toBe(400);
  // With `reset`, the month is calculated anew and closed in one request.
  await close({ reset: true });
  expect((await rest.get("/months/last?context=test")).body).toBe("2026/03");
});
