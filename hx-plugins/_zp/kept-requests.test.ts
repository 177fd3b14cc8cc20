/*
 * Checks on real files in temporary folders that a waiting request survives a failed replacement
 * and can be traced to its doctor. The first test keeps the same prescription twice, the second
 * time under a file size limit. The second loads a practice configuration and compares its keys
 * with the key stored in the file.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it } from "vitest";
import { loadPzsData } from "../../lib/practice/pzs-data.ts";
import { createInstance } from "../../lib/practice/remote-configs.ts";
import type { SafeIdentity } from "../../lib/practice/types.ts";
import { withFilesUpTo } from "../../test/small-files.ts";
import { type KeptCall, keepRequest, readRecord, UNFINISHED } from "./kept-requests.ts";

it.runIf(process.platform === "linux")(
  "a waiting prescription outlives a change of it for which the disk has no room",
  async () => {
    // The same reference gives the same file name, so the second `keep` aims at the file of the
    // first.
    const folder = mkdtempSync(join(tmpdir(), "olva-kept-"));
    const identity = { code: "A1", pzs: { code: "P1" } } as unknown as SafeIdentity;
    const prescription = { recordId: "h1", sectionCode: "r", sectionId: "s1" };
    const keep = (data: object) =>
      keepRequest(folder, {
        action: "UlozPreskripcnyZaznam",
        data,
        ttl: 1,
        identity,
        prescription,
      } satisfies KeptCall);
    keep({ count: 1 });
    await expect(withFilesUpTo(1000, async () => keep({ text: "x".repeat(2000) }))).rejects.toThrow();
    // The failed write may leave its partial copy behind; only the whole file counts here.
    const [name = ""] = readdirSync(folder).filter((one) => !one.endsWith(UNFINISHED));
    expect(JSON.parse(readFileSync(join(folder, name), "utf8")).data).toEqual({ count: 1 });
    rmSync(folder, { recursive: true });
  },
);

it("what waits is found with its doctor's login, also when his settings correct his code", async () => {
  const root = mkdtempSync(join(tmpdir(), "olva-kept-"));
  const [settings, waiting] = ["config-pzs", "waiting"].map((name) => join(root, name)) as [string, string];
  mkdirSync(settings);
  writeFileSync(join(settings, "P1.json"), "{}");
  // The file name gives the key A10@P1, the content gives the code A20. A key built from the code
  // would be A20@P1, and the login would not be found under it.
  writeFileSync(join(settings, "P1-A10.json"), JSON.stringify({ code: "A20" }));
  const { config } = await loadPzsData({
    folder: settings,
    defaultsFolder: join(import.meta.dirname, "../../server/demo"),
    tables: createInstance(join(root, "tmp")),
    priceListFolder: join(root, "cenniky"),
  });
  const identity = config.getSafeIdentity("A10@P1");
  expect(identity.code).toBe("A20");
  keepRequest(waiting, { action: "UlozPreskripcnyZaznam", data: {}, ttl: 1, identity });
  const [name = ""] = readdirSync(waiting);
  expect(Object.keys(config)).toContain(readRecord(join(waiting, name))?.identityKey);
  rmSync(root, { recursive: true });
});
