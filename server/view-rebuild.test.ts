/*
 * Starts the server four times on one data folder and reads from its output whether views were
 * built, built again or only warmed. The starts depend on their order: what the first leaves in
 * the folder decides what the second still has to do.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, it } from "vitest";
import { openStorage } from "../lib/db/server.ts";
import { startServer } from "../test/server.ts";

let home: string;
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), "olva-restored-"));
});
afterEach(() => rmSync(home, { recursive: true, force: true }));

it("builds the views of restored databases once, before the first window comes", async () => {
  const root = join(home, "data");
  const Storage = await openStorage({ folder: join(root, "pouchdb") });
  const restored = new Storage("ambdata");
  await restored.put({ _id: "p1", loopbackModel: "patient", code: "NovakJ1" });
  // The server opens the same files, which a database still open here would keep locked.
  await restored.close();

  const boot = async (command = "") => {
    const server = await startServer({ root, env: { OLVA_FLAG_BOOT_QUERY_VIEWS: command } });
    await server.stop();
    const output = server.output();
    return {
      announced: output.includes("cakajte prosim, reindexujem DB [UI]"),
      built: /vytváram indexy pre databázu v ambdata/.test(output),
      missing: /neexistujúca databáza \S+amb-info/.test(output),
      warmed: output.includes("all views ready"),
    };
  };
  expect(await boot()).toEqual({ announced: true, built: true, missing: true, warmed: false });
  expect(await boot()).toEqual({ announced: false, built: false, missing: false, warmed: false });
  // "rebuild" builds the views again although they exist, and warms them too; "1" below only warms
  // them.
  expect(await boot("rebuild")).toEqual({ announced: true, built: true, missing: false, warmed: true });
  expect(await boot("1")).toEqual({ announced: false, built: false, missing: false, warmed: true });
}, 120_000);
