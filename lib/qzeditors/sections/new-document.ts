/**
 * What is taken over from a template or an earlier visit is a new document: with the dates of the old one a sick leave
 * would begin months ago, and a referral have expired.
 *
 * | field                                                    | from a template | from a whole visit | one section       |
 * | -------------------------------------------------------- | --------------- | ------------------ | ----------------- |
 * | official number, what an insurer has said                | new             | new                | new               |
 * | of one case, but no date, as an hour                     | stays           | new                | new               |
 * | date of one case                                         | new             | new                | new               |
 * | date that a new section has by itself                    | new             | new                | new, but an event |
 * | date that goes on from visit to visit                    | patient's last  | stays              | stays             |
 * | any other date                                           | new             | stays              | stays             |
 * | history of the patient, as his allergies                 | patient's last  | patient's last     | stays             |
 */
import type { DekurzJSON, SectionEntry } from "../../../shared/types/record.ts";
import { type DomElement, elementsIn, findFieldElement, parseHtml } from "../dom.ts";
import { type AnyField, FieldDateTime, FieldHtml, type FieldInput } from "../fields/index.ts";
import type { Section } from "./section.ts";

/** A section from the history of its kind, or one that is written again from a patient's summary, comes alone. */
type Source = "template" | "visit" | "section";

/** Taken over alone, these tell when something was done, which stays so. */
const PAST_EVENTS = new Set(["oc"]);

/** These were for then. An appointment would stand in the calendar twice. */
const DATES_OF_VISIT = new Set(["obj", "k"]);

/** Where the batch of a vaccine stands. The next dose has its own; a template names that of today's children. */
const BATCHES: { [code: string]: string } = { oc: "poznamka", ol: "sn" };

/** What of earlier sections is done again: of a whole visit no appointments and no finished reminders. */
export function repeatedSections(
  sections: readonly SectionEntry[],
  source: Exclude<Source, "template">,
): SectionEntry[] {
  const isRepeated = ({ props: { type }, value }: SectionEntry) =>
    source === "section" || !(DATES_OF_VISIT.has(type) || (type === "p" && value["done"]?.value));
  return sections.filter(isRepeated).map((section) => {
    const { type } = section.props;
    const batch = BATCHES[type];
    if (!batch || (source === "section" && PAST_EVENTS.has(type))) return section;
    const { [batch]: _batch, ...value } = section.value;
    return { ...section, value };
  });
}

/**
 * What of a visit goes into a template: the doctor's words. Sections that carry on what is known of a patient stay, and
 * take over each one's own values.
 */
export function withoutFindings(visit: DekurzJSON, kinds: readonly Section[]): DekurzJSON {
  const isFinding = ({ _useLastValue, _isOfPatient }: AnyField) => _useLastValue || _isOfPatient;
  const lists = Object.entries(visit).flatMap(([code, list]) => {
    const kind = kinds.find((one) => one.code === code);
    if (!kind || !Array.isArray(list)) return [[code, list]];
    if (kind.isOfPatient) return [];
    const found = new Set(kind.fields.filter(isFinding).map(({ name }) => name));
    const kept = (value: SectionEntry["value"]) =>
      Object.fromEntries(Object.entries(value).filter(([name]) => !found.has(name)));
    return [[code, list.map((section: SectionEntry) => ({ ...section, value: kept(section.value) }))]];
  });
  return Object.fromEntries(lists);
}

function beginsAnew(field: AnyField, { code }: Section, source: Source): boolean {
  if (field._isDocumentNumber || field._dontCopy) return true;
  // Whoever writes an hour into a template means that of each case.
  if (source === "template") return field instanceof FieldDateTime;
  if (field._isOfOneCase) return true;
  if (!(field instanceof FieldDateTime)) return false;
  return field.default !== undefined && !(source === "section" && PAST_EVENTS.has(code));
}

/** What a template works out stays: expressions and markers. */
const isWorkedOut = (element: DomElement): boolean =>
  Boolean(element.getAttribute("data-expr") || element.textContent?.includes("{{"));

/** What was left out, as in a template made of the visit, stays empty. */
function setLatest(field: AnyField, element: DomElement, kind: Section): void {
  const known = element.textContent?.trim() && kind.carriedOn(field.name);
  if (!known) return;
  field.node = element;
  field.setValue(known as FieldInput, true);
  field.node = undefined;
}

/** Stored markup as that of new documents. */
export function writtenAnew(html: string, kinds: readonly Section[], source: Source): string {
  const root = parseHtml(html);
  for (const section of elementsIn(root, "section")) {
    const kind = kinds.find(({ code }) => code === section.getAttribute("data-type"));
    for (const field of kind?.fields ?? []) {
      const element = findFieldElement(section, field.name);
      if (!element) continue;
      const isNew = beginsAnew(field, kind!, source);
      // Typed as "=v", a day that stays would be worked out again, and a reminder done again.
      const isOfThen = source !== "template" && (!isNew || field.default === undefined);
      if (isOfThen && field instanceof FieldDateTime) element.removeAttribute("data-expr");
      // What a template computes may need values that it gets later.
      const expression = source !== "template" && element.getAttribute("data-expr");
      // Somebody may have noted an allergy since the visit that is repeated.
      const latest = source === "visit" && field instanceof FieldHtml && field._useLastValue;
      if (latest) setLatest(field, element, kind!);
      if (!isNew || (!expression && isWorkedOut(element))) continue;
      // Since when he smokes.
      const known = (field._useLastValue && kind!.carriedOn(field.name)) as FieldInput;
      field.node = element;
      if (expression) field.setValue(field.evalExpr(expression), true);
      else field.setValue(field._isDocumentNumber ? "" : known || field.newValue(), true);
      field.node = undefined;
    }
  }
  return root.innerHTML;
}
