import type { PrintDefinition } from "./definition.ts";

/** The monthly closing: looked through, mended, closed. */
export const uzavierka: PrintDefinition = {
  title: "Uzatvorenie mesiaca",
  payloadSlim: { src: "davka" },
};
