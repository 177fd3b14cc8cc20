/** Pieces of forms that are printed whole. */
import type { PrintIdentity } from "../../../shared/types/print.ts";
import { html, type Insertable, type Markup } from "./html.ts";

/** What the doctor filled in, on a dotted line of this width; an empty one is for his pen. */
export const filled = (value: Insertable, width: string): Markup =>
  html`<span class="filled" style="width: ${width}">${value}</span>`;

/** What a ruled cell says, with its label above it; an empty one keeps its line for a pen. */
export type Cell = readonly [label: string, value: Insertable, columns?: number];

/** A whole table of such cells, four columns wide. Texts make their row as high as they need. */
export const ruledCells = (rows: readonly (readonly Cell[])[]): Markup =>
  html`<table class="ruled">
    <colgroup><col style="width: 25%"><col style="width: 25%"><col style="width: 20%"><col></colgroup>
    ${rows.map(
      (cells) =>
        html`<tr>${cells.map(
          ([label, value, columns = 1]) =>
            html`<td colspan="${columns}"><label>${label}</label><div>${value}</div></td>`,
        )}</tr>`,
    )}
  </table>`;

export const roomForStamp: Markup = html`<div class="stamp"></div>`;

/** Stamp, line, and below it who signs. */
export const signature = ({ stamp, name, code }: PrintIdentity): Markup =>
  html`<div class="sign">
    ${stamp && html`<img src="${stamp}" alt="">`}
    <div>${name}<br>${code}</div>
  </div>`;
