import { desktop } from "../libs/environment.ts";
import { serverAddress } from "../sagas/apis/endpoint.ts";
import { qzDispatchUiMessage } from "./ui-helpers.ts";

export const bundlePathKey = "defaultPathUzavierka";

const taken = new Set<string>();

/**
 * The files of a closing: the desktop puts them into their folders and prints the invoices, a browser downloads them.
 * Their address comes with the server's answer and by a message of its own; each address serves one download.
 */
export function processBundle(named: string): void {
  const url = serverAddress(named);
  if (taken.has(url)) return;
  taken.add(url);
  const host = desktop();
  if (host) {
    host.send("ui-process-bundle", { url, defaultPath: localStorage.getItem(bundlePathKey) });
    return;
  }
  const link = document.createElement("a");
  link.href = url;
  link.download = "";
  link.click();
  qzDispatchUiMessage({
    id: "uzavierka-faktury",
    text: 'Prehliadač nevytvorí faktúry na papier. Spustite Olvu v jej vlastnom okne a v "Uzatvorenie mesiaca" stlačte "Uložiť všetko".',
  });
}
