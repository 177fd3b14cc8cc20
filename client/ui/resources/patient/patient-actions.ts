/** What can be done with the patient who is shown; the speed dial lists it, and its keys work on the whole page. */
import { JSONToDekurz, sectionEntries } from "../../../../lib/qzeditors/data/index.ts";
import {
  getOlvaSections,
  getOlvaSectionsForAccountingDocument,
} from "../../../../lib/qzeditors/olva-setup/index.ts";
import { type Section, withoutFindings, writtenAnew } from "../../../../lib/qzeditors/sections/index.ts";
import { hrStates } from "../../../../shared/cs.ts";
import { type LabConfig, withoutResults } from "../../../../shared/dekurz-to-text.ts";
import type { DekurzJSON } from "../../../../shared/types/record.ts";
import {
  createCbFlushModels,
  createCbGotoPatient,
  createCbNavigateToEditClosedDekurz,
  createCbNavigateToEditDekurz,
  createCbNavigateToReporting,
  stackEntryOf,
} from "../../commands/callbacks.ts";
import { searchAndFollow } from "../../commands/follow.ts";
import { samePlace } from "../../commands/goals.ts";
import { renderHrList, renderWhatStays } from "../../commands/render-for-dialogs.ts";
import { flushEditors, pushEditorsToModel } from "../../commands/ui-helpers.ts";
import { userPermissions } from "../../commands/user-permissions.ts";
import { hotkeyMap } from "../../configs/hotkey-map.ts";
import { Store } from "../../features/store-adaptor.ts";
import { dropSentence, givenUp, goalOf, holdKeys } from "../../libs/key-line.ts";
import { prompt } from "../../libs/prompt.ts";
import { currentKey, currentPatientKey } from "../../libs/ref-key.ts";
import { getSessionView } from "../../libs/session-view.ts";
import { patientDataModel, sessionDataModel } from "../../models/index.ts";
import { redSetPageHistoryShowYears, type SpeedDialItem, selPageHistory } from "../../reducers/app.ts";
import { selConfigLabDef } from "../../reducers/current-user.ts";
import {
  canHaveReporting,
  isReportingMode,
  patientModes,
  redToggleSessionExpanded,
  sagaCreateVzor,
  sagaDevDeleteHrs,
  sagaDevDeletePatient,
  sagaExportHr,
  sagaPrepareNewHr,
  sagaReportingKill,
  sagaReportingReset,
  sagaSessionCancel,
  sagaSessionClose,
  sagaSessionCloseAlreadyClosed,
  selCurrentPatientId,
  selCurrentPatientInfo,
  selCurrentPatientMode,
  selCurrentPatientSessionId,
  selCurrentPatientSessionsCollection,
  selSeesSessionEditor,
  selSession,
} from "../../reducers/patient.ts";
import { isAccounting } from "../components/record-types.ts";
import { dispatch } from "../elements/use-store.ts";
import { hotkeys } from "../hotkeys/hotkeys.ts";
import type { HistoryEntry } from "./history-entries.ts";
import { getHistoryView } from "./history-view.ts";

/**
 * Read anew at each call, so a check made after a wait sees the patient and the mode of that
 * moment, not those of the key press.
 */
const state = () => Store.instance.getState();

const { MODE_SPLIT, MODE_SESSION, MODE_HISTORY, MODE_REPORTING_PROPER } = patientModes;
/**
 * A missing mode is looked up as an empty string, so the question can be asked before any patient
 * is open.
 */
const isIn = (...modes: string[]): boolean => modes.includes(selCurrentPatientMode(state()) ?? "");
const isInReporting = (): boolean => isReportingMode(selCurrentPatientMode(state()));
const hasPatient = (): boolean => selCurrentPatientId(state()) !== null;

/** The record under the cursor of the history, when it has that state. */
function focused(recordState?: number): HistoryEntry | undefined {
  // Every empty answer of the view becomes undefined, which is what the availability checks below
  // compare with. Without recordState the entry is returned whatever its state; with one, an entry
  // in another state counts as none.
  const entry = getHistoryView()?.focusedSession || undefined;
  return recordState === undefined || entry?.slice.state === recordState ? entry : undefined;
}
/**
 * Without a history view this is an empty list, so callers can test its length straight away.
 */
const chosen = (): string[] => getHistoryView()?.getChosenHrs() || [];

