/*
 * Turns a stored record and the issuing practice into the flat texts that the invoice's layout
 * prints. The record's sections are read into maps of plain text, except for the free texts, which
 * keep their markup until their line breaks are taken over. Fields that are missing mostly become
 * empty strings, and dates fall back on the time of the record. The total is added up here from
 * the same filtered lines that are listed as items, so the two agree.
 */
import { addDays } from "../../../shared/calendar-helper.ts";
import { HrHelper } from "../../../shared/hr-helper.ts";
import { htmlToText } from "../../../shared/html-text.ts";
import { amountText, sumAmounts } from "../../../shared/money.ts";
import { asNumber, asText } from "../../../shared/scalar.ts";
import { dateSlovak } from "../../../shared/time-helper.ts";
import type { PrintPractice, PrintRecord } from "../../../shared/types/print.ts";

export interface Party {
  name: string;
  /**
   * Several lines in one string, with the line breaks included.
   */
  addr: string;
  ico: string;
  dic: string;
  icdph: string;
}

type Fields = { [field: string]: string };

/** Machine values where there are any, and all as plain text: a stored text is markup. */
function sectionsOf(record: HrHelper, code: string): Fields[] {
  const sections = record.getSectionsByType(code) || [];
  return sections
    .sort((a, b) => a.order - b.order)
    .map((section) =>
      Object.fromEntries(
        Object.entries(section.buildFieldValueMap(false, true)).map(([name, value]) => [
          name,
          htmlToText(value),
        ]),
      ),
    );
}

/** Only a plain `<br>` parts lines; of other markup the words stay. */
const toLines = (markup: string): string =>
  htmlToText(markup.replaceAll("<br>", "\n").replace(/<[/!?]?[a-z][^>]*>/gi, ""));

/**
 * The defaults keep the word undefined out of the address. "Lipová 4", "96001" and "Zvolen" give
 * "Lipová 4", a line break, "96001 Zvolen" and two more breaks that set off the numbers below.
 */
const toParty = (name = "", street = "", zip = "", city = "", ids: Fields = {}): Party => ({
  name,
  addr: `${street}\n${zip} ${city}\n\n`,
  ico: ids["ico"] ?? "",
  dic: ids["dic"] ?? "",
  icdph: ids["icdph"] ?? "",
});

export type InvoicingPractice = PrintPractice & {
  [name in "dic" | "icdph" | "iban" | "swift" | "authority"]?: string;
};

/** What the invoice says, from the record that holds it and the practice that issues it. */
export function toInvoice(record: PrintRecord & { time: string }, practice: InvoicingPractice) {
  const helper = new HrHelper(record);
  // The first section of each kind counts, and a record without one yields an empty map instead of
  // failing.
  const [document = {}] = sectionsOf(helper, "doklad");
  const [customer = {}] = sectionsOf(helper, "subjekt");
  // Tab behind the last field has begun a line that may not be wanted.
  const lines = sectionsOf(helper, "riadok").filter(
    ({ text, cenaj }) => text?.trim() || asNumber(cenaj) !== 0,
  );
  // These bypass the reader above because toLines needs the markup to find the line breaks.
  const texts = (helper.getSectionsByType("t") || []).sort((a, b) => a.order - b.order);
  const { time } = record;
  const docNumber = document["cs"] ?? "";
  const { ico, dic = "", icdph = "", iban = "", swift = "", authority = "" } = practice;
  // A payment symbol entered in the record wins over the document number, and either is cut down
  // to digits: "77-5" becomes 775. Items are numbered after the filter, so a dropped line leaves
  // no gap.
  return {
    docType: "Faktúra",
    docNumber,
    vs: (document["vs"] || docNumber).replace(/\D/g, ""),
    supplier: toParty(practice.reg_name, practice.reg_street, practice.reg_zip, practice.reg_city, {
      ico: asText(ico),
      dic,
      icdph,
    }),
    iban,
    swift,
    authority,
    customer: toParty(customer["nazov"], customer["ulica"], customer["psc"], customer["mesto"], customer),
    preText: texts.map((section) => toLines(section.print("t"))).join("\n"),
    dateCreated: dateSlovak(time),
    dateSupplied: dateSlovak(document["dodanie"] || time),
    dateDue: dateSlovak(document["splatnost"] || addDays(time, asNumber(document["dni"]))),
    items: lines.map((line, index) => ({
      n: `${index + 1}.`,
      name: line["text"] ?? "",
      qty: line["ks"] ?? "",
      unit: line["mj"] ?? "",
      price: line["cenaj"] ?? "",
      total: line["spolu"] ?? "",
    })),
    total: amountText(sumAmounts(lines.map((line) => line["spolu"]))),
  };
}
/**
 * Derived from the function, so a field renamed there shows up as a type error in the layout.
 */
export type Invoice = ReturnType<typeof toInvoice>;
