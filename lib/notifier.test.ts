/*
 * Checks the frames that Notifier and Reporter send, by way of a fake application that records
 * them, and the error list that Reporter writes to a file.
 */
import { mkdtempSync, readFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, it } from "vitest";
import type { ServerApp } from "./application.ts";
import { Notifier, Reporter } from "./notifier.ts";

it("keeps one line per job in the window that began it", () => {
  const frames: unknown[][] = [];
  const app = {
    get:
      () =>
      (...frame: unknown[]) =>
        frames.push(frame),
  } as unknown as ServerApp;
  const notifier = new Notifier(app, "import", { headers: { spark: "s1", identity: "A@P" } }, 1);
  const reporter = new Reporter({ notifier });
  // The notifier puts its own id over "own", so that later steps replace this line.
  notifier.print({ id: "own", text: "a" });
  reporter.progress(3, 9);
  notifier.clear();
  // Without a request, or without a notifier, nothing is sent, so the frames stay at three.
  new Notifier(app, "import").print({ text: "nobody asked" });
  new Reporter().progress(1, 2);

  const sender = { spark: "s1", identity: "A@P" };
  expect(frames).toEqual([
    ["MESSAGE", { id: "import", text: "a" }, sender, 1],
    ["MESSAGE", { id: "import", text: "prebieha spracovanie 3/9", severity: 0 }, sender, 1],
    ["MESSAGE", { id: "import", text: true }, sender, 1],
  ]);
});

it("collects the errors of an import for a file", () => {
  const file = join(mkdtempSync(join(tmpdir(), "olva-reporter-")), "errors.json");
  const reporter = new Reporter();
  reporter.error(new Error("chýba kód"), { row: 2 });
  // A plain string is its own message, and without a second argument the entry has no ref key.
  reporter.error("iné");
  reporter.dumpToFile(file);
  expect(JSON.parse(readFileSync(file, "utf8"))).toEqual([
    { err: "chýba kód", ref: { row: 2 } },
    { err: "iné" },
  ]);
});
