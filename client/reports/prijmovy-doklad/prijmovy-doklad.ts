/** A receipt for what a patient paid, drawn and filled in on plain paper. */
import { defineForm, html, place } from "../runtime/index.ts";
import paper from "./paper.ts";
import css from "./prijmovy-doklad.css?inline";

// Lays the values of the first b-pd section over the drawn receipt. The positions belong to the
// drawing in paper.ts, so moving a dotted line there means moving its value here.
defineForm({
  margin: 0,
  css,
  needs: ["b-pd", "dekurz neobsahuje sekciu Príjmový doklad"],
  copies: true,
  sheets({ data: { p, u } }, rec) {
    const receipt = rec.first("b-pd");
    const { pzs } = u.identity;
    // The number and the date are listed twice, so one value fills both the head of the receipt
    // and the journal line below. Price, currency, price with VAT and the amount in words all
    // follow from the choice in ucel, which keeps them in step with the printed purpose.
    const values = place(
      [
        ["practice", 35, 27],
        ["number", 157, 40],
        ["ico", 35, 42],
        ["date", 134, 45],
        ["patient", 40, 50],
        ["price", 40, 62],
        ["currency", 51, 62],
        ["priceWithVat", 168, 62],
        ["byWord", 45, 66],
        ["purpose", 33, 70],
        ["doctor", 39, 78],
        ["number", 67, 85],
        ["date", 122, 90],
      ],
      {
        practice: pzs.name,
        number: receipt.markup("cislo_dokladu"),
        ico: pzs.ico,
        date: receipt.markup("datum", ""),
        patient: html`${p.firstName} ${p.lastName}`,
        price: receipt.choice("ucel", "price"),
        currency: receipt.choice("ucel", "currency"),
        priceWithVat: receipt.choice("ucel", "priceWithVat"),
        byWord: receipt.choice("ucel", "byWord"),
        purpose: receipt.markup("ucel"),
        doctor: u.display,
      },
    );
    return [html`${paper}<div class="values">${values}</div>`];
  },
});
