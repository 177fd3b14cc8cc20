/** Document numbers that were just taken, to be written by hand. */
import type { IssuedNumbers } from "../../../shared/types/print-lists.ts";
import { html } from "../runtime/html.ts";
import { defineList } from "../runtime/list.ts";
import css from "./sequence.css?inline";

void defineList<IssuedNumbers>({
  css,
  show: ({ data: { sequences } }) =>
    html`<h2>použite nasledovné čísla dokladu:</h2>
      ${sequences.map(
        (number, index) =>
          html`${index === sequences.length - 1 && html`<p class="last">posledné použité číslo</p>`}
            <p>${number}</p>`,
      )}`,
});
