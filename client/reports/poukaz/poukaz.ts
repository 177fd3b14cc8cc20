/** A voucher for each medical aid. */
import { prescriptionBarcode } from "../runtime/barcode.ts";
import { buildAddress } from "../runtime/format.ts";
import {
  area,
  blank,
  day,
  defineForm,
  html,
  monospaced,
  patientNumber,
  place,
  problem,
  separator,
  spaced,
} from "../runtime/index.ts";
import {
  lines,
  missing,
  nameOf,
  payerBoxes,
  quantityLine,
  recommendationOf,
  smallMonospaced,
} from "../runtime/prescription.ts";

/**
 * Turns every pp section that names an aid into a voucher front of 148 by 210, with values placed
 * at fixed positions. A front may be preceded by a notice about a missing diagnosis and followed
 * by a separator and a back naming the recommending doctor. The sheets of all aids end up in one
 * flat list, so their order here is the order of the output.
 */
const boxes = `${monospaced}; ${spaced(3)}`;

defineForm({
  margin: 0,
  needs: ["pp", "dekurz neobsahuje žiadny poukaz na pomôcku"],
  ownAutoprint: true,
  sheets: ({ data: { p, s, u, m } }, rec) =>
    // A section without an aid was begun and left.
    rec.all("pp", "").flatMap((aid) => {
      if (!aid.text("id")) return [];
      // Looked up for each aid separately, so two vouchers of one record may carry different
      // diagnoses. The same lookup decides both the placeholder on the front and the notice before
      // it.
      const vd = rec.before("vd", aid, "");
      const barcode = aid.text("barcode");
      const recommendation = recommendationOf(aid, m);
      // "0" crosses the temporary box and "1" the permanent one; with any other answer neither
      // gets a cross.
      const need = aid.choice("need");
      const front = place(
        [
          ["doctor", 93, 21],
          ["payer", 22, 26, boxes],
          ["patient", 0, 39, area(76)],
          ["rc", 78, 39],
          ["address", 0, 48, area(91)],
          ["diagnosis", 93, 48, boxes],
          ["code", 8, 62, boxes],
          ["text", 0, 69, `${area(70, 45)}; ${smallMonospaced}`],
          ["reason", 0, 140, `${area(50, 15)}; font-size: 80%`],
          ["date", 58, 140],
          ["temporary", 51, 149],
          ["permanent", 33, 149],
        ],
        {
          doctor: u.identity.code,
          payer: payerBoxes(s.billTo),
          patient: html`${p.firstName} ${p.lastName}`,
          rc: patientNumber(p),
          address: buildAddress(p),
          diagnosis: vd.id("id") || missing,
          code: aid.id("id"),
          text: html`<div class="text">${lines([nameOf(aid).join(","), quantityLine(aid)])}</div>${
            barcode && prescriptionBarcode(barcode)
          }`,
          reason: aid.markup("reason"),
          date: day(s.time),
          temporary: need === "0" && "x",
          permanent: need === "1" && "x",
        },
      );
      const back = place([["text", 20, 30, `${area(110)}; font-size: 110%`]], {
        text: lines(["Odporúčajúci lekár:", "", ...recommendation]),
      });
      // An aid with a diagnosis and no recommendation gives just the front. One without a
      // diagnosis but with a recommendation gives four entries: notice, front, separator, back.
      // The back must directly follow its separator, which asks for the last voucher to be turned
      // over.
      return [
        ...(vd.id("id") ? [] : [problem("V predpise zdr. pomôcky chýba vykázaná diagnóza (vd).")]),
        blank(148, 210, front),
        ...(recommendation.length
          ? [separator("Obráťte posledný poukaz. Vytláčí sa zadná strana."), blank(148, 210, back)]
          : []),
      ];
    }),
});
