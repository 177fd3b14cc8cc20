/**
 * What is taken over from a template or an earlier visit is a new document: with the dates of the old one a sick leave
 * would begin months ago, and a referral have expired.
 */
import type { SectionEntry } from "../../../shared/types/record.ts";
import { elementsIn, findFieldElement, parseHtml } from "../dom.ts";
import { FieldDateTime } from "../fields/index.ts";
import type { Section } from "./section.ts";

/** All their dates belong to the one case for which they were written. */
const OF_ONE_CASE = new Set(["pn", "xpn", "doklad"]);

/** From the history these tell when something was done, which stays so. */
const PAST_EVENTS = new Set(["oc"]);

/** These were for then. An appointment would stand in the calendar twice. */
const DATES_OF_VISIT = new Set(["obj", "k"]);

/** What of an earlier visit is done again: no appointments, no finished reminders, no batch of an old vaccination. */
export function repeatedSections(visit: readonly SectionEntry[]): SectionEntry[] {
  const isRepeated = ({ props: { type }, value }: SectionEntry) =>
    !DATES_OF_VISIT.has(type) && !(type === "p" && value["done"]?.value);
  return visit.filter(isRepeated).map((section) => {
    if (!PAST_EVENTS.has(section.props.type)) return section;
    const { poznamka: _batch, ...value } = section.value;
    return { ...section, value };
  });
}

/** Stored markup, its dates those of a new section. What a template works out stays: expressions and markers. */
export function withNewDates(
  html: string,
  kinds: readonly Section[],
  source: "template" | "history",
): string {
  const root = parseHtml(html);
  for (const section of elementsIn(root, "section")) {
    const kind = kinds.find(({ code }) => code === section.getAttribute("data-type"));
    if (!kind) continue;
    const isPast = source === "history" && PAST_EVENTS.has(kind.code);
    for (const field of kind.fields) {
      if (!(field instanceof FieldDateTime)) continue;
      const isRenewed = field.default !== undefined || OF_ONE_CASE.has(kind.code);
      const element = isRenewed ? findFieldElement(section, field.name) : undefined;
      // Typed as "=v", it would be worked out again.
      if (isPast) element?.removeAttribute("data-expr");
      const isWorkedOut = element?.getAttribute("data-expr") || element?.textContent?.includes("{{");
      if (!element || isPast || isWorkedOut) continue;
      field.node = element;
      field.setValue(field.newValue(), true);
      field.node = undefined;
    }
  }
  return root.innerHTML;
}
