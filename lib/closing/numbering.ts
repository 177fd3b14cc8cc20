import {
  buildSequenceDef,
  parseSequenceParts,
  sequenceParseResult,
  sequenceResolvePattern,
} from "../../shared/clever-sequence.ts";
import { makeHxError } from "../utils.ts";
import type { UzavierkyIndex } from "./month-index.ts";
import { allTaken, shownNumber, type TakenNumbers } from "./taken-numbers.ts";
import type { Company, MasterState, SequenceEntry } from "./types.ts";

/** Invoice numbers. Two invoices with one number are trouble with the tax office, and so is one without any. */

/** The part of a provider's code that its whole company shares. */
const companyCode = (pzsId: string): string => pzsId.slice(0, 6);

/** Without the number with which the sequence once began. */
const definitionOf = (sequence = ""): string => buildSequenceDef(parseSequenceParts(sequence));

/** Numbers that are not drawn from the sequence. */
type GivenNumbers = ReadonlyMap<SequenceEntry, string>;

const hasNumber = ({ _final, needsFa }: SequenceEntry): boolean => Boolean(_final && needsFa);

/** By then the claims viewer has closed. */
const refuse = (number: string, by: string) =>
  makeHxError(
    `Číslo ${number} už má ${by}. Spustite znova "Uzatvorenie mesiaca" a zadajte iné číslo faktúry, alebo ponechajte navrhnuté.`,
  );

/** The sequence from which the invoices of a month are numbered. */
async function sequenceOf(company: Company, { pzsId, sequence, d }: SequenceEntry) {
  const { sequence: model } = company.app.models;
  const holder = companyCode(pzsId);
  const definition = definitionOf(sequence);
  const { vars, n: last } = await model.enforceSequenceInstanceByDef(holder, definition, 0, true, true);
  const { pattern } = parseSequenceParts(definition);
  const write = (n: number, date = d) => sequenceResolvePattern(pattern, n, date, vars);
  /** -1 for a number of another kind. */
  const counterOf = (number: string): number => {
    const part = sequenceParseResult(pattern, number).parsed.vars.find(({ name }) => name === "@N");
    const n = Number(part?.newValue ?? -1);
    return write(n) === number ? n : -1;
  };
  return {
    last,
    write,
    counterOf,
    /**
     * Goes on behind a number, and behind those that others of the same kind have: one that fills a gap must not bring
     * back the ones after it. A document that is ahead of the sequence was numbered by hand, perhaps wrongly, and moves
     * nothing.
     */
    goOnBehind(n: number, taken: TakenNumbers) {
      const counters = [...taken.values()].map(({ number, isTyped }) => {
        const other = counterOf(number);
        return isTyped && other > last ? -1 : other;
      });
      return model.resetSequence(holder, null, definition, Math.max(n, ...counters));
    },
  };
}

/**
 * The month's numbers when they begin with a typed one: refused when one of them is taken.
 *
 * Once a number has been given away, what is typed comes too late: the other invoices get those that were meant for them,
 * unless somebody else has them by now.
 */
export async function numbersFrom(
  typed: number | undefined,
  { company, sequenceRegister: register }: MasterState,
  taken: TakenNumbers,
  store: () => Promise<void>,
): Promise<GivenNumbers> {
  const [main] = register.list;
  const isTakenUp = register.list.some(hasNumber);
  if (!isTakenUp) register.start = typed ?? null;
  const { start: first } = register;
  if (first === null || !main || main.bezFaktury) return new Map();
  const sequence = await sequenceOf(company, main);

  const entries = register.list.filter(({ needsFa }) => needsFa);
  const numbers = entries.map((entry, index) => [entry, sequence.write(first + index, entry.d)] as const);
  if (isTakenUp) return new Map(numbers.filter(([, number]) => !taken.has(shownNumber(number))));
  for (const [, number] of numbers) {
    const other = taken.get(shownNumber(number));
    if (other) throw refuse(shownNumber(number), other.by);
  }
  // A disk that is full leaves the sequence where it was.
  await store();
  await sequence.goOnBehind(first + numbers.length - 1, taken);
  return new Map(numbers);
}

/**
 * A closing that broke off has numbered invoices that nobody got. When its month is built anew, they are gone, and their
 * numbers come next.
 */
export async function takeBackNumbers(
  { company, sequenceRegister: { start, list } }: MasterState,
  index: UzavierkyIndex,
): Promise<void> {
  const [main] = list;
  const given = list.filter(hasNumber);
  if (!main || (start === null && given.length === 0)) return;
  // It takes a while, in which others draw numbers.
  const taken = await allTaken(index);
  const sequence = await sequenceOf(company, main);
  // A typed number has moved the sequence before the first invoice got it.
  const first = start ?? Math.min(...given.map(({ result = "" }) => sequence.counterOf(result)));
  const end = first + list.filter(({ needsFa }) => needsFa).length;
  // Who has drawn others since may not have stored them yet.
  if (first < 0 || sequence.last < first || sequence.last >= end) return;
  await sequence.goOnBehind(first - 1, taken);
}

/**
 * Numbers the invoices in the order of the register, first with those that are given. `store` keeps the register after
 * each number for good: what has a number keeps it, however the run ends. Without it the numbers only show their form.
 */
export async function numberInvoices(
  { company, sequenceRegister }: MasterState,
  taken: TakenNumbers,
  given: GivenNumbers = new Map(),
  store?: () => Promise<void>,
): Promise<void> {
  const { doklad } = company.app.models;
  for (const entry of sequenceRegister.list) {
    if (entry._final) continue;
    const draw = () =>
      doklad.getNextSequence(entry.pzsId, definitionOf(entry.sequence), entry.d, true, !store);
    entry.result = entry.needsFa ? (given.get(entry) ?? (await firstFree(taken, draw))) : "";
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
