import type { WindowMessages } from "../../../shared/types/plugin.ts";
import { handleErrorFromApi } from "../features/errors.ts";
import { Store } from "../features/store-adaptor.ts";
import { sagaRealtimeMessageSend } from "../reducers/app.ts";
import type { PrintSearchItem } from "./definition.ts";
import { type SavedSettings, savedSettings } from "./saved-settings.ts";

/** Entries that print nothing: plugins of the data server answer them with messages. */
export function askPlugins<Name extends keyof WindowMessages>(
  msg: Name,
  data: { [Member in keyof WindowMessages[Name]]: unknown },
): void {
  Store.instance.dispatch(sagaRealtimeMessageSend({ msg, data } as never));
}

/** The same by the entry's options. What is wrong in them is told, and they open again. */
export const askByOptions =
  <Name extends keyof WindowMessages>(
    msg: Name,
    dataOf: (
      item: PrintSearchItem,
      settings: SavedSettings,
    ) => { [Member in keyof WindowMessages[Name]]: unknown },
  ) =>
  async (item: PrintSearchItem, openSettings?: () => void): Promise<void> => {
    try {
      askPlugins(msg, dataOf(item, await savedSettings(item)));
    } catch (error) {
      await handleErrorFromApi(item.displayName, error);
      openSettings?.();
    }
  };
