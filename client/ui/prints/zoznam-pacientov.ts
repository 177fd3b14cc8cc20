import type { PrintDefinition } from "./definition.ts";

export const zoznamPacientov: PrintDefinition = {
  title: "Zoznam pacientov - tlač/export",
  payloadSlim: { src: "zoznam-pacientov" },
};
