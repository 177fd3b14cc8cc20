/** Pieces of forms that are printed whole. */
import { checkboxEntity } from "../../../shared/formatter-helper.ts";
import type { PrintIdentity } from "../../../shared/types/print.ts";
import { html, type Insertable, Markup } from "./html.ts";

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

/** A label and what was filled in, as a paragraph of its own. */
export const entry = (label: Insertable, value?: Insertable): Markup =>
  html`<div class="entry">${label} <b>${value}</b></div>`;

/** Such entries with their values below each other. With `dotted`, an empty value is a line for a pen. */
export const entries = (
  labelWidth: string,
  rows: readonly (readonly [label: Insertable, value: Insertable])[],
  kind: "" | "dotted" = "",
): Markup =>
  html`<div class="entries ${kind}" style="--label: ${labelWidth}">
    ${rows.map(([label, value]) => html`<div><label>${label}</label><b>${value}</b></div>`)}
  </div>`;

/** A dotted line of its own. A long text makes several of it. */
export const fillInLine = (value: Insertable): Markup => html`<div class="fill-in">${value}</div>`;

/** Crosses out words that do not apply. A whole block has the class `struck`, and its empty lines are crossed, too. */
export const struckUnless = (applies: boolean, words: Insertable): Markup =>
  applies ? html`${words}` : html`<s>${words}</s>`;

/** A box, ticked or not, and what it stands for. */
export const tickBox = (isTicked: boolean, label: Insertable): Markup =>
  html`<span class="tick-box">${new Markup(checkboxEntity(Number(isTicked)))}${label}</span>`;

/** A line for a signature, with room for the stamp above it. It never stands alone on a sheet. */
export const signatureLine = (...captions: Insertable[]): Markup =>
  html`<div class="signature-line">${captions.map((caption) => html`<div>${caption}</div>`)}</div>`;

/** A text on a fixed sheet that has this room, in millimetres: what stands below it never moves (`fit`). */
export const limited = (height: number, text: Insertable): Markup =>
  html`<div style="height: ${height}mm"><div class="place limited" style="--height: ${height}">${text}</div></div>`;
