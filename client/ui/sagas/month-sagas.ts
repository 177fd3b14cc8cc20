/** What the print list asks of the monthly closing, and numbering sequences that a user overrode. */
import { call, delay, put, select } from "typed-redux-saga";
import { escapeHtml } from "../../../shared/html-text.ts";
import { Busy } from "../commands/busy.ts";
import { processBundle } from "../commands/closing-bundle.ts";
import { openBesideText } from "../commands/goals.ts";
import { blurActiveElement, handsRest, qzDispatchUiMessage } from "../commands/ui-helpers.ts";
import { handleErrorFromApi, isLostConnection, orReport, UiError } from "../features/errors.ts";
import { Store } from "../features/store-adaptor.ts";
import { openDialog } from "../libs/dialogs.ts";
import { uiPrompt } from "../libs/prompt.ts";
import { reduxChangeKeyToRef } from "../libs/ref-key.ts";
import { sagaHandleError, selLayout } from "../reducers/app.ts";
import type { RootState } from "../reducers/index.ts";
import {
  type ClosingRequest,
  isClosed,
  redSetMonths,
  sagaSequenceChangeVars,
  sagaUzavierkaFinalize,
  sagaUzavierkaRemoteDialog,
  sagaUzavierkaReset,
  sagaUzavierkaZip,
} from "../reducers/month.ts";
import { isReportingMode, redChangeCurrentPatientMode } from "../reducers/patient.ts";
import { hasErr } from "./apis/api-helpers.ts";
import { fetchMonths } from "./apis/hx-month.ts";
import { closing, hxPatchSequenceChangeVars, postMonthContext } from "./apis/hx-report.ts";
import { workSaveAll } from "./current-user-sagas.ts";
import {
  handleErrorFromSaga,
  takeEvery,
  takeLeading,
  type UiAction,
  workPushEditorsToModel,
} from "./saga-helpers.ts";
import { unsavedKeys } from "./saving/posted-content.ts";

export function* workSagaFetchMonths() {
  yield* put(redSetMonths(yield* call(fetchMonths)));
}

interface Request {
  payload: ClosingRequest;
}

const runContext = ({
  contextId,
  obdobie,
  closeReporting,
  reset,
  faOpts,
  serveBundle,
  identity,
}: ClosingRequest) =>
  postMonthContext(contextId, obdobie, closeReporting, reset, faOpts, serveBundle, undefined, identity);

function takeFiles(answer: unknown): void {
  const { zipUrl } = (answer ?? {}) as { zipUrl?: string };
  if (zipUrl) processBundle(zipUrl);
}

/** A closing takes minutes and speaks for itself, so nobody waits for its answer. */
const startContext = (request: ClosingRequest): void => {
  void orReport(closing, async () => takeFiles(await runContext(request)));
};

/** Without an answer of the server itself nobody knows whether it has closed the month, or still does. */
const isUnanswered = (error: unknown): boolean =>
  isLostConnection(error) ||
  (error instanceof UiError && [408, 502, 503, 504].includes(error.details.statusCode ?? 0));

const ASK_AGAIN = 3_000;
const PATIENCE = 10 * 60_000;

/** After a broken connection the list of months tells what became of the closing. */
function* workFollowClosing({ contextId, obdobie: month, identity }: ClosingRequest) {
  const id = "uzavierka-overenie";
  const tell = (text: string, severity?: number) =>
    qzDispatchUiMessage({ id, text, ...(severity && { severity }) });
  tell(`Spojenie so serverom sa prerušilo. Overuje sa, či sa mesiac ${month} uzavrel.`);
  // What an earlier answer said may have changed since.
  let isAnswering = false;
  for (let waited = 0; waited < PATIENCE; waited += ASK_AGAIN) {
    yield* delay(ASK_AGAIN);
    const months = yield* call(() => fetchMonths(contextId, identity).catch(() => undefined));
    isAnswering = months !== undefined;
    if (!months?.some((one) => one.id === month && isClosed(one))) continue;
    tell(
      `Mesiac ${month} je uzavretý. Jeho súbory získate cez "Uzatvorenie mesiaca" s voľbou "Prepočítať?" nie, tlačidlom "Uložiť všetko".`,
    );
    return;
  }
  tell(
    isAnswering
      ? `Mesiac ${month} sa neuzavrel. Spustite znova "Uzatvorenie mesiaca".`
      : `Server neodpovedá, a nevie sa, či sa mesiac ${month} uzavrel. Keď bude znova spustený, pozrite si ho cez "Uzatvorenie mesiaca".`,
    10,
  );
}

