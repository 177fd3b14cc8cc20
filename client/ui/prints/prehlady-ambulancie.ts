import type { PrintDefinition } from "./definition.ts";

/** Has the server make the practice's workbooks. */
export const prehladyAmbulancie: PrintDefinition = {
  title: "Sumárne prehľady ambulancie (.xlsx)",
  payloadSlim: { src: "prehlady-ambulancie" },
};
