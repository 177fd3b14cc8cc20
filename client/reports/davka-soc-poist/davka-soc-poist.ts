/** What the Social Insurance Agency gets on paper with its batch: every examination of the month, with the sums. */
import { amountText, sumAmounts } from "../../../shared/money.ts";
import { defineDocuments, type PrintedDocument } from "../runtime/documents.ts";
import { chunkArray, day } from "../runtime/format.ts";
import { html, type Insertable, type Markup } from "../runtime/html.ts";
import css from "./davka-soc-poist.css?inline";

/**
 * Used both for cutting the rows into sheets and for numbering them, so the two cannot drift
 * apart. The layout has to hold this many rows together with head and foot.
 */
const ROWS = 30;

/**
 * Fields are looked up by the names in the columns table, and one that is absent leaves its cell
 * empty.
 */
type Row = { [field: string]: string | undefined };

interface Practice {
  name?: string;
  street?: string;
  city?: string;
  zip?: string;
  iban?: string;
  bank?: string;
  ico?: string | number;
  code?: string;
  /** Who checks the document at the agency. */
  posudkovyLekar?: { pobocka?: string; ico?: string; meno?: string; kod?: string };
}

interface SocPoistData {
  davka?: {
    allRows?: Row[];
    header?: {
      month?: string;
      datumOdoslania?: string;
      datumSplatnosti?: string;
      cisloFa?: string;
      from?: { ico?: string | number };
    };
  };
  "config-pzs"?: { [key: string]: Practice };
}

/**
 * Worked out once in documents and then handed to head, body and foot, which do no sums of their
 * own.
 */
interface Sheet {
  rows: readonly Row[];
  page: number;
  pages: number;
  /** Rows on the sheets before this one. */
  rowStart: number;
  /**
   * Sum of the rows on this sheet alone.
   */
  total: string;
  /** Of all sheets; only the last one says it. */
  grandTotal: string | false;
}

/** Keys with "@" are doctors. A server may hold practices of several companies. */
function practiceOf({ davka, "config-pzs": config = {} }: SocPoistData): Practice {
  const practices = Object.entries(config)
    .filter(([key]) => !key.includes("@"))
    .map(([, practice]) => practice);
  // May be a number on one side and a string on the other, hence the comparison as text. If the
  // header has none, nothing matches and the first practice is taken; if there is no practice
  // either, an empty one keeps the head from failing.
  const ico = davka?.header?.from?.ico;
  return practices.find((practice) => ico && String(practice.ico) === String(ico)) ?? practices[0] ?? {};
}

/** Width in parts of 24, the two lines of its title, and the field that it shows. */
const columns: readonly (readonly [width: number, first: string, second: string, field: string])[] = [
  [1, "Čís.", "vety", ""],
  [3, "Rod.číslo", "postenca", "rc"],
  [5, "Poistenec", "(priezvisko, meno)", "name"],
  [1, "Skr.", "výk.", "skratka"],
  [2, "Číslo", "PPN", "ppn"],
  [2, "Dátum", "výkonu", "date"],
  [2, "Dátum", "vyžiad.", "dRequested"],
  [1, "Pos.", "lek.", "lekar"],
  [1, "Kód.", "výk.", "vv"],
  [1, "Body", "", "body"],
  [2, "Hodnota", "bodu", "hodnotaBodu"],
  [2, "Suma", "EUR", "suma"],
  [1, "S/N", "(PL)", "sn"],
];
/**
 * Titles and rows are separate grids that line up only because they share these widths. The
 * minimum of 0 matters: without it a long name would widen its column in one row and push that row
 * out of line.
 */
const widths = columns.map(([width]) => `minmax(0, ${width}fr)`).join(" ");

const labelled = (label: Insertable, value: Insertable): Markup =>
  html`<div class="labelled"><span>${label}</span><span>${value}</span></div>`;
const dots = ". . . . . . . . . . . . . . .";

