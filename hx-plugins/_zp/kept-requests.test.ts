import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it } from "vitest";
import type { SafeIdentity } from "../../lib/practice/types.ts";
import { withFilesUpTo } from "../../test/small-files.ts";
import { type KeptCall, keepRequest, UNFINISHED } from "./kept-requests.ts";

it.runIf(process.platform === "linux")(
  "a waiting prescription outlives a change of it for which the disk has no room",
  async () => {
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
    const [name = ""] = readdirSync(folder).filter((one) => !one.endsWith(UNFINISHED));
    expect(JSON.parse(readFileSync(join(folder, name), "utf8")).data).toEqual({ count: 1 });
    rmSync(folder, { recursive: true });
  },
);
