/*
 * Takes three caches in turn through one folder: the first fills and saves it, the second reads it
 * back, and the third meets a file cut short.
 */
import { mkdtempSync, readFileSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it } from "vitest";
import { QzCache } from "./qzcache.ts";

it("keeps every answer but a failure, also over a restart and a damaged file", async () => {
  const folder = join(mkdtempSync(join(tmpdir(), "olva-cache-")), "memoize");
  const cache = new QzCache(folder);
  // Without autosave no timer runs, so the file is written only by `close`.
  await cache.init(false);
  const asked: unknown[] = [];
  const ask = (answer: unknown) => async () => {
    asked.push(answer);
    if (answer instanceof Error) throw answer;
    return answer;
  };
  expect(await cache.getNczi("rc", "1", ask(new Error("offline")))).toBeNull();
  expect(await cache.getNczi("rc", "1", ask(false))).toBe(false);
  // A stored false is an answer like any other, so this callback isn't run.
  expect(await cache.getNczi("rc", "1", ask("new"))).toBe(false);
  expect(await cache.getNczi("ico", "1", ask("firm"))).toBe("firm");
  expect(await cache.getNczi("rc", "1", ask("new"), true)).toBe("new");
  // The failure, false, "firm" and the forced refresh ran their callbacks; the cached reply did
  // not.
  expect(asked).toHaveLength(4);
  await cache.close();

  const next = new QzCache(folder);
  await next.init(false);
  expect(await next.getNczi("rc", "1", ask("lost"))).toBe("new");

  // Nine characters are no complete JSON, so `init` starts empty and the value is asked for again.
  writeFileSync(join(folder, "cache.json"), readFileSync(join(folder, "cache.json"), "utf8").slice(0, 9));
  const damaged = new QzCache(folder);
  await damaged.init(false);
  expect(await damaged.getNczi("rc", "1", ask("again"))).toBe("again");
});
