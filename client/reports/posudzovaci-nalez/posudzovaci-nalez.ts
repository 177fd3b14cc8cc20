/** Finding for an assessing doctor, with all guidance of the official form. */
import { MOVEMENT_FINDINGS, ONLY_THE_HANDICAP } from "../../../shared/official-wording.ts";
import { assessmentForm, footnote, guidance } from "../runtime/assessment.ts";
import { written } from "../runtime/finding.ts";
import { defineForm, html } from "../runtime/index.ts";

// Spreads the shared assessment over three sheets: history, then condition with internal findings
// and nalez_a, then nalez_b with the closing. Part B has a sheet to itself because the official
// guidance and its footnote are printed above the doctor's text.
defineForm(
  assessmentForm(({ finding, history, condition, internal, closing }) => [
    history,
    html`${condition}${internal}${written(finding.markup("nalez_a"))}`,
    html`<p class="label">II. B*</p>
    <p class="label">Pri ortopedických ochoreniach, neurologických ochoreniach a poúrazových stavoch</p>
    ${guidance(MOVEMENT_FINDINGS)}
    ${footnote(ONLY_THE_HANDICAP)}
    ${written(finding.markup("nalez_b"))}
    ${closing}`,
  ]),
);
