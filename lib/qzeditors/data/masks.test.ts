/*
 * Applies section masks to a small parsed record and reads the outcome from class names alone.
 * Masks are keyed by section type, with "*" for all types, and the optional third argument
 * supplies defaults. Since applying a mask changes the tree in place, each test starts from a
 * newly parsed record, and some apply several masks in a row to see that old marks go.
 */
import { beforeEach, expect, it } from "vitest";
import { type DomElement, elementsIn, parseHtml } from "../dom.ts";
import { applySectionMask, type SectionMask } from "./masks.ts";

const HISTORY = { hideEmpty: true, hide: false, collapse: false, style: null, priority: 0 };
/**
 * Field b holds just a blank and a line break, which counts as empty. The type of lv1 stands only
 * in its bracketed text, that of lv2 in data-id.
 */
const RECORD = `
  <section id="r1" data-type="r" data-comment="x" class="can-collapse"><label data-for="a">A</label><div data-name="a">1</div><label data-for="b">B</label><div data-name="b"> <br></div></section>
  <section id="lv1" data-type="lv"><div data-name="id">[GLU] glukóza</div></section>
  <section id="lv2" data-type="lv"><div data-name="id" data-id="NA">sodík</div></section>
  <section id="g" data-type="g" class="can-collapse group-parent"><div data-name="a">1</div></section>`;

let record: DomElement;
beforeEach(() => {
  record = parseHtml(RECORD);
});
const sections = (className: string) =>
  elementsIn(record, "section")
    .filter((section) => section.classList.contains(className))
    .map((section) => section.getAttribute("id"));

it("hides only empty fields and their labels by default, as often as it is applied", () => {
  applySectionMask(record, {}, HISTORY);
  const once = record.innerHTML;
  applySectionMask(record, {}, HISTORY);
  expect(record.innerHTML).toBe(once);
  expect(sections("_dh")).toEqual([]);
  expect(
    [...elementsIn(record, "div"), ...elementsIn(record, "label")]
      .filter((e) => e.classList.contains("_dh"))
      .map((e) => e.getAttribute("data-name") ?? e.getAttribute("data-for")),
  ).toEqual(["b", "b"]);
  expect(record.className).toBe("comment-or-priority");
});

// With "*" hiding everything, a type's own hide turns round and shows it. A typ condition narrows
// this to matching laboratory values: in the third case lv1 appears and lv2 stays hidden. For type
// r the condition has no effect.
it.each<[SectionMask, string[]]>([
  [{ "*": { hide: true }, r: { hide: true } }, ["lv1", "lv2", "g"]],
  [{ lv: { hide: true, cond: { hide: { typ: "GLU" } } } }, ["lv1"]],
  [{ "*": { hide: true }, lv: { hide: true, cond: { hide: { typ: "GLU" } } } }, ["r1", "lv2", "g"]],
  [{ r: { hide: true, cond: { hide: { typ: "GLU" } } } }, ["r1"]],
])("%j hides %j", (mask, hidden) => {
  applySectionMask(record, mask, HISTORY);
  expect(sections("_dh")).toEqual(hidden);
});

it("marks sections, and marks them anew with another mask", () => {
  applySectionMask(record, {
    r: { priority: 2, style: "1", collapse: true },
    g: { priority: -1, collapse: true },
  });
  // Both r and g ask to collapse, but g, which is also a group-parent, stays open.
  expect([sections("_ph2"), sections("_s1"), sections("_pl"), sections("collapsed")]).toEqual([
    ["r1"],
    ["r1"],
    ["g"],
    ["r1"],
  ]);
  applySectionMask(record, { "*": { priority: 1 }, r: { priority: 2 } });
  // Under a "*" priority of 1 the same 2 for r now gives _pl2, and nothing of the first mask
  // remains.
  expect([sections("_pl2"), sections("_ph2"), sections("_s1"), sections("collapsed")]).toEqual([
    ["r1"],
    [],
    [],
    [],
  ]);
  applySectionMask(record, { "*": { hide: true } });
  expect(record.className).toBe("empty");
});
