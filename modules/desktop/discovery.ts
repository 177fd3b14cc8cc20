/** Pages that offer data servers hear of those on the network, until somebody has logged in. */
import { networkInterfaces } from "node:os";
import findHx from "../find-hx/index.ts";
import { log } from "../shell/log.ts";
import { messages } from "../shell/messages.ts";
import type { DesktopWindow } from "../shell/window.ts";

let search: { stop(): void } | undefined;

export function stopSearch(): void {
  search?.stop();
  search = undefined;
}

/** This computer has several addresses: by any of them its server is the same. */
function placeOf(address: string): string {
  const { hostname, port } = new URL(address);
  const own = Object.values(networkInterfaces()).flatMap((all = []) => all.map((one) => one.address));
  return `${hostname === "localhost" || own.includes(hostname) ? "" : hostname}:${port}`;
}

/** Anew for each page: it knows of none yet but its own. */
export function searchServers(window: DesktopWindow): void {
  stopSearch();
  const tell = (online: boolean, id: string, text: string): void => {
    if (placeOf(id) !== placeOf(window.url)) messages.send(window.name, "hx-discovery", { online, id, text });
  };
  search = findHx(
    log,
    (online, id, text) => tell(online, id, text),
    (_, id) => tell(false, id, ""),
  );
}
