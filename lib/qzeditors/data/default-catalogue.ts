import type { Section } from "../sections/section.ts";

let getSections: (() => Section[]) | undefined;

/**
 * The section catalogue is built from sections and fields, which use the conversions themselves. So it names
 * itself here when it is loaded, instead of being imported by them.
 */
export function setDefaultCatalogue(getter: () => Section[]): void {
  getSections = getter;
}

export function getDefaultCatalogue(): Section[] {
  if (!getSections)
    throw new Error("No section catalogue is loaded: import olva-setup, or pass the sections");
  return getSections();
}