/** Does it when the doctor agrees. What he typed before he could read the question is no answer. */
function whenConfirmed(body: string, deed: () => void, otherwise?: () => void): void {
  // Kept from before the question, to be compared with the patient who is open once it is
  // answered.
  const patientId = selCurrentPatientId(state());
  void holdKeys(async () => {
    const { wasCancelled } = await prompt({ body });
    // The question was about the patient who was open then.
    if (!wasCancelled && patientId === selCurrentPatientId(state())) return goalOf(deed);
    // Reached when the question was cancelled and also when another patient is open by now; in
    // both cases the deed is not run.
    otherwise?.();
    return undefined;
  });
}

/** The search finds this one patient and puts him into the waiting room. */
function findForStack(): void {
  // The empty object stands in when the model holds no patient, so that the entry can still be
  // built.
  const { query } = stackEntryOf(patientDataModel.dataToState() ?? {});
  // What is typed next belongs to the reason of his visit, and no more to his record.
  searchAndFollow({ query, follow: "add-to-stack", isOpen: false, rerun: true });
}

function addToStack(): void {
  // Has to come before hasUnsavedEdits is read: text that only now leaves an editor must count as
  // an edit.
  flushEditors();
  // Two ways lead to the search. A stored card without edits can be found right now; one that is
  // new or changed must be saved first, and the search waits for that below.
  if (patientDataModel.id && !patientDataModel.hasUnsavedEdits) {
    // The card itself has nothing to save here, but an open record may. Its saving is started and
    // not waited for, as the search does not depend on it.
    if (selSeesSessionEditor(state())) createCbFlushModels()();
    // At once, or the next search would take its place.
    findForStack();
    return;
  }
  // Nobody finds a card, or its new number, before it is stored. Who is new and gets refused stays where he is.
  const patientId = selCurrentPatientId(state());
  // The callback yields a goal only when the search may run; otherwise it ends with undefined and
  // the typed sentence is dropped.
  void holdKeys(async () => {
    // The promise is resolved only by the callback of the flush. A save that never calls back
    // leaves it pending for good, which is why it is not awaited alone.
    const saved = new Promise<boolean>((resolve) => createCbFlushModels(() => resolve(true))());
    // Whichever comes first decides: true from the save, false when the wait is given up.
    const isSaved = await Promise.race([saved, givenUp().then(() => false)]);
    // Saving may replace the key of a new patient. The key from before is therefore translated to
    // its present form before comparing; compared as it was, the same patient would look like
    // another one.
    const isSame = selCurrentPatientId(state()) === currentPatientKey(patientId);
    if (isSaved && isSame && patientDataModel.id) return goalOf(findForStack);
    // The reason of his visit is no part of his name.
    dropSentence();
    return undefined;
  });
}

/**
 * Three ways out: a record that is not open any more is only left, an open one is closed, and with
 * Shift it is closed by force after a question. A call without an event counts as not forced.
 */
function closeRecord(event?: Event): void {
  // Comes first, so that closing works with what was typed last.
  flushEditors();
  if (sessionDataModel.state !== hrStates.open) {
    dispatch(sagaSessionCloseAlreadyClosed());
    return;
  }
  const isForced = (event as KeyboardEvent | undefined)?.shiftKey === true;
  if (!isForced) {
    dispatch(sagaSessionClose());
    return;
  }
  // Taken before the question is asked, since the model may hold another record by the time of the
  // answer.
  const { refKey } = sessionDataModel;
  const question = "Chcete skutočne uzatvoriť dekurz aj keď externé systémy hlásia chyby?";
  const goOn = (): void => getSessionView()?.focusEditor();
  // The kept key is translated to its present form, as it may have changed through a save. Without
  // a key, or with another record in the model, nothing is closed and the editor gets the focus
  // back.
  const close = (): void => {
    // Another record may have been opened meanwhile.
    const isSame = refKey && currentKey(refKey) === sessionDataModel.refKey;
    if (isSame) dispatch(sagaSessionClose({ force: true }));
    else goOn();
  };
  // goOn is also the answer to a refusal, so the doctor can go on writing where he was.
  whenConfirmed(question, close, goOn);
}

function cancelRecord(): void {
  // The empty object lets the destructuring pass when no closed record is under the cursor; the
  // next line then returns.
  const { slice: record, _storeKey } = focused(hrStates.closed) ?? {};
  if (!record || !_storeKey) return;
  const question = "<p><b>Chcete skutočne stornovať uzavretý dekurz?</b></p>";
  const body = `<table>${renderHrList([_storeKey])}</table>${question}${renderWhatStays([_storeKey])}`;
  // The ids come from the entry read before the question, so the record that was shown in it is
  // cancelled even if the cursor has moved since.
  whenConfirmed(body, () =>
    dispatch(sagaSessionCancel({ patientId: record.patientId, sessionId: record.id })),
  );
}

