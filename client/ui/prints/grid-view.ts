import type { PrintDefinition } from "./definition.ts";

/** Leafs through the practice's workbooks. */
export const gridView: PrintDefinition = {
  title: "Prehliadať tabuľkové dáta",
  payloadSlim: { src: "grid-view" },
};
