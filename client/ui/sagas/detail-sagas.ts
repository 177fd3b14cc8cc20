/** The detail of a code-list item; of several requests, the latest one counts. */
import { call, put, select } from "typed-redux-saga";
import { blurActiveElement } from "../commands/ui-helpers.ts";
import { dialogActive, openDialog } from "../libs/dialogs.ts";
import { redDetailSet, sagaDetailGetEmit, selCurrentDetailState } from "../reducers/detail.ts";
import type { RootState } from "../reducers/index.ts";
import { sagaShowPatientInfo } from "../reducers/patient.ts";
import { redSearchSaveUi, type SearchItem, sagaSearchPopupDetail } from "../reducers/search.ts";
import { hasErr } from "./apis/api-helpers.ts";
import { hxFetchCodeSystemDetail } from "./apis/hx-codesystem.ts";
import { debounceWorkerLeading, handleErrorFromSaga, takeEvery } from "./saga-helpers.ts";

/** False when another one was asked for meanwhile. */
export function* workSagaDetailGetEmit({ payload }: { payload: { sourceId: string; itemId: string } }) {
  const { sourceId, itemId } = payload;
  // Written before the request: these two ids are what a late answer is compared with, and null
  // takes the former detail away.
  yield* put(redDetailSet({ sourceId, itemId, loading: true, data: null }));
  const data = yield* call(hxFetchCodeSystemDetail, sourceId, itemId);
  // The state is read anew after the wait. If A was asked for and then B, the answer for A finds B
  // here, changes nothing and returns false.
  const asked = selCurrentDetailState((yield* select()) as RootState);
  if (asked.get("sourceId") !== sourceId || asked.get("itemId") !== itemId) return false;
  if (hasErr(data)) {
    yield* call(handleErrorFromSaga, "detail", data.err);
    yield* put(redDetailSet({ loading: false, data: null, error: true }));
  } else {
    yield* put(redDetailSet({ loading: false, data, error: null }));
  }
  // True also after a failed fetch: it says that the answer was still wanted, not that it holds
  // data. The search dialog therefore opens with the error in the state.
  return true;
}

/** Shows a search result in full; the search line gets the focus back. */
export function* workSagaSearchPopupDetail({
  payload: { focusedIndex, item },
}: {
  payload: { focusedIndex?: number; item: SearchItem };
}) {
  // Missing ids become empty strings, so the comparison in workSagaDetailGetEmit still works on
  // strings.
  const { sourceId = "", itemId = "" } = item;
  // Patients have a view of their own and never reach the dialog below.
  if (sourceId === "pacient") {
    yield* put(sagaShowPatientInfo({ patientId: itemId }));
    return;
  }
  // Saved ahead of the dialog check, so the position is remembered even when a dialog is already
  // open.
  if (focusedIndex !== undefined) yield* put(redSearchSaveUi({ focusedIndex }));
  if (dialogActive()) return;
  // A direct call waits for the detail and brings back its verdict, which a dispatched action
  // could not do. When overtaken, this run opens nothing.
  if (!(yield* call(workSagaDetailGetEmit, sagaDetailGetEmit({ sourceId, itemId })))) return;
  const { default: dialog } = yield* call(
    () => import("../resources/navigation/search/search-item-detail.vue"),
  );
  // The key may have been pressed twice.
  if (dialogActive()) return;
  blurActiveElement();
  // The saga waits for the promise of the dialog, if it returns one, before the focus is asked
  // for.
  yield* call(openDialog, dialog);
  yield* put(redSearchSaveUi({ focusEditor: true }));
}

/**
 * Requests dispatched as sagaDetailGetEmit go through the debounce; the search popup calls the
 * worker directly and passes it by.
 */
export default function* detailSagas() {
  yield* takeEvery(sagaSearchPopupDetail, workSagaSearchPopupDetail);
  yield* debounceWorkerLeading(sagaDetailGetEmit, workSagaDetailGetEmit, null, 0);
}
