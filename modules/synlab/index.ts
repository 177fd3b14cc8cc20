/** synlab: requests and results of its patients, in the laboratory's own portal. */
import { installation } from "../../shared/installation.ts";
import type { LaboratoryPortalTask } from "../../shared/types/desktop.ts";
import { openPortal, type Portal, scriptOf } from "../portals/index.ts";

const portal: Portal = {
  name: "synlab",
  script: scriptOf(import.meta.dirname),
  busy: "Pred novým použitím Synlab funkcií zatvorte už existujúce okno Synlab aplikácie.",
  // The first field that is set decides, so a template wins over both lists. Each call is the name
  // of a function that portal.js puts on globalThis, and must be changed there too; the path is
  // the portal page that belongs to it.
  plan({ templateId, listVysledky, listZiadanky }) {
    if (templateId) return { call: "olvaFill", path: "/Zadanka/Create" };
    if (listVysledky) return { call: "olvaList", path: "/Vysledek" };
    if (listZiadanky) return { call: "olvaListZiadanky", path: "/Zadanka?stav=2" };
    return { call: "olvaOnlyOpen", path: "/" };
  },
};

export default (task: LaboratoryPortalTask): Promise<void> =>
  openPortal(portal, installation.laboratoryPortals.synlab, task);
