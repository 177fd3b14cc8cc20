import Papa from "papaparse";
import { type Bytes, decodeText } from "./decode-text.ts";

/** The cells of a CSV file, row by row, and what stands between them. With empty lines, each row has its place. */
export function readCsv(content: Bytes, keepsEmptyLines = false): { rows: string[][]; delimiter: string } {
  const text = decodeText(content);
  const { data, errors, meta } = Papa.parse<string[]>(text, { skipEmptyLines: true });
  const [error] = errors.filter(({ type }) => type !== "Delimiter");
  if (error) throw new Error(`riadok ${(error.row ?? 0) + 1}: ${error.message}`);
  const { delimiter } = meta;
  // They would mislead the search for the delimiter.
  const rows = keepsEmptyLines ? Papa.parse<string[]>(text, { delimiter }).data : data;
  return { rows, delimiter };
}
