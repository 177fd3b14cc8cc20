/** What a procedure over many records did, or would do. */
import { asText } from "../../../shared/scalar.ts";
import type { BulkEdit } from "../../../shared/types/print-lists.ts";
import { cleanMarkup, html } from "../runtime/html.ts";
import { defineList, slowly } from "../runtime/list.ts";
import css from "./test-hr.css?inline";

void defineList<BulkEdit>({
  css,
  // The markup is complete only after slowly has gone through the rows, so the result has to be
  // awaited.
  async show({ data: { procedureTitle, headers, rows } }) {
    // Shares 24 units evenly among the columns, rounded down: 5 headers give 4. Without headers
    // the divisor is 1, so the width is 24 and not Infinity.
    const width = Math.floor(24 / Math.max(1, headers.length));
    return html`<h1>Hromadné úpravy dekurzov</h1>
      <h2>Výsledky "${procedureTitle}"</h2>
      <div style="--width: ${width}">
        <div class="cells names">${headers.map((header) => html`<b>${header}</b>`)}</div>
        ${await slowly(
          rows,
          (row) =>
            html`<div class="row cells">
              ${row.map((cell) => html`<div>${cleanMarkup(asText(cell), { tables: true })}</div>`)}
            </div>`,
        )}
      </div>`;
  },
});
