/** Adds sections to a record's content from outside the editor. The content itself is left as it is. */
import { dekurzToJSON, getNextIdAndOrder } from "../../../lib/qzeditors/data/index.ts";
import { elementsIn, parseHtml } from "../../../lib/qzeditors/dom.ts";
import {
  getOlvaSections,
  SectionObjednanie,
  SectionPraceNeschopnostEnd,
  SectionPreukazTrvaniaDpn,
  SectionVV,
} from "../../../lib/qzeditors/olva-setup/index.ts";
import { SectionReceptX } from "../../../lib/qzeditors/olva-setup/sections/xr.ts";
import type { Section } from "../../../lib/qzeditors/sections/index.ts";
import { sectionsToHtml } from "../../../lib/qzeditors/templates/values.ts";
import { toDate } from "../../../shared/time-helper.ts";
import type { DekurzJSON, SectionEntry, StoredField } from "../../../shared/types/record.ts";
import { Store } from "../features/store-adaptor.ts";
import { type Appointment, selAppointmentCals, selAppointmentTypes } from "../reducers/appointments.ts";
import { selCurrentUser } from "../reducers/current-user.ts";

/** Appends sections in stored form; each keeps its `props.type` as its code. */
function appendSectionsJson(content: DekurzJSON, entries: readonly SectionEntry[]): DekurzJSON {
  const next: DekurzJSON = { ...content };
  let { id, order } = getNextIdAndOrder(content);
  for (const entry of entries) {
    const code = entry.props.type;
    next[code] = [...(next[code] ?? []), { ...entry, id: id++, order: order++ }];
  }
  return next;
}

/** Fields that the editor would not show are left out: a printed certificate would state their defaults. */
function toEntries(section: Section, html = section.toHtml()): SectionEntry[] {
  const root = parseHtml(html);
  for (const element of elementsIn(root, "section")) section.evaluateFields(element);
  return dekurzToJSON(root.innerHTML)[section.code] ?? [];
}

/** A section of an earlier visit as a new document, with a number and dates of its own. */
export function appendAnew(content: DekurzJSON, entry: SectionEntry): DekurzJSON {
  const definition = getOlvaSections(null, true).find(({ code }) => code === entry.props.type);
  const [html = ""] = sectionsToHtml([entry]);
  return appendSectionsJson(content, definition ? toEntries(definition, html) : [entry]);
}

/** Appends sections of the catalogue with the values that were set in them. */
export const appendSections = (content: DekurzJSON, sections: readonly Section[]): DekurzJSON =>
  appendSectionsJson(
    content,
    sections.flatMap((section) => toEntries(section)),
  );

type FieldInput = Parameters<ReturnType<Section["byName"]>["setValue"]>[0];
function filled<S extends Section>(section: S, values: { [field: string]: FieldInput }): S {
  for (const [name, value] of Object.entries(values)) section.byName(name).setValue(value);
  return section;
}

/** A new section of the catalogue, in stored form. Values without a field are left out; no code, no section. */
export function newSection(code: string, values: { [field: string]: FieldInput }): SectionEntry | undefined {
  const section = getOlvaSections(null, true).find((definition) => definition.code === code);
  if (!section) return undefined;
  const known = Object.entries(values).filter(([name]) => section.byName(name));
  return toEntries(filled(section, Object.fromEntries(known)))[0];
}

/** The end of each sick leave. */
export const appendXPN = (content: DekurzJSON, numbers: readonly string[]): DekurzJSON =>
  appendSections(
    content,
    numbers.map((id) => filled(new SectionPraceNeschopnostEnd(), { id })),
  );

/** A certificate for each sick leave, each followed by the procedure that pays it. */
export const appendPreukazTrvaniaPn = (
  content: DekurzJSON,
  numbers: readonly string[],
  procedure: FieldInput,
): DekurzJSON =>
  appendSections(
    content,
    numbers.flatMap((id) => [
      filled(new SectionPreukazTrvaniaDpn(), { id }),
      filled(new SectionVV(), { id: procedure }),
    ]),
  );

/** The cancellation of each prescription. */
export const appendXR = (
  content: DekurzJSON,
  barcodes: readonly (string | { barcode: string; opakovany?: boolean })[],
): DekurzJSON =>
  appendSections(
    content,
    barcodes.map((item) =>
      filled(new SectionReceptX(), {
        barcode:
          typeof item === "string"
            ? item
            : { value: item.barcode, props: { opakovany: item.opakovany ?? false } },
      }),
    ),
  );

export function appendObj(content: DekurzJSON, appointment: Appointment): DekurzJSON {
  const state = Store.instance.getState();
  const section = new SectionObjednanie();
  section.setContext({
    appData: {
      currentUser: () => selCurrentUser(state),
      appointmentTypes: () => selAppointmentTypes(state),
      appointmentCals: () => selAppointmentCals(state),
    },
  });
  const { type, cal, start, end, description, display, style, ref } = appointment;
  // An earlier try may have booked it in the calendar alone: by this id the server takes it for the same one.
  if (ref?.objId) section.setProp("objId", ref.objId);
  const minutes = start && end ? Math.round((Date.parse(end) - Date.parse(start)) / 60_000) : undefined;
  const time = start && toDate(start);
  const values = { type, cal, time, duration: minutes, text: description, display, style };
  const given = Object.entries(values).filter(([, value]) => value !== undefined && value !== null);
  return appendSections(content, [
    filled(section, Object.fromEntries(given) as { [field: string]: FieldInput }),
  ]);
}

interface Recommendation {
  recommendedBy?: StoredField & { ids?: { id?: unknown } };
  recommendedDate?: StoredField;
  untilDate?: StoredField;
}

/** Everything that the same doctor recommended gets the new recommendation. */
export function updateRecommendation(
  content: DekurzJSON,
  { newData, originalData }: { newData: Recommendation; originalData: Recommendation },
): DekurzJSON {
  const doctor = originalData.recommendedBy?.ids?.id;
  if (doctor === undefined || doctor === null) return content;
  const { recommendedBy, recommendedDate, untilDate } = newData;
  const next: DekurzJSON = { ...content };
  for (const code of ["r", "r-p", "pp"]) {
    if (!content[code]) continue;
    next[code] = content[code].map((entry) =>
      String(entry.value["recommendedBy"]?.props?.["id"]) === String(doctor)
        ? ({
            ...entry,
            value: { ...entry.value, recommendedBy, recommendedDate, untilDate },
          } as SectionEntry)
        : entry,
    );
  }
  return next;
}
