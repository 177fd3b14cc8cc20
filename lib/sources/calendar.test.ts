/*
 * Checks appointment search end to end: requests go over REST to one started app, whose patients
 * and appointments are stored once and shared by the search tests. The plugin table and the mocked
 * service are reset before each test, so a service set up in one does not reach the next. The last
 * test calls the day parser directly, with a fixed today.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { search } from "../../common/models/search/model.ts";
import { type ClinicalApp, startClinicalApp } from "../../test/clinical-app.ts";
import { dayOf } from "./calendar.ts";
import { Sources } from "./index.ts";

const ask = vi.fn();
let rest: ClinicalApp;
beforeAll(async () => {
  rest = await startClinicalApp({ models: [search] });
  rest.app.set("qzSources", new Sources(rest.app));
  const { patient, appointment } = rest.models;
  await patient.create({ id: "p1", code: "7602161237", rc: "760216/1237", lastName: "Novák" });
  await patient.create({ id: "p2", code: "P2", lastName: "Hruška" });
  // The years 2199 and 2019/2020 keep the rows on their side of now whenever the tests run.
  // "other" starts together with "next", so only the patient tells them apart.
  const booked = [
    ["old", "p1", "2020-03-05T14:30:00"],
    ["older", "p1", "2019-03-05T09:05:00"],
    ["later", "p1", "2199-12-24T00:15:00"],
    ["next", "p1", "2199-12-23T12:00:00"],
    ["other", "p2", "2199-12-23T12:00:00"],
  ] as const;
  for (const [id, patientId, start] of booked)
    await appointment.create({
      id,
      ref: { source: "calendar", patientId },
      start,
      end: start,
      title: `Termín ${id}`,
      type: "K",
    });
});
beforeEach(() => {
  rest.app.set("hxplugins", { plugins: {} });
  ask.mockReset().mockResolvedValue({ all: true, items: [{ sourceId: "ecasenka", displayName: "#5" }] });
});
afterAll(() => rest.close());

const find = async (query: string, currentPatient: object = {}) => {
  const opts = JSON.stringify({ context: { currentPatient } });
  const { body } = await rest.get(`/search/multi?${new URLSearchParams({ "queries[]": query, opts })}`);
  return body.items;
};
const ids = (items: { itemId: string }[]) => items.map(({ itemId }) => itemId);

describe("appointments", () => {
  it("of the named patient, else of the one at hand, the next one first", async () => {
    // Coming appointments ascend (23 then 24 December 2199), past ones follow descending (2020,
    // then 2019).
    const own = ["next", "later", "old", "older"];
    expect(ids(await find('@kalendar  kod="7602161237"', { id: "p2" }))).toEqual(own);
    expect(ids(await find("@kalendar novak ", {}))).toEqual(own);
    expect(ids(await find("@kalendar  ", { id: "p2" }))).toEqual(["other"]);
    expect(await find("@kalendar  ", {})).toEqual([]);
    // A name that matches nobody gives an empty list; it does not fall back on p2, who is at hand.
    expect(await find("@kalendar nikto ", { id: "p2" })).toEqual([]);
  });

  it("open from what their items carry", async () => {
    const [, later, old] = await find("@kalendar novak ");
    expect([later.displayCode1, old.displayCode1]).toEqual(["24.12 00:15", "05.03 14:30"]);
    expect(old).toMatchObject({
      sourceId: "kalendar",
      classId: "kalendar",
      displayName: "Termín old",
      displaySubtitle: "Kontrola",
      itemData: { id: "old", ref: { patientId: "p1" }, start: "2020-03-05T14:30:00" },
    });
  });

  it("stay what is found while no service offers free times", async () => {
    expect(ids(await find('@kalendar ? +3 kod="P2"'))).toEqual(["other"]);
    expect(ids(await find("@kalendar ? 24.12.26 ", { id: "p2" }))).toEqual(["other"]);
  });
});

it("free times come from the waiting-room service", async () => {
  rest.app.set("hxplugins", { plugins: { ecasenka: { fn: ask } } });
  // The patient may stand before or after the dates, with or without quotes, and "?" may touch the
  // first date.
  for (const query of ['@kalendar ? 24.12.26 5.1.2027 kod="P2"', "@kalendar kod=P2 ?24.12.26 5.1.2027"]) {
    // Clears the calls but keeps the resolved value, so "exactly once" counts for each query
    // alone.
    ask.mockClear();
    expect(await find(query)).toEqual([{ sourceId: "ecasenka", displayName: "#5" }]);
    expect(ask).toHaveBeenCalledExactlyOnceWith("SEARCH_KALENDAR", {
      searchData: expect.objectContaining({ dates: ["2026-12-24", "2027-01-05"] }),
      limit: 60,
    });
  }
  expect(ids(await find('@kalendar  kod="P2"'))).toEqual(["other"]);
});

it("days are typed in several ways", () => {
  const today = new Date(2026, 11, 30);
  // Counted from 30 December 2026 (month 11 is December): "+3" crosses the year, "5" and "24.12"
  // have passed and move to 2027, "31.12." is still ahead. The 31st of February and "0" are no
  // days.
  const typed = ["+3", "5", "24.12", "31.12.", "5.1.27", "5.1.2027", "31.2", "novak", "7602161237", "0"];
  expect(typed.map((word) => dayOf(word, today)?.toLocaleDateString("sk") ?? null)).toEqual([
    "2. 1. 2027",
    "5. 1. 2027",
    "24. 12. 2027",
    "31. 12. 2026",
    "5. 1. 2027",
    "5. 1. 2027",
    null,
    null,
    null,
    null,
  ]);
});
