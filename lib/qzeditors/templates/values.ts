/** What stands in the sections that a template keeps: values in their markers, and past sections behind them. */
import { textWithTags } from "../../../shared/clean-html.ts";
import { asText } from "../../../shared/scalar.ts";
import type { SectionEntry } from "../../../shared/types/record.ts";
import { getDefaultCatalogue, JSONSectionToHtml } from "../data/index.ts";
import { elementsIn, parseHtml } from "../dom.ts";
import { writtenAnew } from "../sections/index.ts";
import type { HistoryEntry } from "./context.ts";
import { markerAlone, markersIn, replaceMarkers } from "./markers.ts";

export type Evaluate = (expression: string) => Promise<unknown>;
/** Past sections as markup. */
export type Render = (entries: readonly HistoryEntry[]) => Promise<string[]>;

export const sectionsToHtml = (sections: readonly SectionEntry[]): string[] =>
  sections.map((section, at) =>
    writtenAnew(JSONSectionToHtml(undefined, section, at) ?? "", getDefaultCatalogue(), "section"),
  );

/** The computer reckons with a last digit too many: 1.1 * 3 is 3.3000000000000003. */
const rounded = (value: unknown): unknown =>
  typeof value === "number" && !Number.isInteger(value) ? Number(value.toPrecision(12)) : value;

/**
 * A field whose expression is one marker ("={{ var.dose }}") is told so: the editor works such a field out when the
 * section arrives, and keeps no expression. Without a value the field stays empty.
 */
async function bindFields(html: string, evaluate: Evaluate): Promise<string> {
  if (!html.includes("data-expr")) return html;
  const root = parseHtml(html);
  for (const field of elementsIn(root, "div")) {
    const expression = /^=\s*(.*)$/.exec(field.getAttribute("data-expr") ?? "")?.[1];
    const marker = expression && markerAlone(expression);
    if (!marker || marker.sign) continue;
    const value = rounded(await evaluate(marker.expression));
    if (value) {
      field.setAttribute("data-bound-var", "");
      field.setAttribute("data-expr", `=${textWithTags(String(value))}`);
    } else {
      field.removeAttribute("data-expr");
    }
  }
  return root.innerHTML;
}

/** The section with its values, and the past sections that go behind it. */
export async function fillIn(html: string, evaluate: Evaluate, render: Render): Promise<string[]> {
  const bound = await bindFields(html, evaluate);
  const values = new Map<string, string>();
  const added: string[] = [];
  for (const { source, sign, expression } of markersIn(bound)) {
    if (values.has(source) || (sign !== "" && sign !== "<")) continue;
    const value = rounded(await evaluate(expression)) || "";
    const isHistory = sign === "<" && Array.isArray(value);
    if (isHistory) added.push(...(await render(value)));
    values.set(source, isHistory ? "" : asText(value));
  }
  return [replaceMarkers(bound, (source) => values.get(source) ?? ""), ...added];
}
