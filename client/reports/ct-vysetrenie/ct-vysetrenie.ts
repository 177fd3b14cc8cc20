/** Request for a computed tomography. */
import { buildAddress } from "../runtime/format.ts";
import {
  day,
  defineForm,
  html,
  patientNumber,
  requestedDiagnosis,
  roomForStamp,
  ruledCells,
} from "../runtime/index.ts";
import { otherRequests } from "../runtime/other-requests.ts";
import css from "./ct-vysetrenie.css?inline";

// The two strings of needs belong together: the section that the report depends on, and the Slovak
// message saying that the record lacks it. The same section code stands in three places of this
// form and has to be changed in all of them.
defineForm({
  margin: 5,
  flow: true,
  css,
  needs: ["z-ct-vysetrenie", "dekurz neobsahuje sekciu z-ct-vysetrenie"],
  sheets({ data: { p, s, u } }, rec) {
    // The answers come from this one section, while the patient, the time and the sender come from
    // the data of the record.
    const request = rec.first("z-ct-vysetrenie", "");
    // The signed-in user's identity fills the first row: his code, a slash, the code of his
    // practice, then his name.
    const { identity } = u;
    // Whatever otherRequests yields is spread in front, so those sheets precede the CT request. In
    // the table the number closing a cell is its width. With a cell without a number taken as one,
    // each row adds up to four: 3 and 1 for the name, 2, 1 and 1 for the laboratory. A changed row
    // should keep that sum.
    return [
      ...otherRequests(rec, "z-ct-vysetrenie"),
      html`<header><h1>Žiadanka na CT vyšetrenie</h1></header>
        ${ruledCells([
          [
            [
              "Odosielajúce pracovisko (oddelenie, lekár):",
              html`${identity.code}/${identity.pzs.code}&nbsp; ${identity.name}`,
              4,
            ],
          ],
          [
            ["Meno, priezvisko", html`${p.firstName} ${p.lastName}`, 3],
            ["Rodné číslo", patientNumber(p)],
          ],
          [
            ["Adresa trvalého pobytu", buildAddress(p), 3],
            ["Poisťovňa", p.billTo],
          ],
          [["Dátum a čas vyšetrenia:", request.markup("termin"), 4]],
          [["Diagnóza číslom podľa MKCH", requestedDiagnosis(rec, request, "dg").text, 4]],
          [["Ktorá oblasť má byť vyšetrená:", request.markup("oblast"), 4]],
          [["Epikríza:", request.markup("epikriza"), 4]],
          [["Klinická otázka:", request.markup("otazka"), 4]],
          [
            [
              "Výsledky predchádzajúcich vyšetrení (USG, RTG, laboratórne výsledky, operácie, atď./:",
              request.markup("predchadzajuce_vysetrene"),
              4,
            ],
          ],
          [
            ["Laboratórne hodnoty:", request.markup("labak"), 2],
            ["Urea v sére:", request.markup("labak_urea")],
            ["Kreatinín v sére:", request.markup("labak_kreatin")],
          ],
          [
            [
              "Alergická anamnéza (v prípade pozitivity záznam o vykonaní antialergickej prípravy podľa smerníc):",
              request.markup("alergia"),
              4,
            ],
          ],
          [["Rizikové faktory pre vznik kontrastom indukovanej nefropatie:", request.markup("rizika"), 4]],
          [
            ["Dátum", day(s.time), 2],
            ["Pečiatka a podpis indikujúceho lekára", roomForStamp, 2],
          ],
        ])}`,
    ];
  },
});
