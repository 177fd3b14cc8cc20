/**
 * Writes `shared/types/section-fields.ts` and the table of sections in `docs/slovnik.md` anew, after a section of the
 * catalogue got other fields or another title:
 *
 *   npx tsx scripts/section-fields.ts
 */
import { readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import {
  getOlvaSections,
  getOlvaSectionsForAccountingDocument,
  getOlvaSectionsForTemplates,
} from "../lib/qzeditors/olva-setup/index.ts";

export const sectionFieldsFile = join(import.meta.dirname, "../shared/types/section-fields.ts");

export const vocabularyFile = join(import.meta.dirname, "../docs/slovnik.md");

const lineWidth = 110;

/** Several catalogues may have the same one. */
const allSections = () =>
  [getOlvaSections(), getOlvaSectionsForAccountingDocument(), getOlvaSectionsForTemplates()].flat();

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
  for (const section of allSections()) {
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

/** The vocabulary with its table of sections, the last thing in it, as the catalogue wants it now. */
export function vocabularySource(): string {
  const sections = new Map(allSections().map((section) => [section.code, section]));
  const rows = [...sections.values()].map(({ code, _title: { text }, description }) => {
    const isSaid = !description || description.toLowerCase() === text.toLowerCase();
    return [`\`${code}\``, [text, isSaid ? "" : description].filter(Boolean).join(": ")];
  });
  const widths = [0, 1].map((column) => Math.max(...rows.map((row) => row[column]?.length ?? 0)));
  const line = (cells: string[], fill = " ") =>
    `| ${cells.map((cell, column) => cell.padEnd(widths[column] ?? 0, fill)).join(" | ")} |`;
  const table = [line(["code", "section"]), line(["", ""], "-"), ...rows.map((row) => line(row))];
  const text = readFileSync(vocabularyFile, "utf8");
  return `${text.slice(0, text.lastIndexOf("\n\n|") + 2)}${table.join("\n")}\n`;
}

if (import.meta.url === pathToFileURL(process.argv[1] ?? "").href) {
  writeFileSync(sectionFieldsFile, sectionFieldsSource());
  writeFileSync(vocabularyFile, vocabularySource());
}
