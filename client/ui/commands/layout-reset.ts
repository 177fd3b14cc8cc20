import { Store } from "../features/store-adaptor.ts";
import { changeLayout, sagaSetSpeedDialItems, statusBarMessage } from "../reducers/app.ts";
import type { RouteStep } from "./router.ts";

/** Another page begins with all bars, and without the hints and actions of the last one. */
export const resetLayout: RouteStep = ({ config, previous }) => {
  if (config.name === previous?.name) return true;
  Store.instance.dispatch(changeLayout({ showTopBar: true, showRightPanel: true, showSummary: true }));
  Store.instance.dispatch(statusBarMessage());
  Store.instance.dispatch(sagaSetSpeedDialItems({ items: [] }));
  return true;
};
