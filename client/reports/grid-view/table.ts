/** What stands in the cells of a sheet, and in which order its columns come. */
import { dateSlovak } from "../../../shared/time-helper.ts";
import type { GridData, GridRow, InlineGrid, SheetDef } from "../../../shared/types/grid.ts";
import type { GridCell, GridColumn, GridContent } from "../runtime/grid.ts";

/**
 * The point after the seconds is required, though the digits after it may be missing, and so may
 * the zone. "2026-03-11" or "2026-03-11T08:05:00Z" therefore does not match and stays plain text.
 */
const MOMENT = /^(\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d)\.(\d*)(Z|[+-]\d\d:?\d\d)?$/;

function readMoment(text: string): Date | undefined {
  const [, time, fraction, zone = ""] = MOMENT.exec(text) ?? [];
  // An empty fraction becomes 0, so "08:05:00." is read as "08:05:00.0". Without a zone the time
  // counts as local. A match with a month such as 13 gives an invalid date, which is turned into
  // undefined below.
  const date = time ? new Date(`${time}.${fraction || 0}${zone}`) : undefined;
  return date && !Number.isNaN(date.getTime()) ? date : undefined;
}

const isFigure = (text: string): boolean => text.trim() !== "" && Number.isFinite(Number(text));

/** Figures have the decimal comma, without the traces of binary arithmetic. Codes of goods have thirteen digits. */
function toText(value: unknown): string {
  if (value === undefined || value === null) return "";
  // Whole numbers must leave before the rounding: twelve digits would turn 1234567890123 into
  // 1234567890120. A fraction such as 0.1 + 0.2 becomes "0,3" below.
  if (Number.isInteger(value)) return String(value);
  if (typeof value === "number") return String(Number(value.toPrecision(12))).replace(".", ",");
  if (typeof value === "boolean") return value ? "áno" : "nie";
  if (Array.isArray(value)) return value.map(toText).join(", ");
  if (typeof value !== "object") return String(value);
  return Object.entries(value)
    .map(([name, member]) => `${name}: ${toText(member)}`)
    .join(", ");
}

/** Dates and figures stand at the right; but "160" not between words such as "160,5702". */
function toCell(value: unknown, isAmongWords: boolean): GridCell {
  if (typeof value === "number") return { text: toText(value), align: "right" };
  if (typeof value !== "string") return toText(value);
  const date = readMoment(value);
  if (date) return { text: dateSlovak(date), align: "right" };
  return isFigure(value) && !isAmongWords ? { text: value, align: "right" } : value;
}

const isWord = (value: unknown): boolean =>
  typeof value === "string" && value !== "" && !isFigure(value) && !readMoment(value);

/**
 * Bare rows get their columns from the keys of the first row, so a key that appears in later rows
 * alone has no column. No rows give no columns.
 */
export const toGridData = (data: InlineGrid["data"] = []): GridData =>
  "schema" in data ? data : { data, schema: Object.keys(data[0] ?? {}).map((name) => ({ name })) };

interface Column extends GridColumn {
  name: string;
  align?: "left" | "center" | "right" | undefined;
  isHidden: boolean;
  hasWords: boolean;
}

/** Rows by which a column is judged. */
const JUDGED = 500;

/** By a patient's birth number he is found. */
const isBirthNumber = (name: string): boolean => /^r[cč]$/i.test(name.trim());

function columnsOf({ data, schema }: GridData, { fields = {} }: SheetDef): Column[] {
  const judged = data.slice(0, JUDGED);
  const columns = schema.map(({ name }): Column => {
    const { hide, label, align, tooltip } = (Object.hasOwn(fields, name) && fields[name]) || {};
    const title = label ?? name;
    return {
      name,
      title,
      hint: tooltip ?? title,
      align,
      isHidden: Boolean(hide) || name.startsWith("_id"),
      hasWords: judged.some((row) => isWord(row[name])),
      ...(isBirthNumber(name) && { className: "birth-number" }),
    };
  });
  for (const [name, { hide, order }] of Object.entries(fields)) {
    const place = columns.findIndex((column) => column.name === name);
    // The inner splice takes the column out before the outer one puts it in: with a, b, c and
    // order 0 for c the result is c, a, b. Moves follow the order of the entries in `fields`, and
    // hidden columns still count as places, because they are filtered out afterwards.
    if (place >= 0 && !hide && order !== undefined) columns.splice(order, 0, ...columns.splice(place, 1));
  }
  return columns.filter(({ isHidden }) => !isHidden);
}

export function toContent(
  data: GridData,
  def: SheetDef,
): Pick<GridContent, "columns" | "rows" | "hasNoNumbers"> {
  const columns = columnsOf(data, def);
  const toCells = (row: GridRow): GridCell[] =>
    columns.map(({ name, align, hasWords }) => {
      const cell = toCell(row[name], hasWords);
      // An alignment set in the definition wins over the one found from the value.
      return align ? { text: typeof cell === "object" ? cell.text : cell, align } : cell;
    });
  return {
    columns,
    rows: {
      length: data.data.length,
      // Cells are made when a row is asked for, not up front; a place beyond the data gives
      // undefined.
      at: (place) => {
        const row = data.data[place];
        return row && toCells(row);
      },
    },
    hasNoNumbers: def.rowHeaderNumbers === false,
  };
}
