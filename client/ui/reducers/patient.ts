/*
 * Keeps the loaded patients with their records, reporting copies and summaries, and which of them
 * are open, under store keys that are temporary until the server gives an id. Handlers replace
 * records and never alter them in place, because cached times, unchanged forms and prepared copies
 * are recognised by object identity. Changes to records or copies mostly end in `collect`, which
 * restores the order, and `organize` then repairs the selection where records may have come or
 * gone. The selectors at the end read the slice out of the root and narrow it step by step.
 */
import { Map as ImmutableMap, type MapOf } from "immutable";
import { followsCard, getTempSessionId, isTempPatientId, prepareNewHr } from "../../../shared/clever-data.ts";
import { hrStates, hrTypes, hrTypesDontCheckAge } from "../../../shared/cs.ts";
import { getFieldValue } from "../../../shared/hr-helper.ts";
import { htmlToText } from "../../../shared/html-text.ts";
import { withValidResults } from "../../../shared/lab-results.ts";
import { sameText } from "../../../shared/scalar.ts";
import type { RemotePayloads } from "../../../shared/types/frames.ts";
import type { Hr, HrReporting, SectionEntry } from "../../../shared/types/record.ts";
import { derived } from "../libs/derived.ts";
import { buildRefKey } from "../libs/ref-key.ts";
import { selRouteName } from "./app.ts";
import { createReducer } from "./create-reducer.ts";
import { selCurrentUser, selCurrentUserIdentity } from "./current-user.ts";
import type { RootState } from "./index.ts";
import { selIsMonthClosed } from "./month.ts";
import {
  clearSessionChanges,
  type KeyedRecord,
  type PatientSummary,
  type RecordPartialUpdate,
  redChangeCurrentPatientMode,
  redCleanPatientData,
  redPatientOrganize,
  redPatientPartialUpdate,
  redPrepareNewHr,
  redPushModelsToStore,
  redRefreshStoreKey,
  redSessionAsNew,
  redSessionPartialUpdate,
  redSetOncePerPatient,
  redSetPatientBilance,
  redSetPatientInfo,
  redSetPatientSummary,
  redSetPatientSummaryStatus,
  redSwitchCurrentPatient,
  redSwitchCurrentReporting,
  redSwitchCurrentSession,
  redToggleSessionExpanded,
  redUpsertPatient,
  type SessionChange,
  type StorePatient,
  type SummaryStatus,
  sessionReportingKill,
  sessionReportingPartialUpdate,
  summaryStatusStates,
} from "./patient-actions.ts";

export * from "./patient-actions.ts";

export const patientModes = {
  MODE_SPLIT: "split",
  MODE_SESSION: "session",
  MODE_HISTORY: "history",
  MODE_DEMOGRAPHICS: "demographics",
  MODE_REPORTING_PROPER: "rProper",
  MODE_REPORTING_AMEND: "rAmend",
  MODE_REPORTING_ADDITIVE: "rAdditive",
} as const;
/**
 * The first letter alone decides, so a further mode whose value begins with "r" would count as a
 * reporting mode too.
 */
export const isReportingMode = (mode: string | null | undefined): boolean => mode?.startsWith("r") ?? false;

export const AFTER_CLOSE_HR = [
  { name: "history", label: "História" },
  { name: "stack", label: "Do čakárne" },
] as const;

/**
 * `selTargetSession` asks for the first two by name; `latestUnclosedSession` is what it does with
 * any other value.
 */
export const cTargetHrTactics = {
  alwaysCreateANewHr: "alwaysCreateANewHr",
  currentSessionOrNew: "currentSessionOrNew",
  latestUnclosedSession: "latestUnclosedSession",
} as const;

/** Members of a stored document that begin with it stay in the user interface. */
export const reservedPrefix = "@";

/** Key in `oncePerPatient`: the warning that an older record is being edited was given. */
export const oneTimeWarningHrAge = "hr-age";

/** Records or copies of one patient. */
export interface Collection<T extends Hr = Hr> {
  /**
   * A record lies under its id once the server has stored it, and under a temporary key before.
   * The member `id` of the record tells which of the two it is.
   */
  readonly items: { readonly [storeKey: string]: T };
  /** Newest first. */
  readonly storeKeys: readonly string[];
  /**
   * Keys of the unfolded records. `collect` drops those whose record is gone.
   */
  readonly expandedItems: readonly string[];
}

type PatientShape = {
  currentPatient: string | null;
  /**
   * This and the next one are store keys, so they have to move along when a record gets its id;
   * otherwise the selection would point at nothing.
   */
  currentPatientSession: string | null;
  currentPatientSessionReporting: string | null;
  currentPatientMode: string | null;
  patients: ImmutableMap<string, StorePatient>;
  sessions: ImmutableMap<string, Collection>;
  reportings: ImmutableMap<string, Collection<HrReporting>>;
  /** Keys of colleagues' records that were written into here. */
  continued: readonly string[];
  /** Flags that hold until another patient is opened. */
  oncePerPatient: { readonly [key: string]: unknown };
  /**
   * The latest result, also a faulty or partial one. `showSummary` decides when it passes into
   * `shownSummaries`.
   */
  summaries: ImmutableMap<string, PatientSummary>;
  summaryStatus: SummaryStatus;
  /** What the summary panel shows of each patient. */
  shownSummaries: ImmutableMap<string, ShownSummary>;
  currBilance: { readonly [key: string]: unknown };
  /** The record change that summary and index have not taken over yet. */
  sessionChange: SessionChange | null;
};
export type PatientState = MapOf<PatientShape>;

interface ShownSummary {
  data: PatientSummary;
  /** It was worked out without a fault. */
  isWhole: boolean;
}

/**
 * One shared object for each patient without records, so that two reads of nothing are identical
 * and no caller has to deal with a missing collection. It must not be written into.
 */
