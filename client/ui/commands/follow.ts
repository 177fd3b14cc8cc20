import { Store } from "../features/store-adaptor.ts";
import { getVmRef, vmRegister } from "../libs/ui-state.ts";
import { type SearchEmit, sagaSearchEmit } from "../reducers/search.ts";

/** Does what the request names with the one row that it finds. The next keys are meant for what that leads to. */
export function searchAndFollow(request: SearchEmit & { follow: string }): void {
  const bar = getVmRef(vmRegister.searchBar);
  if (bar) bar["hold"]?.();
  Store.instance.dispatch(sagaSearchEmit(request));
}
