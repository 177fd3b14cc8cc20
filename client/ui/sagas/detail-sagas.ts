/** The detail of a code-list item; of several requests, the latest one counts. */
import type { Task } from "redux-saga";
import { call, cancel, fork, put, take } from "typed-redux-saga";
import { redDetailSet, sagaDetailGetEmit } from "../reducers/detail.ts";
import { hasErr } from "./apis/api-helpers.ts";
import { hxFetchCodeSystemDetail } from "./apis/hx-codesystem.ts";
import { guarded, handleErrorFromSaga } from "./saga-helpers.ts";

export function* workSagaDetailGetEmit({ payload }: { payload: { sourceId: string; itemId: string } }) {
  const { sourceId, itemId } = payload;
  yield* put(redDetailSet({ sourceId, itemId, loading: true, data: null }));
  const data = yield* call(hxFetchCodeSystemDetail, sourceId, itemId);
  if (hasErr(data)) {
    yield* call(handleErrorFromSaga, "detail", data.err);
    yield* put(redDetailSet({ loading: false, data: null, error: true }));
  } else {
    yield* put(redDetailSet({ loading: false, data, error: null }));
  }
}

export default function* detailSagas() {
  yield* fork(function* () {
    let task: Task | undefined;
    while (true) {
      const action = yield* take(sagaDetailGetEmit.type);
      if (task) yield* cancel(task);
      task = yield* fork(guarded, workSagaDetailGetEmit, action);
    }
  });
}
