import type { Notifier } from "../../../lib/notifier.ts";

export interface SheetConverter {
  getSheets(filepath: string): Promise<object[]>;
  convert(filepath: string, sheet?: string): Promise<object>;
  download(filepath: string, sheet?: string, format?: string): Promise<Uint8Array>;
}

/** Works on the practice's numbers without holding up its windows. */
export interface Statistics {
  /** Copies the record database into an SQLite file. */
  exportRecords(path: string, notifier?: Notifier): Promise<void>;
  /** Builds the workbooks from that file, all in the folder of the main one. */
  buildOverviews(sqlite: string, mainWorkbook: string, notifier: Notifier): Promise<void>;
  /** Until it is there, nobody can look into the workbooks from here. */
  sheets?: SheetConverter;
}

declare module "../../../lib/application.ts" {
  interface Settings {
    statistics: Statistics | undefined;
  }
}
