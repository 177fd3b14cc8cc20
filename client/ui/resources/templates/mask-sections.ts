/** The form of a history mask: a section for each kind of sections, and "*" for all of them, with five switches each. */
import {
  dekurzToJSON,
  JSONToDekurz,
  type MaskSettings,
  mergeValue,
  type SectionMask,
  sectionEntries,
  sectionsToJSON,
} from "../../../../lib/qzeditors/data/index.ts";
import { FieldSwitchX } from "../../../../lib/qzeditors/fields/index.ts";
import { getOlvaSections } from "../../../../lib/qzeditors/olva-setup/index.ts";
import { Section } from "../../../../lib/qzeditors/sections/index.ts";
import { Title } from "../../../../lib/qzeditors/title.ts";
import type { DekurzHTML, DekurzJSON, SectionEntry } from "../../../../shared/types/record.ts";

const switches = {
  hide: "skry",
  hideEmpty: "prázdne",
  collapse: "zbalené",
  important: "dôležité",
  notImportant: "nedôležité",
};
type Switch = keyof typeof switches;

function maskSection(code: string, title: string): Section {
  const fields = Object.entries(switches).map(([name, label]) => new FieldSwitchX(name, label));
  return new Section(code, new Title<Section>(title).setMaxText(40), "", fields);
}

/** New ones for each editor. `nameOf` says how a code is written before its title. */
export function maskSections(nameOf: (code: string) => string = (code) => code): Section[] {
  const byCode = (a: Section, b: Section): number => (a.code < b.code ? -1 : 1);
  const kinds = [...getOlvaSections()].sort(byCode);
  return [
    maskSection("*", "*"),
    ...kinds.map((kind) => maskSection(kind.code, `${nameOf(kind.code)}: ${kind.title()}`)),
  ];
}

/** Kinds that are newer than the content have all their switches off. */
export const fillMaskForm = (content: DekurzJSON, sections: Section[]): DekurzJSON =>
  mergeValue(sectionsToJSON(sections), content);

/** A saved mask in a form of these sections. */
export const savedMaskHtml = (content: string | undefined, sections: Section[]): DekurzHTML =>
  JSONToDekurz(fillMaskForm(dekurzToJSON(content ?? ""), sections), sections, "sections-editor");

const isOn = ({ value }: SectionEntry, name: Switch): boolean => Boolean(value[name]?.value.trim());

/** Only what is switched on, as if it had been listed. */
export function readMask(content: DekurzJSON): SectionMask {
  const mask: SectionMask = {};
  for (const entry of sectionEntries(content)) {
    const settings: MaskSettings = {};
    for (const name of ["hide", "hideEmpty", "collapse"] as const)
      if (isOn(entry, name)) settings[name] = true;
    if (isOn(entry, "important")) settings.priority = 1;
    if (isOn(entry, "notImportant")) settings.priority = -1;
    if (Object.keys(settings).length > 0) mask[entry.props.type] = settings;
  }
  return mask;
}

export function maskToContent(mask: SectionMask): DekurzJSON {
  const content: { [code: string]: SectionEntry[] } = {};
  for (const [code, { hide, hideEmpty, collapse, priority = 0 }] of Object.entries(mask)) {
    const on = { hide, hideEmpty, collapse, important: priority > 0, notImportant: priority < 0 };
    const names = Object.entries(on).flatMap(([name, is]) => (is ? [name] : []));
    const value = Object.fromEntries(names.map((name) => [name, { value: "x", props: { propValue: 1 } }]));
    content[code] = [{ id: code, order: 0, props: { type: code }, value } as unknown as SectionEntry];
  }
  return content as DekurzJSON;
}
