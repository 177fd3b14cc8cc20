import { giveWay } from "../../give-way.ts";
import type { FactError, FactGroupId, FactIndex, FactOrigin, FactPatch, FactRecord } from "../facts.ts";
import type { BatchError } from "../types.ts";
import type { BulkBuilderBase } from "./bulk-builder.ts";
import { type BatchFormat, type BatchHead, type Field, type Lekar, writeLine } from "./fields.ts";
import { autoComment, refOf, type Visit } from "./visit.ts";

/** Says in which file a row belongs. The values, joined, are the key of the report. */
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
  ref: string;
  text: string;
  /** Ids of the facts that it carries. */
  facts: number[];
}

interface Finding {
  message: string;
  comment?: string | undefined;
  severity: number;
  hrId?: string | undefined;
  patientId?: string | undefined;
  /** None when it is about the whole batch, or about a row that was never made. */
  row?: Row<unknown>;
}

const numberOf = (row: Row<unknown> | undefined): number | null => (row ? Number(row.fields[0]) : null);

const kindWords: { [typHlasenia: string]: string } = { "#": "pocet", "+": "prirastok", "-": "ubytok" };

const SORT_WIDTH = 30;
const sortPart = (field: Field | undefined): string =>
  typeof field === "number" ? String(field).padStart(SORT_WIDTH) : (field ?? "").padEnd(SORT_WIDTH);

/** One batch file: its lines, what was found wrong with them, and the facts from which invoices are made. */
export abstract class ReportBuilderBase<Line> {
  abstract readonly format: BatchFormat<Line>;
  /** Positions of the columns that give the rows their order. */
  protected abstract readonly sortedBy: number[];
  /** Whether all rows end with a separator, as those without a record always do. */
  protected readonly forceLastPipe: boolean = false;

  readonly bulkBuilder: BulkBuilderBase;
  readonly start: ReportStart;
  readonly factIndex: FactIndex = {};
  /** Known when the invoices are. */
  cisloFa = "";
  protected visit: Visit = { patient: { _id: "" } };

  #identity: Field[] = [];
  #rows: Row<Line>[] = [];
  readonly #findings: Finding[] = [];
  /** What belongs to the row that comes next. */
  #next: { findings: Finding[]; facts: number[] } = { findings: [], facts: [] };
  /** Of the current record. */
  #lastRow: Row<Line> | undefined;

  constructor(bulkBuilder: BulkBuilderBase, start: ReportStart) {
    this.bulkBuilder = bulkBuilder;
    this.start = start;
  }

  get ref(): ReportRef {
    return this.start.ref;
  }

  get rowCount(): number {
    return this.#rows.length;
  }

  protected get head(): BatchHead {
    const { ref, poistovna, fileNumber, lekar } = this.start;
    const { charakterDavky = "", month, typHlasenia } = ref;
    return {
      contextId: this.bulkBuilder.contextId,
      charakter: charakterDavky === "false" ? "" : charakterDavky,
      ico: this.bulkBuilder.company.ico,
      month,
      poistovna,
      fileNumber,
      rowCount: this.rowCount,
      lekar,
      typHlasenia,
      cisloFa: this.cisloFa,
    };
  }

  /** "davka-201-751a-N-25.001", of the batches from logs "davka-201-748n-N-25-pocet.001". */
  getFilename(): string {
    const { contextId, charakter, poistovna, typHlasenia, fileNumber } = this.head;
    const kind = typHlasenia ? [kindWords[typHlasenia]] : [];
    const parts = [this.ref.ownerId?.slice(-3), contextId, charakter || "X", poistovna, ...kind];
    return `davka-${parts.join("-")}.${String(fileNumber).padStart(3, "0")}`;
  }

  /** What the header has to name, by the message that tells its lack. */
  protected required({ identifikatorPzs, kodPzs, kodLekara }: Lekar): { [message: string]: string } {
    return {
      "chýba identifikátor PZS": identifikatorPzs,
      "chýba kód PZS": kodPzs,
      "chýba kód lekára": kodLekara,
    };
  }

  checkHeader(): void {
    const required = Object.entries(this.required(this.start.lekar));
    for (const [message, value] of required) if (!value) this.addGlobalError(message);
  }

  /** Points at the visit or log entry whose rows come next. */
  setCurrent(visit: Visit): void {
    this.visit = visit;
    this.#next = { findings: [], facts: [] };
    this.#lastRow = undefined;
  }

  protected addRecord(line: Line): void {
    const { findings, facts } = this.#next;
    const fields = writeLine(this.format.data, line);
    const row = { line, fields, ref: refOf(this.visit), text: "", facts };
    this.#rows.push(row);
    fields[0] = this.#rows.length;
    for (const finding of findings) finding.row = row;
    this.#next = { findings: [], facts: [] };
    this.#lastRow = row;
  }

