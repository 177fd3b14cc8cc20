import { sectionsToJSON } from "../../../lib/qzeditors/data/index.ts";
import { FieldHtml, FieldN } from "../../../lib/qzeditors/fields/index.ts";
import { Section } from "../../../lib/qzeditors/sections/index.ts";
import { escapeHtml, textToValue } from "../../../shared/html-text.ts";
import type { DekurzJSON } from "../../../shared/types/record.ts";

/** Settings of one print for one printer; the profile's name makes them available to all workstations. */
export interface PrinterProfileData {
  printId?: string;
  profileId?: string | null;
  printerId?: string | null;
  /** Millimetres to the right and down. */
  x?: number | null;
  y?: number | null;
  _delete?: boolean | number;
}

/** One section for each changed profile, as the account settings take them. */
export const printerProfilesSections = (
  _identityCode: string,
  changes: readonly PrinterProfileData[],
  printId: string,
): Section[] =>
  changes.map(
    (change) =>
      new Section("printer-profile", `Profil tlačiarní pre "${escapeHtml(change.printId ?? printId)}"`, "", [
        new FieldHtml("printId", "názov tlače").setDefault(textToValue(change.printId ?? printId)),
        new FieldHtml("profileId", "profil").setDefault(textToValue(change.profileId ?? "")),
        new FieldHtml("printerId", "názov tlačiarne").setDefault(textToValue(change.printerId ?? "")),
        new FieldN("x", "mm doprava").decimals(2).setDefault(change.x ?? null),
        new FieldN("y", "mm dole").decimals(2).setDefault(change.y ?? null),
        new FieldN("_delete").setDefault(change._delete ? 1 : 0),
      ]),
  );

/** The sections below the heading of an identity, so that the server stores them into that identity's file. */
export function gWrapedIdentitySectionToJson(identityCode: string, sections: readonly Section[]): DekurzJSON {
  const group = new Section(`g-${identityCode}`, `Identita ${identityCode}`).makeGroupable();
  const content: DekurzJSON = {};
  for (const [order, section] of [group, ...sections].entries()) {
    // Several sections may be of one kind, each with values of its own.
    const entry = sectionsToJSON([section], [[section.code, order + 1]])[section.code]?.[0];
    if (!entry) continue;
    if (order > 0) entry.props.parent = 1;
    content[section.code] = [...(content[section.code] ?? []), { ...entry, order }];
  }
  return content;
}
