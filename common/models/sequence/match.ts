import { runInNewContext } from "node:vm";
import { type SequenceResult, sequenceParseResult } from "../../../shared/clever-sequence.ts";

/** Milliseconds. */
const patience = 100;

/** Reads a number back; nothing when it does not fit. Expressions of a practice, such as "(a+)+b", may take years. */
export function matchNumber(pattern: string, number: string): SequenceResult["parsed"] | undefined {
  const match = () => sequenceParseResult(pattern, number);
  try {
    const { test, parsed }: SequenceResult = runInNewContext("match()", { match }, { timeout: patience });
    return test ? parsed : undefined;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ERR_SCRIPT_EXECUTION_TIMEOUT") return undefined;
    throw error;
  }
}
