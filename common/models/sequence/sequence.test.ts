/*
 * Tests numbering over REST and in process, against one app whose settings hold two sequences of a
 * provider. Each test begins without records, so a counter starts from the settings, the start
 * argument or 0, and the expected numbers follow from the order of calls within the test. Drawing
 * moves the counter, a GET only shows the next number, and other requests set the counter or
 * follow a number that a user typed. The last test mixes draws and resets at once.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it } from "vitest";
import type { PzsConfig } from "../../../lib/practice/types.ts";
import { startRestApp, type TestRestApp } from "../../../test/rest-app.ts";
import { sequence } from "./model.ts";

const pzsId = "P22222333444";
/**
 * The first six characters of the provider's code, under which the sequences from the settings are
 * held.
 */
const company = "P22222";
/**
 * The id fa0 and the quoted name "faktury" mean the same sequence, and ",5" makes the other one
 * begin at 5. One test changes this object while the app is using it.
 */
const sequences = {
  fa0: { pattern: '"faktury"{RRRR}{NNNN}', label: "Faktúry" },
  samoplatca: { pattern: "S{RR}{NNN},5", label: "Samoplatcovia" },
};
const pzsConfig = { [pzsId]: { code: pzsId, sequences } } as unknown as PzsConfig;
/**
 * A fixed day keeps the year in the numbers at 2026, or 26 in the short form.
 */
const date = "2026-03-05";

let rest: TestRestApp;
beforeAll(async () => {
  rest = await startRestApp({ models: [sequence], settings: { pzsConfig } });
  rest.headers["identity"] = `A11111020@${pzsId}`;
});
// Without this a counter would go on from the test before.
beforeEach(async () => {
  await rest.models.sequence.destroyAll();
});
afterAll(() => rest.close());

/**
 * Issues numbers for good and answers the list. What is in more comes last, so it can replace the
 * pattern or the date.
 */
const draw = async (sequencePattern: string, more: object = {}) =>
  (await rest.post("/sequences/sequence", { sequencePattern, date, ...more })).body;
const query = (values: { [name: string]: string }) => new URLSearchParams(values).toString();

describe("an invoice number", () => {
  it("comes from one counter, however it is asked for", async () => {
    const { sequence } = rest.models;
    const day = new Date(date);
    const inProcess = async (...args: [string, string, boolean]) =>
      (await sequence.getNextSequence(args[0], args[1], day, 0, 1, true, args[2]))[0];
    const preview = { sequenceName: "fa0", sequencePattern: "{RRRR}{NNNN}", date, start: "0" };

    // Five calls issue 0000 to 0004, by id, by bare pattern and by quoted name, for the provider
    // and for the company. The sixth only previews 0005, which is why the record below stands at
    // 4.
    const issued = [
      ...(await draw('"fa0"{RRRR}{NNNN}')),
      ...(await draw("{RRRR}{NNNN}", { perIco: true })),
      ...(await draw('"faktury"{RRRR}{NNNN}')),
      await inProcess(pzsId, '"faktury"{RRRR}{NNNN}', true),
      await inProcess(company, "{RRRR}{NNNN}", false),
      (await rest.get(`/sequences/sequence?${query({ ...preview, perIco: "true" })}`)).body,
    ];
    expect(issued).toEqual(["20260000", "20260001", "20260002", "20260003", "20260004", "20260005"]);

    const records = (await rest.get(`/sequences?pzsId=${pzsId}`)).body;
    expect(records).toMatchObject([
      { loopbackModel: "sequence", pzsId: company, name: "fa0", pattern: '"fa0"{RRRR}{NNNN}', n: 4 },
    ]);
  });

  it("is known by its id alone before the first one was issued", async () => {
    const { body } = await rest.get(`/sequences/sequence?${query({ sequenceName: "fa0", date })}`);
    // The preview creates the record with n at -1 and leaves it there, so the draw after it gets
    // 0000 too.
    expect(body).toBe("20260000");
    expect(await draw("{RRRR}{NNNN}")).toEqual(["20260000"]);
  });

  it("goes on from the counters of older versions, and of before it stood in the settings", async () => {
    const { sequence } = rest.models;
    // Only the first two belong to fa0 of this company, and the higher counter, 41, is carried
    // over. The 90 is another company's and the 95 has another name; taking either would skip
    // numbers.
    const older = [
      { pzsId: company, pattern: "{RRRR}{NNNN}", n: 41 },
      { pzsId, name: "fa0", pattern: '"fa0"{RRRR}{NNNN}', n: 17 },
      { pzsId: "P33333333444", pattern: "{RRRR}{NNNN}", n: 90 },
      { pzsId: company, name: "pn", pattern: '"pn"{RRRR}{NNNN}', n: 95 },
    ];
    for (const record of older) await sequence.create(record);
    expect(await draw('"fa0"{RRRR}{NNNN}')).toEqual(["20260042"]);
    expect(await draw("{RRRR}{NNNN}", { perIco: true })).toEqual(["20260043"]);
  });

  it("continues when the practice changes its pattern", async () => {
    await draw("{RRRR}{NNNN}", { count: 3 });
    const old = sequences.fa0.pattern;
    sequences.fa0.pattern = "F{RR}{NNN}";
    try {
      // Three numbers left the counter at 2. The old pattern gets 3 and the new one 4, so both
      // count on one record.
      expect(await draw("{RRRR}{NNNN}")).toEqual(["20260003"]);
      expect(await draw("F{RR}{NNN}")).toEqual(["F26004"]);
      // With a name alone the stored pattern is used, and the last draw has replaced it by the new
      // one.
      const byName = await rest.get(`/sequences/sequence?${query({ sequenceName: "fa0", date })}`);
      expect(byName.body).toBe("F26005");
    } finally {
      // Later tests read the same settings object, so the old pattern must come back even when an
      // expectation fails.
      sequences.fa0.pattern = old;
    }
  });
});

