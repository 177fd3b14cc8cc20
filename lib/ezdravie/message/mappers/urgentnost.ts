/*
 * Gives one element for every record: urgent when the reason in the first "od" section is "A",
 * ordinary otherwise, even without that section.
 */
import { firstOf, type Mapper, urgency } from "../content.ts";
import { ENTRY, element, value } from "../items.ts";

export const urgentnost: Mapper = (record) => {
  const isUrgent = firstOf(record, "od")?.getPropertyValueFromField("reason") === "A";
  return [
    element(
      "Urgentnosť vyšetrenia",
      `${ENTRY}/at0117`,
      value.code(urgency(isUrgent ? "neodkladne" : "bezne")),
    ),
  ];
};
