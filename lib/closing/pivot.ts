import { escapeHtml } from "../../shared/html-text.ts";
import { sumAmounts } from "../../shared/money.ts";
import { giveWay } from "../give-way.ts";
import { byText } from "../lists.ts";

/** Sums rows over the levels of an outline: by insurer, within it by batch, within that by doctor. */

/** What a row adds to a column: a number to its sum, or a value to the list of its different ones. */
export interface PivotCell {
  op: "add" | "distinct";
  v: unknown;
}

export interface PivotGrouping<Row> {
  header: string;
  /** The row's key on this level. */
  test(row: Row): string | false | null | undefined;
  label(row: Row): string;
  /** What the row adds here, a cell for each data column. */
  getData(row: Row): PivotCell[] | false | null | undefined;
}

export interface PivotDataHeader {
  label: string;
  /** Makes markup of the column's value; without it the value is shown as text. */
  cellRenderer?(value: unknown, entry: PivotEntry): string;
}

export interface PivotEntry {
  /** From the outermost level to that of the entry. */
  labels: string[];
  data: unknown[];
}

/** By compound key: the keys of all levels, those below the entry blank. */
export type RawPivot = Map<string, PivotEntry>;

/** Blanks sort before all else, so an entry comes before those below it. */
const keyWidth = 10;
const compoundKey = (keys: string[], levels: number): string =>
  Array.from({ length: levels }, (_, level) => (keys[level] ?? "").padStart(keyWidth)).join("^");

function addCell(value: unknown, { op, v }: PivotCell): unknown {
  if (op === "add") return sumAmounts([value, v]);
  const list = (value as unknown[] | undefined) ?? [];
  return list.includes(v) ? list : [...list, v];
}

export async function buildRawPivot<Row>(
  rows: readonly Row[],
  groupings: readonly PivotGrouping<Row>[],
): Promise<RawPivot> {
  const pivot: RawPivot = new Map();
  for (const row of rows) {
    await giveWay();
    const keys: string[] = [];
    const labels: string[] = [];
    for (const level of groupings) {
      // A blank key would be that of the level above, whose sum would then count the row twice.
      keys.push(level.test(row) || "unknown");
      labels.push(level.label(row));
      const cells = level.getData(row);
      if (!cells) continue;
      const key = compoundKey(keys, groupings.length);
      const entry = pivot.get(key) ?? { labels: [...labels], data: [] };
      pivot.set(key, entry);
      for (const [column, cell] of cells.entries()) entry.data[column] = addCell(entry.data[column], cell);
    }
  }
  return pivot;
}

/** The entries as an HTML table, each with its own label only. */
export function renderFromRawPivot<Row>(
  pivot: RawPivot,
  groupings: readonly PivotGrouping<Row>[],
  dataHeaders: readonly PivotDataHeader[],
): string {
  const headers = [...groupings.map(({ header }) => header), ...dataHeaders.map(({ label }) => label)];
  const rows = [...pivot]
    .sort(([a], [b]) => byText(a, b))
    .map(([, entry]) => [
      ...groupings.map((_, level) =>
        level === entry.labels.length - 1 ? escapeHtml(entry.labels[level]) : "",
      ),
      ...dataHeaders.map(({ cellRenderer }, column) => {
        const value = entry.data[column];
        return cellRenderer ? cellRenderer(value, entry) : escapeHtml(value);
      }),
    ]);
  return renderHtmlTable([headers.map(escapeHtml), ...rows]);
}

/** Cells are markup. The last column is for those who look for faults, and not shown. */
function renderHtmlTable(rows: string[][]): string {
  const cell = (value: string, index: number, { length }: string[]) =>
    `<td class="${index === length - 1 ? "debug" : ""}">${value}</td>`;
  const row = (values: string[], index: number) =>
    `<tr class="${index === 0 ? "header" : ""}">${values.map(cell).join("")}</tr>`;
  return `<table class="pivot">${rows.map(row).join("")}</table>`;
}
