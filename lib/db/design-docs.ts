/*
 * Gathers the design documents that a database needs, compares them with the stored ones and
 * writes those that differ. Only their views are compared, so other differences go unnoticed.
 */
import { isDeepStrictEqual } from "node:util";
import { lookupDesign, lookupView } from "./lookups.ts";
import type { Database } from "./pouch.ts";
import { statusOf } from "./store-error.ts";
import type { DesignDoc, ModelSource, StoredDoc } from "./types.ts";

/** All design documents of one database: those of its models and the one behind the connector's `find`. */
export function designDocsOf(models: readonly ModelSource[]): { [name: string]: DesignDoc } {
  // Later ones win whole: of two models' designs with one name the last counts, and no model can
  // displace the lookup design.
  return Object.assign({}, ...models.map((model) => model.designDocs ?? {}), {
    [lookupView.design]: lookupDesign,
  });
}

export async function designIsActual(db: Database, name: string, design: DesignDoc): Promise<boolean> {
  return isDeepStrictEqual((await readDesign(db, name))?.["views"], design.views);
}

/** Gives true when the stored design document had to change. */
export async function storeDesign(db: Database, name: string, design: DesignDoc): Promise<boolean> {
  // After a conflict the document is read again; if the other writer stored the same views, the
  // answer is false.
  for (;;) {
    const stored = await readDesign(db, name);
    if (isDeepStrictEqual(stored?.["views"], design.views)) return false;
    try {
      await db.put({
        _id: `_design/${name}`,
        ...(stored?._rev ? { _rev: stored._rev } : {}),
        language: "javascript",
        views: design.views,
      });
      return true;
    } catch (error) {
      if (statusOf(error) !== 409) throw error;
    }
  }
}

async function readDesign(db: Database, name: string): Promise<StoredDoc | undefined> {
  try {
    return await db.get(`_design/${name}`);
  } catch (error) {
    if (statusOf(error) === 404) return undefined;
    throw error;
  }
}