const emptyCollection: Collection = { items: {}, storeKeys: [], expandedItems: [] };
/**
 * Shared for the same reason: putting it where it already is leaves the state the same object.
 */
const emptyObject = {};

/**
 * Keyed by the record object itself, so a replaced record is read anew, while one altered in place
 * would keep its former time. Entries go with their records.
 */
const times = new WeakMap<Hr, number>();
/** Read once: a patient may have thousands of records, and every edit sorts them. */
function timeOf(record: Hr | undefined): number {
  // A record without a time counts as 0 and so comes behind the dated ones.
  if (!record?.time) return 0;
  const known = times.get(record);
  if (known !== undefined) return known;
  const time = new Date(record.time).getTime();
  times.set(record, time);
  return time;
}

function collect<T extends Hr>(
  items: { readonly [storeKey: string]: T },
  expandedItems: readonly string[] = [],
): Collection<T> {
  // Descending: with times a = 100 and b = 300, the comparison gives 300 - 100 = 200, above zero,
  // and b comes first. Equal times keep the order of the object's keys, as the sort is stable.
  const storeKeys = Object.keys(items).sort((a, b) => timeOf(items[b]) - timeOf(items[a]));
  return { items, storeKeys, expandedItems: expandedItems.filter((key) => key in items) };
}

/**
 * Compares calendar days in the local time zone, not a span of 24 hours: a record of 23:50 is no
 * longer of today at 0:10.
 */
const isToday = (time: string | undefined): boolean =>
  time !== undefined && new Date(time).toDateString() === new Date().toDateString();

/** A visit that the nurse has prepared is also his who went on with it. */
const isOwn = (state: PatientState, key: string, record: Hr | undefined, userName: string | undefined) =>
  record?.["u"] === userName || state.get("continued").includes(key);

/** The user's record to go on with: open, and of today unless its kind may be older. */
function findOpenRecord(
  state: PatientState,
  patientId: string | null,
  userName: string | undefined,
): string | null {
  const { items, storeKeys } = sessionsOf(state, patientId);
  // The keys are sorted newest first, so the first match is the newest one. Before `collect` has
  // run on the items, this would not hold.
  const key = storeKeys.find((storeKey) => {
    const record = items[storeKey];
    if (record?.state !== hrStates.open || !isOwn(state, storeKey, record, userName)) return false;
    // Kinds in `hrTypesDontCheckAge` may have been opened on any day. A record without a type is
    // looked up as an empty one.
    return isToday(record.time) || hrTypesDontCheckAge.includes(record.type ?? "");
  });
  return key ?? null;
}

/**
 * Gives the shared empty collection when there is no patient or nothing of him is loaded, so
 * callers can take `items` and `storeKeys` apart at once.
 */
const sessionsOf = (state: PatientState, patientId: string | null): Collection =>
  (patientId && state.get("sessions").get(patientId)) || emptyCollection;
const reportingsOf = (state: PatientState, patientId: string | null): Collection<HrReporting> =>
  (patientId && state.get("reportings").get(patientId)) || emptyCollection;

/**
 * The mode is an argument rather than read from the state, because
 * `findCurrentSessionReportingKeyByMode` also asks about modes that are not the current one.
 */
function findReportingKey(state: PatientState, mode: string | null): string | null {
  const patientId = state.get("currentPatient");
  const sessionKey = state.get("currentPatientSession");
  if (!sessionKey || !isReportingMode(mode)) return null;
  const { items, storeKeys } = reportingsOf(state, patientId);
  // Copies name their record by its id. A record that was not stored yet has none, and then its
  // store key stands in for it.
  const originId = sessionsOf(state, patientId).items[sessionKey]?.id ?? sessionKey;
  const isWanted = (key: string) => items[key]?.originHrId === originId && items[key]?.mode === mode;
  // Of two copies, the claims are made of the one with the lower id. Temporary keys come behind all ids.
  return storeKeys.filter(isWanted).sort()[0] ?? null;
}

/**
 * Holds the very `data` object that the copy was prepared with. Any edit brings another object,
 * and the two differ from then on, even if the content reads the same.
 */
const prepared = `${reservedPrefix}prepared`;
/** A copy that is not stored unless somebody changes its content. */
export const asPrepared = (copy: HrReporting): HrReporting => ({ ...copy, [prepared]: copy.data });
/**
 * A stored copy has an id and never counts as prepared. The check for missing data is needed
 * because a copy with neither data nor the mark would otherwise compare undefined with undefined
 * and pass.
 */
export const isOnlyPrepared = (copy: HrReporting): boolean =>
  !copy.id && copy.data !== undefined && copy.data === copy[prepared];

/**
 * Holds the time that `prepareSession` gave the record. As long as `time` still equals it, nobody
 * has set another.
 */
const preparedTime = `${reservedPrefix}preparedTime`;
/**
 * A visit that was prepared on another day, and whose time nobody has touched, is of the moment when its first word is
 * written. Any other keeps its time.
 */
export function timeOfFirstWord(record: Hr, time = record.time): string | undefined {
  // The record must be unsaved as well: once it has an id, its time stays, whatever the mark says.
  const isUntouched = !record.id && time !== undefined && time === record[preparedTime];
  if (!isUntouched) return time;
  const now = new Date();
  // Prepared on Monday at 16:00 and first written into on Tuesday at 8:05, it gets Tuesday 8:05.
  // Prepared on Tuesday at 7:30, it keeps 7:30, because the day is the same.
  return new Date(time).toDateString() === now.toDateString() ? time : now.toISOString();
}

const selectSession = (state: PatientState, sessionKey: string | null): PatientState => {
  // The visit is set first, since `findReportingKey` reads it from the state that it is given.
  // With the former state it would find a copy that belongs to the former visit.
  const next = state.set("currentPatientSession", sessionKey);
  return next.set("currentPatientSessionReporting", findReportingKey(next, next.get("currentPatientMode")));
};

