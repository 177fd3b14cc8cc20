/*
 * Gives one sending-time item for any record, its value left to the gateway.
 */
import { placeholders } from "../../identifiers.ts";
import type { Mapper } from "../content.ts";
import { ENTRY, element, value } from "../items.ts";

export const casOdoslania: Mapper = () => [
  element("Dátum a čas odoslania", `${ENTRY}/at0101`, value.time(placeholders.now)),
];
