import type { RouteStep } from "../../commands/router.ts";
import { hello } from "../../commands/session.ts";
import { handleErrorFromApi } from "../../features/errors.ts";
import { Store } from "../../features/store-adaptor.ts";
import { cuUpdated, selCurrentUser } from "../../reducers/current-user.ts";
import { apiS } from "../../sagas/apis/endpoint.ts";
import type { PracticeSettings } from "./practice.ts";

let practices: { [code: string]: PracticeSettings } = {};
/** The practices that the user manages, as they were when the page opened. */
export const loadedPractices = (): typeof practices => practices;

/**
 * The settings page opens with what is stored now: since this window's login others may have changed the same. Without
 * it the page would offer old values, so it stays closed.
 */
export const loadSettings: RouteStep = async ({ config }) => {
  const { instance: store } = Store;
  const user = selCurrentUser(store.getState());
  if (config.name !== "config" || !user) return true;
  try {
    const [greeting, read] = await Promise.all([
      hello(user.ci),
      apiS.get<typeof practices>(["accounts", user.id, "settings"]),
    ]);
    if (greeting.user) store.dispatch(cuUpdated({ user: greeting.user }));
    practices = read;
    void handleErrorFromApi("config");
    return true;
  } catch (error) {
    void handleErrorFromApi("config", error);
    return false;
  }
};
