/** Starting a visit template from something that stands elsewhere: its page takes it from the templates store. */
import { put } from "typed-redux-saga";
import { uniqueId } from "../../../lib/qzeditors/unique-id.ts";
import { sagaNavigateTo } from "../reducers/app.ts";
import { sagaCreateVzor } from "../reducers/patient.ts";
import templates from "./apis/templates.ts";
import { takeEvery } from "./saga-helpers.ts";

export function* workSagaCreateVzor({ payload: { data } }: { payload: { data: object } }) {
  templates._createItem = data;
  // Another title than the last one's, so that the page notices that it is asked for once more.
  const params = { id: "new", title: uniqueId() };
  const cbDone = (error?: unknown): void => {
    // Whoever stays on his page begins the next one anew.
    if (error) templates._createItem = null;
  };
  yield* put(sagaNavigateTo({ route: "template", params, cbDone }));
}

export default function* templateSagas() {
  yield* takeEvery(sagaCreateVzor, workSagaCreateVzor);
}
