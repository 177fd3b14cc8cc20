/** Records of examinations in the national e-health system. */
import { hrStates } from "../../../shared/cs.ts";
import { environment } from "../libs/environment.ts";
import { needsRecord, noRecord } from "./availability.ts";
import type { PrintDefinition } from "./definition.ts";

const notInstalled = "eZdravie install ID nie je známy";

export const hladajVysetrenia: PrintDefinition = {
  title: "eVyšetrenie - vyhľadanie záznamov vyšetrenia",
  isDisabled: needsRecord,
};

export const opisVysetrenia: PrintDefinition = {
  title: "eVyšetrenie - opis môjho záznamu",
  isDisabled: ({ u, s }) => {
    if (!s) return noRecord;
    if (s.state !== hrStates.closed) return "vybraný dekurz nie je uzavretý";
    return u?.ispzsInstallId ? false : notInstalled;
  },
};

export const xmlVysetrenia: PrintDefinition = {
  title: "eVyšetrenie - view XML",
  isDisabled: ({ u, s }) => {
    if (!environment.debug) return "available only in debug mode";
    if (!s) return noRecord;
    return u?.ispzsInstallId ? false : notInstalled;
  },
};
