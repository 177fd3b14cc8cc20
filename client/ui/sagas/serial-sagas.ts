/** Alterations of records go to the server strictly one after another. */
import { call } from "typed-redux-saga";
import { buildRefKey } from "../libs/ref-key.ts";
import { serHrAlterOnHx } from "../reducers/patient.ts";
import { hasErr } from "./apis/api-helpers.ts";
import { hxAlterHr } from "./apis/hx-patient.ts";
import { handleErrorFromSaga, takeSerialSagas, type UiAction } from "./saga-helpers.ts";

/**
 * The match does the narrowing: only past it does the payload have the type that holds
 * `bulkPayload`. Other actions end with a warning and reach no server.
 */
function* workSerial(action: UiAction) {
  if (!serHrAlterOnHx.match(action)) {
    console.warn("unknown serial action", action);
    return;
  }
  // A refusal comes back as `answer.err` and is reported.
  const answer = yield* call(hxAlterHr, action.payload.bulkPayload);
  if (hasErr(answer)) yield* call(handleErrorFromSaga, buildRefKey("hr-alter"), answer.err);
}

export default function* serialSagas() {
  yield* takeSerialSagas(null, workSerial);
}
