import { join } from "node:path";
import { installDemo } from "../../demo/install.ts";
import { openStorage } from "../../lib/db/server.ts";
import { slices } from "./tools.ts";

const BULK = 2000;

/** A data folder for a server, with these documents in its record database. */
export async function installPractice(root: string, documents: Iterable<object>): Promise<void> {
  installDemo(root, { password: "heslo" });
  const Storage = await openStorage({ folder: join(root, "pouchdb") });
  const db = new Storage("ambdata");
  for (const slice of slices(documents, BULK)) await db.bulkDocs(slice);
  await db.close();
}
