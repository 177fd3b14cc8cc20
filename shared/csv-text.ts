import Papa from "papaparse";
import { type Bytes, decodeText } from "./decode-text.ts";

/** The cells of a CSV file, row by row, and what stands between them. */
export function readCsv(content: Bytes): { rows: string[][]; delimiter: string } {
  const { data, errors, meta } = Papa.parse<string[]>(decodeText(content), { skipEmptyLines: true });
  const [error] = errors.filter(({ type }) => type !== "Delimiter");
  if (error) throw new Error(`riadok ${(error.row ?? 0) + 1}: ${error.message}`);
  return { rows: data, delimiter: meta.delimiter };
}
