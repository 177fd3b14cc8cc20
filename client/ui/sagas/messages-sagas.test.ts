/*
 * Checks the timed removal of messages against the real reducer and saga middleware, with fake
 * timers in place of waiting. All messages share one id, so each new one replaces the one before
 * and must also put an end to its timer.
 */
import { applyMiddleware, legacy_createStore } from "redux";
import createSagaMiddleware from "redux-saga";
import { afterEach, expect, it, vi } from "vitest";
import { Store } from "../features/store-adaptor.ts";
import { rootReducer } from "../reducers/index.ts";
import { redAddUiMessage, selMessagesItems } from "../reducers/messages.ts";
import messagesSagas from "./messages-sagas.ts";

// Runs after a failed test too, so fake time can't leak out.
afterEach(() => vi.useRealTimers());

it("lets a message go after its time, but not the one that took its place", async () => {
  vi.useFakeTimers();
  const middleware = createSagaMiddleware();
  Store.configure({ store: legacy_createStore(rootReducer as never, applyMiddleware(middleware)) as never });
  middleware.run(messagesSagas);
  const add = (text: string, autoremove?: number) =>
    Store.instance.dispatch(
      redAddUiMessage({ id: "patient_1", text, ...(autoremove ? { autoremove } : {}) }),
    );
  const texts = () => [...selMessagesItems(Store.instance.getState()).values()].map(({ text }) => text);

  add("Nepodarilo sa načítať pacienta.", 5000);
  await vi.advanceTimersByTimeAsync(4000);
  add("Chyba pri ukladaní pacienta.");
  // The first message's timer had one second left; a minute is ample to show that it was
  // cancelled.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(texts()).toEqual(["Chyba pri ukladaní pacienta."]);
  // A replacement with a time of its own starts a new timer, counted from its own arrival.
  add("Hotovo.", 3000);
  await vi.advanceTimersByTimeAsync(3000);
  expect(texts()).toEqual([]);
});