/**
 * Adds a new record for the open patient without selecting it: the caller gets its key and
 * decides. The key is null, and the state unchanged, when nothing could be prepared.
 */
function prepareSession(state: PatientState, root: RootState, title?: string): [PatientState, string | null] {
  const patientKey = state.get("currentPatient");
  const patient = patientKey ? state.get("patients").get(patientKey) : undefined;
  const user = selCurrentUser(root);
  // A patient who is not on the server yet gets no record, nor does anybody while no user is
  // known. Callers have to expect the null.
  if (!patientKey || !patient?.id || isTempPatientId(patient.id) || !user) return [state, null];
  const identityName = selCurrentUserIdentity(root)?.info.name ?? "";
  const key = getTempSessionId();
  const record = prepareNewHr(
    user,
    identityName,
    patientKey,
    patient as { id: string; billTo?: string; code?: string },
    title,
    user.userName,
  );
  const { items, expandedItems } = sessionsOf(state, patientKey);
  // The time is noted a second time under the mark, by which `timeOfFirstWord` later sees whether
  // somebody has changed it.
  const added = { ...items, [key]: { ...record, [preparedTime]: record.time } };
  const sessions = state.get("sessions").set(patientKey, collect(added, expandedItems));
  return [state.set("sessions", sessions), key];
}

interface Organize {
  patientId: string;
  prepareNewSession?: boolean;
  forcePrepareNewSession?: boolean | null;
  defaultSessionTitle?: string;
}

/** Orders the patient's records and makes sure that the current one is one to work on. */
function organize(state: PatientState, request: Organize, root: RootState): PatientState {
  // The work goes in three steps: sort both collections, find the record to stand on, and select
  // it if it is another one. `forcePrepareNewSession` has an effect only together with
  // `prepareNewSession`.
  const { patientId, prepareNewSession, forcePrepareNewSession, defaultSessionTitle } = request;
  let next = state;
  const sessions = next.get("sessions").get(patientId);
  if (sessions) {
    next = next.set(
      "sessions",
      next.get("sessions").set(patientId, collect(sessions.items, sessions.expandedItems)),
    );
  }
  const reportings = next.get("reportings").get(patientId);
  if (reportings) {
    next = next.set(
      "reportings",
      next.get("reportings").set(patientId, collect(reportings.items, reportings.expandedItems)),
    );
  }
  // A patient who is not open has no selection to look after, so the sorting was all there is to
  // do.
  if (patientId !== next.get("currentPatient")) return next;

  const userName = selCurrentUser(root)?.userName;
  const { items } = sessionsOf(next, patientId);
  const current = next.get("currentPatientSession");
  const record = current ? items[current] : undefined;
  // Who asks for a record to write into gets no closed one.
  const keeps = record && (!prepareNewSession || record.state === hrStates.open);
  // When the current record is gone, or closed while one to write into is asked for, the user's
  // newest suitable open record takes its place, or none.
  let key = keeps ? current : findOpenRecord(next, patientId, userName);
  // Only a kept current record can be foreign here, as `findOpenRecord` returns none but the
  // user's own. A colleague's record may stay selected for reading, but it is not the one to write
  // into.
  const isForeign = key !== null && !isOwn(next, key, items[key], userName);
  if (prepareNewSession && (!key || forcePrepareNewSession || isForeign)) {
    const [prepared, preparedKey] = prepareSession(next, root, defaultSessionTitle);
    next = prepared;
    // If nothing could be prepared, the key found before stays, which may be null.
    key = preparedKey ?? key;
  }
  // Leaves early so that the chosen copy is not looked up again, which could put another one in
  // place of the user's choice.
  if (key === current) return next;
  // `selectSession` would replace the chosen copy by the one that fits the new visit. While the
  // former choice still exists among the patient's copies, it is put back.
  const reporting = next.get("currentPatientSessionReporting");
  const selected = selectSession(next, key);
  return reporting && reporting in reportingsOf(next, patientId).items
    ? selected.set("currentPatientSessionReporting", reporting)
    : selected;
}

/**
 * The records must have ids. Of two with the same id, the later one wins.
 */
const byKey = <T extends Hr>(records: readonly T[]): { [storeKey: string]: T } =>
  Object.fromEntries(records.map((record) => [record.id as string, record]));

/** What the server sent, except where something typed here still waits for its post. */
function keepQueued<T extends Hr>(
  fetched: { [storeKey: string]: T },
  loaded: Collection<T>,
  isQueued: (storeKey: string) => boolean,
): { [storeKey: string]: T } {
  // Queued records are spread last and so win over what was fetched. A loaded record that is
  // neither queued nor in the answer drops out, also one under a temporary key.
  const queued = loaded.storeKeys.filter(isQueued).map((key) => [key, loaded.items[key] as T] as const);
  return { ...fetched, ...Object.fromEntries(queued) };
}

/**
 * Merges the data into one record and tells under which key it was found and under which it now
 * lies. A record that does not exist yet is made from the data alone. Callers compare the returned
 * collection with the one they gave to see whether anything changed.
 */
function updateRecord<T extends Hr>(
  collection: Collection<T>,
  { sessionId, data, refreshStoreKey }: RecordPartialUpdate<T>,
): { collection: Collection<T>; from: string; to: string } {
  const id = data.id;
  // A record that was saved meanwhile has moved to its id already.
  const from = sessionId in collection.items || !id || !(id in collection.items) ? sessionId : id;
  // With `sessionId` "t1", data with the id "77" and `refreshStoreKey`, the record goes from "t1"
  // to "77". A second such update still naming "t1" finds only "77", so both keys are "77" and
  // nothing moves.
  const to = refreshStoreKey && id ? id : from;
  const { [from]: old, ...others } = collection.items;
  const record = { ...old, ...data } as T;
  // Compares by identity and only the members that the data bring. A nested object with equal
  // content but newly made counts as a change.
  const isSame = old && to === from && Object.keys(data).every((key) => old[key] === record[key]);
  if (isSame) return { collection, from, to };
  // An unfolded record stays unfolded under its new key. This has to come before `collect`, which
  // would drop the former key.
  const expanded = collection.expandedItems.map((key) => (key === from ? to : key));
  return { collection: collect({ ...others, [to]: record }, expanded), from, to };
}

