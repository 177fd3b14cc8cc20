/*
 * Runs the monthly closing of one specialist against a fresh app for each test and compares the
 * batches, findings and invoices it answers with. Visits are built with readable ids, stored, and
 * closed as December 2026 and then January 2027; the January helper relies on December being
 * closed already, as it moves one of its visits. The last two tests change visits afterwards and
 * collect the messages that the app sends to the page. The clock is faked throughout, and the
 * helpers move it on to the day of each closing.
 */
import { cpSync, readFileSync, rmSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it, vi } from "vitest";
import type { DavkaData, Doklad } from "../../../lib/closing/types.ts";
import type { ConfigEntry } from "../../../lib/practice/types.ts";
import type { UiMessagePayload } from "../../../shared/types/ui-message.ts";
import { content, type SectionDraft, section, td, vd, vv } from "../../../test/builders.ts";
import { javor, lipova, person, visit } from "../../../test/claims.ts";
import { type ClosingApp, startClosing } from "../../../test/closing.ts";

/** Two months of a specialist who has no general doctor beside him. */

const novak = person("Novák", "Ján");
const mala = person("Malá", "Eva", { code: "5452161232", rc: "545216/1232", gender: "female" });
const breza = person("Breza", "Emil", { code: "8005051238", rc: "800505/1238", billTo: "24" });
const sam = person("Sám", "Pavol", { code: "8111051233", rc: "811105/1233", billTo: "0" });

const od = section("od", { reason: ["K", { propValue: "K" }] });
const performed = [od, vd("E11.9"), vv("60", {}, 1)];
const day = (iso: string): [string, { propValue: string }] => ["", { propValue: `${iso}T08:00:00Z` }];
/**
 * `since` is the day that the findings quote as "zistené dňa". Whether the inclusion is claimed
 * depends on it: it has to fit the month being closed, or an earlier batch or visit has to account
 * for it.
 */
const followed = (since: string, code = "I20.0") =>
  td(code, {
    from: day(since),
    dispenzarizacia: ["áno", { propValue: 1 }],
    ok: ["Mesiac", { propValue: "M" }],
    frekvencia: ["3", { propValue: 3 }],
    dlzka: ["0", { propValue: 0 }],
  });
/**
 * Carries nothing but the id of the diagnosis. The reason, the length and the frequency are left
 * out, which is what the three findings for "Malá 01-06" are about.
 */
const released = (code: string) => section("xtd", { id: [`[${code}]`, { id: code }] });
const sick = [section("pn", { id: "A123456" }), vv("71.DPN", { propType: "soc", propBody: 130 })];

let rest: ClosingApp;
beforeEach(async () => {
  // Months count from 0, so this is the fourth of January 2027, when December is due for closing.
  // Only Date is faked: with the timers faked too, requests and `expect.poll` could wait for ever.
  vi.useFakeTimers({ now: new Date(2027, 0, 4, 9), toFake: ["Date"] });
  rest = await startClosing();
  rest.headers["identity"] = javor;
  delete rest.app.get("pzsConfig")[lipova];
});
afterEach(async () => {
  await rest.close();
  vi.useRealTimers();
});

/** "12-05": the fifth of December. The id is the patient's surname and that day. */
const on = (date: string, who: typeof novak, sections: SectionDraft[], fields: object = {}) => {
  // "12-05" gives 2026-12-05 and "01-02" gives 2027-01-02. Any month but December falls in 2027,
  // so a visit of March 2026 has to bring its own `time`; `fields` is spread last and wins over
  // the values set here.
  const time = `${date.startsWith("12") ? 2026 : 2027}-${date}T08:00:00.000Z`;
  const item = visit("1. 8:00", who, sections, { time, ownerId: javor, ...fields });
  const id = `${who.lastName} ${date}`;
  return { ...item, hr: { ...item.hr, id, _id: id } };
};

const store = async (...items: ReturnType<typeof on>[]) => {
  await rest.store(items);
  // Built once the whole list is stored, and one after another, so that what is known of a patient
  // with several visits takes in all of them.
  for (const { data } of items)
    await rest.models.patientInfo.buildByPatientCode(data?.code ?? "", javor, true);
};

/**
 * Asks for the closing of one month and boils the answer down to sorted lines, so that the order
 * of files and rows doesn't matter to the tests. Without `close` it is a trial that leaves the
 * month open.
 */
