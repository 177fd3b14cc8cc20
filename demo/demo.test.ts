/*
 * Checks the demo practice at three levels: the cast that buildCast makes for a given day, the
 * choices stored in its visits against what the record editor offers, and a whole installation on
 * disk. The cast is built for chosen days, so date rules are tried at awkward moments and not just
 * on the day of the run. The installation goes into fresh temporary folders and is then read back
 * through the same loaders that the practice configuration uses. There the order counts, as the
 * second installDemo call must meet the files of the first.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { describe, expect, it } from "vitest";
import { loadPzsData, readPzsFiles } from "../lib/practice/pzs-data.ts";
import { createInstance } from "../lib/practice/remote-configs.ts";
import { FieldList, isListItem } from "../lib/qzeditors/fields/index.ts";
import { getOlvaSections } from "../lib/qzeditors/olva-setup/index.ts";
import { verifyRC } from "../shared/clever-utils.ts";
import type { DekurzJSON, SectionEntry } from "../shared/types/record.ts";
import { addDays, isoDay } from "./calendar.ts";
import { buildCast } from "./cast.ts";
import { demoLogins, installDemo } from "./install.ts";

const configFolder = join(import.meta.dirname, "config-pzs");
const defaults = join(import.meta.dirname, "../server/demo");

describe("the cast", () => {
  const sunday = new Date(2027, 0, 3, 12);
  // A leap day, five minutes after midnight on New Year's Day, and a Sunday: days on which
  // counting back easily slips into another month or year.
  it.each([new Date(2024, 1, 29, 12), new Date(2027, 0, 1, 0, 5), sunday])("is right on %s", (today) => {
    const { entries } = readPzsFiles(configFolder, defaults);
    const cast = buildCast(today);
    expect(cast.length).toBeGreaterThanOrEqual(30);
    expect(new Set(cast.map(({ code }) => code)).size).toBe(cast.length);
    for (const patient of cast) {
      if (patient["rc"]) {
        const { isValid, isChecked, isOld, birthDate, gender } = verifyRC(patient["rc"] as string);
        // The surname stands on both sides so that a failure names the patient.
        expect([patient.lastName, isValid, isChecked || isOld]).toEqual([patient.lastName, true, true]);
        expect([isoDay(birthDate as Date), gender]).toEqual([patient["birthDate"], patient["gender"]]);
      }
      for (const hr of patient.__.hrs.data) {
        expect(entries).toHaveProperty([hr["ownerId"] as string]);
        expect(isoDay(new Date(hr["time"] as string)) <= isoDay(today)).toBe(true);
      }
    }
    // Leaves out the first visit; the two behind it must name different payers, "25" and then
    // "24", within one calendar month.
    const changed = cast.find(({ lastName }) => lastName === "Breza")?.__.hrs.data.slice(1) ?? [];
    expect(changed.map((hr) => hr["billTo"])).toEqual(["25", "24"]);
    expect(new Set(changed.map((hr) => (hr["time"] as string).slice(0, 7))).size).toBe(1);
  });

  it("has everybody under a number of his own on each day", () => {
    const end = new Date(2029, 0, 1);
    // Walks through all 731 days of 2027 and 2028, because codes that differ on one day could meet
    // on another.
    for (let today = new Date(2027, 0, 1); today < end; today = addDays(today, 1)) {
      const codes = buildCast(today).map(({ code }) => code);
      const shared = codes.filter((code, place) => codes.indexOf(code) !== place);
      expect([isoDay(today), ...shared]).toEqual([isoDay(today)]);
    }
  });
});

it("chooses from lists as the record editor stores a choice", () => {
  const sections = new Map(getOlvaSections().map((section) => [section.code, section]));
  const stored = buildCast().flatMap((patient) =>
    patient.__.hrs.data.flatMap(({ data }) => Object.values(data as DekurzJSON).flat() as SectionEntry[]),
  );
  // Looks only at list fields that the stored value really has; sections unknown to the editor's
  // setup add nothing.
  const choices = stored.flatMap(({ props, value }) =>
    (sections.get(props.type)?.fields ?? [])
      .filter((field): field is FieldList => field instanceof FieldList && field.name in value)
      .map((field) => ({
        chosen: value[field.name]?.props?.["propValue"],
        offered: field.values.filter(isListItem).map(({ id }) => id),
      })),
  );
  // Without this the loop below would pass on an empty list.
  expect(choices.length).toBeGreaterThan(3);
  for (const { chosen, offered } of choices) expect(offered).toContain(chosen);
});

it("goes into an empty data folder only, with a login for everybody and all price lists", async () => {
  const root = mkdtempSync(join(tmpdir(), "olva-demo-"));
  // A folder that holds nothing but "log" still counts as empty.
  mkdirSync(join(root, "log"));
  expect(installDemo(root)).toBe(true);
  const { accountMap } = readPzsFiles(join(root, "config-pzs"), defaults);
  const names = demoLogins(root).map(({ username }) => username);
  expect(names.sort()).toEqual(Object.keys(accountMap).sort());
  expect(new Set(demoLogins(root).map(({ password }) => password)).size).toBe(names.length);
  expect(installDemo(root)).toBe(false);

  const { config } = await loadPzsData({
    folder: join(root, "config-pzs"),
    defaultsFolder: defaults,
    tables: createInstance(join(root, "tmp")),
    priceListFolder: join(root, "tmp/cenniky"),
  });
  // Keys with "@" join a doctor to a practice. In the expected names "24", "25" and "27" come
  // first, since JavaScript lists integer-like keys in ascending order before the others.
  for (const identity of Object.keys(config).filter((key) => key.includes("@"))) {
    const { _info, ...builders } = await config.getPriceBuilders(identity);
    expect([identity, _info, Object.keys(builders)]).toEqual([
      identity,
      [],
      ["24", "25", "27", "soc", "_hasError"],
    ]);
  }

  // A folder with a single foreign file must be refused and left exactly as it was.
  const own = mkdtempSync(join(tmpdir(), "olva-demo-"));
  writeFileSync(join(own, "olva-hx.config"), "{}");
  expect(installDemo(own)).toBe(false);
  expect(readdirSync(own)).toEqual(["olva-hx.config"]);
  expect(readFileSync(join(own, "olva-hx.config"), "utf8")).toBe("{}");
});
