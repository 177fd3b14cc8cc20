/*
 * Turns a search item into the rows that describe it, following a definition kept for its class.
 * `formBuilder` picks the definition and makes a row for each path in `positions`, for each
 * property of the item, or for both. `buildRow` reads the value along its path and passes each
 * element to `toTriple`, which decides on text, hover text and CSS class. A row left without
 * values is dropped at the end, so the helpers signal "nothing to show" by undefined or an empty
 * list. Labels leave here as markup, values as plain text that whoever shows them has to escape.
 */
import { formatDateTime, isValidDate } from "../../../../lib/qzeditors/date-time.ts";
import { escapeHtml } from "../../../../shared/html-text.ts";
import { toDate } from "../../../../shared/time-helper.ts";
import type { Field, Rendering, TextOrMap } from "../../../../shared/types/search.ts";
import { getDetailOptionsForClass, getPropsOptionsForClass } from "../../commands/search/index.ts";
import type { SearchItem } from "../../reducers/search.ts";
import { iconHtml } from "../elements/icon-html.ts";

/** What a class is shown by: `true` of the server stands for all properties, too. */
interface Definition extends Partial<Omit<Exclude<Rendering, boolean>, "positions">> {
  /**
   * Adds a row for each own property of the item, after those of `positions`.
   */
  all?: boolean;
  /** Paths in their order; true sorts the rows by label. */
  positions?: readonly string[] | true;
}

/** What is shown, what a pointer over it tells, and a CSS class. */
export type ValueTriple = [shown: string, hover: string, cssClass: string];

export interface DisplayRow {
  field: string;
  /** Markup. */
  label: string;
  /**
   * One triple for each element that is not empty.
   */
  value: ValueTriple[];
  /**
   * Stays empty when the class depends on the value; the triples carry it then.
   */
  cssClass: string;
  iconCssClass?: string;
  /** A heading above the row; false asks for a line there. */
  labelAbove?: string | boolean;
}

export interface DisplayRows {
  title?: string;
  rows: Map<string, DisplayRow>;
}

/**
 * Zero and false are values and get shown.
 */
const isEmpty = (value: unknown): boolean => value === undefined || value === null || value === "";

/**
 * Follows a path such as "payloadSlim.props.od" through own properties only. A missing parent
 * gives undefined, and so do all steps after it.
 */
const valueAt = (item: object, path: string): unknown =>
  path.split(".").reduce<unknown>((value, name) => {
    const isParent = typeof value === "object" && value !== null && Object.hasOwn(value, name);
    return isParent ? (value as { [name: string]: unknown })[name] : undefined;
  }, item);

/**
 * What cannot be read as a date is shown as it came.
 */
const formatted = (value: unknown, format: string): string => {
  const date = toDate(value as string);
  return isValidDate(date) ? formatDateTime(date, format) : String(value ?? "");
};

/**
 * A map that is a text replaces every value; otherwise a value without an entry stays as it is.
 */
const mapped = (text: string, map: TextOrMap | undefined): string =>
  typeof map === "string" ? map : ((map && Object.hasOwn(map, text) ? map[text] : undefined) ?? text);

function toTriple(element: unknown, definition: Field): ValueTriple {
  const { cssClass, format, mapValue, mapValueHover, labelYes = "áno", labelNo = "nie" } = definition;
  // An element that is itself a list holds the shown value and the one for the hover; a single
  // value serves as both.
  const pair = Array.isArray(element) ? element : [element];
  const [first, second = first] = pair;
  const key = String(first);
  // The class is looked up by the raw value, before any mapping, and "*" stands for the values not
  // listed.
  const css = typeof cssClass === "object" ? (cssClass[key] ?? cssClass["*"] ?? "") : (cssClass ?? "");

  let shown = mapped(key, mapValue);
  let hover = mapped(String(second), mapValueHover);
  if (format === "date") shown = formatted(first, "DD.MM.YYYY");
  if (format === "date-time") shown = formatted(first, "HH:mm DD.MM.YYYY");
  if (format === "YesNo") {
    // Only 1, true and "1" mean yes, so 0 gives `labelNo`.
    shown = first === 1 || first === true || first === "1" ? labelYes : labelNo;
    hover = shown;
  }
  // Whoever points at a date wants no technical text.
  if (second === first && format?.startsWith("date")) hover = shown;
  // A leading colon names an icon: "N02" mapped to ":note" gives the class " icon", and
  // `valToIcon` can draw it.
  return [shown, hover, shown.startsWith(":") ? `${css} icon` : css];
}

function buildRow(item: SearchItem, path: string, given: Field | undefined): DisplayRow | undefined {
  // A path may be listed without a description; its row then has an empty label.
  const definition = typeof given === "object" ? given : { label: false as const };
  const found = valueAt(item, path);
  const label = definition.label || "";
  if (definition.data?.plugin) {
    // The value of this row is one empty triple, because `formBuilder` would drop a row with none.
    // A note that is there only changes the class of the icon.
    if (definition.data.plugin !== "comment" || found === false) return undefined;
    return {
      field: "comment",
      label: iconHtml("comment", "tiny", label),
      value: [["", "", ""]],
      cssClass: "",
      iconCssClass: found ? "warn-high" : "",
    };
  }
  const value = isEmpty(found) ? definition.default : found;
  if (isEmpty(value)) return undefined;
  // A list of nothing but empty elements leaves no triples, and thereby no row.
  const elements = (Array.isArray(value) ? value : [value]).filter((element) => !isEmpty(element));
  const { labelIcon, labelAbove, cssClass } = definition;
  return {
    field: path,
    label: labelIcon ? iconHtml(labelIcon.slice(1), "tiny", label) : escapeHtml(label),
    value: elements.map((element) => toTriple(element, definition)),
    cssClass: typeof cssClass === "string" ? cssClass : "",
    ...(labelAbove === undefined ? {} : { labelAbove }),
  };
}

const propertyRow = ([name, value]: [string, unknown]): DisplayRow => {
  const isObject = typeof value === "object" && value !== null;
  // An object or a list is shown as JSON, so an empty list still appears, as "[]".
  const text = isEmpty(value) ? "" : isObject ? JSON.stringify(value) : String(value);
  return { field: name, label: escapeHtml(name), value: text ? [[text, text, ""]] : [], cssClass: "" };
};

/** The lines under a search result ("props") or in its window ("detail"), as the data server defines them. */
export function formBuilder(item: SearchItem | null | undefined, kind: "props" | "detail"): DisplayRows {
  if (!item) return { rows: new Map() };
  const optionsOf = { props: getPropsOptionsForClass, detail: getDetailOptionsForClass }[kind];
  const given = optionsOf?.(item.classId ?? "");
  if (!given) return { rows: new Map() };
  const definition: Definition = given === true ? { all: true, positions: true } : given;

  const { positions, fields = {}, title } = definition;
  // With `positions` true, no path is named here, and rows come from `all` alone.
  const rows = Array.isArray(positions) ? positions.map((path) => buildRow(item, path, fields[path])) : [];
  if (definition.all) rows.push(...Object.entries(item).map(propertyRow));
  const shown = rows.filter((row): row is DisplayRow => row !== undefined && row.value.length > 0);
  if (positions === true) shown.sort((a, b) => a.label.localeCompare(b.label, "sk"));
  // One row for each field: when `all` repeats a path of `positions`, the later row replaces the
  // earlier one but keeps its place.
  return { ...(title ? { title } : {}), rows: new Map(shown.map((row) => [row.field, row])) };
}
