/** Builds all views of one LevelDB database, named by its folder, while no server has it open. */
import { existsSync } from "node:fs";
import { basename, dirname, resolve } from "node:path";
import { createStorage } from "./db/pouch.ts";
import { quickViewBuilder } from "./db/view-builder.ts";

const folder = process.argv[2] ? resolve(process.argv[2]) : "";
if (!existsSync(folder)) {
  console.error("neexistujúca databáza:", folder);
  process.exit(1);
}

const start = performance.now();
try {
  const Storage = createStorage(dirname(folder), "leveldb");
  await quickViewBuilder(new Storage(basename(folder)), true);
  console.log("Elapsed time:", (performance.now() - start) / 1000);
  process.exit(0);
} catch (error) {
  console.error(error);
  process.exit(1);
}
