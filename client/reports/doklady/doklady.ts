/** The invoices of a monthly closing: a sheet with the sum, then its items on as many as they need. */
import { addDays } from "../../../shared/calendar-helper.ts";
import { toCurrency, vs } from "../../../shared/formatter-helper.ts";
import { toDate } from "../../../shared/time-helper.ts";
import { defineDocuments, type PrintedDocument } from "../runtime/documents.ts";
import { day } from "../runtime/format.ts";
import { cleanMarkup, html, type Markup } from "../runtime/html.ts";
import css from "./doklady.css?inline";

/**
 * Turns the invoices of type "fa0" among the items of a job into printed documents. The callback
 * given to defineDocuments filters the items and hands the rest to print, which joins the first
 * sheet with an item sheet if the invoice has rows. Both sheets take their top from head and their
 * sum from total, so the number and the amount agree between them. The amount comes from the
 * footer as it stands; the rows are not added up here.
 */
interface Party {
  name?: string;
  address?: string;
  city?: string;
  psc?: string;
  ico?: string;
  dic?: string;
  icdph?: string;
  bank?: string;
  iban?: string;
  swift?: string;
}

interface Item {
  /** Of a heading, which has no amount. */
  sectionLabel?: string;
  label?: string;
  desc?: string;
  sum?: string | number;
}

interface Invoice {
  type?: string;
  header?: {
    cisloFa?: string;
    datumOdoslania?: string;
    dniSplatnosti?: string | number;
    from?: Party;
    to?: Party;
    authority?: string;
    /** Markup. */
    message?: string;
  };
  rows?: Item[];
  footer?: { total?: string | number };
}

type Header = NonNullable<Invoice["header"]>;

/**
 * The number of days may be text or a number: "14" and 14 both give 14. A missing or unreadable
 * one parses to NaN, which becomes 0, so the invoice is due on the day it was issued.
 */
const dueDate = ({ datumOdoslania, dniSplatnosti }: Header): Date =>
  addDays(toDate(datumOdoslania), Number.parseInt(String(dniSplatnosti), 10) || 0);

const infoPlatcaDph = (supplier?: Party): string =>
  supplier?.icdph ? "Dodávateľ je platca DPH" : "Dodávateľ nie je platca DPH";

const head = ({ cisloFa }: Header): Markup =>
  html`<div class="box halves">
    <div>Variabilný symbol: ${vs(cisloFa)}<br>Konštantný symbol: 308</div>
    <div class="big right"><b>Faktúra: ${cisloFa}</b></div>
  </div>`;

/**
 * The label and the tax number are printed with nothing between them, so a space has to come as
 * part of vatLabel.
 */
const party = (
  title: string,
  { name, address, city, psc, ico, dic, icdph }: Party,
  vatLabel: string,
): Markup =>
  html`<div><b>${title}</b><br><b>${name}</b><br>${address}<br>${city}<br>${psc}<br><br>IČO: ${ico}<br>DIČ: ${dic}<br>${vatLabel}${icdph}</div>`;

const total = ({ footer }: Invoice): Markup =>
  html`<span class="big">K&nbsp;ÚHRADE CELKOM: <b>${toCurrency(footer?.total)}</b></span>`;

/**
 * A missing header, supplier or customer becomes an empty object, so the sheet keeps its layout.
 * The message is markup and goes through cleanMarkup, unlike the other fields, which are inserted
 * as values.
 */
function firstSheet(invoice: Invoice): Markup {
  const { header = {} } = invoice;
  const { from = {}, to = {}, authority, message = "", datumOdoslania } = header;
  return html`<div class="sheet"><div class="area">
    ${head(header)}
    <div class="box halves divided parties">
      ${party("Dodávateľ", from, "IČ DPH:")}
      ${party("Odberateľ", to, "IČ DPH: ")}
    </div>
    <div class="box halves divided payment">
      <div><b>Bankové spojenie:</b><br><br>${from.bank}<br>IBAN: ${from.iban}<br>SWIFT: ${from.swift}</div>
      <div>
        <b>Dodacie a&nbsp;platobné podmienky:</b><br><br>
        Dátum vyhotovenia faktúry: ${day(datumOdoslania)}<br>
        Dátum dodania služby/tovaru: ${day(datumOdoslania)}<br>
        Dátum splatnosti: ${day(dueDate(header))}
      </div>
    </div>
    <div class="message">
      ${authority && html`<div class="box">${authority}</div>`}
      <div class="text">${cleanMarkup(message)}</div>
    </div>
    <div class="box foot">
      <div class="stamp">Pečiatka a&nbsp;podpis</div>
      <div class="vat">${from.icdph} ${infoPlatcaDph(from)}</div>
      <div class="total">${total(invoice)}</div>
    </div>
  </div></div>`;
}

/**
 * The amount is tested against undefined and "" because a plain truth test would also drop a
 * numeric 0, which has to be printed as an amount.
 */
const item = ({ label, sectionLabel, desc, sum }: Item): Markup =>
  html`<div class="${sectionLabel ? "item heading" : "item"}">
    <div>${label} ${sectionLabel && html`<b>${sectionLabel}</b>`} ${desc && html`<span class="desc">${desc}</span>`}</div>
    <div class="right">${sum !== undefined && sum !== "" && toCurrency(sum)}</div>
  </div>`;

const itemSheet = (invoice: Invoice, rows: readonly Item[]): Markup =>
  html`<div class="sheet"><div class="area">
    ${head(invoice.header ?? {})}
    <div class="message"><div class="text">Rozpis položiek:</div></div>
    <div class="continued">${rows.map(item)}</div>
    <div class="box foot"><div class="total">${total(invoice)}</div></div>
  </div></div>`;

/**
 * Missing and empty rows both leave the first sheet alone. Number 2024001 gives the title
 * "fa-2024001.pdf", a missing number "fa-.pdf".
 */
const print = (invoice: Invoice): PrintedDocument => ({
  title: `fa-${invoice.header?.cisloFa ?? ""}.pdf`,
  sheets: html`${firstSheet(invoice)}${invoice.rows?.length ? itemSheet(invoice, invoice.rows) : ""}`,
});

defineDocuments<{ items?: Invoice[] }>(css, ({ items = [] }) =>
  // Other documents have pages of their own.
  items.filter(({ type }) => type === "fa0").map(print),
);
