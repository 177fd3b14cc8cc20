/*
 * Runs the saga helpers against the real root reducer under a fake clock, and checks when workers
 * run and what errors leave in the store. Each test starts a helper through run, dispatches with
 * act and moves time with at; note records what a worker was given. The store, the saga middleware
 * and the list of calls are new or emptied before each test, so no listener or message carries
 * over.
 */
import { applyMiddleware, legacy_createStore } from "redux";
import createSagaMiddleware, { type Saga } from "redux-saga";
import { delay } from "typed-redux-saga";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { createError } from "../features/errors.ts";
import { Store } from "../features/store-adaptor.ts";
import { environment } from "../libs/environment.ts";
import { rootReducer } from "../reducers/index.ts";
import { selMessagesItems } from "../reducers/messages.ts";
import { redStoreChangeSave, selReduxStoreChanges } from "../reducers/redux-store-changes.ts";
import * as helpers from "./saga-helpers.ts";

// Keeps logSaga from putting its marker actions and handleErrorFromSaga from printing the errors
// that are provoked here.
environment.debug = false;

let run: (saga: Saga, ...args: never[]) => void;
const calls: unknown[] = [];
const act = (payload?: unknown, type = "A") => Store.instance.dispatch({ type, payload } as { type: string });
const at = (ms: number) => vi.advanceTimersByTimeAsync(ms);
/**
 * Helpers pass the action at different positions, so the first object among the arguments is taken
 * for it. Without a payload the first argument itself is recorded.
 */
const note = (...args: unknown[]) => {
  const action = args.find((arg) => typeof arg === "object") as { payload?: unknown } | undefined;
  calls.push(action?.payload ?? args[0]);
};
const messages = () => [...selMessagesItems(Store.instance.getState()).values()];

// The clock is faked before any saga starts, so that every delay runs on it. The middleware must
// be applied to a store before it can run a saga.
beforeEach(() => {
  vi.useFakeTimers();
  calls.length = 0;
  const middleware = createSagaMiddleware();
  Store.configure({ store: legacy_createStore(rootReducer as never, applyMiddleware(middleware)) as never });
  run = (saga, ...args) => void middleware.run(saga, ...args);
});
afterEach(() => vi.useRealTimers());

describe("timing of workers", () => {
  it("runs once, with the last action, when a burst is over", async () => {
    const onCancel = vi.fn();
    run(helpers.debounceWorkerLeading as Saga, ...(["A", note, onCancel] as never[]));
    for (const payload of [1, 2, 3]) {
      act(payload);
      await at(100);
    }
    // The last action came at 200 ms and the default delay is 500, so the worker is due at 700.
    // The loop ends at 300: 399 more give 699, and one more reaches it.
    await at(399);
    expect(calls).toEqual([]);
    await at(1);
    expect(calls).toEqual([3]);
    // The second and the third action each cancelled the task before them; the first had none to
    // cancel.
    expect(onCancel).toHaveBeenCalledTimes(2);
  });

  it("runs at once without a delay, and drops the one that waits", async () => {
    // Payload 1 waits 500 ms. Payload 2 gives false, which means no wait, so its worker runs at
    // once after cancelling the first.
    const delayOf = ({ payload }: { payload: number }) => payload === 1 && 500;
    run(helpers.debounceWorkerLeading as Saga, ...(["A", note, null, delayOf] as never[]));
    act(1);
    act(2);
    await at(1000);
    expect(calls).toEqual([2]);
  });

  it("drops what comes while a worker runs", async () => {
    function* slow(action: { payload: number }) {
      calls.push(action.payload);
      yield* delay(2000);
    }
    run(helpers.takeLeading as Saga, ...(["A", slow] as never[]));
    // The delay of 10 is long over when 20 arrives at 500 ms, but the worker runs until 2000, and
    // the throttle waits for both.
    run(helpers.debounceWorkerTrailing as Saga, ...(["B", slow, 10] as never[]));
    for (const payload of [1, 2]) {
      act(payload);
      act(payload * 10, "B");
      await at(500);
    }
    await at(2000);
    act(3);
    act(30, "B");
    // No time passes after the last two actions: an idle listener starts its worker within the
    // dispatch.
    expect(calls).toEqual([1, 10, 3, 30]);
  });

  it("knows when a row of actions ends", async () => {
    const onEnd = vi.fn();
    run(helpers.takeStreak as Saga, ...(["A", note, onEnd, 300] as never[]));
    for (const payload of [1, 2, 3]) {
      act(payload);
      await at(200);
    }
    // The actions come at 0, 200 and 400 ms, and each restarts the wait of 300. At 600 the row is
    // still open; it ends at 700.
    expect(onEnd).not.toHaveBeenCalled();
    await at(100);
    expect(calls).toEqual([1, 2, 3]);
    expect(onEnd).toHaveBeenCalledTimes(1);
  });

  it("handles serial actions in their order, each after the one before", async () => {
    function* slow({ payload }: { payload: number }) {
      calls.push(`${payload} begins`);
      yield* delay(100);
      calls.push(`${payload} ends`);
      // The failure is caught by guarded, so the queue moves on to the second action, which was
      // buffered meanwhile.
      if (payload === 1) throw new Error("the next ones come all the same");
    }
    run(helpers.takeSerialSagas as Saga, ...([null, slow] as never[]));
    act(1, "SER_X");
    act(2, "SER_Y");
    await at(1000);
    expect(calls).toEqual(["1 begins", "1 ends", "2 begins", "2 ends"]);
  });

  it("goes on listening after a worker failed, and says what failed", async () => {
    const fail = vi.fn(() => {
      throw new Error("broken <b>");
    });
    run(helpers.takeEvery as Saga, ...(["A", fail] as never[]));
    act();
    await at(0);
    act();
    await at(0);
    expect(fail).toHaveBeenCalledTimes(2);
    // Both failures are reported under the worker's name as key, so they share one message. Its
    // text is escaped.
    expect(messages().map(({ text }) => text)).toEqual(["broken &lt;b&gt;"]);
  });
});

