/** Pages that offer data servers hear of those on the network, until somebody has logged in. */
import findHx from "../find-hx/index.ts";
import { log } from "../shell/log.ts";
import { messages } from "../shell/messages.ts";
import type { DesktopWindow } from "../shell/window.ts";

let search: { stop(): void } | undefined;

export function stopSearch(): void {
  search?.stop();
  search = undefined;
}

/** Anew for each page: it knows of none yet. */
export function searchServers(_: object, { name }: DesktopWindow): void {
  stopSearch();
  search = findHx(
    log,
    (online, id, text) => messages.send(name, "hx-discovery", { online, id, text }),
    (_, id) => messages.send(name, "hx-discovery", { online: false, id, text: "" }),
  );
}
