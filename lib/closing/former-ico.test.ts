import { mkdir, mkdtemp, readdir, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it } from "vitest";
import type { ServerApp } from "../application.ts";
import type { PzsConfig } from "../practice/types.ts";
import { keepClosedMonths } from "./former-ico.ts";

let root: string;
beforeEach(async () => {
  root = await mkdtemp(join(tmpdir(), "olva-ico-"));
});
afterEach(() => rm(root, { recursive: true }));

interface Case {
  /** Closed months by IČO; one that was only looked at has "?" behind it. */
  before: { [ico: string]: string[] };
  /** For each practice its IČO, and those that it had before. */
  practices: [ico: string, ...former: string[]][];
  /**
   * Lists emptied folders too: an IČO with [] must still have its folder.
   */
  after: { [ico: string]: string[] };
}

/**
 * A month that was only looked at follows a closed one just when the whole company moves: in the
 * first case 202602 goes along to 12, in the second it stays with 11 while 202601 is found under
 * both. Where 12 already has 202601, the later 202602 of 11 isn't passed on to it.
 */
const cases: { [name: string]: Case } = {
  "all practices of a company are corrected": {
    before: { 11: ["202601", "202602?"] },
    practices: [
      ["12", "11"],
      ["12", "11"],
    ],
    after: { 11: [], 12: ["202601", "202602"] },
  },
  "one is corrected before the other": {
    before: { 11: ["202601", "202602?"] },
    practices: [["12", "11"], ["11"]],
    after: { 11: ["202601", "202602"], 12: ["202601"] },
  },
  "one is corrected before the other, who has closed a month alone meanwhile": {
    before: { 11: ["202601", "202602"], 12: ["202601"] },
    practices: [
      ["12", "11"],
      ["12", "11"],
    ],
    after: { 11: ["202601", "202602"], 12: ["202601"] },
  },
  "the company that was left goes on": {
    before: { 11: ["202601", "202602"], 12: ["202601"] },
    practices: [["12", "11"], ["11"]],
    after: { 11: ["202601", "202602"], 12: ["202601"] },
  },
  "a practice joins another company": {
    before: { 11: ["202601", "202602"], 12: ["202601"] },
    practices: [["12", "11"], ["12"]],
    after: { 11: ["202601", "202602"], 12: ["202601"] },
  },
  "a mistake is taken back after a month": {
    before: { 11: ["202601", "202602?"], 12: ["202601", "202602"] },
    practices: [["11", "12"]],
    after: { 11: ["202601", "202602"], 12: ["202601"] },
  },
  "only one of two was written with blanks": {
    before: { "1 1": ["202601"] },
    practices: [["11", "1 1"], ["11"]],
    after: { "1 1": [], 11: ["202601"] },
  },
};

it.each(Object.entries(cases))("%s", async (_name, { before, practices, after }) => {
  for (const [ico, months] of Object.entries(before)) {
    for (const month of months) {
      // Cuts off the mark, so "202602?" becomes folder 202602, and its register entry isn't final.
      const folder = join(root, "uzavierka", ico, month.slice(0, 6));
      await mkdir(folder, { recursive: true });
      const register = { start: null, list: [{ val: "1", _final: !month.endsWith("?") }] };
      await writeFile(join(folder, "_sequences.json"), JSON.stringify(register));
    }
  }
  // Each practice gets two entries: P0 holds the IČO, and A@P0 only refers to P0.
  const entries = practices.flatMap(([ico, ...formerIcos], index) => [
    [`P${index}`, { ico, formerIcos }],
    [`A@P${index}`, { pzs: `P${index}` }],
  ]);
  const settings: { [key: string]: unknown } = { pzsConfig: Object.fromEntries(entries) as PzsConfig };
  const app = {
    get: (key: string) => settings[key],
    olvaPath: (...path: string[]) => join(root, ...path),
  } as unknown as ServerApp;
  // Each save of the settings asks again.
  for (let times = 0; times < 2; times++) await keepClosedMonths(app);
  // Months are sorted because arrays are compared in order, while readdir promises none.
  const found = (await readdir(join(root, "uzavierka"))).map(async (ico) => [
    ico,
    (await readdir(join(root, "uzavierka", ico))).sort(),
  ]);
  expect(Object.fromEntries(await Promise.all(found))).toEqual(after);
});