describe("errors", () => {
  const handle = async (key: string, error?: unknown) => {
    run(helpers.handleErrorFromSaga as Saga, ...([key, error] as never[]));
    // Moves no time, but lets pending promises settle, such as the reading of a response body.
    await at(0);
  };

  it("shows one message for a key, and takes it back after a success", async () => {
    await handle("session_p1|h7", createError("first"));
    await handle("session_p1|h7", createError("second"));
    expect(messages()).toMatchObject([
      { id: "session_p1|h7", patient: "p1", session: "h7", text: "second", severity: 10 },
    ]);
    // The key names a session with both ids, so the message gets an action that opens it.
    expect(messages()[0]?.action).toBeTypeOf("function");
    await handle("session_p1|h7");
    expect(messages()).toEqual([]);
    await handle("uzavierka", createError("scope"));
    expect(messages()[0]?.id).toBe("uzavierka_");
  });

  it("names the fields that the server refused, without markup of theirs", async () => {
    // One known field and code, which are replaced by their Slovak texts, and one unknown pair,
    // which is shown as it came but escaped. As there are codes, the message "invalid" does not
    // appear.
    const codes = { time: ["presence"], "<i>": ["<u>"] };
    const body = JSON.stringify({ error: { message: "invalid", details: { context: "hr", codes } } });
    await handle("session_p1|h7", new Response(body, { status: 422 }));
    expect(messages()[0]?.text).toBe(
      '<span class="reference">Dátum</span> je povinný údaj. <span class="reference">&lt;i&gt;</span> &lt;u&gt;',
    );
  });

  it("lets the server take a change off the queue", async () => {
    // Queued under the same key as the error below, since the change to dismiss is found by that
    // key.
    Store.instance.dispatch(redStoreChangeSave({ id: "session_p1|h7" }));
    // The part of the name after the arrow is the directive. It removes the queued change, while
    // the error is still shown to the user.
    const error = { message: "closed", name: "hr-already-closed=>dismiss-store-change" };
    await handle("session_p1|h7", new Response(JSON.stringify({ error }), { status: 409 }));
    expect(selReduxStoreChanges(Store.instance.getState()).size).toBe(0);
    expect(messages()[0]?.text).toBe("closed");
  });
});
