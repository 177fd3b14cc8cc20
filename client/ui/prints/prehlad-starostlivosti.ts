import type { PrintDefinition } from "./definition.ts";

/** What was done and reported in some days, checked by the rules of the claims. */
export const prehladStarostlivosti: PrintDefinition = {
  title: "Prehľad zdravotnej starostlivosti",
  payloadSlim: { src: "prehlad" },
};
