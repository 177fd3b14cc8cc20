import { hrStates } from "../../../shared/cs.ts";
import type { DekurzHTML, DekurzJSON, Hr } from "../../../shared/types/record.ts";
import { Store } from "../features/store-adaptor.ts";
import { namesGiven } from "../libs/merge-content.ts";
import { isRecordLocked } from "../libs/record-locks.ts";
import { buildRefKey } from "../libs/ref-key.ts";
import { selSession, selSessionReportingItem, timeOfFirstWord } from "../reducers/patient.ts";
import { FormModel } from "./form-model.ts";
import { lastSaved } from "./last-saved.ts";

export type SessionFields = {
  time: string | null;
  type: string;
  summary: string;
  billTo: string | number;
  hasOwnCode: boolean;
  hasOwnPayer: boolean;
  state: number;
  code: string | null;
  ownerId: string;
  owner: string;
  force: boolean;
  timeReportProper: string | null;
  timeReportAmended: string | null;
  /** The record as the editor shows it; none until something was edited. */
  content: DekurzHTML | null;
};

const empty: SessionFields = {
  time: null,
  type: "default",
  summary: "",
  billTo: "0",
  hasOwnCode: false,
  hasOwnPayer: false,
  state: hrStates.open,
  code: null,
  ownerId: "",
  owner: "",
  force: false,
  timeReportProper: null,
  timeReportAmended: null,
  content: null,
};

/** A closed record, and what the editor made of it before anybody wrote into it. */
export interface ShownRecord {
  stored: DekurzJSON;
  content: DekurzHTML;
}

/** Also gets what is stored: the editor doesn't show sections that it does not know, and they must not be lost. */
type ContentConverter = (
  content: DekurzHTML,
  stored: DekurzJSON | undefined,
  shown: ShownRecord | undefined,
) => DekurzJSON;
let contentToData: ContentConverter | undefined;

/** The record editor brings its conversion along when it is loaded: a page without it has no use for it. */
export function useContentConverter(convert: ContentConverter): void {
  contentToData = convert;
}

abstract class RecordModel extends FormModel<SessionFields, Hr> {
  /** None while the record is open: it keeps what its sections begin with. */
  shown: ShownRecord | undefined;

  /** What the content was last converted to: converting takes time, and the store may hold the result by now. */
  private converted: { content: DekurzHTML; data: DekurzJSON } | undefined;

  /** The store's record has the content that was written here. */
  get isContentStored(): boolean {
    return this.converted?.content === this.values.content && this.converted?.data === this.slice?.data;
  }

  protected override changes(): Partial<SessionFields> {
    const { content, ...changes } = super.changes();
    return typeof content === "string" && !this.isContentStored ? { ...changes, content } : changes;
  }

  protected override pull(slice: Hr, isSameBinding: boolean): boolean {
    // Other content than the one written here, and nothing typed since: the editor has to show the new one.
    const { converted } = this;
    const isForeign = slice.data !== this.lastData && slice.data !== converted?.data;
    const isReplaced = !isSameBinding || (isForeign && converted?.content === this.values.content);
    const content = isReplaced ? null : this.values.content;
    this.lastData = slice.data;
    const hasChanged = super.pull(slice, isSameBinding);
    // The editor still shows it when the store has taken it over: nothing has to be filled anew.
    this.values.content = content;
    return hasChanged;
  }
  private lastData: DekurzJSON | undefined;

  /** Stored records have no `content`: it becomes their `data`. */
  override mergeWithStore(slice: Hr): Hr {
    const { content, ...merged } = super.mergeWithStore(slice) as Hr & { content?: DekurzHTML | null };
    const saved = slice.id ? lastSaved(slice.id) : undefined;
    for (const name of namesGiven(merged, saved)) merged[name] = this.values[name as keyof SessionFields];
    if (typeof content !== "string") return merged;
    if (this.converted?.content !== content) {
      if (!contentToData) throw new Error("RecordModel: edited content, but no converter is loaded");
      this.converted = { content, data: contentToData(content, slice.data, this.shown) };
    }
    return { ...merged, data: this.converted.data };
  }

  override destroy(): void {
    super.destroy();
    this.converted = undefined;
    this.shown = undefined;
    this.lastData = undefined;
  }
}

class SessionDataModel extends RecordModel {
  _storeSessionId: string | null = null;
  /** The next post asks the server to save a closed record. */
  _grantSave = false;

  constructor() {
    super(empty);
  }

  get refKey(): string | null {
    if (!this._storePatientId || !this._storeSessionId) return null;
    return buildRefKey("session", this._storePatientId, this._storeSessionId);
  }

  get slice(): Hr | undefined {
    return selSession(Store.instance.getState(), this._storePatientId, this._storeSessionId);
  }

  /** Nothing was written yet at the last look. */
  private wasBlank = false;
  private get isBlank(): boolean {
    const { summary, content } = this.values;
    const codes = Object.keys(this.slice?.data ?? {}).filter((code) => code !== "_");
    return !summary && (content === null ? codes.length === 0 : content === "");
  }

  protected override noteEdit(): void {
    const { slice, values } = this;
    if (slice && this.wasBlank) values.time = timeOfFirstWord(slice, values.time ?? undefined) ?? null;
    this.wasBlank = this.isBlank;
    super.noteEdit();
  }

  pullFromStore(slice: Hr, patientId: string, sessionId: string): boolean {
    const isSameBinding = patientId === this._storePatientId && sessionId === this._storeSessionId;
    this._storePatientId = patientId;
    this._storeSessionId = sessionId;
    const hasChanged = this.pull(slice, isSameBinding);
    if (hasChanged) this.wasBlank = this.isBlank;
    if (hasChanged) this._grantSave = slice.state === hrStates.closed;
    return hasChanged;
  }

  /** Nobody writes into a record while it is unknown whether the server has closed it. */
  override isFrozen(): boolean {
    return super.isFrozen() || isRecordLocked(this.refKey);
  }

  override destroy(): void {
    super.destroy();
    this._storeSessionId = null;
    this._grantSave = false;
  }
}

class SessionReportingDataModel extends RecordModel {
  _storeSessionReportingId: string | null = null;

  constructor() {
    super(empty);
  }

  get refKey(): string | null {
    if (!this._storePatientId || !this._storeSessionReportingId) return null;
    return buildRefKey("reporting", this._storePatientId, this._storeSessionReportingId);
  }

  get slice(): Hr | undefined {
    return selSessionReportingItem(
      Store.instance.getState(),
      this._storePatientId,
      this._storeSessionReportingId,
    );
  }

  pullFromStore(slice: Hr, patientId: string, reportingId: string): boolean {
    const isSameBinding = patientId === this._storePatientId && reportingId === this._storeSessionReportingId;
    this._storePatientId = patientId;
    this._storeSessionReportingId = reportingId;
    return this.pull(slice, isSameBinding);
  }

  override destroy(): void {
    super.destroy();
    this._storeSessionReportingId = null;
  }
}

/** A visit record in the editor. */
export type SessionData = SessionDataModel & SessionFields;
export const newSessionData = (): SessionData => new SessionDataModel() as SessionData;

/** A record's reporting copy in the editor. */
export type SessionReportingData = SessionReportingDataModel & SessionFields;
export const newSessionReportingData = (): SessionReportingData =>
  new SessionReportingDataModel() as SessionReportingData;
