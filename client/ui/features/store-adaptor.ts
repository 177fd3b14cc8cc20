/*
 * Holds the Redux store behind one shared adaptor, through which code reads state, dispatches
 * actions and runs sagas. `configure` has to come first: it replaces `Store.instance`, hands over
 * the store and turns completed navigations into actions. Before a store is provided, reading,
 * dispatching and subscribing throw. The sagas wait until `run` is called.
 */
import type { Action, Store as ReduxStore } from "redux";
import type { Saga, SagaMiddleware } from "redux-saga";
import { APP_NAVIGATION_SUCCESS, type CurrentRoute } from "../reducers/app.ts";
import type { RootState } from "../reducers/index.ts";

type Listener = () => void;
type UiStore = ReduxStore<RootState, Action<string>>;

export interface StoreOptions {
  store: UiStore;
  sagaMiddleware?: SagaMiddleware;
  sagas?: Saga;
  /** Calls its listener after each completed navigation. */
  router?: { onNavigated(listener: (route: CurrentRoute) => void): void };
}

/** The one way to the store of the user interface, for pages, workflows and REST clients alike. */
export class Store {
  static instance: Store;

  private store: UiStore | undefined;
  private listeners = new WeakMap<Listener, () => void>();
  private sagaMiddleware: SagaMiddleware | undefined;
  private sagas: Saga | undefined;

  static configure({ store, sagaMiddleware, sagas, router }: StoreOptions): Store {
    const adaptor = new Store();
    Store.instance = adaptor;
    adaptor.provideStore(store);
    adaptor.sagaMiddleware = sagaMiddleware;
    adaptor.sagas = sagas;
    router?.onNavigated(({ title, route, name }) => {
      adaptor.dispatch(APP_NAVIGATION_SUCCESS({ title, route, name }));
    });
    return adaptor;
  }

  provideStore(store: UiStore): void {
    this.store = store;
    // Forgets the earlier listeners, which belong to the former store; only the function that
    // `subscribe` returned can still end them.
    this.listeners = new WeakMap();
  }

  private get current(): UiStore {
    if (!this.store) throw new Error("Store: configure() has not run yet");
    return this.store;
  }

  dispatch<A extends Action<string>>(action: A): A {
    return this.current.dispatch(action);
  }

  getState(): RootState {
    return this.current.getState();
  }

  subscribe(listener: Listener): () => void {
    const unsubscribe = this.current.subscribe(listener);
    this.listeners.set(listener, unsubscribe);
    return unsubscribe;
  }

  /**
   * Needs the same function object that was subscribed; an unknown one is ignored.
   */
  unsubscribe(listener: Listener): void {
    const unsubscribe = this.listeners.get(listener);
    this.listeners.delete(listener);
    unsubscribe?.();
  }

  /** Starts the background workflows, once, after login. */
  run(sagas?: Saga): void {
    if (sagas) this.sagas = sagas;
    if (this.sagaMiddleware && this.sagas) this.sagaMiddleware.run(this.sagas);
  }

  /** Runs one workflow, for somebody outside who waits for its end. */
  async perform<Args extends unknown[]>(
    workflow: (...args: Args) => Generator,
    ...args: Args
  ): Promise<unknown> {
    if (!this.sagaMiddleware) throw new Error("Store: there are no workflows");
    // The promise settles with the workflow: it gives its return value, or rejects with its error.
    return this.sagaMiddleware.run(workflow as Saga, ...args).toPromise();
  }
}
