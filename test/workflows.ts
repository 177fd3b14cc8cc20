/*
 * Runs the interface's reducers and sagas in a real Redux store and lets a test drive them by
 * dispatching actions. Requests go to a fake server, whose collections and answers the test fills.
 * What comes back shows in the state, in the recorded actions and on the server. `start` has to
 * come first, as the other helpers read the store that it configures, and `stop` takes down the
 * sagas, models, globals and server. Between the two, a test dispatches, awaits `ready` or
 * `until`, then looks at the outcome.
 */
import { applyMiddleware, legacy_createStore } from "redux";
import createSagaMiddleware from "redux-saga";
import { expect, vi } from "vitest";
import { Store } from "../client/ui/features/store-adaptor.ts";
import {
  destroyModel,
  patientDataModel,
  sessionDataModel,
  sessionReportingDataModel,
  useContentConverter,
} from "../client/ui/models/index.ts";
import { selBusy } from "../client/ui/reducers/app.ts";
import { cuLoaded, type UserPrefs } from "../client/ui/reducers/current-user.ts";
import { type RootState, rootReducer } from "../client/ui/reducers/index.ts";
import { selMessagesItems } from "../client/ui/reducers/messages.ts";
import { selSession } from "../client/ui/reducers/patient.ts";
import { selReduxStoreChanges } from "../client/ui/reducers/redux-store-changes.ts";
import { configureEndpoint } from "../client/ui/sagas/apis/endpoint.ts";
import patientSagas from "../client/ui/sagas/patient-sagas.ts";
import storeChangesSaga from "../client/ui/sagas/saving/store-changes-saga.ts";
import type { Hr } from "../shared/types/record.ts";
import { FakeDataServer } from "./fake-data-server.ts";

export const textSection = (id: number, value: string) => ({
  id,
  order: id,
  props: { type: "t" },
  value: { t: { value } },
});

/** The user interface's work on patients, without a page, against a data server in memory. */
export class Workflows {
  readonly server = new FakeDataServer();
  /**
   * Grows for the whole life of the object, in order of dispatch; `sent` filters it by type.
   */
  readonly actions: { type: string; payload?: unknown }[] = [];
  private tasks: { cancel(): void }[] = [];

  async start(prefs: UserPrefs = {}): Promise<this> {
    const { server } = this;
    server.answers.set("GET patients/checkKapitovany", { identity: null });
    server.answers.set("GET patientInfos/byCode", {});
    configureEndpoint({ server: await server.start(), token: "t", identity: "A@P", spark: "w1" });
    const middleware = createSagaMiddleware();
    // Stands before the saga middleware, so an action is recorded before reducers and sagas see
    // it. What sagas put passes through the whole chain too and is recorded as well.
    const remember = () => (next: (action: never) => unknown) => (action: unknown) => {
      this.actions.push(action as never);
      return next(action as never);
    };
    const root = legacy_createStore(rootReducer as never, applyMiddleware(remember as never, middleware));
    Store.configure({ store: root as never });
    // Sagas can run only once their middleware is part of a store, and they must listen before the
    // user is dispatched below.
    this.tasks = [storeChangesSaga, patientSagas].map((saga) => middleware.run(saga));
    vi.stubGlobal("localStorage", { getItem: () => null, setItem: () => {} });
    // Any content becomes a single text section with id 1.
    useContentConverter((content) => ({ t: [textSection(1, content)] }) as never);
    const identity = { roles: [], info: { name: "Ambulancia" } };
    const identities = { "A@P": identity, "B@P": identity };
    this.dispatch(cuLoaded({ user: { id: "a", userName: "doktor", identities, prefs, ci: "A@P" } }));
    return this;
  }

  async stop(): Promise<void> {
    // Sagas end first, while the models and the server they may use still exist.
    for (const task of this.tasks) task.cancel();
    for (const model of [patientDataModel, sessionDataModel, sessionReportingDataModel]) destroyModel(model);
    vi.unstubAllGlobals();
    await this.server.stop();
  }

  get state(): RootState {
    return Store.instance.getState();
  }
  readonly dispatch = (action: { type: string; payload?: unknown }): void => {
    Store.instance.dispatch(action);
  };
  readonly sent = (type: string) => this.actions.filter((action) => action.type === type);
  /** Reference keys that wait for their post. */
  readonly queue = () => [...selReduxStoreChanges(this.state).keys()];
  readonly messages = () => [...selMessagesItems(this.state).values()].map(({ text }) => text);

  /**
   * A failed `expect` throws, which makes `waitFor` try again every 10 ms; after 30 seconds the
   * promise rejects.
   */
  readonly until = (check: () => boolean) =>
    vi.waitFor(() => expect(check()).toBe(true), { timeout: 30_000, interval: 10 });
  readonly isReady = () => selBusy(this.state).active === 0;
  /** A run begins a moment after it was asked for. */
  readonly ready = async () => {
    // Without this turn of the event loop, `isReady` could find zero active runs before the new
    // one has begun, and the wait would end too early.
    await new Promise((resolve) => setTimeout(resolve));
    await this.until(this.isReady);
  };

  /** On the server. */
  store(id: string, records: Hr[] = []): void {
    // Patients add up from call to call, while the records of an id are replaced: `store("p1")`
    // adds code "code-p1" and last name "P1", with an empty record list.
    const patients = this.server.collections.get("patients") ?? [];
    this.server.collections.set("patients", [
      ...patients,
      { id, code: `code-${id}`, lastName: id.toUpperCase() },
    ]);
    this.server.collections.set(`patients/${id}/hrs`, records as never);
  }

  /** As the record editor does. */
  bindSession(patientId: string, key: string): void {
    // Takes the record from the state, not from the server, so it has to be loaded there first.
    sessionDataModel.pullFromStore(selSession(this.state, patientId, key) as Hr, patientId, key);
  }
}
