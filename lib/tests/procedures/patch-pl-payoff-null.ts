/*
 * Empties a payoff of 0 in the given drugs of a record; other payoffs, such as "2" or "10", stay,
 * and a record without a 0 is not touched.
 */
import { sameText } from "../../../shared/scalar.ts";
import { codeAndId, jsonCell } from "../report.ts";
import type { Procedure } from "../types.ts";

/** A surcharge of "0" for a given drug was never asked for. */
export const patchPlPayoffNull = (): Procedure => ({
  headers: ["patch", "code/hrId", "data from", "data to"],
  memo: {},
  testProc(record, queue) {
    const sections = record.data?.pl ?? [];
    const wrong = sections.filter(({ value }) => value?.payoff && sameText(value.payoff.value, "0"));
    if (wrong.length === 0) return;
    // Must be taken before the loop, which changes these same sections.
    const before = jsonCell(sections);
    for (const section of wrong) section.value.payoff = { value: "", props: {} };
    queue.addMessage(["", codeAndId(record), before, jsonCell(sections)]);
    queue.update(record);
  },
});
