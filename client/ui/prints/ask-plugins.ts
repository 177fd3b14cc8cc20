import type { WindowMessages } from "../../../shared/types/plugin.ts";
import { Store } from "../features/store-adaptor.ts";
import { sagaRealtimeMessageSend } from "../reducers/app.ts";

/** Entries that print nothing: plugins of the data server answer them with messages. */
export function askPlugins<Name extends keyof WindowMessages>(
  msg: Name,
  data: { [Member in keyof WindowMessages[Name]]: unknown },
): void {
  Store.instance.dispatch(sagaRealtimeMessageSend({ msg, data } as never));
}
