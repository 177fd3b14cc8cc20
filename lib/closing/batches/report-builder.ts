import { formatDay } from "../../../shared/date-math.ts";
import { removeAccents } from "../../../shared/remove-accents.ts";
import { twoDigitYear } from "../../../shared/time-helper.ts";
import { giveWay } from "../../give-way.ts";
import type { FactError, FactGroupId, FactIndex, FactRecord } from "../facts.ts";
import type { BatchError, ReportedHr, ReportedPatient } from "../types.ts";
import type { BulkBuilderBase } from "./bulk-builder.ts";
import { type BatchFormat, type BatchHead, type Field, type Lekar, writeLine } from "./fields.ts";
import { getICOCudzinca, jeCudzinec } from "./insured.ts";

/** What a visit or an entry of a patient's log says, while its rows are made. */
export interface Visit {
  /** None for an entry of a log that names no record. */
  hr?: Partial<ReportedHr>;
  patient: ReportedPatient;
}

/** Says in which batch a row belongs. The values, joined, are the key of the report. */
export interface ReportRef {
  ownerId?: string;
  month: string;
  zp: string;
  charakterDavky?: string;
  typHlasenia?: string;
  /** Of the social insurance, which gets one file for all doctors of a company. */
  ico?: string;
  sp?: "sp";
  ch?: "*";
}

export interface ReportStart {
  ref: ReportRef;
  reportKey: string;
  /** Two digits. */
  poistovna: string;
  /** Counted for each insurer. */
  fileNumber: number;
  /** In the header line. */
  lekar: Lekar;
}

/** Takes a finding about the row that is being made: 1 an error, 0 a tip. */
export type Tell = (message: string, about?: { comment?: string; severity?: 0 | 1 }) => void;

interface Row<Line> {
  line: Line;
  fields: Field[];
  /** Leads the claims viewer to the record; empty for a row without one. */
  ref: string;
}

interface Finding extends BatchError {
  severity: number;
  /** The number that its row got when it was added, and after `finish` the one that it has in the file. */
  row: number | null;
  patientId?: string | undefined;
}

/** What a finding says of its record when nothing else is known. */
export function autoComment(hr: Partial<ReportedHr>, patient?: ReportedPatient): string {
  const who = patient
    ? `${patient.lastName ?? ""} ${patient.firstName ?? ""} `
    : `kód pcaienta: ${hr.code ?? ""} `;
  const born = patient?.birthDate ? `, nar. ${twoDigitYear(patient.birthDate)} ` : "";
  const summary = hr.summary ? ` - "${hr.summary}"` : "";
  return removeAccents(`${formatDay(hr.time ?? new Date())} ${who}${born}${summary}`);
}

const kindWords: { [typHlasenia: string]: string } = { "#": "pocet", "+": "prirastok", "-": "ubytok" };

const SORT_WIDTH = 30;
const sortPart = (field: Field | undefined): string =>
  typeof field === "number" ? String(field).padStart(SORT_WIDTH) : (field ?? "").padEnd(SORT_WIDTH);

/** One batch file: its lines, what was found wrong with them, and the facts from which invoices are made. */
export abstract class ReportBuilderBase<Line> {
  abstract readonly format: BatchFormat<Line>;
  /** Positions of the columns that give the rows their order. */
  protected abstract readonly sortedBy: number[];
  /** Whether all lines end with a separator, as those without a record always do. */
  protected readonly forceLastPipe: boolean = false;

  readonly bulkBuilder: BulkBuilderBase;
  readonly ref: ReportRef;
  readonly reportKey: string;
  readonly poistovna: string;
  readonly fileNumber: number;
  readonly lekar: Lekar;
  readonly factIndex: FactIndex = {};
  /** Known when the invoices are. */
  cisloFa = "";
  protected visit: Visit = { patient: { _id: "" } };

  #rows: Row<Line>[] = [];
  #identity: Field[] = [];
  readonly #lines: { ref: string; text: string }[] = [];
  readonly #findings: Finding[] = [];
  /** Findings about the row that comes next. */
  #ofNextRow: Finding[] = [];
  /** Rows that stood before the current record came. */
  #rowsBefore = 0;

