/*
 * Dates the examination by the record's own time, in UTC.
 */
import { toDate } from "../../../../shared/time-helper.ts";
import { placeholders } from "../../identifiers.ts";
import type { Mapper } from "../content.ts";
import { ENTRY, element, value } from "../items.ts";

export const casVysetrenia: Mapper = (record) => {
  const time = record.getTime();
  // An empty time becomes the gateway's NOW; toISOString throws on an invalid date.
  const examined = time ? toDate(time).toISOString() : placeholders.now;
  return [element("Dátum a čas vyšetrenia", `${ENTRY}/at0.2`, value.time(examined))];
};
