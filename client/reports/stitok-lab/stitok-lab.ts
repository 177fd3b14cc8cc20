/** The label of a sample tube. */
import { defineForm, patientNumber, place } from "../runtime/index.ts";
import css from "./stitok-lab.css?inline";

defineForm({
  page: [56, 22],
  margin: 0,
  css,
  needs: ["z-lab", "dekurz neobsahuje sekciu Žiadanka o laboratórne vyšetrenie:"],
  ownAutoprint: true,
  // The names in the list must equal the keys of the values object. The lines start at 5, 10 and
  // 15 on a label 22 high.
  sheets: ({ data: { p } }) => [
    place(
      [
        ["firstName", 2, 5],
        ["lastName", 2, 10],
        ["rc", 2, 15],
      ],
      { firstName: p.firstName, lastName: p.lastName, rc: patientNumber(p) },
    ),
  ],
});
