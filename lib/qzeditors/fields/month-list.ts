import { dateToMonthId } from "../../../shared/month.ts";
import type { Title } from "../title.ts";
import type { Field } from "./field.ts";
import { FieldList, type ListItem, type ListValues } from "./field-list.ts";

export interface MonthListOptions {
  /** Today when missing, as for the end. */
  startDate?: Date;
  endDate?: Date;
  /** Without it "neurčené" comes first and the months follow from the oldest. */
  sortAsc?: boolean;
  [dropdownOption: string]: unknown;
}

function monthItems({ startDate, endDate, sortAsc }: MonthListOptions): ListItem[] {
  const unset: ListItem = { id: null, label: "neurčené" };
  const months: ListItem[] = [];
  const last = dateToMonthId(endDate ?? new Date());
  const start = startDate ?? new Date();
  // From the first day of each month: a walk from the 31st would skip the short ones.
  for (let walk = new Date(start.getFullYear(), start.getMonth(), 1); dateToMonthId(walk) <= last; ) {
    months.push({ id: dateToMonthId(walk), label: dateToMonthId(walk) });
    walk = new Date(walk.getFullYear(), walk.getMonth() + 1, 1);
  }
  if (sortAsc === undefined) return [unset, ...months];
  return sortAsc ? [...months, unset] : [unset, ...months.reverse()];
}

export class MonthList extends FieldList {
  static override _our = "MonthList";

  constructor(
    name: string,
    title: string | Title<Field> = "",
    help = "",
    values: ListValues = [],
    options: MonthListOptions = {},
  ) {
    super(name, title, help, values.length ? values : monthItems(options));
  }
}