  constructor(bulkBuilder: BulkBuilderBase, { ref, reportKey, poistovna, fileNumber, lekar }: ReportStart) {
    this.bulkBuilder = bulkBuilder;
    this.ref = ref;
    this.reportKey = reportKey;
    this.poistovna = poistovna;
    this.fileNumber = fileNumber;
    this.lekar = lekar;
  }

  /** What the header has to name; without it the insurer takes no batch. */
  protected required(): { [message: string]: unknown } {
    const { identifikatorPzs, kodPzs, kodLekara } = this.lekar;
    return {
      "chýba identifikátor PZS": identifikatorPzs,
      "chýba kód PZS": kodPzs,
      "chýba kód lekára": kodLekara,
    };
  }

  checkHeader(): void {
    for (const [message, value] of Object.entries(this.required())) if (!value) this.addGlobalError(message);
  }

  get rowCount(): number {
    return this.#rows.length;
  }

  /** The batch type. */
  get contextId(): string {
    return this.bulkBuilder.contextId;
  }

  get #head(): BatchHead {
    const { contextId, poistovna, fileNumber, rowCount, lekar, cisloFa } = this;
    const { month, charakterDavky, typHlasenia } = this.ref;
    const charakter = charakterDavky && charakterDavky !== "false" ? charakterDavky : "";
    const { ico } = this.bulkBuilder.company;
    const known = { contextId, charakter, ico, month, poistovna, fileNumber, rowCount, lekar, cisloFa };
    return { ...known, typHlasenia };
  }

  /** "davka-201-751a-N-25.001" */
  getFilename(): string {
    const { ownerId = "", charakterDavky, typHlasenia } = this.ref;
    const isKnown = charakterDavky && charakterDavky !== "false";
    const kind = typHlasenia ? [kindWords[typHlasenia]] : [];
    const parts = [
      ownerId.slice(-3),
      this.contextId,
      isKnown ? charakterDavky : "X",
      this.poistovna,
      ...kind,
    ];
    return `davka-${parts.join("-")}.${String(this.fileNumber).padStart(3, "0")}`;
  }

  /** Points at the record or log entry whose rows come next. */
  setCurrent(visit: Visit): void {
    this.visit = visit;
    this.#ofNextRow = [];
    this.#rowsBefore = this.#rows.length;
  }

  addRecord(line: Line): void {
    const { hr } = this.visit;
    const ref = hr?._id ? `${hr._id}/${hr._origOwnerId ?? hr.ownerId ?? ""}/${hr._reportingId ? 1 : 0}` : "";
    const fields = writeLine(this.format.data, line);
    this.#rows.push({ line, fields, ref });
    fields[0] = this.#rows.length;
    for (const finding of this.#ofNextRow) finding.row = this.#rows.length;
    this.#ofNextRow = [];
  }

  readonly addError: Tell = (message, { comment, severity } = {}) => {
    this.#ofNextRow.push(this.#find(message, comment, severity));
  };

  /** A finding about the last row of the record. */
  addErrorOfLastRow(message: string): void {
    const finding = this.#find(message);
    if (this.#rows.length > this.#rowsBefore) finding.row = this.#rows.length;
  }

  /** A finding about the whole batch. */
  addGlobalError(message: string, comment?: string): void {
    this.#findings.push({ message, comment, severity: 1, row: null });
  }

  protected autoComment(): string {
    return autoComment(this.visit.hr ?? {}, this.visit.patient);
  }

  #find(message: string, comment = this.autoComment(), severity = 1): Finding {
    const { hr } = this.visit;
    const finding: Finding = {
      message,
      sessionId: hr?._id,
      patientId: hr?.patientId,
      comment,
      severity,
      row: null,
    };
    this.#findings.push(finding);
    return finding;
  }

  getErrors(): BatchError[] {
    return this.#findings.map(({ patientId: _, ...error }) => error);
  }

  /** An amount of the row that is added next. */
  addFact2Group(groupId: FactGroupId, r: FactRecord): void {
    const { hr } = this.visit;
    const { fId } = this.bulkBuilder.facts.updateFact(null, (fact) => ({
      ...fact,
      src: { hrId: hr?._id, patientId: hr?.patientId, ownerId: hr?.ownerId, oown: hr?._origOwnerId },
      origin: { fn: this.getFilename(), rowId: this.#rows.length + 1, contextId: this.contextId },
      r,
    }));
    this.factIndex[groupId] ??= { refs: [] };
    this.factIndex[groupId].refs.push(fId);
  }

  /** The country of the insured; the own one is left out of most batches. */
  protected getPacientStat({ ignoreSk = true } = {}): string {
    const { hr = {}, patient } = this.visit;
    const stat = this.bulkBuilder.ctlPatient.getCountryCode({ country: patient["country"] }, hr);
    if (!stat) this.addError("neznámy štát pacienta");
    return ignoreSk && stat === "SK" ? "" : stat;
  }

  protected getICOCudzinca(): string {
    return getICOCudzinca(this.visit.hr?.code);
  }

  protected jeCudzinec(): boolean {
    return jeCudzinec(this.visit.hr?.code);
  }

  protected getPohlavie(): string {
    return this.bulkBuilder.ctlPatient.getSex({ gender: this.visit.patient["gender"] });
  }

  /** After the last record: puts the rows in order, and their facts and findings along. */
  async finish(): Promise<void> {
    this.#identity = writeLine(this.format.identity, this.#head);
    const keyed: { row: Row<Line>; key: string }[] = [];
    for (const row of this.#rows) {
      keyed.push({ row, key: this.sortedBy.map((position) => sortPart(row.fields[position])).join("/") });
      await giveWay();
    }
    keyed.sort((a, b) => (a.key < b.key ? -1 : a.key > b.key ? 1 : 0));
    this.#rows = keyed.map(({ row }) => row);
    const numbers = new Map(keyed.map(({ row }, index) => [Number(row.fields[0]), index + 1]));
    for (const row of this.#rows) {
      row.fields[0] = numbers.get(Number(row.fields[0])) ?? 0;
      const end = this.forceLastPipe || !row.ref ? "|" : "";
      this.#lines.push({ ref: row.ref, text: row.fields.join("|") + end });
      await giveWay();
    }
    await this.#finishFacts(numbers);
  }

  async #finishFacts(numbers: Map<number, number>): Promise<void> {
    const { facts } = this.bulkBuilder;
    const fn = this.getFilename();
    facts.updateFacts({ fn }, (fact) => {
      const rowId = numbers.get(fact.origin?.rowId ?? 0);
      return fact.origin && rowId ? { ...fact, origin: { ...fact.origin, rowId } } : fact;
    });
    for (const finding of this.#findings) {
      const rowId = numbers.get(finding.row ?? 0) ?? null;
      finding.row = rowId;
      const { message: msg, comment, severity, sessionId: hrId, patientId } = finding;
      const error: FactError = { msg, comment, severity, row: rowId };
      facts.updateFacts(
        { fn, rowId },
        (fact) => ({ ...fact, errors: [...(fact.errors ?? []), error] }),
        (fact) => ({
          ...fact,
          src: { hrId, patientId },
          origin: { fn, rowId, contextId: this.contextId },
          errors: [error],
        }),
      );
      await giveWay();
    }
  }

  /** What the rows say, after `finish` in the order of the file. */
  get lines(): Line[] {
    return this.#rows.map(({ line }) => line);
  }

  #allLines(): { ref: string; text: string }[] {
    const begin = [this.#identity, writeLine(this.format.header, this.#head)];
    return [...begin.map((fields) => ({ ref: "", text: `${fields.join("|")}|` })), ...this.#lines];
  }

  /** The lines, each behind the reference of its row. */
  toDataFile(): string[] {
    return this.#allLines().map(({ ref, text }) => `${ref}|${text}`);
  }

  /** The batch file. */
  toText(): string {
    return this.#allLines()
      .map(({ text }) => text)
      .join("\r\n");
  }
}

// biome-ignore lint/suspicious/noExplicitAny: each batch kind has lines of its own
export type AnyReport = ReportBuilderBase<any>;
