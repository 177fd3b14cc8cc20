import { apiS } from "../sagas/apis/endpoint.ts";
import type { PrintDefinition } from "./definition.ts";

/** Leafs through the practice's workbooks. */
export const gridView: PrintDefinition = {
  title: "Prehliadať tabuľkové dáta",
  payloadSlim: { src: "grid-view", api: "hx", mergeDataOnExecFn: () => ({ baseUrl: apiS.baseUrl }) },
};
