/** Finding for an assessing doctor on two pages. */
import { assessmentForm } from "../runtime/assessment.ts";
import { written } from "../runtime/finding.ts";
import { defineForm, html } from "../runtime/index.ts";
import css from "./posudzovaci-nalez-kratsi.css?inline";

// Splits the shared assessment into two sheets: history with condition, then internal findings and
// closing. Both parts of the finding go into one written call, divided by a blank line.
defineForm(
  assessmentForm(
    ({ finding, history, condition, internal, closing }) => [
      html`${history}${condition}`,
      html`${internal}${written(finding.markup("nalez_a"), html`<br><br>`, finding.markup("nalez_b"))}${closing}`,
    ],
    css,
  ),
);
