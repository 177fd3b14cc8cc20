/** What the print list asks of the monthly closing, and numbering sequences that a user overrode. */
import { call, put } from "typed-redux-saga";
import { escapeHtml } from "../../../shared/html-text.ts";
import { Busy } from "../commands/busy.ts";
import { qzDispatchUiMessage } from "../commands/ui-helpers.ts";
import { hasDialog, openNamedDialog } from "../libs/dialog-register.ts";
import {
  type ClosingRequest,
  redSetMonths,
  sagaFetchMonths,
  sagaSequenceChangeVars,
  sagaUzavierkaFinalize,
  sagaUzavierkaRemoteDialog,
  sagaUzavierkaReset,
  sagaUzavierkaZip,
} from "../reducers/month.ts";
import { isReportingMode, redChangeCurrentPatientMode } from "../reducers/patient.ts";
import { hasErr } from "./apis/api-helpers.ts";
import { fetchMonths } from "./apis/hx-month.ts";
import { fetchMonthContext, hxPatchSequenceChangeVars } from "./apis/hx-report.ts";
import {
  handleErrorFromSaga,
  takeEvery,
  takeLeading,
  type UiAction,
  workPushEditorsToModel,
} from "./saga-helpers.ts";

export function* workSagaFetchMonths() {
  yield* put(redSetMonths(yield* call(fetchMonths)));
}

interface Request {
  payload: ClosingRequest;
}

const runContext = ({ contextId, obdobie, closeReporting, reset, faOpts, serveBundle }: ClosingRequest) =>
  fetchMonthContext(contextId, obdobie, closeReporting, reset, faOpts, serveBundle);

/** A closing takes minutes and speaks for itself, so nobody waits for its answer. */
const startContext = (request: ClosingRequest): void => {
  void runContext(request);
};

function* workRemoteDialog({ payload: { obdobie } }: { payload: { obdobie: string } }) {
  if (!hasDialog("month-remote-zp")) return;
  Busy.instance.on();
  try {
    yield* call(workPushEditorsToModel);
  } finally {
    Busy.instance.off();
  }
  yield* call(() => openNamedDialog("month-remote-zp", { title: obdobie, contentType: "mesačné dávky" }));
}

export function* workSagaSequenceChangeVars({ payload }: ReturnType<typeof sagaSequenceChangeVars>) {
  const { sequenceName, pattern, sequenceResult, field } = payload;
  Busy.instance.on(false);
  try {
    const answer = yield* call(hxPatchSequenceChangeVars, sequenceName, pattern, sequenceResult);
    if (hasErr(answer)) throw answer.err;
    field?.setValue(answer.result, true);
    const [name, next] = [escapeHtml(sequenceName), escapeHtml(answer.next)];
    qzDispatchUiMessage({
      text: `ďalšie číslo z číselného radu "${name}" bude "${next}"`,
      autoremove: 15_000,
    });
  } catch (error) {
    yield* call(handleErrorFromSaga, "sequence", error);
  } finally {
    Busy.instance.off();
  }
}

export default function* monthSagas() {
  yield* takeEvery(sagaFetchMonths, workSagaFetchMonths);
  // Who only examines has no use for the months; whether a reporting copy may still be changed depends on them.
  yield* takeLeading(
    (action: UiAction) => redChangeCurrentPatientMode.match(action) && isReportingMode(action.payload),
    workSagaFetchMonths,
  );
  yield* takeEvery(sagaUzavierkaZip, ({ payload }: Request) => startContext(payload));
  yield* takeEvery(sagaUzavierkaReset, ({ payload }: Request) => startContext({ ...payload, reset: true }));
  yield* takeEvery(sagaUzavierkaFinalize, function* ({ payload }: Request) {
    yield* call(runContext, payload);
    yield* call(workSagaFetchMonths);
  });
  yield* takeEvery(sagaUzavierkaRemoteDialog, workRemoteDialog);
  yield* takeEvery(sagaSequenceChangeVars, workSagaSequenceChangeVars);
}
