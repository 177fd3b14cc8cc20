/** Request for an X-ray picture. */
import {
  day,
  defineForm,
  html,
  type Insertable,
  patientNumber,
  requestedDiagnosis,
  signature,
} from "../runtime/index.ts";
import { otherRequests } from "../runtime/other-requests.ts";
import css from "./rtg.css?inline";

/**
 * The label stays in normal weight and the text is bold, so the doctor's entries stand out from
 * the printed form.
 */
const value = (label: string, text: Insertable) => html`${label} <b>${text}</b>`;

defineForm({
  flow: true,
  css,
  needs: ["z-rtg", "dekurz neobsahuje sekciu z-rtg"],
  // Papers from `otherRequests` come before this one in the list. In the address the comma depends
  // on the street: "Lesná 5", "Zvolen" and "96001" give "Lesná 5, Zvolen 96001", while an empty
  // street gives "Zvolen 96001" with no comma left over.
  sheets({ data: { p, s, u } }, rec) {
    const request = rec.first("z-rtg", "");
    // The sheet prints `code || text`, so the wording of the diagnosis appears only when its code
    // is empty, and the two are not printed together.
    const { code, text } = requestedDiagnosis(rec, request, "dg_text");
    return [
      ...otherRequests(rec, "z-rtg"),
      html`<p>RTG pracovisko: </p><p>RTG protokol: </p>
        <header><hr><h1>Žiadanka na RTG vyšetrenie</h1><hr></header>
        <table>
          <tr>
            <td>${value("Meno:", html`${p.firstName} ${p.lastName}`)}</td>
            <td>${value("Zdravotná poisťovňa:", p.billTo)}</td>
          </tr>
          <tr>
            <td>${value("Bydlisko:", html`${p.address && `${p.address}, `}${p.city} ${p.postcode}`)}</td>
            <td>${value("Rodné číslo:", patientNumber(p))}</td>
          </tr>
        </table>
        <div class="rows">
          <p>${value("Klinická diagnóza:", code || text)}</p>
          <p>${value("Epikríza:", request.markup("epikriza"))}</p>
          <p>${value("Ktorá oblasť má byť vyšetrená:", request.markup("predmet"))}</p>
        </div>
        <footer><div>Vystavené: ${day(s.time)}</div>${signature(u.identity)}</footer>`,
    ];
  },
});
