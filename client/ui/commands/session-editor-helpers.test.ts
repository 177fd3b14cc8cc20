/*
 * Checks how older sections get their code-list values again, which laboratory values belong to a
 * block, and which earlier section counts as the last of its kind. Sections and records are built
 * by small helpers, and a real store made from the root reducer supplies the patient's other
 * records. The code-list cases need no store setup, because they replace the request itself. A
 * shared counter numbers the sections, so the order in which a case creates them is their order in
 * the record.
 */
import { applyMiddleware, legacy_createStore } from "redux";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import type { Hr, SectionEntry } from "../../../shared/types/record.ts";
import { Store } from "../features/store-adaptor.ts";
import { rootReducer } from "../reducers/index.ts";
import { redSwitchCurrentPatient, redSwitchCurrentSession, redUpsertPatient } from "../reducers/patient.ts";
import { apiS } from "../sagas/apis/endpoint.ts";
import { findLastSectionInHistory, findLvsForBlv, patchHistorySections } from "./session-editor-helpers.ts";

let lastId = 0;
/**
 * Arguments are evaluated from left to right, so sections written in one call get rising orders. A
 * section made beforehand, such as a block kept in a constant, comes before them.
 */
const section = (type: string, value: SectionEntry["value"] = {}): SectionEntry => {
  lastId++;
  return { id: lastId, order: lastId, props: { type }, value };
};
/**
 * Entries are grouped by type, as in a stored record. What stood between two values of one type
 * can then be told only from their order.
 */
function record(id: string, time: string, ...sections: SectionEntry[]): Hr {
  const data: NonNullable<Hr["data"]> = {};
  for (const entry of sections) data[entry.props.type] = [...(data[entry.props.type] ?? []), entry];
  return { id, time, data };
}

/**
 * No middleware is installed, so the actions reach the reducers alone and no saga runs.
 */
function open(sessionId: string, ...sessions: Hr[]): void {
  Store.configure({ store: legacy_createStore(rootReducer as never, applyMiddleware()) as never });
  Store.instance.dispatch(redSwitchCurrentPatient({ patientId: "p" }));
  Store.instance.dispatch(redUpsertPatient({ id: "p", data: { id: "p" }, sessions }));
  Store.instance.dispatch(redSwitchCurrentSession({ sessionId }));
}

describe("code-list values of older sections", () => {
  const item = (displayName: string, displayCode1: string) => ({
    displayName,
    displayCode1,
    payloadSlim: { ids: { id: displayCode1 }, props: { cena: 2 } },
  });
  // Keyed by list, then by item id. The doctor's key joins two ids with a slash, and X99 is
  // absent, so that one lookup fails.
  const lists: { [list: string]: { [id: string]: object } } = {
    diagnoza: { I10: item("Hypertenzia", "I10") },
    lekar: { "A1/P9": item("MUDr. Nová", "A1") },
    pomocka: { "77": item("Barla", "K1") },
  };
  beforeEach(() => {
    vi.spyOn(apiS, "get").mockResolvedValue(lists as never);
  });
  afterEach(() => vi.restoreAllMocks());

  it("come with one request, and leave the given sections as they are", async () => {
    const sections = [
      section("vd", { id: { value: " [I10] stary nazov", props: { error: "x" } } }),
      section("r", { recommendedBy: { value: "Nová", props: { id: "A1", idPzs: "P9" } } }),
      section("pp", { id: { value: "Barla", props: { idEzid: "77@3", idClassid: "pomocka" } } }),
      section("vd", { id: { value: "[X99] zrusena", props: { id: "X99" } } }),
      section("vd", { id: { value: "bez kodu" } }),
      section("neznama", { id: { value: "[I10]" } }),
    ];
    // Taken out before the call, because the array is then refilled with copies. This constant
    // still holds the original object, whose text must stay unchanged.
    const [first] = sections;
    const patched = await patchHistorySections(sections);
    expect(patched).toBe(sections);
    expect(first?.value["id"]?.value).toBe(" [I10] stary nazov");
    // Six sections make four lookups: "bez kodu" yields no id, and "neznama" has no definition.
    // The aid is asked for as 77, the part of 77@3 before the sign.
    expect(apiS.get).toHaveBeenCalledExactlyOnceWith(expect.anything(), {
      entity: ["diagnoza/I10", "lekar/A1/P9", "pomocka/77", "diagnoza/X99"],
    });
    const values = patched.map(({ value }) => Object.values(value)[0]);
    expect(values.map((field) => field?.value)).toEqual([
      "[I10] Hypertenzia",
      "[A1] MUDr. Nová",
      "[K1] Barla",
      "[X99] zrusena",
      "bez kodu",
      "[I10]",
    ]);
    // The old error has gone, the list's name was added because none was stored, and cena became
    // propCena.
    expect(values[0]?.props).toEqual({ id: "I10", idClassid: "diagnoza", propCena: 2 });
    const unknown = "Sekcia odkazuje na neplatný záznam v číselníku";
    expect(values.map((field) => field?.props?.["error"])).toEqual([
      undefined,
      undefined,
      undefined,
      unknown,
      unknown,
      undefined,
    ]);
  });
});

describe("laboratory results", () => {
  const lv = (name: string) => section("lv", { id: { value: name } });
  const block = (ref = "") => section("b-lv", { ref: { value: ref } });
  const names = (found: SectionEntry[]) => found.map(({ value }) => value["id"]?.value);

  it("of a block are those directly behind it, and those of blocks near in time or with its reference", () => {
    // Created before the record, so its order is lower than that of the values that follow it.
    const asked = block("Z1");
    // The section between b and c ends the block's run, so c doesn't belong to it.
    const own = record("own", "2026-03-10T10:00:00Z", asked, lv("a"), lv("b"), section("t"), lv("c"));
    // Near lies one minute inside three days and far exactly on them, which is already too long.
    // Named is years older, but its first block shares Z1; its second has no reference, so g stays
    // out.
    open(
      "own",
      own,
      record("near", "2026-03-07T10:01:00Z", block(), lv("d")),
      record("far", "2026-03-07T10:00:00Z", block(), lv("e")),
      record("named", "2020-01-01T10:00:00Z", block("Z1"), lv("f"), block(), lv("g")),
    );
    expect(names(findLvsForBlv(asked, own.data!, "own", false))).toEqual(["a", "b"]);
    expect(names(findLvsForBlv(asked, own.data!, "own"))).toEqual(["a", "b", "d", "f"]);
    expect(names(findLvsForBlv(asked, own.data!, "nobody's"))).toEqual(["a", "b"]);
  });
});

// The newest record with text wins, whatever the order given: 2025 is empty, so 2024 supplies it,
// with 171 as the first of its two.
it("finds the last section of a kind, but not that of the open record", () => {
  const height = (value: string) => section("zfp", { height: { value } });
  open(
    "open",
    record("old", "2020-01-01T10:00:00Z", height("170")),
    record("open", "2026-01-01T10:00:00Z", height("1")),
    record("last", "2024-01-01T10:00:00Z", height("171"), height("172")),
    record("empty", "2025-01-01T10:00:00Z", height("")),
  );
  expect(findLastSectionInHistory("zfp")).toMatchObject({ value: { height: { value: "171" } } });
  expect(findLastSectionInHistory("ekg")).toBe(false);
});
