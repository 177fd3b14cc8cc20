import type { Models } from "../../application.ts";
import type { ConfigEntry } from "../../practice/types.ts";
import { makeHxError, parsePzsKodFromIdentity } from "../../utils.ts";
import type { ClosingOptions, Company, FileMap, MasterState, MonthHeader } from "../types.ts";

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

  addFiles({ files, postproc }: FileMap): void {
    Object.assign(this.files.files, files);
    this.files.postproc.push(...postproc);
  }
}
