/** What the two papers on a death have in common. */
import { html, type Markup } from "./html.ts";
import type { RecordReader } from "./record.ts";

export { default as deathStyles } from "./death.css?inline";

/** A line through words of the paper, millimetres. */
export const strike = (left: number, top: number, width: number): Markup =>
  html`<div class="strike" style="left: ${left}mm; top: ${top}mm; width: ${width}mm"></div>`;

/** Both papers need the further data of the deceased. */
export const orWhatIsMissing = <Item>(
  rec: RecordReader,
  sheets: () => readonly (Markup | Item)[],
): readonly (Markup | Item)[] =>
  rec.has("b-rd")
    ? sheets()
    : [
        html`<p class="no-data">V dekurze chýba sekcia Rozširené demografické údaje(b-rd). Prosím vložte sekciu a vyplnte potrebné údaje.</p>`,
      ];
