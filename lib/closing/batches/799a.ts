/*
 * Turns log events into lines about patients who enter or leave dispensary care. For an event,
 * buildRecordsFromLogEvent first asks #validityOf, which compares it with the state before it and
 * may find nothing to report. Otherwise the line is filled from the section and the patient, its
 * gaps are noted as errors, and it is added in spite of them. The columns of format then decide
 * how the values are written.
 */
import { rcDigits } from "../../../shared/clever-utils.ts";
import { normalizeKod } from "../../../shared/codesystems.ts";
import { cs799 } from "../../../shared/cs799.ts";
import { xtdWithoutReason } from "../../../shared/hrval/hrval-xtd-disperzacia.ts";
import { htmlToText } from "../../../shared/html-text.ts";
import { asText, isOn } from "../../../shared/scalar.ts";
import { getTdDispState, type TdLogEntry } from "../../../shared/td-disp-state.ts";
import type { LogEntry } from "../../info/types.ts";
import type { LogEvent, ReportedPatient } from "../types.ts";
import { type BatchFormat, column, date, number, rowNumber, string } from "./fields.ts";
import { getICOCudzinca } from "./insured.ts";
import * as insurer from "./insurer-lines.ts";
import { BulkBuilderDavkaLog, type LogReport } from "./log-bulk-builder.ts";
import { ReportBuilderBase } from "./report-builder.ts";

/** Whose diagnoses came under dispensary care in the month, and whose left it. */

/** "N" a new inclusion, "O" a change, "Z" an inclusion that was reported in error. */
interface Validity {
  /**
   * "O" also stands for an exclusion, which differs from a changed inclusion by having an end in
   * do.
   */
  kod: "N" | "O" | "Z";
  /**
   * For an exclusion, the day on which the inclusion that now ends began.
   */
  od: string;
  do: string;
  dovod: string;
}

interface Line {
  patient: ReportedPatient;
  /**
   * May be empty if icp is filled in; a line with neither is told.
   */
  rc: string;
  stat: string;
  icp: string;
  pohlavie: string;
  platnost: Validity;
  /** Without its dot. */
  diagnoza: string;
  /** "M" month, "R" year. */
  obdobie: string;
  frekvencia: string;
  /** In months; 0 for the rest of the life. */
  dlzka: string;
  poznamka: string;
  cisloChoroby: number | undefined;
}

/**
 * sortedBy counts these columns from 0, starting with rowNumber, so 5 and 6 are the surname and
 * the first name. A column put in before them must move those numbers, too.
 */
const format: BatchFormat<Line> = {
  identity: insurer.identity,
  // The viewer knows a currency here, too, but the line has none.
  header: [...insurer.header.slice(0, -1), column("mena", undefined, "mena")],
  data: [
    rowNumber,
    column(["r.č.", "r.č. poistenca, bič"], ({ rc }) => string(rc, 10)),
    column(["štát", "štát poistenca"], ({ stat }) => string(stat, 3)),
    column(["IČP", "id. číslo poistenca"], ({ icp }) => string(icp, 20)),
    column(["sex", "pohlavie"], ({ pohlavie }) => string(pohlavie, 1)),
    column(["priezvisko", "priezvisko poistenca"], ({ patient }) => string(patient.lastName, 36)),
    column(["meno", "meno poistenca"], ({ patient }) => string(patient.firstName, 24)),
    column(["platnosť", "kód platnosti"], ({ platnost }) => string(platnost.kod, 1)),
    column(["od", "platnosť od"], ({ platnost }) => date(platnost.od)),
    column(["do", "platnosť do"], ({ platnost }) => date(platnost.do)),
    column(["VD", "kód diagnózy"], ({ diagnoza }) => string(diagnoza, 4)),
    column(["nasl. obdobie", "obdobie nasledujúcej kontroly"], ({ obdobie }) => string(obdobie, 1)),
    column(["frekvencia", "nasledujúca kontrola - frekvencia"], ({ frekvencia }) => number(frekvencia)),
    column(["dĺžka", "predpokladaná dĺžka dispenz."], ({ dlzka }) => number(dlzka)),
    column(["dôvod", "dôvod vyradenia z dispenz."], ({ platnost }) => string(platnost.dovod, 1)),
    column("poznámka", ({ poznamka }) => string(poznamka, 50)),
    column(["čvb", "číslo vybranej choroby"], ({ cisloChoroby }) => number(cisloChoroby)),
  ],
  groupBy: ["zp", "charakter"],
};

