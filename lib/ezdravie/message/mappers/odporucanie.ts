/*
 * Takes the first "z" section as plain text and gives one element, or none when nothing is left of
 * it.
 */
import { firstOf, type Mapper, plainText } from "../content.ts";
import { ENTRY, element, value } from "../items.ts";

/** The conclusion. */
export const odporucanie: Mapper = (record) => {
  const text = plainText(firstOf(record, "z")?.getValueFromField("z"));
  return text ? [element("Odporúčanie", `${ENTRY}/at0.12`, value.text(text))] : [];
};