it("other sequences are found as asked", async () => {
  // A sequence without a name is known by its pattern, one with a name by the name alone, and
  // perIco counts for the company apart from the provider. So "pn"X{NNN} goes on to 001 after
  // "pn"{NNN}, while the company's own pn begins at 000.
  const asked: [string, object][] = [
    ["{NNN}", {}],
    ["{NNN}", { perIco: true }],
    ['"pn"{NNN}', {}],
    ['"pn"X{NNN}', {}],
    ["", { sequenceName: "pn", perIco: true, sequencePattern: "{NNN}" }],
    ["{NNN}", {}],
  ];
  const issued = [];
  for (const [pattern, more] of asked) issued.push(...(await draw(pattern, more)));
  expect(issued).toEqual(["000", "000", "000", "X001", "000", "001"]);
  const records = (await rest.get("/sequences")).body as { pzsId: string; name?: string; pattern: string }[];
  const held = records.map((record) => [record.pzsId, record.name ?? "", record.pattern].join(" "));
  // Six draws leave four records. The provider's pn keeps the pattern asked for last, and records
  // without a name show two spaces.
  expect(held.sort()).toEqual([
    `${company}  {NNN}`,
    `${company} pn "pn"{NNN}`,
    `${pzsId}  {NNN}`,
    `${pzsId} pn "pn"X{NNN}`,
  ]);
});

it("begins with the start number, moves on, back and not at all", async () => {
  // The settings give 5 as the start, so the new record holds 4 and the first number is 005.
  expect(await draw("S{RR}{NNN}", { count: 2 })).toEqual(["S26005", "S26006"]);
  expect(await draw("S{RR}{NNN}", { count: 3 })).toEqual(["S26007", "S26008", "S26009"]);
  // The counter goes from 9 back to 7 and the answer is that one number; the next draw gives 008.
  expect(await draw("S{RR}{NNN}", { count: -2 })).toEqual(["S26007"]);
  expect(await draw("S{RR}{NNN}", { count: 0 })).toEqual([]);
  expect(await draw("S{RR}{NNN}")).toEqual(["S26008"]);
  expect(await draw("Z{N}", { start: 41, count: 1 })).toEqual(["Z41"]);
});

