import type { PrintDefinition } from "./definition.ts";

/** The visits of up to a week, day by day. */
export const ambulantnaKniha: PrintDefinition = {
  title: "Ambulantná kniha - tlač/export",
  payloadSlim: { src: "ambulantna-kniha" },
};
