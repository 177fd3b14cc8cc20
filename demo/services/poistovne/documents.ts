/** Pages and papers as the insurers send them: packed into a text. */
import { gzipSync } from "node:zlib";
import { escapeHtml } from "../../../shared/html-text.ts";

const style = "body{font:14px sans-serif;margin:24px;color:#123}h1{font-size:18px}td{padding:4px 16px 4px 0}";

/**
 * Escapes the title, the cells and the note itself, so callers pass plain text; markup in them
 * would show up as letters. Without rows the table stays empty.
 */
export const page = (title: string, rows: string[][], note = ""): string => {
  const lines = rows.map((row) => `<tr>${row.map((cell) => `<td>${escapeHtml(cell)}</td>`).join("")}</tr>`);
  return `<!doctype html><html lang="sk"><head><meta charset="utf-8"><title>${escapeHtml(title)}</title><style>${style}</style></head><body><h1>${escapeHtml(title)}</h1><table>${lines.join("")}</table><p>${escapeHtml(note)}</p></body></html>`;
};

/** One page with a line of plain letters; a PDF in its simplest form. */
export function pdf(line: string): Buffer {
  // NFD splits an accented letter into the letter and its mark, and the next step drops the mark:
  // "Dôvera" becomes "Dovera". Brackets and backslashes go because they have a meaning inside a
  // PDF string.
  const text = line
    .normalize("NFD")
    .replace(/[^ -~]/g, "")
    .replace(/[()\\]/g, "");
  const stream = `BT /F1 14 Tf 60 760 Td (${text}) Tj ET`;
  // The place in this list gives the object its number, and references such as "4 0 R" rely on it;
  // the order must not change alone.
  const objects = [
    "<</Type/Catalog/Pages 2 0 R>>",
    "<</Type/Pages/Kids[3 0 R]/Count 1>>",
    "<</Type/Page/Parent 2 0 R/MediaBox[0 0 595 842]/Contents 4 0 R/Resources<</Font<</F1 5 0 R>>>>>>",
    `<</Length ${stream.length}>>stream\n${stream}\nendstream`,
    "<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>",
  ];
  let file = "%PDF-1.4\n";
  // Each offset is taken before its object is appended, the first being 9, the length of the
  // header line. Characters equal bytes here because the text is plain ASCII.
  const offsets = objects.map((object, index) => {
    const offset = file.length;
    file += `${index + 1} 0 obj${object}endobj\n`;
    return `${String(offset).padStart(10, "0")} 00000 n \n`;
  });
  const table = file.length;
  file += `xref\n0 6\n0000000000 65535 f \n${offsets.join("")}trailer<</Size 6/Root 1 0 R>>\nstartxref\n${table}\n%%EOF`;
  return Buffer.from(file);
}

/** Two insurers compress what they send, one does not. */
export const packerOf =
  (isCompressed: boolean) =>
  (content: string | Buffer): string => {
    const bytes = Buffer.from(content as string);
    return (isCompressed ? gzipSync(new Uint8Array(bytes)) : bytes).toString("base64");
  };
