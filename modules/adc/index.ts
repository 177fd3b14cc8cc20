/** The portal of drugs: it opens in one window of its own, and what is picked there is searched in our code lists. */
import { readFileSync } from "node:fs";
import { join } from "node:path";
import { domainOf, installation } from "../../shared/installation.ts";
import { log } from "../shell/log.ts";
import { messages } from "../shell/messages.ts";
import { templates, windows } from "../shell/windows.ts";

const name = "adc";
const script = readFileSync(join(import.meta.dirname, "portal.js"), "utf8");

/** A host that merely ends with the same letters may be anybody's. */
export function isOfPortal(address: string): boolean {
  const domain = domainOf(installation.drugPortalUrl).replace(/^www\./, "");
  const host = URL.canParse(address) ? new URL(address).hostname : "";
  return domain !== "" && (host === domain || host.endsWith(`.${domain}`));
}

export default function adc(): void {
  /** The next page is the first one after an opening. */
  let isNew = false;
  let last: Promise<unknown> = Promise.resolve();

  async function show(url: string): Promise<void> {
    isNew = true;
    const window = windows.find(name);
    if (window) {
      await window.focus();
      await window.show({ url });
    } else
      await windows.open(name, {
        ...templates.externalWeb,
        url,
        script,
        portal: { channels: ["adc-ready", "adc-product"], staysOnHost: true },
      });
  }

  windows.onOpen((url) => {
    if (!isOfPortal(url)) return false;
    // A second request finds the window of the first.
    last = last.then(() => show(url)).catch((error) => log.error("adc: %s", error));
    return true;
  });
  messages.answer("adc-ready", () => {
    const isFirst = isNew;
    isNew = false;
    return isFirst;
  });
  messages.on("adc-product", async (product, from) => {
    if (!product) return;
    const scope = product.type === "liek" ? "@liek" : "@pomocka @potravina";
    const query = `${scope} ${product.id}`;
    messages.send("main", "e2ui", { type: "dispatch-search-item", payload: { query } });
    await from.close();
    await windows.find("main")?.focus();
  });
}