/** Opens the record under the cursor; only an open one can simply be written into. */
export function doEditFocusedSession(): void {
  // Asks for the open state itself and does nothing without such an entry, so other callers need
  // not check first.
  const entry = focused(hrStates.open);
  if (entry) createCbNavigateToEditDekurz(entry._storeKey)();
}

/**
 * In an edited record that record is meant, and ticks are ignored. Elsewhere ticks win over the
 * cursor: with three ticked and the cursor on a fourth, the three are deleted; with none ticked,
 * the one under the cursor.
 */
function deleteRecords(): void {
  const isEdited = isIn(MODE_SESSION);
  const single = isEdited ? sessionDataModel._storeSessionId : focused()?._storeKey;
  const ticked = isEdited ? [] : chosen();
  const hrIds = ticked.length ? ticked : single ? [single] : [];
  // The page returns to the history only when the record it shows is the one that is deleted.
  dispatch(sagaDevDeleteHrs({ hrIds, redirectToHistory: isEdited }));
}

/**
 * The record is prepared first, then the cursor goes to index 0 of the history, and then the page
 * opens. Split mode is kept; from the history or from another record the page changes to
 * MODE_SESSION.
 */
function createRecord(): void {
  dispatch(sagaPrepareNewHr({ switch: true }));
  getHistoryView()?.uiSetFocusToSessionIdx(0);
  createCbGotoPatient(null, isIn(MODE_SPLIT) ? MODE_SPLIT : MODE_SESSION)();
}

/**
 * Without remarks about the patient and what was found out about him, nor a day that was typed as "=v": a template would
 * work it out for everybody. What is left out stays empty until each visit fills it.
 */
function asTemplate(record: DekurzJSON, kinds: Section[]): string {
  // Properties are deleted and values overwritten below. The clone keeps these changes away from
  // the record that was passed in, which comes from the store.
  const own = structuredClone(withoutFindings(record, kinds));
  const { items } = selCurrentPatientSessionsCollection(state());
  // Records of the collection that have no data are skipped.
  const records = Object.values(items).flatMap(({ data }) => (data ? [data] : []));
  const withoutWritten = withoutResults(records, (selConfigLabDef(state()) || undefined) as LabConfig);
  // The changes are made in the sections of the clone itself, which is rendered afterwards. Values
  // that are not strings stay as they are.
  for (const { props, value } of sectionEntries(own)) {
    delete props.comment;
    delete props.priority;
    for (const field of Object.values(value))
      if (typeof field.value === "string") field.value = withoutWritten(field.value);
  }
  // The same kinds serve for leaving out, rendering and writing anew, so the caller has to pass
  // the list that fits the type of the record.
  return writtenAnew(JSONToDekurz(own, kinds, "view"), kinds, "visit");
}

function createTemplate(): void {
  // The action is offered only with exactly one record ticked, so the first is the one that is
  // meant.
  const [key = null] = chosen();
  const { data, type } = selSession(state(), selCurrentPatientId(state()), key) ?? {};
  if (!data) return;
  // An invoice has sections of its own, which only a template of its kind takes.
  const template = isAccounting(type)
    ? { type, content: asTemplate(data, getOlvaSectionsForAccountingDocument()) }
    : { content: asTemplate(data, getOlvaSections()) };
  // Only an accounting template carries a type; any other has its content alone.
  dispatch(sagaCreateVzor({ data: template }));
}

/**
 * With two records ticked in the history, those two are exported. With none ticked, or in a mode
 * without the history, the action for the whole patient runs instead.
 */
function exportData(): void {
  const hrIds = isIn(MODE_SPLIT, MODE_HISTORY) ? chosen() : [];
  if (hrIds.length) dispatch(sagaExportHr({ hrIds }));
  else hotkeys.executeAction("exportPatientData");
}

/**
 * Only a closed record qualifies. In split mode the one under the cursor of the history counts,
 * not the one in the editor.
 */
