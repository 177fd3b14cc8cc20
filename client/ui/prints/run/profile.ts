import type { PrinterProfile } from "../../../../shared/types/print.ts";
import type { PrinterProfileData } from "../../configs/printer-profiles.ts";

type Offset = string | number | null | undefined;
const isSet = (value: Offset): boolean => value !== undefined && value !== null && value !== "";

/** Saved along with a print's other settings by somebody who did not want any. */
const isEmpty = ({ profileId, printerId, x, y }: PrinterProfileData): boolean =>
  !profileId && !printerId && !isSet(x) && !isSet(y);

/** Without any offset the page keeps its own margins; one alone leaves the other side at the paper's edge. */
function withOffsets({ x, y, ...profile }: PrinterProfileData): PrinterProfile {
  return isSet(x) || isSet(y) ? { ...profile, x: Number(x) || 0, y: Number(y) || 0 } : profile;
}

/**
 * Printer and offsets of a print: its own, where they name a stored profile that one. Without its own, the profile that
 * is active for all prints, when it is stored for this one.
 */
export function resolvePrinterProfile(
  own: PrinterProfileData | null | undefined,
  stored: { readonly [profileId: string]: PrinterProfileData } | undefined,
  activeId: string | null,
): PrinterProfile | false {
  const profile = own && !isEmpty(own) ? own : undefined;
  const id = profile ? profile.profileId : activeId;
  const named = id && stored && Object.hasOwn(stored, id) ? stored[id] : undefined;
  const found = named ?? profile;
  return found ? withOffsets(found) : false;
}
