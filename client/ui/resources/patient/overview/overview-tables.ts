/** A patient's measurements over time, as tables of values by date. Texts of cells and headings are markup. */
import { getOlvaSections } from "../../../../../lib/qzeditors/olva-setup/index.ts";
import { cleanHtml } from "../../../../../shared/clean-html.ts";
import { getFieldValue, type SectionHelper } from "../../../../../shared/hr-helper.ts";
import { escapeHtml, htmlToText } from "../../../../../shared/html-text.ts";
import { hasColumns, inColumns } from "../../../../../shared/in-columns.ts";
import { validResults } from "../../../../../shared/lab-results.ts";
import { asNumber, asText } from "../../../../../shared/scalar.ts";
import { toDate } from "../../../../../shared/time-helper.ts";
import type { Hr, StoredField } from "../../../../../shared/types/record.ts";
import { dateText } from "../../summary/utils.ts";

export const MODE_ZFP = "zfp";
export const MODE_LV = "lv";
export const MODE_SCORE = "score";
export const MODE_RISK = "risk";

export const modes = [
  { id: MODE_ZFP, label: "História základných fyzikálnych parametrov" },
  { id: MODE_LV, label: "História laboratórnych výsledkov" },
  { id: MODE_SCORE, label: "KV SKORE" },
  { id: MODE_RISK, label: "Sumarizácia rizík" },
] as const;
export type Mode = (typeof modes)[number]["id"];

export interface Column {
  key: string;
  label: string;
  /** With what stands in parentheses on a line of its own. */
  labelTable: string;
  hasValues: boolean;
  hasProblems: boolean;
}

export interface Cell {
  value: string;
  /** Of a numeric value. */
  number?: number;
  info?: string;
  cssClass?: string;
  /** A flag of the laboratory. */
  sup?: string;
}

export interface Table {
  head: Column[];
  body: Cell[][];
}

interface Row {
  date: Date;
  cells: Map<string, Cell>;
}

const DATE = "date";
const emptyCell: Cell = { value: "" };

const textOf = (field: StoredField | undefined): string => htmlToText(asText(getFieldValue(field))).trim();

/** Laboratories write "6,1"; a text that is no number gives nothing. */
function numberOf(text: string): number | undefined {
  const number = Number(text.replace(",", "."));
  return text && Number.isFinite(number) ? number : undefined;
}

const valueCell = (text: string): Cell => {
  const number = numberOf(text);
  return { value: escapeHtml(text), ...(number !== undefined && { number, cssClass: "number" }) };
};

const newColumn = (key: string, label: string): Column => ({
  key,
  label,
  labelTable: escapeHtml(label).replace(/^(.*?)\s*\(((?:[^()]|\([^()]*\))*)\)\s*$/, "$1<br>$2"),
  hasValues: false,
  hasProblems: false,
});

/** The newest date first; the date column stays in front, and never counts as empty. */
function toTable(columns: readonly Column[], rows: readonly Row[]): Table {
  const date = { ...newColumn(DATE, "Dátum"), hasValues: true, hasProblems: true };
  const body = [...rows]
    .sort((a, b) => b.date.getTime() - a.date.getTime())
    .map((row) => [
      { value: dateText(row.date) },
      ...columns.map(({ key }) => row.cells.get(key) ?? emptyCell),
    ]);
  return { head: [date, ...columns], body };
}

/** One row for each section of physical parameters. */
export function zfpTable(records: readonly Hr[]): Table {
  const fields = getOlvaSections().find(({ code }) => code === "zfp")?.fields ?? [];
  const columns = fields.map((field) => newColumn(field.name, field.title().text));
  const rows = records.flatMap((record) =>
    (record.data?.["zfp"] ?? []).map(({ value, props }): Row => {
      const cells = new Map<string, Cell>();
      for (const column of columns) {
        const text = textOf(value[column.key]);
        cells.set(column.key, valueCell(text));
        if (text) column.hasValues = true;
        if (asNumber(props.priority) > 0) column.hasProblems = true;
      }
      return { date: toDate(record.time), cells };
    }),
  );
  return toTable(columns, rows);
}

/** A text instead of a number stands beside the value; all but a negative finding is a problem. */
function resultCell(section: SectionHelper<"lv">, column: Column): Cell {
  const { value, comment, rank } = section.data.value;
  const text = textOf(value);
  const shown = (field: StoredField | undefined): string => {
    const html = cleanHtml(asText(getFieldValue(field)));
    return hasColumns(html) ? inColumns(html) : html;
  };
  const remark = htmlToText(comment?.value).trim() && shown(comment);
  const flag = textOf(rank);
  const isImportant = asNumber(section.data.props.priority) > 0;
  const number = numberOf(text);
  const isText = text !== "" && number === undefined;
  const info = [isText && (hasColumns(value?.value) ? shown(value) : escapeHtml(text)), remark]
    .filter(Boolean)
    .join("<br>");

  if (text) column.hasValues = true;
  if ((isText && !/negat/i.test(text)) || flag || isImportant) column.hasProblems = true;
  return {
    value: isText ? "" : escapeHtml(text),
    cssClass: ["number", flag && "warning", isImportant && "priority"].filter(Boolean).join(" "),
    ...(number !== undefined && { number }),
    ...(info && { info }),
    ...(flag && { sup: escapeHtml(flag) }),
  };
}

/**
 * One row for each day, one column for each test, and another one for results that may be somebody else's.
 *
 * @param records newest first
 */
export function lvTable(records: readonly Hr[]): Table {
  const columns = new Map<string, Column>();
  const rows = new Map<string, Row>();
  for (const { name: test, stranger, date, section } of validResults(records)) {
    const name = stranger ? `${test} (${stranger})` : test;
    const day = dateText(date);
    const row = rows.get(day) ?? { date, cells: new Map() };
    rows.set(day, row);
    const column = columns.get(name) ?? newColumn(name, name);
    columns.set(name, column);
    row.cells.set(name, resultCell(section, column));
  }
  return toTable([...columns.values()], [...rows.values()]);
}

export interface Choice {
  problemOnly: boolean;
  problemLeft: boolean;
}

/** Leaves out what was never measured, and orders the rest as it is wanted. */
export function chooseColumns({ head, body }: Table, { problemOnly, problemLeft }: Choice): Table {
  const places = [...head.keys()].filter((place) => {
    const { hasValues, hasProblems } = head[place]!;
    return hasValues && (!problemOnly || hasProblems);
  });
  if (problemLeft) {
    places.sort((a, b) => Number(head[b]!.hasProblems) - Number(head[a]!.hasProblems));
  }
  return {
    head: places.map((place) => head[place]!),
    body: body.map((row) => places.map((place) => row[place]!)),
  };
}
