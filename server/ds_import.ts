/** Creates the `items` of a JSON file through the `model` that it names. */
import { readFile } from "node:fs/promises";
import type { Model } from "../lib/rest/index.ts";
import { loadToolApp } from "./tool-app.ts";

async function importFile(file: string | undefined): Promise<void> {
  if (!file) throw new Error("missing json filename to import");
  console.log("importing", file);
  // A file that holds just `null` gets an empty object here, and so ends in "nothing to do" and
  // not in a failed destructuring. An empty `items` passes the check and creates nothing.
  const { model: name, items } = (JSON.parse(await readFile(file, "utf8")) ?? {}) as {
    model?: string;
    items?: unknown;
  };
  if (!name || !Array.isArray(items)) throw new Error("nothing to do");
  const { models } = await loadToolApp();
  const model = (models as unknown as { [name: string]: Model<object> })[name];
  if (!model) throw new Error(`there is no model ${name}`);
  // All are created at once. The first failure ends the program, and nothing here takes back what
  // was stored by then.
  await Promise.all(items.map((item) => model.create(item)));
}

try {
  await importFile(process.argv[2]);
  process.exit(0);
} catch (error) {
  console.error(error);
  process.exit(1);
}