  protected readonly addError: Tell = (message, { comment, severity } = {}) => {
    this.#next.findings.push(this.#find(message, comment, severity));
  };

  protected addErrorOfLastRow(message: string): void {
    const finding = this.#find(message);
    if (this.#lastRow) finding.row = this.#lastRow;
  }

  protected addGlobalError(message: string, comment?: string): void {
    this.#findings.push({ message, comment, severity: 1 });
  }

  protected autoComment(): string {
    return autoComment(this.visit.hr, this.visit.patient);
  }

  #find(message: string, comment = this.autoComment(), severity = 1): Finding {
    const { hr } = this.visit;
    const finding: Finding = { message, comment, severity, hrId: hr?._id, patientId: hr?.patientId };
    this.#findings.push(finding);
    return finding;
  }

  getErrors(): BatchError[] {
    return this.#findings.map(({ message, hrId: sessionId, comment, row, severity }) => {
      return { message, sessionId, comment, row: numberOf(row), severity };
    });
  }

  /** An amount of the row that comes next. Nothing may come between the two, or the row would be missing. */
  protected addFact2Group(groupId: FactGroupId, r: FactRecord): void {
    const { hr } = this.visit;
    const src = { hrId: hr?._id, patientId: hr?.patientId, ownerId: hr?.ownerId, oown: hr?._origOwnerId };
    const fId = this.#addFact({ src, r });
    this.#next.facts.push(fId);
    this.factIndex[groupId] ??= { refs: [] };
    this.factIndex[groupId].refs.push(fId);
  }

  #addFact(fact: FactPatch, rowId: number | null = null): number {
    return this.bulkBuilder.facts.updateFact(null, { ...fact, origin: this.#originOf(rowId) }).fId;
  }

  #originOf(rowId: number | null): FactOrigin {
    return { fn: this.getFilename(), rowId, contextId: this.bulkBuilder.contextId };
  }

  /** The country of the insured; most batches leave the own one out. */
  protected getPacientStat({ ignoreSk = true } = {}): string {
    const { hr = {}, patient } = this.visit;
    const stat = this.bulkBuilder.ctlPatient.getCountryCode({ country: patient["country"] }, hr);
    if (!stat) this.addError("neznámy štát pacienta");
    return ignoreSk && stat === "SK" ? "" : stat;
  }

  protected getPohlavie(): string {
    return this.bulkBuilder.ctlPatient.getSex({ gender: this.visit.patient["gender"] });
  }

  /** After the last record: gives the rows their order and numbers, and tells the facts where they stand. */
  async finish(): Promise<void> {
    this.#identity = writeLine(this.format.identity, this.head);
    this.#rows = await this.#inOrder();
    for (const [index, row] of this.#rows.entries()) {
      const rowId = index + 1;
      row.fields[0] = rowId;
      row.text = row.fields.join("|") + (this.forceLastPipe || !row.ref ? "|" : "");
      for (const fId of row.facts) this.bulkBuilder.facts.updateFact(fId, { origin: this.#originOf(rowId) });
      await giveWay();
    }
    for (const finding of this.#findings) {
      this.#tellFacts(finding);
      await giveWay();
    }
  }

  async #inOrder(): Promise<Row<Line>[]> {
    const keyed: { row: Row<Line>; key: string }[] = [];
    for (const row of this.#rows) {
      keyed.push({ row, key: this.sortedBy.map((position) => sortPart(row.fields[position])).join("/") });
      await giveWay();
    }
    return keyed.sort((a, b) => (a.key < b.key ? -1 : a.key > b.key ? 1 : 0)).map(({ row }) => row);
  }

  /** What was found wrong with a row goes to all amounts of the row. */
  #tellFacts({ message: msg, comment, severity, row, hrId, patientId }: Finding): void {
    const rowId = numberOf(row);
    const error: FactError = { msg, comment, severity, row: rowId };
    const ids = row?.facts ?? [];
    if (ids.length === 0) ids.push(this.#addFact({ src: { hrId, patientId } }, rowId));
    for (const id of ids) {
      this.bulkBuilder.facts.updateFact(id, (fact) => ({ ...fact, errors: [...(fact.errors ?? []), error] }));
    }
  }

  /** What the rows say, after `finish` in the order of the file. */
  get lines(): Line[] {
    return this.#rows.map(({ line }) => line);
  }

  #allLines(): { ref: string; text: string }[] {
    const begin = [this.#identity, writeLine(this.format.header, this.head)];
    return [...begin.map((fields) => ({ ref: "", text: `${fields.join("|")}|` })), ...this.#rows];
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
