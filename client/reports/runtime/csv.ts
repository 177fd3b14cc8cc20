import type { Exported } from "./list.ts";

/** Excel takes a file without it for one of another alphabet. */
const BYTE_ORDER_MARK = "\ufeff";

const quoted = (value: unknown): string => {
  const text = value === null || value === undefined ? "" : String(value);
  return /[;"\r\n]/.test(text) ? `"${text.replaceAll('"', '""')}"` : text;
};

/** Label and value of each column; one that is false is left out. */
export type Column<Row> = readonly [label: string, value: (row: Row) => unknown] | false;

export function csv<Row>(
  name: string,
  columns: readonly Column<Row>[],
  rows: readonly Row[],
  message: string,
): Exported {
  const present = columns.filter((column) => column !== false);
  const lines = [
    present.map(([label]) => quoted(label)),
    ...rows.map((row) => present.map(([, value]) => quoted(value(row)))),
  ];
  const content = BYTE_ORDER_MARK + lines.map((line) => `${line.join(";")}\r\n`).join("");
  return { fn: `${name}.csv`, content, message };
}
