/** The service's free times as results of the search for appointments. */

import type { SearchItem, SourceResult } from "../../lib/sources/types.ts";
import { clock24 } from "../../shared/time-helper.ts";

export interface FreeTimes {
  /** "YYYY-MM-DD" */
  datum: string;
  volne: [ticket: number | string, time: string][];
}

/** Fails when the answer holds anything else. */
export function toResult({ datum, volne }: FreeTimes): SourceResult {
  const [year = "", month, day] = datum.split("-");
  const items = volne.map(([ticket, time]) => {
    const start = new Date(`${datum}T${time.padStart(5, "0")}`);
    // No id: it would be taken for an appointment that exists.
    return {
      sourceId: "ecasenka",
      classId: "kalendar",
      _cssClass: "code-K",
      displayCode1: `#${ticket}`,
      displayCode2: `${clock24(start)} ${day}.${month}.`,
      displayName: `eČasenka #${ticket} dňa ${day}.${month}.${year.slice(-2)} o ${clock24(start)}`,
      itemData: { start: start.toISOString() },
    } as SearchItem;
  });
  return { all: true, items };
}
