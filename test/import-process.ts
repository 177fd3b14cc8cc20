/**
 * Imports the bundles of a folder in a process of its own and prints what the list `labvys` holds before and after.
 * With "kill" it ends as a power cut would end it, in the middle of writing the new list.
 */
import { join } from "node:path";
import type { ServerApp } from "../lib/application.ts";
import { openDatabase, useDatabases } from "../lib/db/client.ts";
import { cached, createStorage } from "../lib/db/pouch.ts";
import { importOlvaBundles } from "../lib/sources/import-bundles.ts";
import { Sources } from "../lib/sources/index.ts";

const [root = "", command] = process.argv.slice(2);
const Storage = createStorage(join(root, "pouchdb"), "leveldb");
useDatabases(cached((name) => new Storage(name)));
const app = {
  models: {},
  get: () => sources,
  forUI: () => {},
  olvaPath: (...path: string[]) => join(root, ...path),
} as unknown as ServerApp;
const sources = new Sources(app);

const look = async () => {
  const { items } = await sources.search(["@labvys *"], { limit: 100_000 });
  await sources.getSourceCtlBySourceId("labvys").stored();
  const versions = items.map(({ displayName }) => displayName.split(" ")[0]);
  return { count: items.length, versions: [...new Set(versions)] };
};

const before = await look();
const list = openDatabase("codesystem-labvys");
const { update_seq: start } = await list.info();
if (command === "kill") {
  setInterval(async () => {
    const { update_seq: now } = await list.info();
    if (Number(now) > Number(start)) process.kill(process.pid, "SIGKILL");
  }, 1);
}
await importOlvaBundles(app);
console.log(JSON.stringify({ before, after: await look(), written: Number(start) }));
process.exit(0);
