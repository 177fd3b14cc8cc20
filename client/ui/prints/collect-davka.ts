/** A month as the server calculates it, for the claims viewer. */
import { dateToMonthId } from "../../../shared/month.ts";
import type {
  ClaimsDoctor,
  ClaimsPreview,
  ClaimsViewData,
  InvoiceOptions,
} from "../../../shared/types/claims-view.ts";
import { Busy } from "../commands/busy.ts";
import { qzDispatchUiMessage } from "../commands/ui-helpers.ts";
import { Store } from "../features/store-adaptor.ts";
import { millisecondsToStr } from "../libs/texts.ts";
import { selCurrentUser } from "../reducers/current-user.ts";
import {
  sagaUzavierkaFinalize,
  sagaUzavierkaRemoteDialog,
  sagaUzavierkaReset,
  sagaUzavierkaZip,
} from "../reducers/month.ts";
import { fetchConfigPzsUsers, fetchMonthContext } from "../sagas/apis/hx-report.ts";

/**
 * The timer's interval in milliseconds and also what the elapsed time grows by at each tick, so a
 * change here keeps the two in step.
 */
const STEP = 1300;
/**
 * The progress texts and the closing signal carry the same id, which ties them to one message.
 */
const messageId = "print-davka";

/** Says how long it has taken, until the function that comes back is called. */
function startProgress(month: string): () => void {
  let elapsed = 0;
  const timer = setInterval(() => {
    const text = `Pripravuje sa uzávierka mesiaca ${month} ${millisecondsToStr(elapsed)}`;
    qzDispatchUiMessage({ id: messageId, text });
    elapsed += STEP;
  }, STEP);
  // The timer stops first, so that no later tick can send a text again after the closing signal,
  // which has true in place of a text.
  return () => {
    clearInterval(timer);
    qzDispatchUiMessage({ id: messageId, text: true });
  };
}

type Doctors = ClaimsViewData["config-pzs"];

/** All may be claimed under a doctor whom the practice's settings don't know. */
function withDoctor(doctors: Doctors, lekarId: string | null): Doctors {
  // No doctor asked for, or one who is already known: the same object goes back unchanged.
  if (!lekarId || doctors[lekarId]) return doctors;
  const [code = "", practice, ...more] = lekarId.split("@");
  // The practice is taken from the id when the id has exactly two parts: "A1@P2" gives P2. For
  // "A1" or "A1@P2@x" the first key that starts with "P" stands in.
  const pzs = practice && !more.length ? practice : Object.keys(doctors).find((key) => key.startsWith("P"));
  const doctor: ClaimsDoctor = { code, name: "externy lekar", ...(pzs && { pzs }) };
  // The result is a copy, so the fetched settings stay as they were. The key is put together anew:
  // "A1" with the practice P7 is entered as "A1@P7".
  return { ...doctors, [`${code}@${pzs}`]: doctor };
}

function actionsFor(
  obdobie: string,
  faOpts: InvoiceOptions,
  identity: string | undefined,
): ClaimsViewData["dispatch"] {
  const month = { contextId: "auto", obdobie, ...(identity && { identity }) };
  // Both switches are off here and each action turns on just its own: reset sets reset, finalize
  // sets closeReporting, and zip leaves both off.
  const run = { ...month, closeReporting: false, reset: false, faOpts, serveBundle: true };
  return {
    reset: { action: sagaUzavierkaReset.type, payload: { ...run, reset: true } },
    finalize: { action: sagaUzavierkaFinalize.type, payload: { ...run, closeReporting: true } },
    zip: { action: sagaUzavierkaZip.type, payload: { ...run, lekarId: null } },
    remoteZp: { action: sagaUzavierkaRemoteDialog.type, payload: month },
  };
}

/** False: the user knows why there is nothing to show, or he gets the files instead. */
export async function collectPrintDataForDavka(
  contextId: string,
  refDate: string,
  close: boolean,
  reset: boolean,
  faOpts: InvoiceOptions,
  serveBundle = false,
  debugSessionIds?: readonly string[],
): Promise<ClaimsViewData | false> {
  const month = refDate || dateToMonthId(new Date());
  const identity = selCurrentUser(Store.instance.getState())?.ci;
  Busy.instance.on();
  const stopProgress = startProgress(month);
  try {
    const answer = await fetchMonthContext(
      contextId,
      month,
      close,
      reset,
      faOpts,
      serveBundle,
      debugSessionIds,
      identity,
    );
    // Without a claim in the answer the settings aren't fetched, and config stays undefined, which
    // the next test turns into false.
    const config = answer?.davka ? await fetchConfigPzsUsers() : undefined;
    if (!answer || !config || serveBundle) return false;
    const davka = answer.davka as ClaimsPreview;
    return {
      davka,
      "config-pzs": withDoctor(config["config-pzs"] as Doctors, faOpts.lekarId),
      currentLekarId: identity?.split("@")[0],
      dispatch: actionsFor(davka.monthId, faOpts, identity),
    };
  } finally {
    // Runs on success, on false and when a fetch throws, so neither the timer nor the busy state
    // outlives the call. The error itself still reaches the caller.
    stopProgress();
    Busy.instance.off();
  }
}
