/*
 * Feeds parseQuery short queries from a table, then a very long list, keys that name prototypes
 * and an extremely deep key, and compares the results.
 */
import { expect, it } from "vitest";
import { parseQuery } from "./query.ts";

it.each([
  ["", {}],
  ["a=1&b=", { a: "1", b: "" }],
  ["filter[where][originHrId]=h%2F1", { filter: { where: { originHrId: "h/1" } } }],
  ["where[ref][month]=2026/03&where[ref][zp]=25", { where: { ref: { month: "2026/03", zp: "25" } } }],
  ["a[]=1&a[]=2", { a: ["1", "2"] }],
  ["a=1&a=2", { a: ["1", "2"] }],
  ["a[0][b]=1&a[0][c]=2&a[1][b]=3", { a: [{ b: "1", c: "2" }, { b: "3" }] }],
  ["prices[24]=1&prices[25]=2", { prices: { 24: "1", 25: "2" } }],
  ["t=a+b%2Bc&broken=%E0%A4%A", { t: "a b+c", broken: "%E0%A4%A" }],
  // What can't be read must not look like a condition.
  ["where[ref][month=1", { "where[ref][month": "1" }],
])("%s", (text, expected) => {
  expect(parseQuery(text)).toEqual(expected);
});

it("keeps every element of a long list and reaches no prototype", () => {
  const codes = Array.from({ length: 3000 }, (_, i) => `mkch/${i}`);
  const text = codes.map((code) => `entity[]=${encodeURIComponent(code)}`).join("&");
  expect(parseQuery(text)).toEqual({ entity: codes });
  parseQuery("__proto__[polluted]=1&a[__proto__][polluted]=1&a[constructor][prototype][polluted]=1");
  // Bags are made without a prototype, so `__proto__` is an ordinary key in them.
  expect(Object.hasOwn(Object.prototype, "polluted")).toBe(false);
  // The key has 100,000 steps, more than the 20 allowed, so it stays one flat name and settle()
  // has nothing to recurse into.
  expect(() => parseQuery(`a${"[b]".repeat(100_000)}=1`)).not.toThrow();
});
