/*
 * Checks what the converters give for known inputs, from plain labels and durations to the rows of
 * a search result. The tables pair a call with its result and need no store. The rows of a search
 * result follow definitions kept in the state of the store, so a hook builds such a state with the
 * root reducer and configures the store before `formBuilder` runs.
 */
import { Map as ImmutableMap } from "immutable";
import { beforeAll, describe, expect, it } from "vitest";
import { Store } from "../../features/store-adaptor.ts";
import { rootReducer } from "../../reducers/index.ts";
import {
  billtoLabel,
  boolToString,
  dateToDuration,
  dateToString,
  formBuilder,
  formValFlat,
  highliteHotkey,
  insuranceCompany,
  iterable,
  sessionStates,
  sessionTypes,
  templateTypes,
  truncate,
  valToIcon,
} from "./index.ts";

// The calls in this table run while the tests are collected, before any hook, so a converter that
// needs the configured store cannot stand here. The first column only names the test.
it.each([
  ["insurer", billtoLabel("25", "7602161234"), "VšZP"],
  ["missing", boolToString(null, "áno", "nie", "?"), "?"],
  ["paid directly", insuranceCompany(1), "priamo"],
  ["not insured", insuranceCompany("2") + insuranceCompany(null), "bezbez"],
  ["12 letters", truncate("Vyšetrenie_1", 12), "Vyšetrenie_1"],
  ["13 letters", truncate("Vyšetrenie_12", 12), "Vyšetrenie_1…"],
  ["no date", dateToString(null), undefined],
  ["date", dateToString("2026-03-05T08:00:00"), "05.03.2026"],
  ["unknown type", sessionTypes({ type: "x" }, "title"), "poznámka"],
  ["closed", sessionStates({ state: 1 }, "icon"), "lock"],
  ["template without type", templateTypes({}, "title"), "žiaden"],
  ["template of unknown type", templateTypes({ type: "x" }, "title"), undefined],
  ["capital", highliteHotkey("Typ poistenca", "t"), '<span class="ihk">T</span>yp poistenca'],
  ["letter inside", highliteHotkey("Počas dňa", "a"), 'Poč<span class="ihk">a</span>s dňa'],
  ["letter missing", highliteHotkey("<b>", "x"), '&lt;b&gt;<span class="hk">x</span>'],
  [
    "values",
    formValFlat([
      ["a", "a", ""],
      ["b", "B", ""],
    ]),
    "a, b - B",
  ],
  ["no values", formValFlat([]) + valToIcon([]), "&nbsp;&nbsp;"],
  ["markup in a value", valToIcon("<i>"), "&lt;i&gt;"],
])("shows %s", (_name, shown, expected) => {
  // Strict, so that undefined and an empty text stay different results.
  expect(shown).toBe(expected);
});

it("makes an icon of a value that names one", () => {
  // The path has to be there: without a name, `iconHtml` draws the same element with nothing in
  // it.
  expect(valToIcon(":phone")).toMatch(/^<i class="icon tiny"><svg .*<path /);
});

it("lists the entries of immutable collections only", () => {
  expect(iterable(ImmutableMap({ a: 1 }))).toEqual([["a", 1]]);
  // A plain array has entries too, but is no collection of the library.
  expect(iterable([1])).toBeUndefined();
});

it.each([
  ["2026-03-28T12:00", "2026-03-29T12:00", "days", 1], // the clocks change
  ["2026-03-28T12:00", "2026-03-29T12:00", "hours", 23],
  ["2000-02-29T00:00", "2026-02-28T00:00", "years", 26],
  ["2000-03-01T00:00", "2026-02-28T00:00", "years", 25],
  ["2026-05-31T00:00", "2026-04-30T00:00", "months", -1],
] as const)("from %s to %s: %s", (from, to, unit, expected) => {
  // Needs a time zone whose clocks go forward in the night to 2026-03-29. Only 23 hours pass then,
  // and the hour by which the offset moved is added back for days but not for hours. From
  // 2000-02-29 the day is cut to the 28th, which gives 312 months or 26 years; from 2000-03-01 it
  // is 311 months, so 25 years.
  expect(dateToDuration(from, unit, to)).toBe(expected);
});

describe("rows of a search result", () => {
  beforeAll(() => {
    const classOptions = {
      all: { props: true, detail: false },
      liek: {
        detail: {
          title: "Liek",
          positions: [
            "payloadSlim.props.od",
            "displayName",
            "payloadSlim.props.otc",
            "payloadSlim.props.atc",
            "note",
          ],
          fields: {
            "payloadSlim.props.od": { label: "Platí od", format: "date" },
            displayName: { label: "Názov <b>", cssClass: { A: "warn", "*": "plain" } },
            "payloadSlim.props.otc": { label: "Bez receptu", format: "YesNo", labelNo: "len recept" },
            "payloadSlim.props.atc": { labelIcon: ":list", label: "ATC", mapValue: { N02: ":note" } },
            note: { label: "poznámka", data: { plugin: "comment" } },
          },
        },
      },
    };
    // Undefined as the previous state makes the reducer start from its initial one.
    const state = rootReducer(
      undefined as never,
      {
        type: "CU_LOADED",
        payload: { user: { id: "a", userName: "a", identities: {}, prefs: {}, ci: "" }, classOptions },
      } as never,
    );
    // The state stays fixed: this store ignores actions and never tells of a change.
    Store.configure({ store: { getState: () => state, dispatch: () => {}, subscribe: () => {} } as never });
  });

  it("shows what the server defined, in its order, and nothing that is empty", () => {
    // The 0 must survive as a "no", while the empty text inside the list must go. `note` is
    // missing, which still gives a row for the comment.
    const item = {
      classId: "liek",
      displayName: "A",
      payloadSlim: { props: { od: "2026-01-01", otc: 0, atc: ["N02", "", "X"] } },
    };
    const { title, rows } = formBuilder(item, "detail");
    expect(title).toBe("Liek");
    expect([...rows.values()].map(({ field, value }) => [field, value])).toEqual([
      ["payloadSlim.props.od", [["01.01.2026", "01.01.2026", ""]]],
      ["displayName", [["A", "A", "warn"]]],
      ["payloadSlim.props.otc", [["len recept", "len recept", ""]]],
      [
        "payloadSlim.props.atc",
        [
          [":note", "N02", " icon"],
          ["X", "X", ""],
        ],
      ],
      ["comment", [["", "", ""]]],
    ]);
    expect(rows.get("displayName")?.label).toBe("Názov &lt;b&gt;");
    // Only false takes the comment away, not a missing note.
    expect(formBuilder({ ...item, note: false }, "detail").rows.has("comment")).toBe(false);
  });

  it("lists every property when the server says only yes", () => {
    // `d` is empty and goes; the rest is sorted by name, whatever the order in the item.
    expect([...formBuilder({ classId: "all", b: { c: 1 }, a: "x", d: "" }, "props").rows.keys()]).toEqual([
      "a",
      "b",
      "classId",
    ]);
    expect(formBuilder({ classId: "all" }, "detail").rows.size).toBe(0);
  });
});
