/** The laboratories' portals, which the desktop opens and fills in. */
import { installation } from "../../../shared/installation.ts";
import type { PrintData } from "../../../shared/types/print.ts";
import { desktop } from "../libs/environment.ts";
import { hasSection, noRecord } from "./availability.ts";
import type { PrintDefinition } from "./definition.ts";

type Portal = "alphalab" | "synlab";
const names: { readonly [portal in Portal]: string } = { alphalab: "AlphaLAB", synlab: "synlab" };

function isClosed(portal: Portal, { u }: PrintData): string | boolean {
  if (!desktop() || !installation.laboratoryPortals[portal]) return true;
  const login = u?.identity?.config?.[portal] as { enable?: unknown } | undefined;
  return login?.enable ? false : `${names[portal]} nie je aktivovaný`;
}

const ofPatient = (portal: Portal, what: string): PrintDefinition => ({
  title: `${installation.laboratoryPortals[portal]} - ${what}`,
  isDisabled: (data) => isClosed(portal, data) || (data.p ? false : "je nutné otvoriť pacienta"),
});

const newRequest = (portal: Portal): PrintDefinition => ({
  title: `${installation.laboratoryPortals[portal]} - Žiadanka`,
  isDisabled: (data) => {
    const reason = isClosed(portal, data);
    if (reason) return reason;
    if (!data.s) return noRecord;
    return hasSection(data.s, "z-lab")
      ? false
      : "dekurz neobsahuje sekciu Žiadanka o laboratórne vyšetrenie:";
  },
});

export const laboratories: readonly PrintDefinition[] = [
  ofPatient("alphalab", "Pôvodné výsledky/žiadanky pacienta"),
  newRequest("alphalab"),
  ofPatient("synlab", "Pôvodné výsledky pacienta"),
  ofPatient("synlab", "Pôvodné žiadanky pacienta"),
  newRequest("synlab"),
];