/**
 * Folds successive changes of one record into one: after A to B and then B to C, the state holds A
 * to C. Only one change is held, so that of another record takes its place.
 */
function noteChange(state: PatientState, old: KeyedRecord, changed: KeyedRecord): PatientState {
  const pending = state.get("sessionChange");
  const first = pending?.new.storeKey === old.storeKey ? pending.old : old;
  return state.set("sessionChange", { old: first, new: changed });
}

/**
 * Moves a record from its temporary key to the id and lays `stored` over it, so that key and `id`
 * agree. If there is no record under the key, the same collection comes back.
 */
function renameKey<T extends Hr>(
  collection: Collection<T>,
  from: string,
  stored: { id: string; ts?: string },
): Collection<T> {
  const { id } = stored;
  const { [from]: record, ...others } = collection.items;
  if (!record) return collection;
  const expanded = collection.expandedItems.map((key) => (key === from ? id : key));
  return collect({ ...others, [id]: { ...record, ...stored } }, expanded);
}

/**
 * Without a value under the former key the map stays as it is, so nothing undefined gets under the
 * new one.
 */
const moved = <T>(map: ImmutableMap<string, T>, from: string, to: string): ImmutableMap<string, T> => {
  const value = map.get(from);
  return value === undefined ? map : map.delete(from).set(to, value);
};

function movePatient(state: PatientState, from: string, id: string): PatientState {
  const patient = state.get("patients").get(from);
  if (!patient) return state;
  // Each record carries the patient's key itself, so moving the collection alone would leave the
  // records pointing at the temporary one.
  const withPatientId = <T extends Hr>(collection: Collection<T>): Collection<T> => ({
    ...collection,
    items: Object.fromEntries(
      Object.entries(collection.items).map(([key, record]) => [key, { ...record, patientId: id }]),
    ),
  });
  const next = state
    .set(
      "patients",
      state
        .get("patients")
        .delete(from)
        .set(id, { ...patient, id }),
    )
    .set("sessions", moved(state.get("sessions"), from, id).update(id, emptyCollection, withPatientId))
    .set("reportings", moved(state.get("reportings"), from, id))
    .set("summaries", moved(state.get("summaries"), from, id))
    .set("shownSummaries", moved(state.get("shownSummaries"), from, id));
  // Only the patient's own key changes. The keys of his records stay, and with them the selected
  // visit and copy.
  return next.get("currentPatient") === from ? next.set("currentPatient", id) : next;
}

/**
 * The data hold lists of sections by code. The member "_" is passed over and not searched as such
 * a list. One section with a comment or a priority is enough.
 */
const hasCommentOrPriority = (record: Hr | undefined): boolean =>
  Object.entries(record?.data ?? {}).some(
    ([code, sections]) =>
      code !== "_" &&
      (sections as SectionEntry[]).some(({ props }) => Boolean(props.comment) || Boolean(props.priority)),
  );

function expandedBy(collection: Collection, choice: string, root: RootState): readonly string[] {
  if (choice === "withCommentOrPriority") {
    return collection.storeKeys.filter((key) => hasCommentOrPriority(collection.items[key]));
  }
  // The user's preference for any other choice. With 3, the three newest records unfold; with 0,
  // none; without a value, all of them. The empty text must be caught, since `Number` would make 0
  // of it.
  const latest = selCurrentUser(root)?.prefs["historyPreopenLatest"];
  const isSet = latest !== undefined && latest !== null && latest !== "";
  return isSet ? collection.storeKeys.slice(0, Number(latest)) : collection.storeKeys;
}

/**
 * Says "done" also before anything was calculated. For this reason the summary handler looks
 * whether one is shown already before it trusts the status.
 */
const idle: SummaryStatus = { state: summaryStatusStates.done, errors: [] };

/** A summary with a fault is shown only while there is no better one. */
function showSummary(state: PatientState): PatientState {
  const id = state.get("currentPatient");
  const data = id ? state.get("summaries").get(id) : undefined;
  const status = state.get("summaryStatus").state;
  // While a calculation runs, what is shown stays. The change of status at its end calls this
  // again and brings the result in.
  if (!id || !data || status === summaryStatusStates.processing) return state;
  const isWhole = status === summaryStatusStates.done;
  const shown = state.get("shownSummaries");
  // After a good summary, a failed one is not taken. With none shown, or only a faulty one, the
  // newest faulty one is taken until a good one comes.
  return isWhole || !shown.get(id)?.isWhole
    ? state.set("shownSummaries", shown.set(id, { data, isWhole }))
    : state;
}

/** Today's open visits get the new code and payer with the card, also one that is only prepared. */
function setPatient(state: PatientState, id: string, patient: StorePatient): PatientState {
  // The former card is read from `state`, not from `next`, because the comparison below needs
  // both.
  const next = state.set("patients", state.get("patients").set(id, patient));
  const old = state.get("patients").get(id);
  const { items, expandedItems } = sessionsOf(state, id);
  // Most changes of a card touch neither code nor payer, and then the records stay the same
  // objects. A patient who was not loaded before has no former card to follow from.
  if (!old || (sameText(old.billTo, patient.billTo) && sameText(old.code, patient.code))) return next;
  const { code, billTo } = patient;
  const followed = Object.entries(items).map(([key, record]) => {
    // An untouched visit prepared yesterday would look like one of yesterday, so `followsCard`
    // gets the time it would have if writing began now. That time serves this question only and is
    // not stored.
    const isFollowing = followsCard({ ...record, time: timeOfFirstWord(record) }, [old, patient]);
    // A record that does not follow goes through as the same object and keeps its cached time.
    return [key, isFollowing ? ({ ...record, code, billTo } as Hr) : record];
  });
  const sessions = collect<Hr>(Object.fromEntries(followed), expandedItems);
  return next.set("sessions", state.get("sessions").set(id, sessions));
}

