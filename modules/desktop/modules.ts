/** The modules that hear their channels by themselves. */
import adc from "../adc/index.ts";
import dataSafenet from "../data-safenet/index.ts";
import devices from "../devices/index.ts";
import documents from "../documents/index.ts";
import gridView from "../grid-view/index.ts";
import { log } from "../shell/log.ts";

const modules = {
  adc,
  "data-safenet": () => dataSafenet(),
  devices: () => devices(),
  documents,
  "grid-view": gridView,
};

/** One that fails leaves the others as they are. */
export function startModules(): void {
  for (const [name, start] of Object.entries(modules)) {
    try {
      start();
    } catch (error) {
      log.error("%s: %s", name, error);
    }
  }
}
