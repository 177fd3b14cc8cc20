import { needsRecord } from "./availability.ts";
import type { PrintDefinition } from "./definition.ts";

/** Onto the patient's paper card, each time below what stands there. */
export const zaznamVysetrenia: PrintDefinition = {
  id: "zaznam-vysetrenia",
  title: "Skrátené vyšetrenie do karty",
  isDisabled: needsRecord,
  payloadSlim: { src: "zaznam-vysetrenia" },
};
