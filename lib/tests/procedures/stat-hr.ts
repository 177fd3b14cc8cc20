/*
 * Collects the distinct drug codes of each record and of the whole run. testProc reports a record
 * and returns what it found, reducerFunction merges that into the memo, and memoFunction shows the
 * totals. No record is queued for a change.
 */
import { escapeHtml } from "../../../shared/html-text.ts";
import { asText } from "../../../shared/scalar.ts";
import { matchesMask, walk } from "../content.ts";
import type { Procedure } from "../types.ts";

/** What is counted, each under the name that the report gives it. */
const selectors: { [name: string]: string[] } = { pl: ["pl", "*", "value", "id", "props", "id"] };

/**
 * count is the number of different values, not of occurrences.
 */
interface Counted {
  values: string[];
  count: number;
}
type Statistics = { [selector: string]: Counted };

const shown = ({ values, count }: Counted): [values: string, count: string] => [
  escapeHtml(values.join(", ")),
  `[${count}]`,
];

/** Which codes of drugs the records hold. */
export const statHr = (): Procedure<Statistics, Statistics> => ({
  headers: ["hrId", "stat"],
  memo: {},
  testProc(record, queue) {
    const found: Statistics = {};
    walk(record.data, (name, value, path) => {
      for (const [selector, mask] of Object.entries(selectors)) {
        // The name belongs to the path here: pl/0/value/id/props/id fits the mask.
        if (matchesMask([...path, name], mask)) add(found, selector, [asText(value) || "#missing"]);
      }
    });
    const cells = Object.entries(found).map(([selector, counted]) => {
      const [values, count] = shown(counted);
      return `${selector}={${values}} ${count}`;
    });
    if (cells.length > 0) queue.addMessage([record._id, cells.join(" ")]);
    return found;
  },
  reducerFunction(memo, found) {
    for (const [selector, { values }] of Object.entries(found)) add(memo, selector, values);
    return memo;
  },
  memoFunction(memo, queue) {
    // Rows added with true end up on top, the last one first, so the separator added first stands
    // under the totals.
    queue.addMessage(["----", "----"], true);
    for (const [selector, counted] of Object.entries(memo)) {
      queue.addMessage([selector, shown(counted).join(" ")], true);
    }
  },
});

function add(statistics: Statistics, selector: string, values: string[]): void {
  // The Set drops repeats: ["1", "2"] and then ["2"] stay two values.
  const all = [...new Set([...(statistics[selector]?.values ?? []), ...values])];
  statistics[selector] = { values: all, count: all.length };
}
