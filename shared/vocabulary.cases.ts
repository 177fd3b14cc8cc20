import { calendarCases } from "./calendar-helper.cases.ts";
import { sequenceCases } from "./clever-sequence.cases.ts";
import { codeListCases } from "./code-lists.cases.ts";
import { csCases } from "./cs.cases.ts";
import { formatterCases } from "./formatter-helper.cases.ts";
import { latinCases } from "./latin.cases.ts";
import { luhnCases } from "./luhn-calc.cases.ts";
import { timeCases } from "./time-helper.cases.ts";

/** Calls with what they give. The same tables run in Node and in a page, as both sides apply these rules. */
export type CaseTable = readonly (readonly [
  // biome-ignore lint/suspicious/noExplicitAny: some cases pass what the types forbid, as stored data does
  fn: (...args: any[]) => unknown,
  ...cases: readonly (readonly [args: readonly unknown[], want: unknown])[],
])[];

export const vocabulary: { readonly [module: string]: CaseTable } = {
  "calendar-helper": calendarCases,
  "clever-sequence": sequenceCases,
  "code lists": codeListCases,
  cs: csCases,
  "formatter-helper": formatterCases,
  latin: latinCases,
  "luhn-calc": luhnCases,
  "time-helper": timeCases,
};

export interface CaseResult {
  title: string;
  got: unknown;
  want: unknown;
}

/** Runs every case; a failure is a result too, so that the tables can say which calls fail. */
export function runCases(table: CaseTable): CaseResult[] {
  return table.flatMap(([fn, ...cases]) =>
    cases.map(([args, want]) => {
      const title = `${fn.name}(${args.map((arg) => JSON.stringify(arg)).join(", ")})`;
      try {
        return { title, got: fn(...args), want };
      } catch (err) {
        return { title, got: `fails: ${(err as Error).message}`, want };
      }
    }),
  );
}

export const runVocabulary = (): { module: string; results: CaseResult[] }[] =>
  Object.entries(vocabulary).map(([module, table]) => ({ module, results: runCases(table) }));
