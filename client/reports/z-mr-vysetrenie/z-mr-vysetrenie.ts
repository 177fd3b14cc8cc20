/** Request for a magnetic resonance. */
import { timeSlovak } from "../../../shared/time-helper.ts";
import { day, defineForm, html, requestedDiagnosis } from "../runtime/index.ts";
import { otherRequests } from "../runtime/other-requests.ts";
import { qzRenderFooter, qzRenderHeader, requestRows, requestStyles } from "../runtime/request-sheet.ts";

// A request that flows over as many pages as its answers need, in the styles it shares with the
// other requests.
defineForm({
  margin: 5,
  flow: true,
  css: requestStyles,
  needs: ["z-mr-vysetrenie", "dekurz neobsahuje sekciu z-mr-vysetrenie"],
  // `otherRequests` gets the name of this section and its sheets come first; the magnetic
  // resonance is the last sheet of the print.
  sheets({ data }, rec) {
    const request = rec.first("z-mr-vysetrenie", "");
    // May be missing. The row below therefore formats day and time only after checking it, and
    // keeps its label without an appointment.
    const appointment = request.date("termin");
    // The paper has no line for it, and beside the question about implants the answer would be dangerous.
    const risks = request.text("rizika")
      ? [["Rizikové faktory pre vznik kontrastom indukovanej nefropatie:", request.markup("rizika")] as const]
      : [];
    // Rows with a single element are a label or a gap without an answer. `risks` is spread into
    // the list and adds one row or none, so that question disappears when nobody answered it,
    // while the remaining questions are handed over with their labels even when the answer is
    // empty. The diagnosis is the one answer not read straight from its field:
    // `requestedDiagnosis` gets the whole record besides the request.
    return [
      ...otherRequests(rec, "z-mr-vysetrenie"),
      html`<div class="qzziadanka">
        ${qzRenderHeader(data, "Žiadanka o vyšetrenie magnetickou rezonanciou (MR)")}
        ${requestRows([
          ["Objednaný:", appointment && `${day(appointment)} ${timeSlovak(appointment)}`],
          [" "],
          ["Termín vyšetrenia oznámiť na adresu pacienta/lekára:"],
          ["Bol už pacient na MR vyšetrení? Kedy? Kde?", request.markup("predchadzajuce_vysetrene")],
          ["Ktorý orgán má byť MR vyšetrený:", request.markup("oblast")],
          ["Otázka, na ktorú má dať MR vyšetrenie odpoveď:", request.markup("otazka")],
          ["Požiadavka na narkózu:", request.markup("narkoza")],
          ["Alergia v anamnéze:", request.markup("alergia")],
          [
            "Implentovaný kardiostimuláror je absolútnou kontraindikáciou k vyšetreniu MR:",
            request.markup("kardiostimulator"),
          ],
          [
            "Prítomnosť kovových implantátov a úlomkov, ciev. scoriek, umelej chlopne, gravidita pacientky:",
            request.markup("implantaty"),
          ],
          ...risks,
          ["Epikríza:", request.markup("epikriza")],
          ["Výsledky vyšetrení:", request.markup("predchadzajuce_vysledky")],
          ["Diagnóza podstatná pre vyšetrenie:", requestedDiagnosis(rec, request, "dg").text],
        ])}
        <p>K vyšetreniu žiadame RDG dokumentáciu a chorobopis. Vypisovať dvojmo strojom!</p>
        <p>V prípade pozitívneho nálezu prosíme o zaslanie spätnej informácie.</p>
        ${qzRenderFooter(data)}
      </div>`,
    ];
  },
});