const head = ({ davka }: SocPoistData, practice: Practice, { page, pages }: Sheet): Markup => {
  // A practice without an assessing doctor gives empty places on the form, not an error.
  const { pobocka, ico, meno, kod } = practice.posudkovyLekar ?? {};
  const { month, datumOdoslania, datumSplatnosti } = davka?.header ?? {};
  return html`
    <div class="ends"><b class="big">SOCIÁLNA POISŤOVŇA</b><span>Príloha č.3</span></div>
    <div class="ends"><span>pobočka ${pobocka}</span><span>IČO: ${ico}</span></div>
    <div>Posudkový lekár/identifikátor PL: IČO: ${meno} / ${kod}</div>
    <h1>Základný zúčtovací doklad pre poskytovateľa zdravotnej starostlivosti ("PZS")</h1>
    <h1>údaje o zdravotných výkonoch na účely sociálneho poistenia</h1>
    <div class="parties">
      <div>
        ${labelled("Názov PZS", practice.name)}
        ${labelled("Sídlo PZS", html`${practice.street}, ${practice.city} ${practice.zip}`)}
        ${labelled("Číslo bank.účtu", practice.iban)}
        ${labelled("Kód banky", practice.bank)}
        ${labelled("IČO/RČ PZS", practice.ico)}
        ${labelled("Kód PZS", practice.code)}
      </div>
      <div>
        ${labelled(html`Zúčtovacie obdobie<br> mesiac/rok`, month)}
        ${labelled(html`List číslo ${page}`, html`Počet listov spolu ${pages}`)}
        ${labelled("Dátum vystavenia:", day(datumOdoslania))}
        ${labelled("Dátum splatnosti:", day(datumSplatnosti))}
      </div>
      <div class="stamp">${dots}<br>odtlačok pečiatky<br>a podpis PZS</div>
    </div>`;
};

/**
 * The column without a field name shows the running number. It goes on across sheets: the first
 * row of the second sheet has rowStart 30 and index 0, which gives 31.
 */
const body = ({ rows, rowStart }: Sheet): Markup =>
  html`<div class="rows">
    <div class="titles" style="grid-template-columns: ${widths}">
      ${columns.map(([, first, second]) => html`<span>${first}<br>${second}</span>`)}
    </div>
    ${rows.map(
      (row, index) => html`<div class="row" style="grid-template-columns: ${widths}">
        ${columns.map(([, , , field]) => html`<span><span class="place">${field ? row[field] : rowStart + index + 1}</span></span>`)}
      </div>`,
    )}
  </div>`;

/**
 * The rows for the sum after checking and for the difference are left blank for the agency. The
 * grand total is false on all sheets but the last, and its row is then left out.
 */
const foot = ({ total, grandTotal }: Sheet): Markup =>
  html`<div class="foot">
    <div class="checked">${dots}<br>Dátum kontroly</div>
    <div class="sums">
      <div><span>Spolu</span><span>${total}</span></div>
      <div><span>Spolu po<br>kontrole PL:</span><span></span></div>
      <div><span>Rozdiel:</span><span></span></div>
      ${grandTotal && html`<div><span>Suma celkom:</span><span>${grandTotal}</span></div>`}
      <p><br>${dots}<br>podpis posudkového lekára</p>
    </div>
  </div>`;

/**
 * Makes one document of one sheet for each chunk. With 65 rows there are three, of 30, 30 and 5
 * rows; the third starts after 60 and is the one that gets the grand total.
 */
function documents(data: SocPoistData): PrintedDocument[] {
  const { allRows = [], header = {} } = data.davka ?? {};
  const practice = practiceOf(data);
  const chunks = chunkArray(allRows, ROWS);
  // Added up from the rows themselves, not from the sheet totals, which are already formatted as
  // text.
  const grandTotal = amountText(sumAmounts(allRows.map(({ suma }) => suma)));
  return chunks.map((rows, index) => {
    const sheet: Sheet = {
      rows,
      page: index + 1,
      pages: chunks.length,
      rowStart: index * ROWS,
      total: amountText(sumAmounts(rows.map(({ suma }) => suma))),
      grandTotal: index === chunks.length - 1 && grandTotal,
    };
    // The title comes from the invoice number alone, so all sheets of one invoice bear the same
    // name.
    return {
      title: `fa-${header.cisloFa ?? ""}.pdf`,
      sheets: html`<div class="sheet"><div class="area">${head(data, practice, sheet)}${body(sheet)}${foot(sheet)}</div></div>`,
    };
  });
}

defineDocuments<SocPoistData>(css, documents);
