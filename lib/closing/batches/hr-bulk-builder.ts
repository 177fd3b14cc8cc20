import { billto2ZP } from "../../../shared/clever-utils.ts";
import { createLogger } from "../../logger.ts";
import type {
  DavkaSummaryEntry,
  RecordBulkBuilder,
  RecordItem,
  ReportedHr,
  ReportedPatient,
} from "../types.ts";
import { BulkBuilderBase, unknownDoctor } from "./bulk-builder.ts";
import type { Lekar } from "./fields.ts";
import { charakterDavky } from "./insured.ts";
import type { AnyReport, ReportRef } from "./report-builder.ts";
import { autoComment, type Visit } from "./visit.ts";

/** A visit record that is claimed. */
export interface ClaimedVisit extends Visit {
  /** A copy, which the builders may complete. */
  hr: ReportedHr;
  patient: ReportedPatient;
  lekar: Lekar;
  poistovna: string;
  charakter: string | false;
}

export interface HrReport extends AnyReport {
  setCurrent(visit: ClaimedVisit): void;
  /** Makes the rows of the current record. */
  buildRecordsFromDekurz(): Promise<void>;
}

const log = createLogger("uzavierka");

/** Batches that are made from visit records. */
export abstract class BulkBuilderHr<Report extends HrReport = HrReport>
  extends BulkBuilderBase<Report>
  implements RecordBulkBuilder
{
  protected abstract refOf(visit: ClaimedVisit): ReportRef;

  async addHr({ hr: stored, data, _info, _kap }: RecordItem): Promise<void> {
    const poistovna = billto2ZP(stored.billTo);
    // Who pays himself is nothing to an insurer.
    if (poistovna === false) return this.leaveSelfPayer(stored, data);
    if (!poistovna && !this.isMissed(stored)) return;
    const hr = this.#claimed(stored);
    const patient = data && { ...data, ...(_info && { _info }), ...(_kap && { _kap }) };
    const tell = (message: string) => this.addError(message, hr._id, autoComment(hr, patient));
    try {
      const lekar = await this.getLekar(hr.ownerId ?? "");
      if (!lekar) tell(unknownDoctor(hr.ownerId).message);
      if (!patient) tell("neznámy predmetný pacient");
      if (!poistovna) tell("poistovňa pacienta nie je uvedená");
      if (!lekar || !patient || !poistovna) return;
      const visit = { hr, patient, lekar, poistovna, charakter: charakterDavky(hr.code, hr._reportingMode) };
      for (const message of await this.check(visit)) tell(message);
      const report = this.prepareReport(this.refOf(visit), poistovna.slice(0, 2), lekar);
      report.setCurrent(visit);
      await report.buildRecordsFromDekurz();
    } catch (error) {
      log.error({ err: error }, "record %s is not claimed", hr._id);
      tell((error as Error).message);
    }
  }

  /** Only files to the health insurers name their invoice. */
  updateCislaFaInOwnReports(_summary: DavkaSummaryEntry[]): void {}

  /** Whether a record without an insurer is told. */
  protected isMissed(_hr: ReportedHr): boolean {
    return false;
  }

  /** Gets a record that no insurer pays for. */
  protected leaveSelfPayer(_hr: ReportedHr, _patient: RecordItem["data"]): void {}

  /** What is wrong with a record, whatever its rows will say. */
  protected async check(_visit: ClaimedVisit): Promise<string[]> {
    return [];
  }

  /** All records may be claimed under one identity, or under one doctor in the practice of each. */
  #claimed(stored: ReportedHr): ReportedHr {
    const { lekarId } = this.run;
    const own = stored.ownerId;
    const practice = own?.slice(own.indexOf("@") + 1);
    const ownerId = !lekarId || lekarId.includes("@") ? lekarId || own : `${lekarId}@${practice}`;
    return { ...stored, ...(ownerId && { ownerId }), _origOwnerId: own };
  }
}
