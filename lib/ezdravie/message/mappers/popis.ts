/*
 * Takes the first "o" section as plain text and gives one element, or none when nothing is left of
 * it.
 */
import { firstOf, type Mapper, plainText } from "../content.ts";
import { ENTRY, element, value } from "../items.ts";

/** The objective finding. */
export const popis: Mapper = (record) => {
  const text = plainText(firstOf(record, "o")?.getValueFromField("o"));
  return text ? [element("Popis", `${ENTRY}/at0.4`, value.text(text))] : [];
};