const run = async (refDate: string, close = false) => {
  const faOpts = { datumOdoslania: "04.02.2027", dniSplatnosti: 14 };
  const request = { contextId: "auto", refDate, reset: true, close, config: { faOpts } };
  const { status, body } = await rest.post("/months/finishContext", request);
  // Throws with the server's own message, which says more in a failed test than a missing `files`
  // would.
  if (status !== 200) throw new Error(body.error.message);
  const batches: DavkaData[] = body.files.filter(({ title }: Partial<DavkaData>) => title);
  const reports = batches.flatMap(({ reports }) => reports);
  // A content line starts with the id of its visit, up to the first slash, and becomes for
  // instance "Malá 12-02 > davka-101-753a-N-25.001". Lines that start with "|" belong to no visit
  // and are dropped. The ids made by `on` have no slash, so the split can't cut them short.
  const rows = reports.flatMap(({ fileName, content }) =>
    content.flatMap((line) => (line.startsWith("|") ? [] : `${line.split("/")[0]} > ${fileName}`)),
  );
  const findings = batches.flatMap(({ globalErrors, reports }) => [
    ...globalErrors,
    ...reports.flatMap(({ errors }) => errors),
  ]);
  // Batches are told by their title and invoices by type "fa0", as both come in the same list of
  // files. An invoice without `ref.zp` is listed as "sp".
  const invoices: Partial<Doklad>[] = body.files.filter(({ type }: Partial<Doklad>) => type === "fa0");
  return {
    rows: rows.sort(),
    findings: findings.map(({ message, sessionId, comment }) => `${sessionId ?? comment}: ${message}`).sort(),
    invoices: invoices.map(({ ref, footer }) => `${ref?.zp ?? "sp"} ${(footer as { total?: string }).total}`),
  };
};

/**
 * Stores one visit for each way a visit can go, and closes December with them. Some differ in one
 * detail only: payer "0" is passed over in silence for Sám, but named for Novák, whose card has
 * 25; state 2 gives neither row nor finding, while a missing state and "1" are named as not
 * closed.
 */
const closeDecember = async () => {
  await store(
    on("12-01", novak, [...performed, ...sick]),
    on("12-02", mala, [...performed, followed("2026-12-02")]),
    // Taken over from a colleague, with the day on which the illness was found.
    on("12-03", breza, [...performed, followed("2019-03-12", "E11.9")]),
    on("12-04", sam, [...performed, followed("2026-12-04")]),
    on("12-05", novak, [...performed, followed("2026-12-05")], { billTo: "0" }),
    // Followed since March, which was closed with another program.
    on("03-05", novak, [followed("2026-03-05", "J45.0")], { time: "2026-03-05T08:00:00.000Z" }),
    on("12-06", novak, [
      ...[od, vd("I10"), section("vv", { id: ["[5702]", { id: "5702" }], count: "2x" })],
      followed("2026-03-05", "J45.0"),
    ]),
    on("12-07", mala, performed, { state: undefined }),
    on("12-08", mala, performed, { state: "1" }),
    on("12-09", mala, performed, { state: 2 }),
    on("12-10", mala, [od, vv("60", {}, 1)]),
    // Written after New Year, for a care that began before.
    on("01-02", breza, [...performed, followed("2026-12-31")]),
  );
  return run("2026/12", true);
};

it("each visit is in one batch, or named with its reason", async () => {
  // The totals can be checked by hand: payer 25 has two visits with a counted 60 (12-01 and 12-02)
  // at 19.10 each, which makes 38.20. "Novák 12-06" has a row but adds nothing, because "2x" isn't
  // read as a count. "Breza 01-02" is here only with its inclusion of 31 December; its procedure
  // waits for January.
  expect(await closeDecember()).toEqual({
    rows: [
      "Breza 01-02 > davka-101-799a-N-24-pocet.001",
      "Breza 12-03 > davka-101-753a-N-24.001",
      "Malá 12-02 > davka-101-753a-N-25.001",
      "Malá 12-02 > davka-101-799a-N-25-pocet.001",
      "Novák 12-01 > davka-101-753a-N-25.001",
      "Novák 12-01 > davka-90001020-sp.json",
      "Novák 12-06 > davka-101-753a-N-25.001",
    ],
    findings: [
      'Breza 12-03: zaradenie do dispenzárnej starostlivosti sa nevykáže, lebo "zistené dňa" je 12.03.2019: E11.9. Zapíšte deň zaradenia.',
      "Malá 12-07: dekurz s výkonmi nie je uzavretý, preto sa nevykáže",
      "Malá 12-08: dekurz s výkonmi nie je uzavretý, preto sa nevykáže",
      "Malá 12-10: dekurz s výkonmi bez diagnózy",
      "Novák 12-05: dekurz nemá poisťovňu, preto sa nevykáže. Na karte je ZP 25: ak ho má zaplatiť, doplňte ju v dekurze.",
      "Novák 12-05: zaradenie do dispenzárnej starostlivosti sa nevykáže, lebo dekurz nemá poisťovňu: I20.0",
      "Novák 12-06: výkon bez počtu, preto sa neuhradí: 5702",
    ],
    invoices: ["sp 6.50", "24 17.20", "25 38.20"],
  });
});