class Report799a extends ReportBuilderBase<Line> implements LogReport {
  override readonly format = format;
  protected override readonly forceLastPipe = true;
  /** By surname and first name. */
  protected override readonly sortedBy = [5, 6];

  buildRecordsFromLogEvent(event: LogEvent, log: LogEntry[]): void {
    const { section = {} } = event;
    const platnost = this.#validityOf(event, log);
    if (!platnost) return;
    // Texts may come as HTML, whose entities must not get into the file.
    const said = (field: string): string => htmlToText(section[field]).trim();
    // Just the dot goes here; the cut to 4 characters is left to the column. So "A31.80" is looked
    // up by the full "A3180" but written as "A318".
    const diagnoza = asText(section["id"]).replace(".", "");
    const { patient } = this.visit;
    const line: Line = {
      patient,
      rc: rcDigits(patient.rc),
      stat: this.getPacientStat({ ignoreSk: false }),
      icp: getICOCudzinca(event.hr?.code),
      pohlavie: this.getPohlavie(),
      platnost,
      diagnoza,
      obdobie: said("ok"),
      frekvencia: said("frekvencia"),
      dlzka: said("dlzka"),
      poznamka: said("text"),
      cisloChoroby: cs799[normalizeKod(diagnoza)],
    };
    if (!line.rc && !line.icp) {
      this.addError("pacient nemá vyplnené RČ, alebo ak je cudzinec: skontrolujte jeho kód na dekurze");
    }
    if (event.s === "xtd" && !asText(section["vyradenie"])) this.addError(xtdWithoutReason);
    // The check is for an empty text, so "0" counts as filled in.
    if (!line.frekvencia) this.addError('pole "nasledujúca kontrola - frekvencia" musí byť vyplnené');
    if (platnost.do && !line.dlzka) {
      this.addError('pole "dĺžka dispenzarizácie(v mesiacoch)" musí byť vyplnené');
    }
    if (line.cisloChoroby === undefined) {
      this.addError(`nepodarilo sa určiť "Číslo vybranej choroby" podľa diagnózy "${diagnoza}"`);
    }
    this.addRecord(line);
  }

  /** Nothing when the entry neither begins nor ends a dispensary care of this doctor. */
  #validityOf({ s, section = {}, dHr = "", baseIdx = -1 }: LogEvent, log: LogEntry[]): Validity | undefined {
    // It has to be the state before this event: if the event itself counted, a first inclusion
    // would already look like a change.
    const before = getTdDispState(asText(section["id"]), baseIdx, log as unknown as TdLogEntry[]);
    if (s === "td") {
      // A diagnosis can be written without the flag, and then it begins no dispensary care.
      if (!isOn(section["dispenzarizacia"])) return undefined;
      // A day given in the section goes before the day of the record.
      return { kod: before.state ? "O" : "N", od: asText(section["from"]) || dHr, do: "", dovod: "" };
    }
    // Without a running inclusion there is nothing to end, so a second exclusion in a row gives no
    // line.
    if (!before.state) return undefined;
    const dovod = asText(section["vyradenie"]);
    const span = { od: before.d ?? "", do: asText(section["to"]) || dHr };
    // Included on 2 March and excluded on 5 March for "E", a patient gets "O" with 20260302,
    // 20260305 and the reason E. For "Z" the reason moves into kod, and dovod stays empty.
    return dovod === "Z" ? { kod: "Z", ...span, dovod: "" } : { kod: "O", ...span, dovod };
  }
}

export class BulkBuilder799a extends BulkBuilderDavkaLog {
  readonly contextId = "799a";
  readonly title = "Zaradenie do\u00a0dispenzárnej starostlivosti";
  protected readonly ReportBuilder = Report799a;
}
