import type { PrintDefinition } from "./definition.ts";

/** Takes document numbers, for papers that are written by hand. */
export const sequenceUpdate: PrintDefinition = {
  id: "sequence",
  title: "Posuň číselný rad",
  payloadSlim: { src: "sequence" },
};
