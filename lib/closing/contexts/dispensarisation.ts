import { billto2ZP } from "../../../shared/clever-utils.ts";
import { formatDay } from "../../../shared/date-math.ts";
import { asText, isOn, sameText } from "../../../shared/scalar.ts";
import { getTdDispState, type TdLogEntry } from "../../../shared/td-disp-state.ts";
import type { DiagnosisEntry, LogEntry } from "../../info/types.ts";
import { byText } from "../../lists.ts";
import type { FileMap, LogBulkBuilder, LogItem, ReportedPatient } from "../types.ts";
import { DavkaLogBased } from "./logs.ts";

/** The place of the diagnosis in a line of the batch, behind the reference of the row. */
const DIAGNOSIS = 11;
const diagnosisOf = ({ section }: DiagnosisEntry): string =>
  asText(section["id"]).replace(".", "").slice(0, 4);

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
      this.monthOf(entry.d) === monthId && billto2ZP(entry.zp) ? [{ ...entry, baseIdx }] : [],
    );
    await this.told.addEvents(item, "state", this.own(events), log);
    if (item.data) await this.#tellUnreported(item.data, log as DiagnosisEntry[]);
  }

  /** Of what was written in the month's visits, all that is in no batch: the doctor takes it for reported. */
  async #tellUnreported(patient: ReportedPatient, log: DiagnosisEntry[]): Promise<void> {
    const byVisit = log.toSorted((a, b) => byText(a.dHr, b.dHr));
    for (const [index, entry] of byVisit.entries()) {
      const { s, d, dHr, zp, ownerId, section, hr } = entry;
      if (this.monthOf(dHr) !== this.monthId || !this.company.owns(ownerId)) continue;
      const code = asText(section["id"]);
      const isFollowed = Boolean(getTdDispState(code, index, byVisit as unknown as TdLogEntry[]).state);
      if (s === "td" ? !isOn(section["dispenzarizacia"]) : !isFollowed) continue;

      const [what, day] =
        s === "td"
          ? ["zaradenie do dispenzárnej starostlivosti", "deň zaradenia"]
          : ["vyradenie z dispenzárnej starostlivosti", "deň vyradenia"];
      if (!billto2ZP(zp)) {
        if (!billto2ZP(patient.billTo)) continue;
        this.tell(patient, `${what} sa nevykáže, lebo dekurz nemá poisťovňu: ${code}`, hr._id);
      } else if (!(await this.#isReported(entry, s === "td" && isFollowed ? log : [entry]))) {
        const found = `"zistené dňa" je ${formatDay(d)}: ${code}`;
        this.tell(patient, `${what} sa nevykáže, lebo ${found}. Zapíšte ${day}.`, hr._id);
      }
    }
  }

  /** Whether this month's batch has it or another one, be it from an earlier visit in which the same was written. */
  async #isReported(entry: DiagnosisEntry, log: DiagnosisEntry[]): Promise<boolean> {
    const month = this.monthOf(entry.d);
    if (month === this.monthId) return true;
    const same = log.filter(
      ({ s, ownerId, section }) =>
        s === entry.s && ownerId === entry.ownerId && sameText(section["id"], entry.section["id"]),
    );
    const { closed } = this.masterState;
    const months = await closed.months();
    const [first = this.monthId] = months;
    // What was written then has been reported with another program.
    if (month < first) return same.some(({ dHr }) => this.monthOf(dHr) === month);
    // One that is still to be closed will have it.
    if (!months.includes(month)) return month > (months.at(-1) ?? this.monthId);
    const visits = new Set(same.map(({ hr }) => hr._id));
    const rows = await closed.rowsOf(month, "799a-state");
    return rows.some(
      ({ visitId, fields }) => visits.has(visitId) && fields[DIAGNOSIS] === diagnosisOf(entry),
    );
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
