import { expect, it } from "vitest";
import type { DekurzJSON } from "../../../shared/types/record.ts";
import { mergeSections, withChanges } from "./merge-content.ts";

/** "1a 2b": section 1 with the text "a", then section 2 with "b". */
const record = (texts: string) =>
  ({
    _: {},
    t: texts
      .split(" ")
      .filter(Boolean)
      .map((text, order) => ({
        id: Number(text[0]),
        order,
        props: { type: "t" },
        value: { t: { value: text.slice(1) } },
      })),
  }) as unknown as DekurzJSON;
const textsOf = ({ t = [] }: DekurzJSON) =>
  [...t]
    .sort((a, b) => a.order - b.order)
    .map(({ id, value }) => `${id}${value["t"]?.value}`)
    .join(" ");

it.each([
  ["takes over what was removed elsewhere", "1a 2b", "1a 2b", "1a", "1a"],
  ["also when its place has changed here", "3c 1a 2b", "1a 2b", "1a", "3c 1a"],
  ["but keeps what was written into it meanwhile", "1a 2bx", "1a 2b", "1a", "1a 2bx"],
  ["leaves out what was removed here", "1a", "1a 2b", "1ax 2b", "1ax"],
])("%s", (_name, written, saved, server, expected) => {
  expect(textsOf(mergeSections(record(written), record(saved), record(server)))).toBe(expected);
});

it("changes only those stored sections that were changed in their editor", () => {
  const stored = { ...record("1a 2b 3c"), old: [{ id: 9, order: 3, props: { type: "old" }, value: {} }] };
  const asShown = (texts: string) => record(texts.replace(/\w+/g, "$&!"));
  const result = withChanges(stored as DekurzJSON, asShown("1a 2b 3c"), asShown("3c 1ax"));
  expect(textsOf(result)).toBe("3c 1ax!");
  expect(result["old"]).toEqual(stored.old);
});
