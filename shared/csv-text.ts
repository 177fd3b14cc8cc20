import Papa from "papaparse";

/** What a file holds: also Node's buffers, which the compiler takes for something else than an `Uint8Array`. */
export type Bytes = ArrayBufferView & ArrayLike<number>;

/** Slovak spreadsheet programs save CSV files in the code page of Windows unless they are told otherwise. */
function decode(content: Bytes): string {
  try {
    return new TextDecoder("utf-8", { fatal: true }).decode(content);
  } catch {
    return new TextDecoder("windows-1250").decode(content);
  }
}

/** The cells of a CSV file, row by row, and what stands between them. */
export function readCsv(content: Bytes): { rows: string[][]; delimiter: string } {
  const { data, errors, meta } = Papa.parse<string[]>(decode(content), { skipEmptyLines: true });
  const [error] = errors.filter(({ type }) => type !== "Delimiter");
  if (error) throw new Error(`riadok ${(error.row ?? 0) + 1}: ${error.message}`);
  return { rows: data, delimiter: meta.delimiter };
}
