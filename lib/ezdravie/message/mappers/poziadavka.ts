/*
 * Gives the ticket's id as one element, but only when the reason in the first "od" section is "V".
 */
import { oids } from "../../identifiers.ts";
import { firstOf, type Mapper, plainText } from "../content.ts";
import { ENTRY, element, value } from "../items.ts";

/** Which exchange ticket this visit answers. */
export const poziadavka: Mapper = (record) => {
  const od = firstOf(record, "od");
  // Another reason gives false and an empty id gives "", and both end in an empty list.
  const ticket = od?.getPropertyValueFromField("reason") === "V" && plainText(od.getValueFromField("id"));
  return ticket
    ? [element("Požiadavka na vyšetrenie", `${ENTRY}/at0999`, value.id(ticket, oids.tickets))]
    : [];
};
