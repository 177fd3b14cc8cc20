/*
 * Confirms a doctor whose code stands in the demo's `lekar` rows, read once at opening; the other
 * two checks agree to whatever is asked.
 */
import { demoRows } from "../../../code-lists.ts";
import type { Office } from "../insurer.ts";
import type { Operations } from "../soap-server.ts";

export function providers(_office: Office): Operations {
  const doctors = new Set(demoRows("lekar").map(({ id }) => id));
  return {
    OverLekaraPZS: ({ KodLekara }) => ({
      StavLekaraPZS: doctors.has(KodLekara) ? "JePlatny" : "NieJePlatny",
    }),
    OverNizsiuZlozku: () => ({ StavNizsejZlozky: "JePlatna" }),
    OverUvazokLekara: () => ({ StavUvazku: "JePlatny" }),
  };
}
