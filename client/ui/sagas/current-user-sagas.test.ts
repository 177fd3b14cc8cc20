/*
 * Runs the sagas for logging out and for saving settings directly through `runSaga`, with `io`
 * passing their actions to the one `ui` that both tests share. Each test checks what the saga
 * returns and what is left in the messages or the store.
 */
import { runSaga } from "redux-saga";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { Workflows } from "../../../test/workflows.ts";
import { NavigationRefused, router } from "../commands/router.ts";
import { Store } from "../features/store-adaptor.ts";
import { redCuSetIdentity, selCurrentIdentity, selCurrentUser } from "../reducers/current-user.ts";
import { workSagaCuLogout, workSagaCuUpdate } from "./current-user-sagas.ts";
import { guarded } from "./saga-helpers.ts";

const ui = new Workflows();
beforeAll(() => ui.start());
afterAll(() => ui.stop());

const io = { dispatch: ui.dispatch as never, getState: () => Store.instance.getState() };

it("who stays with an unfinished template stays logged in, and is told of no fault", async () => {
  // Refused once only; the saga must return before it saves anything or ends the session.
  vi.spyOn(router, "navigate").mockRejectedValueOnce(new NavigationRefused("refused"));
  expect(await runSaga(io, guarded, workSagaCuLogout).toPromise()).toBe(false);
  expect(ui.messages()).toEqual([]);
});

it("an identity that comes with a patient while settings are saved is not taken back by their answer", async () => {
  // This answer holds the user as he was before the switch, with his former identity.
  ui.server.answers.set("GET hello", { user: selCurrentUser(ui.state) });
  let release = () => {};
  ui.server.hold = new Promise((resolve) => {
    release = resolve;
  });
  const saving = runSaga(io, workSagaCuUpdate, { payload: { data: {} } }).toPromise();
  // The save is still held, so the identity changes before the answer with the former one is taken
  // over.
  ui.dispatch(redCuSetIdentity("B@P"));
  release();
  expect(await saving).toBe(true);
  expect(selCurrentIdentity(ui.state)).toBe("B@P");
});