const reportedRecord = (): string | null | undefined => {
  if (!isIn(MODE_SESSION)) return isIn(MODE_SPLIT, MODE_HISTORY) ? focused(hrStates.closed)?._storeKey : null;
  // Here the record on the page is meant; while it is still open the answer is null and the action
  // is not offered.
  return sessionDataModel.state === hrStates.closed ? selCurrentPatientSessionId(state()) : null;
};

function resetReporting(): void {
  // Read before the question, so that the page can return to the same mode and record after the
  // reset.
  const [mode, recordId] = [selCurrentPatientMode(state()), selCurrentPatientSessionId(state())];
  whenConfirmed("Obsah výkazníctva bude prepísaný. Pokračovať?", () => {
    // The reset goes ahead of the navigation, which opens the record again with its new content.
    dispatch(sagaReportingReset());
    createCbGotoPatient(null, mode, recordId, { allowEditClosed: true })();
  });
}

const killReporting = (): void =>
  whenConfirmed("Obsah výkazníctva bude zrušený. Pokračovať?", () => dispatch(sagaReportingKill()));

function checkRecord(): void {
  // Must precede dataToState, or the check would miss what still sits only in the editors.
  pushEditorsToModel();
  const [patient, record] = [patientDataModel.dataToState(), sessionDataModel.dataToState()];
  if (!patient || !record) return;
  void holdKeys(async () => {
    // Loaded only when a check is asked for. The patient and the record were read before this
    // wait, so both belong to the moment of the key press.
    const { checkHrDialog } = await import("../../commands/check-hr-dialog.ts");
    await checkHrDialog(patient, record, selCurrentPatientInfo(state()) ?? null);
    return samePlace();
  });
}

const hasOlderRecords = (): boolean => {
  // With 12 in total and 5 shown there is more to load; with 12 of 12 both loading actions
  // disappear.
  const { total, shown } = selPageHistory(state());
  return isIn(MODE_SPLIT, MODE_HISTORY) && total > shown;
};

