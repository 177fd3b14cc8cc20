import { handleErrorFromApi } from "../features/errors.ts";
import { Store } from "../features/store-adaptor.ts";
import { givenUp } from "../libs/key-line.ts";
import { createError, isLostConnection } from "../libs/ui-error.ts";
import { hotkeysEnable } from "../reducers/app.ts";
import { redSearchSaveUi } from "../reducers/search.ts";
import { type RouteParams, router } from "./router.ts";
import { flushEditors } from "./ui-helpers.ts";

/** Leads to a page: what is typed is taken over, and no global key acts until it is shown. Fails when it can't be. */
export async function openPage(route: string, params: RouteParams = {}): Promise<void> {
  const { instance: store } = Store;
  flushEditors();
  store.dispatch(hotkeysEnable(false));
  store.dispatch(redSearchSaveUi({ isOpen: false }));
  let isOnWay = true;
  try {
    const shown = router.navigate(route, params);
    const left = givenUp().then(() => {
      if (isOnWay) router.stay();
    });
    await Promise.race([shown, left]);
  } catch (error) {
    // A page that was never open before comes from the server.
    if (isLostConnection(error)) {
      await handleErrorFromApi("navigation", createError((error as Error).message, { autoremove: 5000 }));
    }
    throw error;
  } finally {
    isOnWay = false;
    store.dispatch(hotkeysEnable(true));
  }
}
