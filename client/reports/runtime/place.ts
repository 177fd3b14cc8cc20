import { html, type Insertable, type Markup } from "./html.ts";

/** What stands there, millimetres from the left and the top of the form's area, and its style where it has one. */
export type Place<Key extends string = string> = readonly [
  key: Key,
  left: number,
  top: number,
  style?: string,
];

/** Puts each value on its place. A value may have several places, and a place may stay empty. */
export const place = <Key extends string>(
  rows: readonly Place<Key>[],
  values: { readonly [key in Key]: Insertable },
): Markup =>
  html`${rows.map(
    ([key, left, top, style]) =>
      html`<div class="place" style="left: ${left}mm; top: ${top}mm; ${style}">${values[key]}</div>`,
  )}`;

/** The style of what is written into boxes. */
export const monospaced = 'font-family: "Courier New", monospace';

/** The style of a value whose letters stand in boxes of their own: the gap between them, in millimetres. */
export const spaced = (gap: number): string => `letter-spacing: ${gap}mm`;

/** The style of a text of several lines, in millimetres. Without a height it ends at the next value below it. */
export const area = (width: number, height?: number): string =>
  `white-space: normal; width: ${width}mm${height ? `; --height: ${height}` : ""}`;

/** A paper that is smaller than the sheet that holds it, in millimetres. */
export const blank = (width: number, height: number, content: Insertable, kind: Insertable = ""): Markup =>
  html`<div class="blank ${kind}" style="width: ${width}mm; height: ${height}mm">${content}</div>`;
