import { hrTypes } from "../../shared/cs.ts";
import { formatDay } from "../../shared/date-math.ts";
import { HrHelper } from "../../shared/hr-helper.ts";
import { sectionsOf } from "../../shared/hrval/sections.ts";
import { htmlToText } from "../../shared/html-text.ts";
import type { Hr } from "../../shared/types/record.ts";
import { streamModels } from "../model-helper.ts";
import type { UzavierkyIndex } from "./month-index.ts";
import type { Company } from "./types.ts";

/** Batches and invoices show a number without its dashes. */
export const shownNumber = (number: string): string => number.replace(/[-/]/g, "");

/** What has an invoice number, by the number as it is shown. */
export type TakenNumbers = Map<
  string,
  {
    number: string;
    by: string;
    /** In a document, where people write numbers themselves. */
    isTyped?: true;
  }
>;

const RECORDS = 200;
/** The sequence of invoices. */
const INVOICES = "fa0";

export async function numbersOfMonths(index: UzavierkyIndex): Promise<TakenNumbers> {
  const taken: TakenNumbers = new Map();
  for (const [monthId, { seqIdx }] of Object.entries(await index.listMonths())) {
    for (const { _final, result } of seqIdx.list)
      if (_final && result)
        taken.set(shownNumber(result), { number: result, by: `faktúra za mesiac ${monthId}` });
  }
  return taken;
}

/** Those of the company's accounting documents. Years of records are looked through, so it is asked for seldom. */
async function numbersOfDocuments({ app, owns }: Company): Promise<TakenNumbers> {
  const taken: TakenNumbers = new Map();
  const isOwn = ({ type, ownerId }: Partial<Hr>) => type === hrTypes.accountingDocument && owns(ownerId);
  for await (const { data } of streamModels<Hr>(app.models.hr, RECORDS, false, isOwn)) {
    for (const document of sectionsOf(new HrHelper(data), "doklad")) {
      const number = htmlToText(document.getValueFromField("cs")).trim();
      const sequence = document.getPropertyFromField("name", "cs") ?? INVOICES;
      if (number && sequence === INVOICES)
        taken.set(shownNumber(number), {
          number,
          by: `účtovný doklad z ${formatDay(data.time ?? "")}`,
          isTyped: true,
        });
    }
  }
  return taken;
}

export const allTaken = async (index: UzavierkyIndex): Promise<TakenNumbers> =>
  new Map([...(await numbersOfDocuments(index.company)), ...(await numbersOfMonths(index))]);
