import type { Database } from "../../../lib/db/pouch.ts";
import type { Logger } from "../../../lib/logger.ts";
import type { Notifier } from "../../../lib/notifier.ts";

/** Copies the record database into an SQLite file. */
export interface ExportModule {
  ReaderPouchDb: new (db: Database) => object;
  DbSqlite: new (fileName: string, force: boolean) => object;
  run(reader: object, writer: object, log: Logger, notifier?: Notifier): Promise<void>;
}

/** Builds the practice's workbooks from that file. */
export interface ReportingModule {
  run(
    sqlitePath: string,
    mainWorkbook: string,
    log: Logger,
    olvaPath: (name?: string, ...more: string[]) => string,
    notifier: Notifier,
  ): Promise<void>;
}

export interface SheetConverter {
  getSheets(filepath: string): Promise<object[]>;
  convert(filepath: string, sheet?: string): Promise<object>;
  download(filepath: string, sheet?: string, format?: string): Promise<Uint8Array>;
}

export interface Statistics {
  olva2sqlite: ExportModule;
  reporting: ReportingModule;
  sheets: SheetConverter;
}

declare module "../../../lib/application.ts" {
  interface Settings {
    /** The program's own exports, workbooks and sheets. */
    statistics: Statistics | undefined;
  }
}
