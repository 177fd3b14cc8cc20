import type { ServerApp } from "../../../lib/application.ts";
import { parseSequenceParts } from "../../../shared/clever-sequence.ts";

/** The sequence of invoices. */
const invoices = "fa0";

/** The part of a provider's code that its whole company shares. */
export const companyOf = (pzsId: string): string => pzsId.slice(0, 6);

/** A number after the first comma of a pattern is the first one to be issued. */
export function startIn(pattern: string): number | undefined {
  const comma = pattern.indexOf(",");
  const start = comma < 0 ? Number.NaN : Number.parseInt(pattern.slice(comma + 1), 10);
  return Number.isNaN(start) ? undefined : start;
}

export interface SequenceOfPractice {
  id: string;
  start: number | undefined;
  name?: { value: string } | null;
  pattern: string;
}

function sequencesOf(app: ServerApp, pzsId: string): SequenceOfPractice[] {
  const practices = Object.entries(app.get("pzsConfig") ?? {}).filter(
    ([key]) => !key.includes("@") && companyOf(key) === companyOf(pzsId),
  );
  const ownFirst = practices.sort(([a], [b]) => Number(b === pzsId) - Number(a === pzsId));
  return ownFirst.flatMap(([, { sequences }]) =>
    Object.entries(sequences ?? {}).map(([id, { pattern = "" }]) => ({
      id,
      start: startIn(pattern),
      ...parseSequenceParts(pattern),
    })),
  );
}

/**
 * The practice's own sequence that is meant. Closing, invoices and wizards ask for it by its id, by the name in its
 * pattern or by the bare pattern: taken apart, these would be several counters, and two invoices would get one number.
 */
export function findInPractice(
  app: ServerApp,
  pzsId: string,
  name: string | undefined,
  pattern: string | undefined,
): SequenceOfPractice | undefined {
  const all = sequencesOf(app, pzsId);
  if (name) return all.find(({ id }) => id === name) ?? all.find((one) => one.name?.value === name);
  const same = all.filter((one) => one.pattern === pattern);
  return same.find(({ id }) => id === invoices) ?? same[0];
}

export const idsInPractice = (app: ServerApp, pzsId: string): string[] =>
  sequencesOf(app, pzsId).map(({ id }) => id);
