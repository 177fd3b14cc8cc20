import { buildSequenceDef, parseSequenceParts } from "../../shared/clever-sequence.ts";
import type { Models } from "../application.ts";
import type { MasterState, SequenceEntry, SequenceRegister } from "./types.ts";

/** Invoice numbers. Two invoices with one number are trouble with the tax office, and so is one without any. */

/** The part of a provider's code that its whole company shares. */
const companyCode = (pzsId: string): string => pzsId.slice(0, 6);

/** Without the number with which the sequence once began. */
const definitionOf = (sequence = ""): string => buildSequenceDef(parseSequenceParts(sequence));

const hasNumber = ({ _final, needsFa }: SequenceEntry): boolean => Boolean(_final && needsFa);

/** Lets the month's numbers begin with `first`, unless one of them has been given away already. */
export async function restartNumbering(
  { sequence }: Models,
  register: SequenceRegister,
  first: number | undefined,
): Promise<void> {
  const main = register.list[0];
  if (first === undefined || !main || main.bezFaktury || register.list.some(hasNumber)) return;
  const holder = companyCode(main.pzsId);
  const definition = definitionOf(main.sequence);
  await sequence.enforceSequenceInstanceByDef(holder, definition, 0, true, true);
  await sequence.resetSequence(holder, null, definition, first - 1);
  register.start = first;
}

/**
 * Numbers the invoices in the order of the register. `store` keeps the register after each number for good: what has a
 * number keeps it, however the run ends. Without it the numbers only show their form.
 */
export async function numberInvoices(
  { doklad }: Models,
  register: SequenceRegister,
  store?: () => Promise<void>,
): Promise<void> {
  for (const entry of register.list) {
    if (entry._final) continue;
    entry.result = entry.needsFa
      ? await doklad.getNextSequence(entry.pzsId, definitionOf(entry.sequence), entry.d, true, !store)
      : "";
    if (!store) continue;
    entry._final = true;
    await store();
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
): Promise<NextNumber> {
  const [main] = sequenceRegister.list;
  const pzsId = main?.pzsId ?? company.configHelper.getPzsIdFromIco() ?? "";
  const definition = definitionOf(main?.sequence ?? pattern);
  const { sequence } = company.app.models;
  const ask = (fake?: string) =>
    sequence.getNextSequence(pzsId, definition, date, undefined, 1, false, true, fake);
  const [shape] = await ask("#");
  const next = await ask();
  return {
    _nextSequence: next[0] ?? "",
    _nextSequenceInfo: {
      pattern: shape ?? "",
      nPart: next._partResults["@N"],
      n: next._sequenceInstance.n,
    },
  };
}
