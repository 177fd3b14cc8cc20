/** The fields of a template as its page shows them: variables and tags are lines of text there. */
import { FieldHtml } from "../../../../lib/qzeditors/fields/index.ts";
import type { Section } from "../../../../lib/qzeditors/sections/index.ts";
import { offeringCondition } from "../../../../lib/qzeditors/templates/index.ts";
import { splitVars, VAR_TAG_SEPARATOR } from "../../../../lib/qzeditors/templates/vars.ts";
import type { DekurzJSON } from "../../../../shared/types/record.ts";
import { mergeSections, withChanges } from "../../libs/merge-content.ts";
import type { TemplateRecord } from "../../sagas/apis/templates.ts";
import type { Versions } from "./stored-document.ts";

export const textOfVars = (vars: TemplateRecord["vars"]): string =>
  Object.entries(vars ?? {})
    .map(([name, value]) => `${name}=${value}`)
    .join(VAR_TAG_SEPARATOR);

export const readVars = (text: string): { [name: string]: string } =>
  Object.fromEntries(
    splitVars(text).flatMap(([name, value]) => (value === undefined ? [] : [[name, value]])),
  );

export const textOfTags = (tags: TemplateRecord["tags"]): string => (tags ?? []).join(VAR_TAG_SEPARATOR);

export const readTags = (text: string): string[] =>
  text.split(VAR_TAG_SEPARATOR).flatMap((tag) => tag.trim() || []);

/** The caret leaves a line break behind each text that it passes through. */
export const withoutLastBreaks = (content: DekurzJSON): DekurzJSON =>
  JSON.parse(JSON.stringify(content).replaceAll('<br>"', '"'));

/** What was written goes beside what another window wrote, and what this catalogue doesn't know stays. */
export function layTemplate(
  changes: Partial<TemplateRecord>,
  { stored, shown, newest }: Versions<TemplateRecord>,
  sections: readonly Section[],
): Partial<TemplateRecord> {
  if (!changes.data) return changes;
  let { data } = changes;
  if (stored?.data && newest?.data && shown.data) {
    const isText = (_field: unknown, name: string, code: string): boolean =>
      sections.some(
        (one) => one.code === code && one.fields.some((f) => f.name === name && f instanceof FieldHtml),
      );
    data = mergeSections(newest.data, stored.data, withChanges(stored.data, shown.data, data), isText);
  }
  return { ...changes, data, if: offeringCondition(data) };
}
