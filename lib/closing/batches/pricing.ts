import type { PriceBuilder } from "../../../shared/price-builder.ts";
import { asNumber } from "../../../shared/scalar.ts";
import type { RawProps, SectionEntry } from "../../../shared/types/record.ts";
import { monthIdToObdobie } from "../../utils.ts";
import type { ClaimedVisit } from "./hr-bulk-builder.ts";
import type { Tell } from "./report-builder.ts";

/** What price lists are asked, and what they say of a visit. */

/** A performance that the record doesn't hold, as price rules read one. */
export const performance = (value: string, props: RawProps, { order = 1, count = 1 } = {}): SectionEntry => ({
  id: 1,
  order,
  props: { type: "vv" },
  value: { id: { value, props: { idClassid: "vykon", ...props } }, count: { value: String(count) } },
});

/** Whether any of the company's doctors is paid for the patient monthly. */
const jeKapitovany = ({ patient }: ClaimedVisit): boolean => Boolean(patient._kap?.lekar);

/** An amount under the name of the rule that gave it, as invoices list it. */
export interface Price {
  id: string;
  label: string;
  price: number;
}

/** Nothing when no rule of the list is for the performance. */
export async function priceOf(
  section: SectionEntry,
  { cennik, month, visit, tell }: { cennik: PriceBuilder; month: string; visit: ClaimedVisit; tell: Tell },
): Promise<Price | undefined> {
  const { hr, patient } = visit;
  const period = monthIdToObdobie(month);
  const result = await cennik.cenaZaVykon(period, patient, jeKapitovany(visit), [hr], hr, section);
  if (result._valid === false) return undefined;
  const label = result.label ?? "";
  if (result.value !== false) return { id: label, label, price: asNumber(result.value) };
  tell(`chybný vzorec v cenníku (${label})`);
  return undefined;
}

/** What the insurer recommends before such a visit is claimed. */
export const adviceOn = (visit: ClaimedVisit, cennik: PriceBuilder, month: string): Promise<string[]> =>
  cennik.odporucaniaPreDekurz(
    monthIdToObdobie(month),
    visit.patient,
    jeKapitovany(visit),
    [visit.hr],
    visit.hr,
  );