const initial: PatientState = ImmutableMap<PatientShape>({
  currentPatient: null,
  currentPatientSession: null,
  currentPatientSessionReporting: null,
  currentPatientMode: null,
  patients: ImmutableMap(),
  sessions: ImmutableMap(),
  reportings: ImmutableMap(),
  continued: [],
  oncePerPatient: {},
  summaries: ImmutableMap(),
  summaryStatus: idle,
  shownSummaries: ImmutableMap(),
  currBilance: {},
  sessionChange: null,
});

/**
 * Handlers get the slice, the payload and, as third argument, the root as it was before the
 * action. From there come the user and the queue of unsaved changes.
 */
export const patient = createReducer<PatientState>(initial, (on) => {
  on(redSwitchCurrentPatient, (state, { patientId }, root) => {
    // An empty or missing key becomes null, so that "no patient" has one form in the state.
    const next = state.set("currentPatient", patientId || null);
    const open = findOpenRecord(state, patientId || null, selCurrentUser(root)?.userName);
    const selected = selectSession(next, open);
    // Opening the same patient again selects his open record anew, but flags, balance and summary
    // status belong to him and stay.
    if ((patientId || null) === state.get("currentPatient")) return selected;
    return selected
      .set("oncePerPatient", emptyObject)
      .set("currBilance", emptyObject)
      .set("summaryStatus", idle);
  });
  // False and an empty key become null. The matching copy is looked up along with the visit.
  on(redSwitchCurrentSession, (state, { sessionId }) => selectSession(state, sessionId || null));
  on(redSwitchCurrentReporting, (state, { sessionReportingId }) =>
    state.set("currentPatientSessionReporting", sessionReportingId),
  );
  // The selected copy is not looked up again here, even if it is of another mode.
  on(redChangeCurrentPatientMode, (state, mode) => state.set("currentPatientMode", mode));

  on(redUpsertPatient, (state, { id, data, sessions, reportings, changeMode }, root) => {
    const queue = root.get("reduxStoreChanges");
    // The queue names a change by type, patient and store key together, so the check is built once
    // for each type and then takes bare keys.
    const isQueued = (type: string) => (key: string) => queue.has(buildRefKey(type, id, key));
    let next = state;
    // A card with a change still in the queue is not overwritten, or what was typed would vanish
    // from the screen. If no card is loaded, the server's is taken all the same.
    if (!state.get("patients").has(id) || !queue.has(buildRefKey("patient", id))) {
      next = setPatient(next, id, data);
    }
    // Only false leaves the records alone. An undefined list counts as an empty one, and then
    // nothing but the queued records remains.
    if (sessions !== false) {
      // Taken from `next`, as `setPatient` may just have given some visits the new code and payer,
      // and queued ones among them are kept from here.
      const loaded = sessionsOf(next, id);
      const items = keepQueued(byKey(sessions ?? []), loaded, isQueued("session"));
      next = next.set("sessions", next.get("sessions").set(id, collect(items, loaded.expandedItems)));
      const copies = reportingsOf(state, id);
      const copyItems = keepQueued(byKey(reportings || []), copies, isQueued("reporting"));
      next = next.set("reportings", next.get("reportings").set(id, collect(copyItems, copies.expandedItems)));
    }
    // The answer may lack the record that was selected. Then the user's open one is selected or
    // none; nothing new is prepared, since that was not asked for.
    next = organize(next, { patientId: id }, root);
    return changeMode ? next.set("currentPatientMode", changeMode) : next;
  });
  on(redPatientPartialUpdate, (state, { patientId, data }) => {
    const old = state.get("patients").get(patientId);
    // An update for a patient who is not loaded is dropped: a card made from a part of the data
    // would pass for a whole one.
    return old ? setPatient(state, patientId, { ...old, ...data }) : state;
  });
  // What is told of him from now on names the new code.
  on("REMOTE_PATIENT_CODE_CHANGED", (state, payload) => {
    const { patientId, code } = payload as RemotePayloads["PATIENT_CODE_CHANGED"];
    const patient = state.get("patients").get(patientId);
    return patient ? setPatient(state, patientId, { ...patient, code }) : state;
  });
  on(redPatientOrganize, organize);
  on(redPrepareNewHr, (state, payload, root) => {
    const [next, key] = prepareSession(state, root, payload?.defaultSessionTitle);
    // Without `switch` the record only joins the others, and the user stays where he is.
    return key && payload?.switch ? selectSession(next, key) : next;
  });

  // Takes over the forms in a fixed order: visit, copy, card. `organize` runs once at the end, and
  // only when something has changed.
  on(redPushModelsToStore, (state, { patient: form, session, reporting }, root) => {
    let next = state;
    if (session) {
      const collection = sessionsOf(next, session.patientKey);
      const old = collection.items[session.storeKey];
      // A form that nobody touched brings the same object back, and then nothing is noted. A visit
      // that is gone from the store is not brought back by its form.
      if (old && old !== session.data) {
        const items = { ...collection.items, [session.storeKey]: session.data };
        next = next.set(
          "sessions",
          next.get("sessions").set(session.patientKey, collect(items, collection.expandedItems)),
        );
        const { storeKey } = session;
        // Only new content counts as writing. Setting another time on a colleague's visit does not
        // make it the user's own.
        const isWritten = session.data.data !== old.data;
        // `old` is asked because ownership before this writing matters. Once the key is in
        // `continued`, `isOwn` is true, so it is not added twice.
        if (isWritten && !isOwn(next, storeKey, old, selCurrentUser(root)?.userName)) {
          next = next.set("continued", [...next.get("continued"), storeKey]);
        }
        next = noteChange(next, { storeKey, data: old }, { storeKey, data: session.data });
      }
    }
    if (reporting) {
      const collection = reportingsOf(next, reporting.patientKey);
      // A copy that was removed meanwhile does not come back through its form.
      if (reporting.storeKey in collection.items) {
        const items = { ...collection.items, [reporting.storeKey]: reporting.data };
        next = next.set(
          "reportings",
          next.get("reportings").set(reporting.patientKey, collect(items, collection.expandedItems)),
        );
      }
    }
    // Behind the visit, whose form still has the former card.
    if (form && next.get("patients").has(form.storeKey)) next = setPatient(next, form.storeKey, form.data);
    const patientId = next.get("currentPatient");
    // No new record is asked for, so a visit that has just been closed stays selected.
    return patientId && next !== state ? organize(next, { patientId }, root) : next;
  });

  on(redRefreshStoreKey, (state, { type, patientId, key, id, ts }) => {
    // For a patient, `patientId` is the temporary key itself, and `key` plays no part.
    if (type === "patient") return movePatient(state, patientId, id);
    if (!key) return state;
    if (type === "reporting") {
      const renamed = renameKey(reportingsOf(state, patientId), key, { id });
      const next = state.set("reportings", state.get("reportings").set(patientId, renamed));
      // The selection follows, or the form would lose its copy at the moment it is saved.
      return next.get("currentPatientSessionReporting") === key
        ? next.set("currentPatientSessionReporting", id)
        : next;
    }
    // `ts` goes in only when there is one: spreading an undefined value would wipe out what the
    // record has.
    const renamed = renameKey(sessionsOf(state, patientId), key, { id, ...(ts && { ts }) });
    let next = state.set("sessions", state.get("sessions").set(patientId, renamed));
    // Only the new side of the waiting change gets the id. `noteChange` compares that key with the
    // next edit, and with the temporary one it would begin a new change and lose the first state.
    const pending = next.get("sessionChange");
    if (pending?.new.storeKey === key) {
      next = next.set("sessionChange", { ...pending, new: { ...pending.new, storeKey: id } });
    }
    return next.get("currentPatientSession") === key ? next.set("currentPatientSession", id) : next;
  });

  on(redSessionPartialUpdate, (state, update) => {
    const old = sessionsOf(state, update.patientId);
    // `from` may differ from the given `sessionId`, when the record has moved to its id already,
    // so all that follows uses the returned keys.
    const { collection, from, to } = updateRecord(old, update);
    let next = state;
    // The same collection means that no member changed; noting it would set off summary and index
    // for nothing.
    if (collection !== old) {
      next = next.set("sessions", next.get("sessions").set(update.patientId, collection));
      next = noteChange(
        next,
        { storeKey: from, data: old.items[from] ?? {} },
        { storeKey: to, data: collection.items[to] as Hr },
      );
    }
    const isCurrent = next.get("currentPatientSession") === from;
    // The selection moves when it is asked for, or when the selected record itself got another
    // key.
    return update.refreshCurrent || (isCurrent && from !== to) ? next.set("currentPatientSession", to) : next;
  });
  on(redSessionAsNew, (state, { patientId, sessionId, key }) => {
    const { items, expandedItems } = sessionsOf(state, patientId);
    const { [sessionId]: record, ...others } = items;
    if (!record) return state;
    // These members tie the record to its stored document. Without them it counts as unsaved, and
    // its content goes on under the temporary key.
    const { id: _id, _id: __, _rev, ts: _ts, ...content } = record;
    const next = state.set(
      "sessions",
      state.get("sessions").set(patientId, collect({ ...others, [key]: content }, expandedItems)),
    );
    // Goes through `selectSession`, since without an id the visit's copies are looked up by its
    // new key.
    return next.get("currentPatientSession") === sessionId ? selectSession(next, key) : next;
  });
  // Works like the update of a record, but notes no change for summary and index.
  on(sessionReportingPartialUpdate, (state, update) => {
    const old = reportingsOf(state, update.patientId);
    const { collection, from, to } = updateRecord(old, update);
    const next =
      collection === old
        ? state
        : state.set("reportings", state.get("reportings").set(update.patientId, collection));
    const isCurrent = next.get("currentPatientSessionReporting") === from;
    return update.refreshCurrent || (isCurrent && from !== to)
      ? next.set("currentPatientSessionReporting", to)
      : next;
  });
  on(sessionReportingKill, (state, { patientId, sessionId }) => {
    const { items, expandedItems } = reportingsOf(state, patientId);
    // `sessionId` is the store key of the copy here, not of the visit it was made from.
    const { [sessionId]: _, ...rest } = items;
    const next = state.set(
      "reportings",
      state.get("reportings").set(patientId, collect(rest, expandedItems)),
    );
    // Afterwards no copy is selected, even if another one of the same mode exists.
    return next.get("currentPatientSessionReporting") === sessionId
      ? next.set("currentPatientSessionReporting", null)
      : next;
  });
  on(clearSessionChanges, (state) => state.set("sessionChange", null));

  on(redToggleSessionExpanded, (state, { patientId, sessionId, autoChoice }, root) => {
    const collection = sessionsOf(state, patientId);
    let expandedItems: readonly string[];
    // An automatic choice goes before `sessionId`, whatever that holds.
    if (autoChoice) expandedItems = expandedBy(collection, autoChoice, root);
    else if (sessionId === true) expandedItems = collection.storeKeys;
    else if (!sessionId) expandedItems = [];
    else if (collection.expandedItems.includes(sessionId)) {
      expandedItems = collection.expandedItems.filter((key) => key !== sessionId);
    } else expandedItems = [...collection.expandedItems, sessionId];
    // Folding changes neither records nor order, so the collection is copied without sorting it
    // again.
    return state.set("sessions", state.get("sessions").set(patientId, { ...collection, expandedItems }));
  });

  on(redSetOncePerPatient, (state, flags) => {
    // The new flags win over the former ones, and null takes a flag away. False and undefined
    // remain as values.
    const merged = { ...state.get("oncePerPatient"), ...flags };
    return state.set(
      "oncePerPatient",
      Object.fromEntries(Object.entries(merged).filter(([, value]) => value !== null)),
    );
  });
  on(redSetPatientInfo, (state, { patientCode, data }) => {
    const id = state.get("currentPatient");
    // The information is addressed by code, not by key. If another patient is open by the time it
    // comes, it is dropped and not laid to him.
    if (!id || state.get("patients").get(id)?.code !== patientCode) return state;
    // Replaces the member as a whole and leaves the rest of the summary. Without a summary, one is
    // begun with it alone.
    return state.set(
      "summaries",
      state.get("summaries").update(id, {}, (old) => ({ ...old, "@my": data })),
    );
  });
  on(redSetPatientSummary, (state, { id, data }) => {
    const next = state.set("summaries", state.get("summaries").set(id, data));
    // Before the first calculation, it holds only what the server knows of him.
    return next.get("shownSummaries").has(id) ? showSummary(next) : next;
  });
  // A patch may name the state alone, and the errors then stay as they were. When the state leaves
  // "processing", `showSummary` takes over the summary stored meanwhile, so that one has to be set
  // first.
  on(redSetPatientSummaryStatus, (state, patch) =>
    showSummary(state.update("summaryStatus", (status) => ({ ...status, ...patch }))),
  );
  // The calculation takes its time: the doctor may be with the next patient by then.
  on(redSetPatientBilance, (state, { id, data }) =>
    id === state.get("currentPatient") ? state.set("currBilance", data) : state,
  );
  // The open patient is left alone, as the views and the selection still refer to his data.
  on(redCleanPatientData, (state, id) =>
    id === state.get("currentPatient")
      ? state
      : state
          .set("patients", state.get("patients").delete(id))
          .set("sessions", state.get("sessions").delete(id))
          .set("summaries", state.get("summaries").delete(id))
          .set("shownSummaries", state.get("shownSummaries").delete(id)),
  );
});