/** What was written a moment ago is still on its way to the server, and a closed month takes no changes. */
function* workSaveVisits(month: string) {
  yield* call(workSaveAll);
  const unsaved = unsavedKeys((yield* select()) as RootState).map((key) => reduxChangeKeyToRef(key).type);
  if (!unsaved.includes("session") && !unsaved.includes("reporting")) return;
  throw new UiError(
    `Mesiac ${month} sa neuzavrel, lebo niektorý dekurz sa nepodarilo uložiť. Uložte ho a spustite znova "Uzatvorenie mesiaca".`,
  );
}

export function* workFinalize({ payload }: Request) {
  try {
    yield* call(workSaveVisits, payload.obdobie);
    takeFiles(yield* call(runContext, payload));
    yield* call(handleErrorFromApi, closing);
  } catch (error) {
    if (isUnanswered(error)) yield* call(workFollowClosing, payload);
    else yield* call(handleErrorFromApi, closing, error);
  }
  yield* call(workSagaFetchMonths);
}

/** Calendar and help show no messages: whoever closes a month there would take a refused one for closed. */
function* workShowRefusal({ payload: { key, error } }: ReturnType<typeof sagaHandleError>) {
  const { showRightPanel } = selLayout((yield* select()) as RootState);
  if (key !== closing || !error?.message || showRightPanel) return;
  const text = escapeHtml(error.message);
  yield* call(handsRest);
  yield* call(openBesideText, () => uiPrompt(text));
}

function* workRemoteDialog({ payload: { obdobie, identity } }: Request) {
  Busy.instance.on();
  try {
    yield* call(workPushEditorsToModel);
  } finally {
    Busy.instance.off();
  }
  blurActiveElement();
  const { default: dialog } = yield* call(
    () => import("../resources/patient/components/month-remote-zp.vue"),
  );
  yield* call(openDialog, dialog, { title: obdobie, contentType: "mesačné dávky", identity });
}

/** Without the busy sign, which would hold back the keys: the doctor writes on in the next field. */
export function* workSagaSequenceChangeVars({ payload }: ReturnType<typeof sagaSequenceChangeVars>) {
  const { field, ...typed } = payload;
  const { sequenceName, pattern, sequenceResult, isSure } = typed;
  try {
    const answer = yield* call(hxPatchSequenceChangeVars, sequenceName, pattern, sequenceResult, isSure);
    if (hasErr(answer)) throw answer.err;
    const { result, next, behindTyped } = answer;
    field?.setValue(result, true);
    // The last number, typed once more.
    if (behindTyped === next) return;
    const other = behindTyped && {
      actionLabel: `Pokračovať číslom ${behindTyped}`,
      action: () => Store.instance.dispatch(sagaSequenceChangeVars({ ...typed, isSure: true })),
    };
    qzDispatchUiMessage({
      id: `sequence-${sequenceName}`,
      text: `ďalšie číslo z číselného radu "${escapeHtml(sequenceName)}" bude "${escapeHtml(next)}"`,
      autoremove: other ? 60_000 : 15_000,
      ...other,
    });
  } catch (error) {
    yield* call(handleErrorFromSaga, "sequence", error);
  }
}

export default function* monthSagas() {
  // Who only examines has no use for the months; whether a reporting copy may still be changed depends on them.
  yield* takeLeading(
    (action: UiAction) => redChangeCurrentPatientMode.match(action) && isReportingMode(action.payload),
    workSagaFetchMonths,
  );
  yield* takeEvery(sagaUzavierkaZip, ({ payload }: Request) => startContext(payload));
  yield* takeEvery(sagaUzavierkaReset, ({ payload }: Request) => startContext({ ...payload, reset: true }));
  yield* takeEvery(sagaUzavierkaFinalize, workFinalize);
  yield* takeEvery(sagaUzavierkaRemoteDialog, workRemoteDialog);
  yield* takeEvery(sagaHandleError, workShowRefusal);
  yield* takeEvery(sagaSequenceChangeVars, workSagaSequenceChangeVars);
}
