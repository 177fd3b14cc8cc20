/** How the data server wants results of a class to be shown, and the dialog with all that is known of one. */
import { hotkeyMap } from "../../configs/hotkey-map.ts";
import { Store } from "../../features/store-adaptor.ts";
import { selClassOptions } from "../../reducers/current-user.ts";
import { sagaSearchPopupDetail } from "../../reducers/search.ts";
import type { ResultAction } from "./kind.ts";

const renderingOf = (classId: string, part: "props" | "detail"): unknown => {
  const options = selClassOptions(Store.instance.getState())[classId] as { [part: string]: unknown } | false;
  return options ? options[part] || false : false;
};
export const getPropsOptionsForClass = (classId: string): unknown => renderingOf(classId, "props");
export const getDetailOptionsForClass = (classId: string): unknown => renderingOf(classId, "detail");
export const canHaveDetail = (classId: string): boolean => getDetailOptionsForClass(classId) !== false;

export const detail: ResultAction = {
  id: "detail",
  label: "Informácie",
  icon: "find_in_page",
  keyShortcut: hotkeyMap.sbActionEnter,
  callback: (store, focusedIndex, item) => store.dispatch(sagaSearchPopupDetail({ focusedIndex, item })),
  available: (_, item) => canHaveDetail(item.classId ?? ""),
};