/** Several share a key: the first one that is available when it is pressed runs. */
export const patientActions = (): SpeedDialItem[] => [
  {
    label: "Tlač",
    icon: "print",
    keyShortcut: hotkeyMap.sbActionPrint,
    action: () => hotkeys.executeAction("showPrintOutputs"),
  },
  {
    id: "sbAddToCakaren",
    label: "Zaradiť do čakárne",
    icon: "queue",
    keyShortcut: hotkeyMap.sbAddToCakaren,
    isAvailable: hasPatient,
    action: addToStack,
  },
  {
    label: "Uzavrieť výkazníctvo",
    restsBehindDialog: true,
    icon: "done",
    keyShortcut: hotkeyMap.pagePacientCloseDekurz,
    isAvailable: isInReporting,
    action: createCbGotoPatient(null, MODE_HISTORY, null, { safeFlushModels: true }),
  },
  {
    label: "Uzavrieť dekurz",
    restsBehindDialog: true,
    icon: "done",
    keyShortcut: [hotkeyMap.pagePacientCloseDekurz, hotkeyMap.pagePacientCloseDekurzForce],
    // The plain key is shared with the reporting entry above, and the mode decides which of the
    // two runs. Both keys listed here lead to closeRecord, which looks at Shift.
    isAvailable: () => isIn(MODE_SPLIT, MODE_SESSION),
    action: closeRecord,
  },
  {
    label: "Stornovať dekurz",
    icon: "cancel",
    tags: "special",
    // Offered in the plain history only, not in split mode, and only to those with the permission.
    isAvailable: () =>
      isIn(MODE_HISTORY) &&
      userPermissions.canCancelClosedSession() &&
      focused(hrStates.closed) !== undefined,
    action: cancelRecord,
  },
  {
    label: "Upravovať dekurz",
    icon: "mode_edit",
    keyShortcut: hotkeyMap.pagePacientHistoryEditSession,
    isAvailable: () => isIn(MODE_SPLIT, MODE_HISTORY) && focused(hrStates.open) !== undefined,
    action: doEditFocusedSession,
  },
  {
    label: "Upravovať (uzavretý) dekurz",
    icon: "multiline_chart",
    keyShortcut: hotkeyMap.pagePacientHistoryEditSessionClosed,
    tags: "special",
    isAvailable: () => isIn(MODE_SPLIT, MODE_HISTORY) && focused(hrStates.closed) !== undefined,
    action: () => {
      // The cursor is read again when the action runs, since it may have moved after the
      // availability was asked.
      const entry = focused(hrStates.closed);
      if (entry) createCbNavigateToEditClosedDekurz(entry._storeKey)();
    },
  },
  {
    label: "Zmazať pacienta",
    icon: "delete",
    tags: "special",
    isAvailable: () => userPermissions.canDeletePatient() && hasPatient(),
    action: () => {
      const patientId = selCurrentPatientId(state());
      if (patientId) dispatch(sagaDevDeletePatient({ patientId }));
    },
  },
  {
    label: "Zmazať dekurz",
    icon: "delete_forever",
    tags: "special",
    // The state of the record does not matter here, unlike in the entries above: a tick or the
    // cursor is enough.
    isAvailable: () =>
      userPermissions.canDeleteHr() &&
      (isIn(MODE_SESSION) ||
        (isIn(MODE_SPLIT, MODE_HISTORY) && (chosen().length > 0 || focused() !== undefined))),
    action: deleteRecords,
  },
  {
    label: "Vytvoriť nový dekurz",
    restsBehindDialog: true,
    icon: "add",
    keyShortcut: hotkeyMap.pagePacientHistoryCreateNewSession,
    isAvailable: () => isIn(MODE_SPLIT, MODE_HISTORY, MODE_SESSION),
    action: createRecord,
  },
  {
    label: "Export dát pacienta",
    icon: "import_export",
    keyShortcut: hotkeyMap.exportData,
    tags: "special",
    isAvailable: hasPatient,
    action: exportData,
  },
  {
    label: "Upravovať výkazníctvo",
    icon: "account_balance",
    keyShortcut: hotkeyMap.pagePacientHistoryEditSessionReporting,
    // Shares its key with the next entry. Outside reporting the key opens the reporting of a
    // closed record; within it, the same key asks about overwriting.
    isAvailable: () => canHaveReporting() && Boolean(reportedRecord()),
    action: () => {
      const recordId = reportedRecord();
      if (recordId) createCbNavigateToReporting(recordId, MODE_REPORTING_PROPER)();
    },
  },
  {
    label: "Prepíš výkazníctvo výkonmi z dekurzu",
    restsBehindDialog: true,
    icon: "account_balance",
    keyShortcut: hotkeyMap.pagePacientHistoryEditSessionReporting,
    isAvailable: () => canHaveReporting() && isInReporting(),
    action: resetReporting,
  },
  {
    label: "Zruš výkazníctvo (použi pôvodný dekurz)",
    restsBehindDialog: true,
    icon: "account_balance",
    keyShortcut: hotkeyMap.pagePacientHistoryKillSessionReporting,
    isAvailable: () => canHaveReporting() && isInReporting(),
    action: killReporting,
  },
  {
    label: "Vytvoriť vzor z dekurzu",
    icon: "picture_in_picture",
    // The cursor is not enough: one record has to be ticked, and two ticks would leave open which
    // is meant.
    isAvailable: () => isIn(MODE_SPLIT, MODE_HISTORY) && chosen().length === 1,
    action: createTemplate,
  },
  {
    label: "Skontrolovať dekurz",
    icon: "spellcheck",
    keyShortcut: hotkeyMap.pagePacientCheckHr,
    isAvailable: () => isIn(MODE_SPLIT, MODE_SESSION),
    action: checkRecord,
  },
  {
    label: "Rozbaliť dekurzy s komentárom alebo prioritou",
    icon: "collections_bookmark",
    keyShortcut: hotkeyMap.expandSessionsWithCommentOrPriority,
    isAvailable: () => isIn(MODE_SPLIT, MODE_HISTORY),
    action: () => {
      const patientId = selCurrentPatientId(state());
      if (patientId) dispatch(redToggleSessionExpanded({ patientId, autoChoice: "withCommentOrPriority" }));
    },
  },
  {
    label: "Nahraj staršie dekurzy (ďalšie 2 roky)",
    icon: "expand_more",
    keyShortcut: hotkeyMap.loadMoreSessions,
    isAvailable: hasOlderRecords,
    // Relative to the years shown so far, so each further press reaches deeper into the past.
    action: () => dispatch(redSetPageHistoryShowYears({ inc: 2 })),
  },
  {
    label: "Nahraj staršie dekurzy (všetky)",
    icon: "expand_more",
    keyShortcut: hotkeyMap.loadAllSessions,
    isAvailable: hasOlderRecords,
    // A fixed span instead of a step; a hundred years count as all.
    action: () => dispatch(redSetPageHistoryShowYears({ set: 100 })),
  },
];
