import { openDatabase } from "../db/client.ts";
import { statusOf } from "../db/store-error.ts";
import type { StoredDoc } from "../db/types.ts";

export type PatientItem = StoredDoc & { id: string };

/** The stored patients as a source of the search. */
export class PatientSource {
  readonly database: string;

  constructor(database = "ambdata") {
    this.database = database;
  }

  async getItemById(id: string): Promise<PatientItem> {
    try {
      return { ...(await openDatabase(this.database).get(id)), id };
    } catch (error) {
      if (statusOf(error) === 404) throw Object.assign(new Error("item not found"), { status: 404 });
      throw error;
    }
  }

  /** Nothing is indexed yet. */
  async rebuildAllIndexesOn(_ids: string[]): Promise<void> {}
}
