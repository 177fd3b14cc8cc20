/** Every channel on which pages speak to the host, and who hears it. Payloads: `shared/types/desktop.ts`. */
import type { HostMessages } from "../../shared/types/desktop.ts";
import type { MainWindow } from "../../shared/types/print.ts";
import processBundle from "../processor/index.ts";
import { messages } from "../shell/messages.ts";
import type { DesktopWindow } from "../shell/window.ts";

/** Their modules register them by themselves (`messages.on`). */
type OfModules =
  | "data-safenet"
  | "devices-get-data"
  | "documents-refresh"
  | "documents-upload"
  | "documents-open-folder"
  | "support-open-dlg";

type Hearers = {
  [Channel in Exclude<keyof HostMessages, OfModules | keyof MainWindow>]?: (
    payload: HostMessages[Channel],
    from: DesktopWindow,
  ) => unknown;
};

const hearers: Hearers = {
  "ui-process-bundle": ({ url, defaultPath }) =>
    processBundle(url, defaultPath, (_error, folder) =>
      messages.send("main", "e2ui", {
        type: "save-path-ui-process-bundle",
        payload: { defaultPath: folder },
      }),
    ),
};

export function connectChannels(): void {
  for (const [channel, hear] of Object.entries(hearers))
    messages.on(channel as keyof HostMessages, hear as never);
}
