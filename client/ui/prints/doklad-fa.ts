import type { PrintDefinition } from "./definition.ts";

/** The invoice that a record of the kind "accounting-document" holds. */
export const dokladFa: PrintDefinition = {
  title: "Odoslaná faktúra",
  enableProfile: true,
  isDisabled: ({ s }) => {
    if (!s) return "je nutné otvoriť záznam histórie";
    return s.type === "accounting-document" ? false : "záznam musí byť typu doklad";
  },
  payloadSlim: { src: "doklad-fa" },
};
