/*
 * Describes the text of the 748n batch and turns each log event into one of its lines. A report
 * adds a record of patient and day for an event, and the columns of the format later make the
 * fields of the line from it.
 */
import { rcDigits } from "../../../shared/clever-utils.ts";
import type { LogEvent, ReportedPatient } from "../types.ts";
import { type BatchFormat, code, column, date, number, rowNumber, string } from "./fields.ts";
import * as insurer from "./insurer-lines.ts";
import { BulkBuilderDavkaLog, type LogReport } from "./log-bulk-builder.ts";
import { ReportBuilderBase } from "./report-builder.ts";

/** Who is capitated at the end of the month, and whose capitation began or ended in it. */

interface Line {
  patient: ReportedPatient;
  /** When the capitation began or ended. */
  d: string;
}

/**
 * The names in groupBy are the third arguments of columns above, so they have to be renamed
 * together. For insurer 25 the last identity field is 2500.
 */
const format: BatchFormat<Line> = {
  identity: [
    column("charakter", ({ charakter }) => string(charakter), "charakter"),
    column("typ", ({ contextId }) => string(contextId, 4), "typ"),
    column("ičo", ({ ico }) => string(ico, 8), "ičo"),
    column("dátum odoslania", () => date(new Date()), "odoslane"),
    column("číslo dávky", ({ month }) => code(month, 6), "cislo"),
    column("dokladov", ({ rowCount }) => number(rowCount), "dokladov"),
    column("médií", () => 1),
    column("číslo média", () => 1),
    column("poisťovňa-pobočka", ({ poistovna }) => `${poistovna}00`, "zp"),
  ],
  header: [
    ...insurer.doctor,
    column("obdobie", ({ month }) => code(month, 6), "obdobie"),
    column(["hlásenie", "typ hlásenia"], ({ typHlasenia }) => string(typHlasenia, 1), "typ-hlasenia"),
  ],
  data: [
    rowNumber,
    column(["r.č.", "rodné číslo poistenca, bič"], ({ patient }) => string(rcDigits(patient.rc), 10)),
    column(["dátum", "dátum vzniku/zániku"], ({ d }) => date(d)),
    column(["priezvisko", "priezvisko poistenca"], ({ patient }) => string(patient.lastName, 36)),
    column(["meno", "meno poistenca"], ({ patient }) => string(patient.firstName, 24)),
  ],
  groupBy: ["zp", "charakter", "typ-hlasenia"],
};

/**
 * The numbers in sortedBy are positions in the data columns, counted from zero: 3 is the surname,
 * 4 the first name, 2 the day. Whoever moves a column there must adapt them.
 */
class Report748n extends ReportBuilderBase<Line> implements LogReport {
  override readonly format = format;
  /** By surname, first name and date. */
  protected override readonly sortedBy = [3, 4, 2];

  /**
   * Only the day comes from the event; the patient is that of the current visit, which must be set
   * by then.
   */
  buildRecordsFromLogEvent({ d }: LogEvent): void {
    this.addRecord({ patient: this.visit.patient, d });
  }
}

export class Bulk748nBuilder extends BulkBuilderDavkaLog {
  readonly contextId = "748n";
  readonly title = "Kapitácie";
  protected readonly ReportBuilder = Report748n;
}
