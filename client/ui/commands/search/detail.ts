/** How the data server wants results of a class to be shown, and the dialog with all that is known of one. */
import type { ClassOptions, Rendering } from "../../../../shared/types/search.ts";
import { hotkeyMap } from "../../configs/hotkey-map.ts";
import { Store } from "../../features/store-adaptor.ts";
import { selClassOptions } from "../../reducers/current-user.ts";
import { sagaSearchPopupDetail } from "../../reducers/search.ts";
import type { ResultAction } from "./kind.ts";

/**
 * Looks up the current user's display options for a result class and uses them to decide whether
 * the detail action is offered. Options are read from the store on each call, so a changed state
 * counts at once.
 */
const renderingOf = (classId: string, part: keyof ClassOptions): Rendering => {
  const options = selClassOptions(Store.instance.getState())[classId];
  // An unknown class, a missing part and any other falsy value all end up as false, which lets
  // canHaveDetail compare strictly.
  return options ? options[part] || false : false;
};
export const getPropsOptionsForClass = (classId: string): Rendering => renderingOf(classId, "props");
export const getDetailOptionsForClass = (classId: string): Rendering => renderingOf(classId, "detail");
export const canHaveDetail = (classId: string): boolean => getDetailOptionsForClass(classId) !== false;

export const detail: ResultAction = {
  id: "detail",
  label: "Informácie",
  icon: "find_in_page",
  keyShortcut: hotkeyMap.sbActionEnter,
  callback: (store, focusedIndex, item) => store.dispatch(sagaSearchPopupDetail({ focusedIndex, item })),
  // Without a classId the lookup uses the key "", and detail is offered only if options exist
  // under it.
  available: (_, item) => canHaveDetail(item.classId ?? ""),
};
