import { uiToggleSpeeddial, uiToggleSpeeddialTagFilter } from "../../../commands/ui-helpers.ts";
import { hotkeyMap } from "../../../configs/hotkey-map.ts";
import {
  globalSpeedDialPath,
  type SpeedDialData,
  type SpeedDialItem,
  type SpeedDialPath,
  searchbarSpeedDialPath,
} from "../../../reducers/app.ts";

export type SpeedDialKey = "app" | "search";
/** Rarely used actions stay hidden until they are asked for. */
export const specialTag = "special";

export const pathOf = (storeKey: SpeedDialKey): SpeedDialPath =>
  storeKey === "search" ? searchbarSpeedDialPath : globalSpeedDialPath;

const isOffered = ({ isAvailable }: SpeedDialItem): boolean => !isAvailable || isAvailable();

/** The first one is the page's main action. */
export const shownItems = ({ items, tagFilter }: SpeedDialData): SpeedDialItem[] =>
  items.filter((item) => isOffered(item) && (!item.tags || (tagFilter && item.tags.includes(tagFilter))));

/** Leads to the hidden ones, when there are any. */
export function moreItem({ items, tagFilter }: SpeedDialData): SpeedDialItem | undefined {
  if (tagFilter === specialTag || !items.some(({ tags }) => tags?.includes(specialTag))) return undefined;
  return {
    label: "viac akcií ...",
    keyShortcut: hotkeyMap.toggleSpeedialFlag,
    action: (event) => {
      const show = (): void => uiToggleSpeeddialTagFilter("app", specialTag);
      // The list hears the press; the click that follows closes whatever is open by then.
      const showAgain = (): void => {
        uiToggleSpeeddial("app", true);
        show();
      };
      if (event instanceof MouseEvent)
        addEventListener("mouseup", () => setTimeout(showAgain), { once: true });
      else show();
      return false;
    },
  };
}