it("what a specialist is claimed as follows from his settings where his code says nothing", async () => {
  const config = rest.app.get("pzsConfig");
  const neurologist = "A90002004@P90001020101";
  const { [javor]: settings } = config;
  // Leaves out the two settings this test is about and keeps the rest for the new identity.
  const { care: _, specialization: _none, ...own } = settings!;
  delete config[javor];
  config[neurologist] = { ...own, code: "A90002004" };
  rest.headers["identity"] = neurologist;
  const seen = on("12-02", mala, [...performed, followed("2026-12-02")], { ownerId: neurologist });
  await rest.store([seen]);
  // What he knows of her was stored before anybody said that he is a specialist.
  await rest.models.patientInfo.buildByPatientCode(mala.code ?? "", neurologist, true);
  // A trial run, so that the same month can still be closed below once `care` is set. Without it
  // the visit lands in batch 751a and the missing setting is named.
  const { rows, findings } = await run("2026/12");
  expect(rows).toEqual(["Malá 12-02 > davka-101-751a-N-25.001"]);
  expect(findings).toContainEqual(
    expect.stringContaining('P90001020101-A90002004.json: lekárovi chýba "care"'),
  );

  // With this one setting the same visit moves from 751a to 753a, and its inclusion gets a 799a
  // batch as well.
  config[neurologist].care = 5;
  const specialist = await run("2026/12", true);
  expect(specialist.findings).toEqual([]);
  expect(specialist.rows).toEqual([
    "Malá 12-02 > davka-101-753a-N-25.001",
    "Malá 12-02 > davka-101-799a-N-25-pocet.001",
  ]);
  const folder = rest.app.olvaPath("uzavierka", "90001020", "202612");
  // Takes the sixth field of the second line of each file as written to disk, since the rows
  // compared above don't show it.
  const headers = ["davka-101-753a-N-25.001", "davka-101-799a-N-25-pocet.001"].map(
    (fn) => readFileSync(join(folder, fn), "utf8").split("\r\n")[1]?.split("|")[5],
  );
  expect(headers).toEqual(["845", "845"]);
});

it("a month whose folder was removed is claimed again, also when a copy lies beside it", async () => {
  const { rows } = await closeDecember();
  const folder = rest.app.olvaPath("uzavierka", "90001020");
  // The copy still holds December. If it were taken for a closed month, the visits would count as
  // claimed and the second run would come out without them.
  cpSync(folder, `${folder} - zaloha`, { recursive: true });
  rmSync(join(folder, "202612"), { recursive: true });
  expect((await run("2026/12", true)).rows).toEqual(rows);
});

/**
 * Needs `closeDecember` before it. It goes on to the fourth of February, adds the visits of
 * January, moves one that December has claimed into January, and removes the "soc" payer, so that
 * the certificate of "Novák 01-08" has nobody to go to.
 */
const closeJanuary = async () => {
  vi.setSystemTime(new Date(2027, 1, 4, 9));
  await store(
    // Written once more, as the next check comes later. The batch of December has the inclusion.
    on("01-05", mala, [...performed, followed("2026-12-02")]),
    on("01-06", mala, [...performed, released("I20.0")]),
    on("01-07", novak, [...performed, followed("2026-12-20")]),
    on("01-08", novak, [...performed, ...sick]),
  );
  await rest.patch("/hrs", { id: "Novák 12-01", time: "2027-01-20T08:00:00.000Z" });
  const { zp } = (rest.app.get("pzsConfig")["P90001020101"] as ConfigEntry).config ?? {};
  delete zp?.["soc"];
  return run("2027/01", true);
};

