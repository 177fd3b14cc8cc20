/** Pieces of forms that are printed whole. */
import type { PrintIdentity } from "../../../shared/types/print.ts";
import { html, type Insertable, type Markup } from "./html.ts";

/** What the doctor filled in, on a dotted line of this width; an empty one is for his pen. */
export const filled = (value: Insertable, width: string): Markup =>
  html`<span class="filled" style="width: ${width}">${value}</span>`;

/** Stamp, line, and below it who signs. */
export const signature = ({ stamp, name, code }: PrintIdentity): Markup =>
  html`<div class="sign">
    ${stamp && html`<img src="${stamp}" alt="">`}
    <div>${name}<br>${code}</div>
  </div>`;
