/**
 * Writes `shared/types/section-fields.ts` anew, after a section of the catalogue got other fields:
 *
 *   npx tsx scripts/section-fields.ts
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import {
  getOlvaSections,
  getOlvaSectionsForAccountingDocument,
  getOlvaSectionsForTemplates,
} from "../lib/qzeditors/olva-setup/index.ts";

export const sectionFieldsFile = join(import.meta.dirname, "../shared/types/section-fields.ts");

const lineWidth = 110;

/** As the formatter leaves it. */
function member(code: string, fields: readonly string[]): string {
  const key = /^\w+$/.test(code) ? code : `"${code}"`;
  const names = fields.map((name) => `"${name}"`);
  const line = `  ${key}: ${names.join(" | ")};`;
  return line.length <= lineWidth ? line : `  ${key}:\n    | ${names.join("\n    | ")};`;
}

/** The file as the catalogue wants it now. */
export function sectionFieldsSource(): string {
  const fields = new Map<string, Set<string>>();
  const all = [getOlvaSections(), getOlvaSectionsForAccountingDocument(), getOlvaSectionsForTemplates()];
  for (const section of all.flat()) {
    const names = fields.get(section.code) ?? new Set();
    for (const { name } of section.fields) names.add(name);
    fields.set(section.code, names);
  }
  const members = [...fields].map(([code, names]) => member(code, [...names]));
  return `/** Made by \`scripts/section-fields.ts\` from the section catalogue: the fields of each section, by its code. */
export interface SectionFields {
${members.join("\n")}
}
`;
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? "").href)
  writeFileSync(sectionFieldsFile, sectionFieldsSource());