it("a failed request answers an error", async () => {
  // In turn: a counter that would fall to -6, a count that is no whole number, neither name nor
  // pattern, no provider in the identity, and an unknown name without a pattern to create it from.
  const statuses = [
    await rest.post("/sequences/sequence", { sequencePattern: "{N}", count: -5 }),
    await rest.post("/sequences/sequence", { sequencePattern: "{N}", count: 1.5 }),
    await rest.post("/sequences/sequence", { date }),
    await rest.post("/sequences/sequence", { sequencePattern: "{N}" }, { headers: { identity: "" } }),
    await rest.get("/sequences/sequence?sequenceName=neznamy"),
  ].map(({ status }) => status);
  expect(statuses).toEqual([422, 422, 400, 400, 422]);
});

describe("setting the counter", () => {
  it("makes the next number follow", async () => {
    await draw("{RRRR}{NNNN}");
    // The name decides which record is set, and the pattern sent beside it plays no part.
    await rest.patch(`/sequences/setN?${query({ sequenceName: "fa0", sequencePattern: "x", start: "15" })}`);
    expect(await draw("{RRRR}{NNNN}")).toEqual(["20260016"]);
    const { sequence } = rest.models;
    await sequence.resetSequence(company, null, '"faktury"{RRRR}{NNNN}', 29);
    expect(await draw('"fa0"{RRRR}{NNNN}')).toEqual(["20260030"]);
    // Asked by definition, a missing sequence is neither created nor an error.
    expect(await sequence.resetSequence(company, null, "nikdy{N}", 5)).toBeUndefined();
  });

  it("is left to the own company", async () => {
    await draw("{RRRR}{NNNN}");
    const set = (pzsId: string) =>
      rest.patch(`/sequences/setN?${query({ pzsId, sequenceName: "fa0", start: "8" })}`);
    expect((await set("P33333333444")).status).toBe(403);
    // The six characters of the company are accepted in place of a provider's code.
    expect((await set(company)).body.n).toBe(8);
  });

  it("refuses an unknown name", async () => {
    // A missing start is refused before the model is asked.
    expect((await rest.patch("/sequences/setN?sequenceName=fa0")).status).toBe(400);
    const { status, body } = await rest.patch("/sequences/setN?sequenceName=nic&start=1");
    expect([status, body.error.message]).toEqual([422, 'neznámy číselný rad "nic"']);
    // Callers that pass a callback get the error as its first argument.
    const answer = await new Promise((resolve) => {
      void rest.models.sequence.resetSequence(pzsId, "nic", null, 1, undefined, (error) => resolve(error));
    });
    expect(answer).toMatchObject({ message: 'neznámy číselný rad "nic"' });
  });
});

it("follows a typed number with its editable part, and keeps the typed date", async () => {
  const pattern = "`pref;A;[A-Z]{1}`{RR}{NNNN}";
  const typed = async (sequenceResult: string) =>
    rest.patch(`/sequences?${query({ sequenceName: "pn-cislo", pattern, sequenceResult, date })}`);
  // The typed number is read as B, year 24 and counter 312. The result keeps the year 24, padded
  // to four digits, while the next number takes its year from the date sent.
  expect((await typed("B24312")).body).toEqual({ result: "B240312", next: "B260313" });
  expect(await draw(`"pn-cislo"${pattern}`)).toEqual(["B260313"]);
  // The letter is missing, and five digits are too long for a counter of four places, so nothing
  // is filled in. The draw below shows that the counter stayed at 313.
  expect((await typed("24312")).status).toBe(422);
  expect(await draw(`"pn-cislo"${pattern}`)).toEqual(["B260314"]);
});

