/** AlphaLAB: requests and results of its patients, in the laboratory's own portal. */
import { installation } from "../../shared/installation.ts";
import type { LaboratoryPortalTask } from "../../shared/types/desktop.ts";
import { openPortal, type Portal, scriptOf } from "../portals/index.ts";

const portal: Portal = {
  name: "alphalab",
  script: scriptOf(import.meta.dirname),
  busy: "Pred novým použitím Alphalab funkcií zatvorte už existujúce okno AlphaLab aplikácie.",
  // Without a template the function leaves that page.
  plan: ({ templateId, list }) => ({
    path: `/ziadanky/nova?templateId=${encodeURIComponent(templateId ?? "")}`,
    call: templateId ? "olvaFill" : list ? "olvaList" : "olvaZoznamSablon",
  }),
};

/** In a record the template 9 may be called "alphalab-9", as the hint of its field says. */
function withNumber({ templateId, ...task }: LaboratoryPortalTask): LaboratoryPortalTask {
  if (!templateId) return task;
  return { ...task, templateId: String(templateId).replace(/^alphalab-/i, "") };
}

export default (task: LaboratoryPortalTask): Promise<void> =>
  openPortal(portal, installation.laboratoryPortals.alphalab, withNumber(task));