it("what a closed month has claimed is not claimed again", async () => {
  await closeDecember();
  // Moving "Novák 12-01" to 20 January doesn't bring it into this claim; it is named with the
  // month that has it. The inclusion of 20 December was stored after December was closed, so it is
  // named too. Payer 25 has four visits at 19.10, which makes 76.40.
  expect(await closeJanuary()).toEqual({
    rows: [
      "Breza 01-02 > davka-101-753a-N-24.001",
      "Malá 01-05 > davka-101-753a-N-25.001",
      "Malá 01-06 > davka-101-753a-N-25.001",
      "Malá 01-06 > davka-101-799a-N-25-pocet.001",
      "Novák 01-07 > davka-101-753a-N-25.001",
      "Novák 01-08 > davka-101-753a-N-25.001",
    ],
    findings: [
      'Malá 01-06: XTD: pre úspešné vytvorenie dispenzarizačnej dávky musíte uviesť "dôvod vyradenia".',
      'Malá 01-06: pole "dĺžka dispenzarizácie(v mesiacoch)" musí byť vyplnené',
      'Malá 01-06: pole "nasledujúca kontrola - frekvencia" musí byť vyplnené',
      'Novák 01-07: zaradenie do dispenzárnej starostlivosti sa nevykáže, lebo "zistené dňa" je 20.12.2026: I20.0. Zapíšte deň zaradenia.',
      "Novák 01-08: výkon 71.DPN sa nevykáže, lebo v nastaveniach praxe chýba Sociálna poisťovňa",
      "Novák 12-01: dekurz je už vykázaný za mesiac 2026/12, preto sa nevykáže znova",
    ],
    invoices: ["24 17.20", "25 76.40"],
  });
});

/** The server knows what it has told: when this is tried again, it is another day. */
let today = 4;

it("who changes, moves or cancels a visit of a closed month reads once that the insurer won't hear of it", async () => {
  await closeDecember();
  await closeJanuary();
  // The first try runs on the fifth of February, the day after January was closed, and a repeated
  // one on the sixth.
  today += 1;
  vi.setSystemTime(new Date(2027, 1, today, 9));
  const frames: unknown[][] = [];
  // Takes the place of the sender to the page, so that each message ends up in `frames` in the
  // order sent.
  rest.app.set("hxToUI", (...frame) => void frames.push(frame));
  /** "new" is shown in any case, "again" only in the place of the one before. */
  const told = () =>
    frames.flatMap(([type, message]) => {
      // A `text` of true takes the message back instead of showing one.
      const { text, refresh } = message as UiMessagePayload;
      if (type !== "MESSAGE") return [];
      return text === true ? "gone" : `${refresh ? "again" : "new"}: ${text}`;
    });
  const change = (id: string, fields: object) => rest.patch("/hrs", { id, ...fields });
  // Replaces the whole content of the visit. With a count of 1 it says the same as `performed`,
  // which is what was claimed.
  const counted = (count: number, ...more: SectionDraft[]) => ({
    data: content(od, vd("E11.9"), vv("60", {}, count), ...more),
  });

  // The page saves while he writes 39.
  await change("Breza 12-03", counted(3));
  await change("Breza 12-03", counted(39));
  // Back at the claimed count there is nothing left to report, so the message is withdrawn: 3
  // gives "new", 39 "again" and 1 "gone".
  await change("Breza 12-03", counted(1));
  // Neither a remark nor another hour is anything to the insurer, nor how the count is written, nor a section that was
  // begun by mistake, nor a test that is only handed out.
  const remark = section("t", { t: "áno" });
  const written = section("vv", { id: ["[60]", { id: "60" }], count: ["", { propValue: 1 }] });
  await change("Breza 12-03", {
    data: content(od, remark, vd("E11.9"), written, vd(""), vv("", {}, 1), vv("159", {}, 1)),
  });
  await change("Breza 12-03", { ...counted(1, remark), time: "2026-12-03T09:30:00.000Z" });
  // The payer matters to the insurer, unlike the changes just before, so this is the fourth frame.
  await change("Breza 12-03", { billTo: "0" });
  // With the clock an hour on, the next change is expected as "new" and not as "again", though the
  // text is the same and the message still stands.
  vi.setSystemTime(new Date(2027, 1, today, 10));
  await change("Breza 12-03", counted(1, remark, vv("1", {}, 1)));
  const breza =
    "Zmena dekurzu z 03.12.2026 (Breza Emil) sa poisťovni nevykáže, lebo mesiac 2026/12 je už uzavretý. Vykážte ju opravnou dávkou mimo programu.";
  const edited = [`new: ${breza}`, `again: ${breza}`, "gone", `new: ${breza}`, `new: ${breza}`];
  // Polls, as a message may arrive after the request has been answered. The list is compared as a
  // whole, so a message for one of the harmless changes would fail here.
  await expect.poll(told).toEqual(edited);

  // It stands in January by now, but December has claimed it.
  frames.length = 0;
  // The text names the day on which the visit stands now, 20 January, but the month that has
  // claimed it, 2026/12.
  await change("Novák 12-01", { state: 2 });
  await expect
    .poll(told)
    .toEqual([expect.stringMatching(/^new: Zmena dekurzu z 20\.01\.2027 .* mesiac 2026\/12 je už uzavretý/)]);
  frames.length = 0;
  await rest.delete("/hrs/Malá 12-02");
  await expect.poll(told).toEqual([expect.stringContaining("Zmena dekurzu z 02.12.2026 (Malá Eva)")]);

  // The month was closed without it, and it looks as if that were mended.
  frames.length = 0;
  // This brings the diagnosis that was missing in December. The text speaks of the visit itself
  // and not of a change to it, because nothing of it has been claimed.
  await change("Malá 12-10", counted(1));
  await change("Malá 12-10", counted(2));
  const late = expect.stringContaining("Dekurz z 10.12.2026 (Malá Eva) sa poisťovni nevykáže");
  await expect.poll(told).toEqual([late, late]);

  // February will be claimed with what stands there then, unless the visit is moved.
  frames.length = 0;
  await store(on("02-03", mala, performed));
  // Nothing is expected for this change, as February is still open: four changes give three
  // frames. The move to 28 January brings the message, the next count refreshes it, and the move
  // back withdraws it.
  await change("Malá 02-03", counted(2));
  await change("Malá 02-03", { time: "2027-01-28T08:00:00.000Z" });
  await change("Malá 02-03", counted(3));
  await change("Malá 02-03", { time: "2027-02-03T08:00:00.000Z" });
  await expect
    .poll(told)
    .toEqual([
      "new: Dekurz z 28.01.2027 (Malá Eva) sa poisťovni nevykáže, lebo mesiac 2027/01 je už uzavretý. Vykážte ho opravnou dávkou mimo programu.",
      expect.stringContaining("again: Dekurz z 28.01.2027"),
      "gone",
    ]);
});

