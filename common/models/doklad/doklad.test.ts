/*
 * Checks the accounting documents over REST and by their operations: filtering and deleting by
 * month, the place of their files and the numbers from a sequence. All tests share one app, in
 * which the sequence model is a mock that records its arguments.
 */
import { afterAll, beforeAll, describe, expect, it, vi } from "vitest";
import { startRestApp, type TestRestApp } from "../../../test/rest-app.ts";
import { doklad } from "./model.ts";

let rest: TestRestApp;
const getNextSequence = vi.fn(async (..._args: unknown[]) => ["FA2026101"]);
beforeAll(async () => {
  rest = await startRestApp({ models: [doklad] });
  // Added after the start, which works because the operations look up the sequence model at each
  // call.
  Object.assign(rest.models, { sequence: { getNextSequence } });
});
afterAll(() => rest.close());

describe("accounting documents", () => {
  it("are found and deleted by their month", async () => {
    const { initDoc } = rest.models.doklad;
    const months = ["2026/01", "2026/01", "2026/02"];
    for (const month of months) {
      await rest.models.doklad.create(initDoc({ ref: { context: "davka-751a", month, zp: "25" } }));
    }
    // The filter reaches into the nested `ref`, so month and insurer have to match together.
    const query = (month: string) => `filter[where][ref][month]=${month}&filter[where][ref][zp]=25`;
    const { body } = await rest.get(`/doklads?${query("2026/01")}`);
    expect(body).toHaveLength(2);
    expect(body[0]).toMatchObject({ type: "fa0", header: { cisloFa: null, from: {} }, rows: [] });
    await rest.delete("/doklads?where[ref][month]=2026/01");
    expect(await rest.models.doklad.find()).toMatchObject([{ ref: { month: "2026/02" } }]);
  });

  it.each([
    [{ context: "davka-soc-poist" }, { fn: "fa-davka-soc-poist.json", folder: "sp" }],
    [
      { context: "davka-751a", zp: "25", charakterDavky: "N" },
      { fn: "fa-25-N-001-002.json", folder: "25" },
    ],
    [
      { context: "davka-751a", zp: "25", charakterDavky: "N", pzsIcoPart: "P22222" },
      { fn: "fa-25-N-P22222-001-002.json", folder: "25" },
    ],
  ])("lie in the folder of their payer: %o", (ref, expected) => {
    // File names take the last three characters of each code: "P22222333001" gives "001" and
    // "P22222333002" gives "002".
    const header = {
      from: {},
      to: {},
      cisloFa: null,
      message: null,
      pzsCodes: ["P22222333001", "P22222333002"],
    };
    expect(rest.models.doklad.getPathInfo({ ref: { month: null, ...ref }, header })).toEqual(expected);
  });

  it("take the next number of a sequence, whose definition may name the first one", async () => {
    const date = new Date();
    // Works detached from its model, since it holds the application by closure and doesn't use
    // `this`.
    const next = rest.models.doklad.getNextSequence;
    expect(await next("P22222", "FARRRR000,100", date, true)).toBe("FA2026101");
    await next("P22222", "FARRRR000", date, false, true);
    // "FARRRR000,100" arrives split into the definition and the start 100; without a comma the
    // start is undefined. The last two values are `perIco` and `fakeIt`.
    expect(getNextSequence.mock.calls).toEqual([
      ["P22222", "FARRRR000", date, 100, 1, true, true, false],
      ["P22222", "FARRRR000", date, undefined, 1, true, false, true],
    ]);
    await expect(next("P22222", "", date)).rejects.toThrow("unknown sequence pattern");
  });
});
