import { gridAccess } from "../commands/open-grid.ts";
import type { PrintDefinition } from "./definition.ts";

/** Leafs through the practice's workbooks. */
export const gridView: PrintDefinition = {
  title: "Prehliadať tabuľkové dáta",
  role: "viewer",
  payloadSlim: { src: "grid-view", api: "hx", maximize: true, mergeDataOnExecFn: gridAccess },
};
