import type { LogEntry } from "../../info/types.ts";
import type { FileMap, LogBulkBuilder, LogItem } from "../types.ts";
import { DavkaLogBased } from "./logs.ts";

/** Diagnoses that specialists took into dispensary care in the month, or released from it. */
export class DavkaTd extends DavkaLogBased {
  protected readonly batch = "799a";
  protected readonly infoKey = "tdLog";
  protected readonly sectionId = "td";
  protected told!: LogBulkBuilder;

  override async prepare(): Promise<void> {
    await super.prepare();
    this.told = this.createBuilder();
  }

  override async make(): Promise<void> {
    await super.make();
    await this.told.finito();
  }

  protected override async report(item: LogItem, log: LogEntry[]): Promise<void> {
    const { monthId } = this;
    const events = log.flatMap((entry, baseIdx) =>
      this.monthOf(entry.d) === monthId ? [{ ...entry, baseIdx }] : [],
    );
    await this.told.addEvents(item, "state", this.own(events), log);
  }

  override async close(): Promise<void> {
    this.addPrintData(this.told, "-state");
  }

  override async toFiles(): Promise<FileMap> {
    const { files, postproc } = await super.toFiles();
    const batches = this.told.toFiles();
    return { files: { ...files, ...batches.files }, postproc: [...postproc, ...batches.postproc] };
  }
}
