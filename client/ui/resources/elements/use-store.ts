import { type ComputedRef, computed, type ShallowRef, shallowRef } from "vue";
import { Store } from "../../features/store-adaptor.ts";
import type { RootState } from "../../reducers/index.ts";

let root: { store: Store; state: ShallowRef<RootState> } | undefined;

function rootState(): RootState {
  const store = Store.instance;
  if (root?.store !== store) {
    const state = shallowRef(store.getState());
    store.subscribe(() => {
      state.value = store.getState();
    });
    root = { store, state };
  }
  return root.state.value;
}

/**
 * What a selector reads, for templates: a component draws itself anew when that value changes, and not at every
 * action.
 */
export const useSelector = <T>(select: (state: RootState) => T): ComputedRef<T> =>
  computed(() => select(rootState()));

export const dispatch = (action: { type: string }): void => {
  Store.instance.dispatch(action);
};
