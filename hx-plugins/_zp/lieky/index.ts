/** What an insurer says to a drug or an aid while it is being prescribed, and which prescriptions he has. */
import type { PluginHandler } from "../../../server/hxplugins/types.ts";
import type { ServiceKey, ZpWs } from "../zp-ws.ts";
import { checkAid } from "./aid.ts";
import { DrugChecks } from "./drug.ts";
import { listPrescriptions } from "./prescription-list.ts";

/** `interactions`: where an insurer offers the check of interactions. */
export const lieky =
  ({ interactions = "lieky" }: { interactions?: ServiceKey } = {}) =>
  (ws: ZpWs): PluginHandler => {
    const drugs = new DrugChecks(ws, interactions);
    return (msg, data, response) => {
      if (response.isLeftOver) return false;
      if (!ws.isEnabled(data)) {
        response.end();
        return true;
      }
      if (msg === "UI_LIEKY_LIST") return listPrescriptions(ws, data, response);
      if (!data["section"]) return false;
      return data["section"].props?.type === "pp"
        ? checkAid(ws, data, response)
        : drugs.check(data, response);
    };
  };
