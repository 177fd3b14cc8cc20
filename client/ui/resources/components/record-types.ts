/** The kinds of records, chosen from a list, for a record and for a template of one. */
import { hrTypes } from "../../../../shared/cs.ts";
import { sessionTypeConfig } from "../../configs/session-type-config.ts";
import { prompt } from "../../libs/prompt.ts";
import { actionDropdown } from "./action-dropdown.ts";

export function chooseRecordType(anchor: HTMLElement, change: (type: string) => void): void {
  const entries = Object.entries(sessionTypeConfig).map(([type, { icon, title }]) => ({
    id: type,
    label: title,
    icon,
    callback: () => change(type),
  }));
  actionDropdown.open(anchor, entries);
}

export const isAccounting = (type: string | null | undefined): boolean => type === hrTypes.accountingDocument;

/** An accounting document has other sections than the rest. */
export async function mayEmptyRecord(): Promise<boolean> {
  const body = "Zmena na tento typ dokladu vymaže jeho aktuálny obsah. Súhlasíte so zmazaním ?";
  return !(await prompt({ body })).wasCancelled;
}
