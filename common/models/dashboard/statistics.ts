import type { Notifier } from "../../../lib/notifier.ts";
import type { SheetToGrid } from "../../../shared/sheet-to-grid.ts";

/** Works on the practice's numbers without holding up its windows. */
export interface Statistics {
  /** Copies the record database into an SQLite file. */
  exportRecords(path: string, notifier?: Notifier): Promise<void>;
  /** Builds the workbooks from that file, all in the folder of the main one. */
  buildOverviews(sqlite: string, mainWorkbook: string, notifier: Notifier): Promise<void>;
  sheets: Pick<SheetToGrid, "getSheets" | "download"> & {
    /** A `SheetGrid` as JSON: to put a large one together takes a second, in which every window would wait. */
    convert(filepath: string, sheet?: string): Promise<Uint8Array>;
  };
}

declare module "../../../lib/application.ts" {
  interface Settings {
    statistics: Statistics;
  }
}
