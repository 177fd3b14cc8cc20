import {
  buildSequenceDef,
  parseSequenceParts,
  sequenceParseResult,
  sequenceResolvePattern,
} from "../../shared/clever-sequence.ts";
import { makeHxError } from "../utils.ts";
import { shownNumber, type TakenNumbers } from "./taken-numbers.ts";
import type { MasterState, SequenceEntry } from "./types.ts";

/** Invoice numbers. Two invoices with one number are trouble with the tax office, and so is one without any. */

/** The part of a provider's code that its whole company shares. */
const companyCode = (pzsId: string): string => pzsId.slice(0, 6);

/** Without the number with which the sequence once began. */
const definitionOf = (sequence = ""): string => buildSequenceDef(parseSequenceParts(sequence));

const hasNumber = ({ _final, needsFa }: SequenceEntry): boolean => Boolean(_final && needsFa);

/** By then the claims viewer has closed. */
const refuse = (number: string, by: string) =>
  makeHxError(
    `Číslo ${number} už má ${by}. Spustite znova "Uzatvorenie mesiaca" a zadajte iné číslo faktúry, alebo ponechajte navrhnuté.`,
  );

/**
 * The month's numbers when they begin with a typed one: refused when one of them is taken, and none at all once one has
 * been given away. The sequence goes on behind them, and behind those that others of the same kind have: a number that
 * fills a gap must not bring back the ones after it.
 */
export async function numbersFrom(
  first: number | undefined,
  { company, sequenceRegister: register }: MasterState,
  taken: TakenNumbers,
): Promise<string[]> {
  const [main] = register.list;
  if (first === undefined || !main || main.bezFaktury || register.list.some(hasNumber)) return [];
  const { sequence } = company.app.models;
  const holder = companyCode(main.pzsId);
  const definition = definitionOf(main.sequence);
  const { vars } = await sequence.enforceSequenceInstanceByDef(holder, definition, 0, true, true);
  const { pattern } = parseSequenceParts(definition);
  const write = (n: number, date: string) => sequenceResolvePattern(pattern, n, date, vars);

  const numbers = register.list
    .filter(({ needsFa }) => needsFa)
    .map(({ d }, index) => write(first + index, d));
  for (const number of numbers) {
    const other = taken.get(shownNumber(number));
    if (other) throw refuse(shownNumber(number), other.by);
  }
  const counters = [...taken.values()].map(({ number }) => {
    const part = sequenceParseResult(pattern, number).parsed.vars.find(({ name }) => name === "@N");
    const n = Number(part?.newValue ?? -1);
    return write(n, main.d) === number ? n : -1;
  });
  await sequence.resetSequence(holder, null, definition, Math.max(first + numbers.length - 1, ...counters));
  register.start = first;
  return numbers;
}

/**
 * Numbers the invoices in the order of the register, first with those that are given. `store` keeps the register after
 * each number for good: what has a number keeps it, however the run ends. Without it the numbers only show their form.
 */
export async function numberInvoices(
  { company, sequenceRegister }: MasterState,
  taken: TakenNumbers,
  given: string[] = [],
  store?: () => Promise<void>,
): Promise<void> {
  const { doklad } = company.app.models;
  for (const entry of sequenceRegister.list) {
    if (entry._final) continue;
    const draw = () =>
      doklad.getNextSequence(entry.pzsId, definitionOf(entry.sequence), entry.d, true, !store);
    entry.result = entry.needsFa ? (given.shift() ?? (await firstFree(taken, draw))) : "";
    if (!store) continue;
    entry._final = true;
    await store();
  }
}

/** Counters are set back by hand. A sequence that doesn't count gives one number again and again. */
async function firstFree(taken: TakenNumbers, draw: () => Promise<string>): Promise<string> {
  for (let last = ""; ; ) {
    const number = await draw();
    if (number === last || !taken.has(shownNumber(number))) return number;
    last = number;
  }
}

export interface NextNumber {
  _nextSequence: string;
  _nextSequenceInfo: {
    /** With "#" in place of the counter. */
    pattern: string;
    nPart: string | undefined;
    /** The last number issued. */
    n: number;
  };
}

/**
 * The number that the next invoice would get: from the sequence of the month's invoices, and only without any from that
 * of the company's first practice. Nothing is reserved.
 */
export async function previewNumber(
  { company, sequenceRegister }: MasterState,
  pattern: string,
  date: Date,
  taken: TakenNumbers,
): Promise<NextNumber> {
  const [main] = sequenceRegister.list;
  const pzsId = main?.pzsId ?? company.configHelper.getPzsIdFromIco() ?? "";
  const definition = definitionOf(main?.sequence ?? pattern);
  const { sequence } = company.app.models;
  const ask = (count: number, fake?: string) =>
    sequence.getNextSequence(pzsId, definition, date, undefined, count, false, true, fake);
  const shape = await ask(1, "#");
  let next = shape;
  let count = 0;

  const number = await firstFree(taken, async () => {
    next = await ask(++count);
    return next.at(-1) ?? "";
  });
  return {
    _nextSequence: number,
    _nextSequenceInfo: {
      pattern: shape[0] ?? "",
      nPart: next._partResults["@N"],
      n: next._sequenceInstance.n,
    },
  };
}