const slice = (state: RootState): PatientState => state.get("patient");

export const selCurrentPatientId = (state: RootState) => slice(state).get("currentPatient");
export const selCurrentPatientMode = (state: RootState) => slice(state).get("currentPatientMode");
export const selCurrentPatientSessionId = (state: RootState) => slice(state).get("currentPatientSession");
export const selCurrentPatientSessionReportingId = (state: RootState) =>
  slice(state).get("currentPatientSessionReporting");

export const selAllLoadedPatients = (state: RootState) => slice(state).get("patients");
export const selPatient = (state: RootState, id: string | null | undefined): StorePatient | undefined =>
  id ? slice(state).get("patients").get(id) : undefined;
/**
 * Never undefined: for an unknown patient the collection is empty.
 */
export const selPatientSessions = (state: RootState, id: string | null): Collection =>
  sessionsOf(slice(state), id);
export const selSession = (state: RootState, patientId: string | null, key: string | null): Hr | undefined =>
  key ? sessionsOf(slice(state), patientId).items[key] : undefined;
export const selSessionReportingItem = (
  state: RootState,
  patientId: string | null,
  key: string | null,
): HrReporting | undefined => (key ? reportingsOf(slice(state), patientId).items[key] : undefined);

/** Nobody has written anything about him yet; the insurer "none" is what he begins with. */
export const isBlankPatient = ({ billTo, ...patient }: StorePatient): boolean =>
  !Number(billTo ?? 0) && Object.values(patient).every((value) => !value);
