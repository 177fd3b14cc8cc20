import type { Models } from "../../application.ts";
import { createLogger } from "../../logger.ts";
import type { ConfigEntry } from "../../practice/types.ts";
import { makeHxError, parsePzsKodFromIdentity } from "../../utils.ts";
import type {
  BatchError,
  BulkBuilder,
  ClosingOptions,
  Company,
  FileMap,
  MasterState,
  MonthHeader,
} from "../types.ts";

const log = createLogger("uzavierka");

/**
 * One kind of work that a closing does for a month: batches with their invoices, or statistics. A context serves one
 * run. `plan.ts` calls its steps in the order in which they stand here; each kind fills in those that it needs.
 */
export abstract class MonthContextBase {
  readonly contextId: string;
  readonly masterState: MasterState;
  readonly options: ClosingOptions;
  /** The contexts on which this one depends, built before it. */
  readonly collected: ReadonlyMap<string, MonthContextBase>;
  /** The provider code of the identity that closes, and its practice. */
  protected pzsId = "";
  protected practice: ConfigEntry | undefined;
  readonly files: FileMap = { files: {}, postproc: [] };

  constructor(
    contextId: string,
    masterState: MasterState,
    options: ClosingOptions,
    collected: ReadonlyMap<string, MonthContextBase> = new Map(),
  ) {
    this.contextId = contextId;
    this.masterState = masterState;
    this.options = options;
    this.collected = collected;
  }

  get company(): Company {
    return this.masterState.company;
  }

  get models(): Models {
    return this.company.app.models;
  }

  get monthId(): string {
    return this.masterState.monthId;
  }

  async prepare(): Promise<void> {
    const pzsId = parsePzsKodFromIdentity(this.options.identity);
    if (!pzsId) throw makeHxError("nezname pzsId");
    this.practice = await this.models.account.settingsPzsGet(pzsId);
    this.pzsId = pzsId;
  }

  /** Reads what there is to claim. */
  abstract make(): Promise<void>;

  /** Makes the invoices, also in a simulation: only their numbers are not for good. */
  async close(): Promise<void> {}

  async toFiles(): Promise<FileMap> {
    return { files: {}, postproc: [] };
  }

  /** What the month's document says of dispatch and payment. */
  getHeaderFromOpts(): MonthHeader | undefined {
    return undefined;
  }

  /** Leaves out what can't be read. The rest goes on, so that the month can be looked at, but it can't be closed. */
  protected drop(builder: BulkBuilder, what: string, error: unknown): void {
    log.error({ err: error }, "%s: %s left out", this.contextId, what);
    this.masterState.dropped.push(what);
    builder.addError(`${what}: údaje sa nepodarilo načítať (${(error as Error).message})`);
  }

  /** What the claims viewer shows of a batch kind. */
  protected addPrintData(builder: BulkBuilder, suffix = "", findings: BatchError[] = []): void {
    const fn = `print-mc-${this.contextId}${suffix}.json`;
    const header = { month: this.monthId, context: this.contextId };
    const data = builder.toDataFile();
    const globalErrors = [...findings, ...data.globalErrors];
    const reports = data.reports.map(({ _factIndex, ...report }) => report);
    this.files.files[fn] = JSON.stringify({ header, ...data, globalErrors, reports }, null, "\t");
    this.masterState.filesIndex.push({ type: "print", fn });
  }

  addFiles({ files, postproc }: FileMap): void {
    Object.assign(this.files.files, files);
    this.files.postproc.push(...postproc);
  }
}
