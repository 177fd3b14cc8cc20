import { billto2ZP } from "../../../shared/clever-utils.ts";
import { asText } from "../../../shared/scalar.ts";
import type { LogEntry } from "../../info/types.ts";
import { createLogger } from "../../logger.ts";
import type { LogBulkBuilder, LogEvent, LogItem, LogMode } from "../types.ts";
import { BulkBuilderBase, unknownDoctor } from "./bulk-builder.ts";
import { code } from "./fields.ts";
import type { AnyReport } from "./report-builder.ts";
import { autoComment } from "./visit.ts";

export interface LogReport extends AnyReport {
  /** Makes the rows of an event; `log` holds all entries of the patient. */
  buildRecordsFromLogEvent(event: LogEvent, log: LogEntry[]): void;
}

/** What a file reports: the state at the end of the month, or what began or ended in it. */
export const cTypHlasenia = { pocet: "#", prirastok: "+", ubytok: "-" } as const;

const log = createLogger("uzavierka");

/** Batches that are made from what the records of a patient say over the years. */
export abstract class BulkBuilderDavkaLog extends BulkBuilderBase<LogReport> implements LogBulkBuilder {
  async addEvents(
    { data: patient }: LogItem,
    mode: LogMode,
    events: LogEvent[],
    entries: LogEntry[],
  ): Promise<void> {
    if (!patient) return;
    for (const event of events) {
      const { ownerId = "", hr, s } = event;
      try {
        const lekar = await this.getLekar(ownerId);
        if (!lekar) throw unknownDoctor(ownerId);
        const change = s.startsWith("x") ? cTypHlasenia.ubytok : cTypHlasenia.prirastok;
        const zp = (billto2ZP(event.zp) || asText(event.zp)).slice(0, 2);
        const report = this.prepareReport(
          {
            ownerId,
            month: code(this.run.masterState.monthId, 6),
            zp,
            charakterDavky: "N",
            typHlasenia: mode === "state" ? cTypHlasenia.pocet : change,
          },
          zp,
          lekar,
        );
        report.setCurrent({ patient, ...(hr && { hr: { ...hr, ownerId } }) });
        report.buildRecordsFromLogEvent(event, entries);
      } catch (error) {
        log.debug("patient %s is not reported: %s", patient._id, (error as Error).message);
        this.addError(error, hr?._id, autoComment(undefined, patient));
        return;
      }
    }
  }
}