/** The key of a new patient into whom nothing was written, for the next new one. */
export const selUnusedPatientTempId = (state: RootState): string | null =>
  selAllLoadedPatients(state).findKey((patient, key) => isTempPatientId(key) && isBlankPatient(patient)) ??
  null;

export const selCurrentPatient = (state: RootState) => selPatient(state, selCurrentPatientId(state));
export const selCurrentPatientSession = (state: RootState) =>
  selSession(state, selCurrentPatientId(state), selCurrentPatientSessionId(state));
export const selCurrentPatientSessionReporting = (state: RootState) =>
  selSessionReportingItem(state, selCurrentPatientId(state), selCurrentPatientSessionReportingId(state));
export const selCurrentPatientSessionsCollection = (state: RootState) =>
  sessionsOf(slice(state), selCurrentPatientId(state));
export const selCurrentPatientReportingsCollection = (state: RootState) =>
  reportingsOf(slice(state), selCurrentPatientId(state));

/**
 * Rebuilds the object in the order of `storeKeys`, since `items` itself is in no particular order.
 * Whoever walks through the values can then stop at the first fitting record as the newest one.
 */
const itemsNewestFirst = derived(({ items, storeKeys }: Collection) =>
  Object.fromEntries(storeKeys.map((key) => [key, items[key] as Hr])),
);
/** Records by store key, newest first. */
export const selCurrentPatientSessionsItems = (state: RootState): { [storeKey: string]: Hr } =>
  itemsNewestFirst(selCurrentPatientSessionsCollection(state));

/**
 * Works on the sorted records and keeps their order.
 */
const withoutCancelled = derived((records: { [storeKey: string]: Hr }) =>
  Object.fromEntries(Object.entries(records).filter(([, { state }]) => state !== hrStates.canceled)),
);
/**
 * The same for whoever asks what is known of the patient. A cancelled record was wrong, often written to the wrong
 * patient: nothing follows from it.
 */
export const selCurrentPatientValidSessions = (state: RootState): { [storeKey: string]: Hr } =>
  withoutCancelled(selCurrentPatientSessionsItems(state));

const withoutCorrected = derived(withValidResults);
/**
 * The same without the results that the laboratory has withdrawn, for measurements over time and for what is taken over
 * into a visit.
 */
