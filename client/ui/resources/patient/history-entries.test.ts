/*
 * Checks how records become history lines, without a page or a store. Small builders make sections
 * and collections, which pass through `HistoryEntries.list`; the resulting lines are then examined
 * for their chips, or handed to `authorsOf`. The last tests look at the list as a whole: which
 * years it takes in, and which line objects survive a second call. That survival depends on using
 * the same `HistoryEntries` again, since it remembers the lines of its previous call.
 */
import { describe, expect, it } from "vitest";
import type { Hr, SectionEntry } from "../../../../shared/types/record.ts";
import { authorsOf, HistoryEntries, type HistoryEntry, otherDoctor } from "./history-entries.ts";

/**
 * `value` repeats the id unless given: `item("vd", "I10")` has the text I10 and the id I10 in the
 * field `id`.
 */
const item = (type: string, id: string, value = id, field = "id"): SectionEntry => ({
  id: 1,
  order: 1,
  props: { type },
  value: { [field]: { value, props: { id } } },
});
/**
 * `storeKeys` keeps the order of the arguments, and `list` follows it without sorting.
 */
const collection = (...records: Hr[]) => ({
  items: Object.fromEntries(records.map((record) => [record.id, record])),
  storeKeys: records.map(({ id }) => id as string),
  expandedItems: [],
});
/**
 * Each call gets a fresh source, so nothing is remembered unless a test passes its own.
 */
const list = (records: Hr[], years = 3, source = new HistoryEntries()) =>
  source.list(collection(...records), collection(), years);

describe("a line of the history", () => {
  it("names diagnoses and procedures once, and counts prescriptions", () => {
    const data = {
      vd: [item("vd", "I10"), item("vd", "E11"), item("vd", "I10"), item("vd", "")],
      r: [item("r", "1", "Zaldiar"), item("r", "2", "Algifen &amp; spol.")],
      "r-ml": [item("r-ml", "", "Masť", "title")],
    };
    const [entry] = list([{ id: "1", time: "2026-01-01", data }]);
    expect(entry?.jsonInfo.map(({ text }) => text.replace(/<\/?span>/g, ""))).toEqual([
      "R:2, R-ML:1",
      "VD:E11, I10",
    ]);
    // Whole strings are sorted, and "-" comes before ":", so R-ML precedes R. The stored `&amp;`
    // is not escaped again.
    expect(entry?.jsonInfo[0]?.tooltip).toBe(
      "<div>R-ML: Masť<br/>R: Algifen &amp; spol.<br/>R: Zaldiar</div>",
    );
  });

  it.each<[string, Partial<Hr>, string | undefined]>([
    ["the user's own", { u: "ja" }, undefined],
    ["somebody else's, still open", { u: "iny" }, "iny"],
    ["begun and closed by one other user", { u: "iny", state: 1 }, undefined],
    ["begun by the user, closed by another", { createdBy: "ja", u: "iny", state: 1 }, "ja/iny"],
  ])("tells who wrote it only when that is news: %s", (_name, record, expected) => {
    // The case is spread last, so its `state` replaces the 0. Without `createdBy` the author is
    // taken from `u`.
    const [entry] = list([{ id: "1", time: "2026-01-01", state: 0, ownerId: "A1@P900", ...record }]);
    expect(authorsOf(entry as HistoryEntry, "ja")?.text).toBe(expected);
  });

  it("names the doctor whose it is when he is another one than the window's, and takes the server for none", () => {
    const owners = [
      { ownerId: "A1@P900", owner: "MUDr. Lipa" },
      { ownerId: "A2@P900", owner: "MUDr. Javor" },
      { ownerId: "system", owner: "system" },
    ];
    expect(owners.map((record) => otherDoctor(record, "A1@P900"))).toEqual([
      undefined,
      "MUDr. Javor",
      undefined,
    ]);
  });
});

describe("the list", () => {
  const records = ["2026", "2026", "2024", "2021", "2019"].map((year, at) => ({
    id: String(at),
    time: `${year}-05-05T08:00:00.000Z`,
  }));

  it("holds the records of the newest years that have any", () => {
    // Three years with records are 2026, 2024 and 2021; the gaps don't count, and 2019 is the
    // fourth.
    expect(list(records).map(({ _storeKey }) => _storeKey)).toEqual(["0", "1", "2", "3"]);
    expect(list(records, 1)).toHaveLength(2);
  });

  it("keeps a line whose record says the same in another object, and follows a new reporting copy", () => {
    const source = new HistoryEntries();
    const before = list(records, 3, source);
    const after = list(
      records.map((record, at) => ({ ...record, ...(at === 1 && { summary: "nové" }) })),
      3,
      source,
    );
    // Compared by identity: only the second record, with its new summary, gets a new line.
    expect(after.map((entry, at) => entry === before[at])).toEqual([true, false, true, true]);
    const copy = { id: "c", originHrId: "0" };
    const [reported] = source.list(collection(...records), collection(copy), 3);
    expect(reported?.rep).toBe(copy);
  });
});