it("goes back to an earlier number only for who is sure", async () => {
  const sequence = { sequenceName: "pn-cislo", pattern: "`pref;A;[A-Z]{1}`{NNNNNN}" };
  const typed = async (sequenceResult: string, more = {}) =>
    (await rest.patch(`/sequences?${query({ ...sequence, sequenceResult, ...more })}`)).body;
  // The rows build on one another. B900 stays behind C7 because the letter is compared before the
  // counter, and for the same reason D3 goes beyond C12. A number equal to the last one doesn't
  // count as further.
  const answers: [string, object][] = [
    // The first one begins a block, whatever it is.
    ["C7", { result: "C000007", next: "C000008" }],
    ["C5", { result: "C000005", next: "C000008", behindTyped: "C000006" }],
    ["C7", { result: "C000007", next: "C000008", behindTyped: "C000008" }],
    ["B900", { result: "B000900", next: "C000008", behindTyped: "B000901" }],
    ["C12", { result: "C000012", next: "C000013" }],
    ["D3", { result: "D000003", next: "D000004" }],
    // The counter alone is of the same block.
    ["2", { result: "D000002", next: "D000004", behindTyped: "D000003" }],
    ["14", { result: "D000014", next: "D000015" }],
  ];
  for (const [number, answer] of answers) expect(await typed(number)).toEqual(answer);
  // Ten digits don't fit the six places of the counter, so they are not taken for a counter typed
  // alone.
  expect(await typed("0900002005")).toHaveProperty("error");
  expect(await typed("B900", { isSure: "true" })).toEqual({ result: "B000900", next: "B000901" });
  expect(await draw(`"pn-cislo"${sequence.pattern}`)).toEqual(["B000901"]);

  // Each year begins anew, and somebody continues a document of the last one.
  const dated = { ...sequence, sequenceName: "doklad", pattern: "{RR}{NNN}", date };
  const next = async (sequenceResult: string) =>
    (await rest.patch(`/sequences?${query({ ...dated, sequenceResult })}`)).body.next;
  // The calls run one after another. 25480 has the higher counter but an earlier year, so the next
  // number remains 26004.
  expect([await next("26003"), await next("25480"), await next("26004")]).toEqual([
    "26004",
    "26004",
    "26005",
  ]);
});

it("refuses a number over which its pattern would think for years", async () => {
  // The text has no b, so the expression tries the many ways of dividing the a's until the time
  // limit ends the match. That counts as a number that doesn't fit.
  const sequenceResult = `${"a".repeat(100)}1`;
  const answer = await rest.patch("/sequences", { pattern: "`x;ab;(a+)+b`{N}", sequenceResult });
  expect([answer.status, answer.body.error.message]).toEqual([422, expect.stringContaining("nezodpovedá")]);
});

it("shows the next number without reserving it", async () => {
  const show = (fake?: string) =>
    rest.models.sequence.getNextSequence(pzsId, "{RRRR}{NNNN}", date, 0, 1, true, true, fake ?? false);
  // Issues 0000. The call with "#" asks for commit too, but a filled-in text reserves nothing, so
  // n is still 0 and the preview gives 0001.
  await show();
  const shape = await show("#");
  expect([...shape]).toEqual(["2026####"]);
  expect(shape._sequenceInstance.n).toBe(0);
  const [preview] = await Promise.all([
    rest.models.sequence.getNextSequence(pzsId, "{RRRR}{NNNN}", date, 0, 1, false, true),
  ]);
  expect([preview[0], preview._partResults["@N"]]).toEqual(["20260001", "0001"]);
});

it("gives no number twice while others set the counter on", async () => {
  await draw("{RRRR}{NNNN}");
  // The requests numbered 10, 30 and 50 set the counter to 10000, 30000 and 50000, always upwards,
  // so a reset brings no number back. The other 57 draw one to three numbers each, 114 in all, by
  // two spellings of one sequence.
  const requests = Array.from({ length: 60 }, (_, i) =>
    i % 20 === 10
      ? rest.models.sequence.resetSequence(company, "fa0", null, 1000 * i).then(() => [])
      : draw(i % 2 ? "{RRRR}{NNNN}" : '"fa0"{RRRR}{NNNN}', { count: 1 + (i % 3) }),
  );
  const numbers = (await Promise.all(requests)).flat();
  expect(numbers.length).toBeGreaterThan(100);
  // A set drops duplicates, so equal sizes mean that no two draws read the same counter.
  expect(new Set(numbers).size).toBe(numbers.length);
});