export const selCurrentPatientCorrectedSessions = (state: RootState): { [storeKey: string]: Hr } =>
  withoutCorrected(selCurrentPatientValidSessions(state));

export const selCurrentPatientSummary = (state: RootState): PatientSummary | undefined => {
  // This is the latest result, which may be faulty or partial, unlike the one that
  // `selShownSummary` gives.
  const id = selCurrentPatientId(state);
  return id ? slice(state).get("summaries").get(id) : undefined;
};
/** His last good one, also while the next one is worked out. */
export const selShownSummary = (state: RootState): PatientSummary | undefined => {
  const id = selCurrentPatientId(state);
  return id ? slice(state).get("shownSummaries").get(id)?.data : undefined;
};
export const selCurrentPatientSummaryStatus = (state: RootState) => slice(state).get("summaryStatus");
export const selCurrentPatientBilance = (state: RootState) => slice(state).get("currBilance");
/**
 * Undefined until a summary with the information has come, so "not known" can be told from an
 * answer.
 */
export const selCurrentPatientInfo = (state: RootState) => selCurrentPatientSummary(state)?.["@my"];
/**
 * Not known counts as no.
 */
export const selCurrentPatientIsKapitovany = (state: RootState): boolean =>
  selCurrentPatientInfo(state)?.kapitovany === true;
export const selOncePerPatient = (state: RootState) => slice(state).get("oncePerPatient");
export const selSessionChanges = (state: RootState) => slice(state).get("sessionChange");

export const findCurrentSessionReportingKeyByMode = (state: RootState, mode: string): string | null =>
  findReportingKey(slice(state), mode);

const isOnPatientPage = (state: RootState): boolean => selRouteName(state) === "patient";
/**
 * The split mode shows both, so it is listed here and for the history.
 */
export const selSeesSessionEditor = (state: RootState): boolean =>
  isOnPatientPage(state) && ["session", "split"].includes(selCurrentPatientMode(state) ?? "");
export const selSeesHistory = (state: RootState): boolean =>
  isOnPatientPage(state) && ["history", "split"].includes(selCurrentPatientMode(state) ?? "");
export const selSeesReportingEditor = (state: RootState): boolean =>
  isOnPatientPage(state) && isReportingMode(selCurrentPatientMode(state));

/** The current user has an open record of the current patient. */
export const selHasOpenSessions = (state: RootState): boolean => {
  // Stricter and wider than `findOpenRecord` at once: a colleague's visit that was continued does
  // not count, but an own one of any day does.
  const userName = selCurrentUser(state)?.userName;
  return Object.values(selCurrentPatientSessionsCollection(state).items).some(
    (record) => record.state === hrStates.open && record["u"] === userName,
  );
};

/** The record that an alteration goes into; nothing when a new one is to be made. */
export function selTargetSession(state: RootState, tactics: string): KeyedRecord | undefined {
  if (tactics === cTargetHrTactics.alwaysCreateANewHr) return undefined;
  const ci = selCurrentUser(state)?.ci;
  const { items, storeKeys } = selCurrentPatientSessionsCollection(state);
  // Ownership is judged by `ownerId` here, not by the user name. A null or unknown key gives an
  // empty record, which has no state and therefore fails.
  const isMine = (key: string | null): key is string => {
    const { state: recordState, ownerId, type } = (key !== null && items[key]) || {};
    // An invoice doesn't show what comes into it, and nothing of it is sent.
    return recordState === hrStates.open && ownerId === ci && type !== hrTypes.accountingDocument;
  };
  const current = selCurrentPatientSessionId(state);
  // If the current record is closed or a colleague's, the tactic "currentSessionOrNew" also falls
  // back to the newest open one of the user. Only when there is none does the caller get nothing
  // and make a new record.
  const key =
    tactics === cTargetHrTactics.currentSessionOrNew && isMine(current) ? current : storeKeys.find(isMine);
  return key ? { storeKey: key, data: items[key] as Hr } : undefined;
}

export const canHaveReporting = (): boolean => true;
export const selCanDoReporting = (state: RootState): boolean => selCurrentUser(state)?.userName === "admin";
/**
 * One copy of the mode among all the patient's copies is enough; it need not belong to the current
 * visit.
 */
export const selIsReportingAvailable = (state: RootState, mode: string): boolean =>
  Object.values(selCurrentPatientReportingsCollection(state).items).some((copy) => copy.mode === mode);

const batchKinds: { [mode: string]: string } = {
  rProper: "751a",
  rAmend: "751a-amend",
  rAdditive: "751a-additive",
};
export const selIsReportingEditable = (state: RootState, mode: string): boolean => {
  // Without a current visit there is no time, and then nothing may be edited. If the last closed
  // month is 2024/03, a visit of 2024/02 counts as closed too, and one of 2024/04 stays open.
  const time = selCurrentPatientSession(state)?.time;
  return (
    selIsReportingAvailable(state, mode) &&
    time !== undefined &&
    !selIsMonthClosed(state, time, batchKinds[mode])
  );
};

/** As far as the months are known: they are fetched whenever the copies are looked at. */
export const selMayEditReporting = (state: RootState, mode: string): boolean =>
  selCanDoReporting(state) && selIsReportingEditable(state, mode);

/** The current patient's employer, as his personal data section tells it. */
export function getZamestnavatel(state: RootState): string | undefined {
  // Goes from the newest record to the oldest, so the latest statement wins. Cancelled records are
  // left out.
  for (const record of Object.values(selCurrentPatientValidSessions(state))) {
    // Only the first section of that code is read. A record without it yields no text, and the
    // search goes on to the next older one.
    const field = record.data?.["b-rd"]?.[0]?.value["zamestnanie"];
    const text = htmlToText(getFieldValue(field));
    // What follows the first semicolon is cut off: "Pekáreň; vodič" gives "Pekáreň". A text
    // without a semicolon is taken whole.
    if (text) return text.split(";")[0]?.trim();
  }
  return undefined;
}