it("who changes a visit that has a reporting copy reads that the copy is claimed", async () => {
  const frames: unknown[][] = [];
  rest.app.set("hxToUI", (...frame) => void frames.push(frame));
  const told = () =>
    frames.flatMap(([type, message]) => (type === "MESSAGE" ? (message as UiMessagePayload).text : []));
  const counted = (count: number, ...more: SectionDraft[]) =>
    content(od, vd("E11.9"), vv("60", {}, count), ...more);
  await store(on("02-04", mala, performed));
  const id = "Malá 02-04";
  const change = (fields: object) => rest.patch("/hrs", { id, ...fields });
  // Made before there is a copy, so it brings no message.
  await change({ data: counted(1) });
  // Tied to the visit by `originHrId`. Its count of 2 differs from the visit's 1, so that the test
  // can tell which of the two a change is compared with.
  const copy = await rest.models.hrReporting.create({
    originHrId: id,
    patientId: mala._id,
    type: "reporting",
    mode: "rProper",
    data: counted(2),
  });
  // The visit's own day and payer are claimed, and so is what the copy says, too.
  await change({ time: "2027-02-05T08:00:00.000Z" });
  await change({ data: counted(1, section("t", { t: "áno" })) });
  await change({ data: counted(2) });
  // The first change that puts something into the visit which the copy lacks, and so the only one
  // of the four that is told.
  await change({ data: counted(2, vv("1", {}, 1)) });
  const text =
    "Zmena dekurzu z 05.02.2027 (Malá Eva) sa poisťovni nevykáže, lebo dekurz má svoje výkazníctvo. Opravte aj to.";
  await expect.poll(told).toEqual([text]);
  await rest.models.hrReporting.deleteById(copy.id);
  // With the copy gone the visit speaks for itself again, and after this change the message is
  // expected to be taken back with true.
  await change({ data: counted(3) });
  await expect.poll(told).toEqual([text, true]);
});
