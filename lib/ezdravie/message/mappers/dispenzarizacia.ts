import { isOn } from "../../../../shared/scalar.ts";
import { firstOf, type Mapper } from "../content.ts";
import { ENTRY, element, value } from "../items.ts";

/** Whether the patient is followed by this doctor. */
export const dispenzarizacia: Mapper = (record) => {
  const isFollowed = isOn(firstOf(record, "td")?.getBoolFromField("dispenzarizacia"));
  return [element("Dispenzarizácia", `${ENTRY}/at0.10`, value.is(isFollowed))];
};
