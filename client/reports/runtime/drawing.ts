import { html, type Markup } from "./html.ts";

/** An official paper, drawn. All distances are millimetres from its left and upper edge. */
export interface Drawing {
  /** Width and height. */
  size: readonly [width: number, height: number];
  /** A label's place is its upper left corner, as that of a value. Without a size it has 2.8 mm. */
  labels: readonly (readonly [text: string, left: number, top: number, size?: number, style?: string])[];
  /** Labels of which a mark as wide as they are crosses out what does not apply. */
  choices?: readonly (readonly [text: string, left: number, top: number, width: number, size?: number])[];
  lines?: readonly (readonly [left: number, top: number, right: number, bottom: number])[];
  /** Lines to write on. */
  dotted?: readonly (readonly [left: number, top: number, right: number])[];
  boxes?: readonly (readonly [left: number, top: number, right: number, bottom: number])[];
  /** Boxes side by side for single letters. The value written into them has their width as its pitch. */
  combs?: readonly (readonly [left: number, top: number, width: number, height: number, count: number])[];
}

export function drawing({
  size: [width, height],
  labels,
  choices = [],
  lines = [],
  dotted = [],
  boxes = [],
  combs = [],
}: Drawing): Markup {
  return html`<svg class="paper" viewBox="0 0 ${width} ${height}" width="${width}mm" height="${height}mm">
    ${boxes.map(
      ([left, top, right, bottom]) =>
        html`<rect x="${left}" y="${top}" width="${right - left}" height="${bottom - top}"/>`,
    )}
    ${combs.map(
      ([left, top, width, height, count]) =>
        html`<path d="${Array.from(
          { length: count },
          (_, place) => `M${left + place * width} ${top}h${width}v${height}h${-width}z`,
        ).join("")}"/>`,
    )}
    ${lines.map(
      ([left, top, right, bottom]) => html`<line x1="${left}" y1="${top}" x2="${right}" y2="${bottom}"/>`,
    )}
    ${dotted.map(
      ([left, top, right]) => html`<line class="dotted" x1="${left}" y1="${top}" x2="${right}" y2="${top}"/>`,
    )}
    ${labels.map(
      ([text, left, top, size = 2.8, style = ""]) =>
        html`<text x="${left}" y="${top}" font-size="${size}" style="${style}">${text}</text>`,
    )}
    ${choices.map(
      ([text, left, top, width, size = 2.8]) =>
        html`<text x="${left}" y="${top - 0.5}" font-size="${size}" textLength="${width}" lengthAdjust="spacingAndGlyphs">${text}</text>`,
    )}
  </svg>`;
}

/** In place of a drawing: a scan of the paper, as large as the paper itself. */
export const scan = (picture: string, [width, height]: Drawing["size"]): Markup =>
  html`<img class="paper" src="${picture}" alt="" style="width: ${width}mm; height: ${height}mm">`;
