/** The invoice's layout, as the maker of the PDF wants it. Sizes are points; margins go left, top, right, bottom. */
import { installation } from "../../../shared/installation.ts";
import type { Invoice, Party } from "./invoice-data.ts";

/**
 * A list of paragraphs that stands as one column. The DIČ line is left out when empty, whereas the
 * VAT line is printed in either case, with the number or with the statement that there is none.
 */
const party = (label: string, { name, addr, ico, dic, icdph }: Party): object[] => [
  { text: label, style: "partyLabel" },
  { text: name, style: "bold" },
  { text: addr },
  { text: `IČO: ${ico}` },
  ...(dic ? [{ text: `DIČ: ${dic}` }] : []),
  { text: icdph ? `IČ DPH: ${icdph}` : "Nie je platiteľ DPH" },
];

/**
 * The further arguments are names from the styles in toPaper and are applied after the alignment.
 */
const right = (text: string, ...styles: string[]): object => ({ text, style: ["right", ...styles] });

/**
 * Six columns, of which the name takes the width that is left over. Each row needs a cell for each
 * column, so the closing row starts with four empty ones. The total inside the loop is that of the
 * item; the closing row uses the invoice's. The header row is repeated when the table runs on to
 * another page.
 */
function itemTable({ items, total }: Invoice): object {
  const header = ["Názov položky", "Počet", "MJ", "Jedn.cena", "Cena spolu"];
  return {
    table: {
      headerRows: 1,
      widths: [15, "*", "auto", "auto", "auto", "auto"],
      body: [
        [right("Č.", "bold"), ...header.map((text) => ({ text, style: "bold" }))],
        ...items.map(({ n, name, qty, unit, price, total }) => [
          right(n),
          name,
          ...[qty, unit, price, total].map((text) => right(text)),
        ]),
        ["", "", "", "", right("Celkom EUR", "bold"), right(total, "bold")],
      ],
    },
    layout: "headerLineOnly",
    margin: [0, 10, 0, 10],
  };
}

export function toPaper(invoice: Invoice): object {
  const { docType, docNumber, vs, iban, swift, authority, total, preText, items } = invoice;
  // The order must match that of the three headings in the table below: issued, supplied, due.
  const dates = [invoice.dateCreated, invoice.dateSupplied, invoice.dateDue];
  // Optional parts are spread in as empty lists, so they leave no gap when there is no register
  // entry, introductory text or item. The payment box is a table within a table: the outer one
  // draws the frame, and the inner one sets out its columns without lines. At the end, two empty
  // columns push the signature to the right. Its table has an empty header row because the chosen
  // layout draws a line just below the header, which becomes the line to sign on.
  return {
    // Else the window shows a random address.
    info: { title: `${docType} ${docNumber}` },
    defaultStyle: { fontSize: 10, columnGap: 20 },
    styles: {
      bold: { bold: true },
      italics: { italics: true },
      right: { alignment: "right" },
      center: { alignment: "center" },
      marginTop: { margin: [0, 5, 0, 0] },
      important: { bold: true, fontSize: 11 },
      title: { fontSize: 14, margin: [0, 0, 0, 15] },
      partyLabel: { fontSize: 12, bold: true, color: "grey" },
      documentFooterCenter: { fontSize: 10, margin: [5, 5, 5, 5], alignment: "center" },
    },
    footer: { text: `Vytvorené v Olva, ${installation.websiteUrl}`, style: "documentFooterCenter" },
    content: [
      { text: [`${docType} `, { text: docNumber, style: "bold" }], style: "title" },
      { columns: [party("DODÁVATEĽ", invoice.supplier), party("ODBERATEĽ", invoice.customer)] },
      ...(authority
        ? [{ text: `Spoločnosť je zapísaná v ${authority}.`, style: ["italics", "marginTop"] }]
        : []),
      {
        table: {
          headerRows: 1,
          widths: ["*", "*", "*"],
          body: [
            ["Dátum vystavenia", "Dátum dodania", "Dátum splatnosti"].map((text) => ({
              text,
              style: "center",
            })),
            dates.map((text) => ({ text, style: ["important", "center"] })),
          ],
        },
        layout: "noBorders",
        margin: [0, 5, 0, 0],
      },
      {
        table: {
          widths: ["*"],
          body: [
            [
              {
                table: {
                  headerRows: 1,
                  widths: ["*", "auto", "auto", "auto"],
                  body: [
                    ["IBAN", "SWIFT", "VS", right("Suma na úhradu")],
                    [
                      { text: iban, style: "important" },
                      { text: swift, style: "important" },
                      vs,
                      right(total, "important"),
                    ],
                  ],
                },
                layout: "noBorders",
              },
            ],
          ],
        },
        margin: [0, 5, 0, 15],
      },
      ...(preText ? [{ text: preText }] : []),
      ...(items.length ? [itemTable(invoice)] : []),
      { text: "\n\n\n\n" },
      {
        columns: [
          { text: "" },
          { text: "" },
          {
            table: { headerRows: 1, widths: [150], body: [[""], [{ text: "podpis", style: "center" }]] },
            layout: "headerLineOnly",
          },
        ],
      },
    ],
  };
}
