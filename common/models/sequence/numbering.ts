import { answerTo } from "../../../lib/callback.ts";
import { OneAfterAnother } from "../../../lib/one-after-another.ts";
import type { Instance, Model, Where } from "../../../lib/rest/index.ts";
import { getIdentityFromReq, makeHxError, parsePzsKodFromIdentity } from "../../../lib/utils.ts";
import {
  buildSequenceDef,
  parseSequenceParts,
  type SequencePart,
  sequenceResolvePattern,
} from "../../../shared/clever-sequence.ts";
import { matchNumber } from "./match.ts";
import type { Sequence, SequenceNumbers, SequenceOperations } from "./model.ts";
import { companyOf, findInPractice, idsInPractice, type SequenceOfPractice, startIn } from "./settings.ts";

/** More would be a slip of the finger, and would keep everybody waiting. */
const MOST_AT_ONCE = 10_000;

/** A sequence as somebody asks for it. */
interface Asked {
  pzsId: string;
  /** Quoted name, pattern, or both. */
  definition: string;
  start?: number | undefined;
  perIco?: boolean | undefined;
  /** By the whole definition, even when it has a name. */
  byDefOnly?: boolean | undefined;
}

/** Where its record is, and what a new one begins with. */
interface Place {
  where: Where;
  make: { pzsId: string; name?: string; pattern: string; start: number };
  /** Set for a sequence of the practice's settings. */
  own?: SequenceOfPractice;
}

const unknownSequence = (name: string) => makeHxError(`neznámy číselný rad "${name}"`);

function checkCounter(n: number): number {
  if (!Number.isSafeInteger(n) || n < -1) throw makeHxError(`číselný rad nemôže pokračovať od čísla ${n}`);
  return n;
}

/** "B" is behind "A", and "AA" behind "Z". */
const compareText = (a: string, b: string): number => a.length - b.length || Number(a > b) - Number(a < b);

/**
 * Whether a typed number stands behind the last one: a block of forms with the next letter does, whatever its counter.
 * One of an earlier year or month is an old one. Before the first number was issued, each is behind it.
 */
function isFurther(
  parts: SequencePart[],
  { n, day }: { n: number; day: Date | string },
  last: Sequence,
): boolean {
  if (last.n < 0) return true;
  for (const kind of ["@R", "@M", "@D"]) {
    const part = parts.find(({ name }) => name === kind);
    if (!part) continue;
    const order = compareText(part.newValue ?? "", sequenceResolvePattern(part.match, null, day));
    if (order < 0) return false;
    if (order > 0) break;
  }
  for (const { name, value = "", newValue = "" } of parts) {
    if (name.startsWith("@")) continue;
    const order = compareText(newValue, last.vars?.[name] ?? value);
    if (order !== 0) return order > 0;
  }
  return n > last.n;
}

/** The whole number of which somebody has typed the counter alone: the rest is as in the last one. */
function withCounter(pattern: string, typed: string, day: Date | string, vars: Sequence["vars"]): string {
  const width = parseSequenceParts(pattern).vars.find(({ name }) => name === "@N")?.len ?? 0;
  // What is longer was meant for another field, and the sequence would follow it.
  return /^\d+$/.test(typed) && typed.length <= width
    ? sequenceResolvePattern(pattern, typed, day, vars)
    : typed;
}

export function numbering(model: Model<Sequence>): SequenceOperations {
  const { app } = model;
  const turns = new OneAfterAnother();
  const inTurn = <T>(pzsId: string, job: () => Promise<T>) => turns.run(companyOf(pzsId), job);

  async function locate({ pzsId, definition, start, perIco, byDefOnly }: Asked): Promise<Place> {
    const { name: quoted, pattern } = parseSequenceParts(definition);
    const name = quoted?.value || undefined;
    const company = companyOf(pzsId);
    const first = start || startIn(definition);

    const own = findInPractice(app, pzsId, name, pattern);
    if (own) {
      const definition = buildSequenceDef({ name: own.id, pattern: pattern || own.pattern });
      const make = { pzsId: company, name: own.id, pattern: definition };
      return {
        where: { pzsId: company, name: own.id },
        make: { ...make, start: first || own.start || 0 },
        own,
      };
    }
    if (!name) {
      // A month built before the practice changed its pattern still asks by the old one.
      const old = idsInPractice(app, pzsId).map((id) => buildSequenceDef({ name: id, pattern }));
      const where = { pzsId: company, pattern: old };
      const [held] = old.length ? await model.find({ where, limit: 1 }) : [];
      if (held) return { where: { id: held.id }, make: { pzsId: company, pattern: held.pattern, start: 0 } };
    }
    const normalised = buildSequenceDef({ ...(name && { name }), pattern });
    const holder = perIco ? company : pzsId;
    return {
      where: { pzsId: holder, ...(name && !byDefOnly ? { name } : { pattern: normalised }) },
      make: { pzsId: holder, ...(name && { name }), pattern: normalised, start: first || 0 },
    };
  }

  async function find(asked: Asked): Promise<Instance<Sequence> | undefined> {
    return model.findOne({ where: (await locate(asked)).where });
  }

  /** The furthest record from which the company drew such numbers before they were held under the entry's id. */
  async function formerRecord(company: string, own: SequenceOfPractice): Promise<Sequence | undefined> {
    const former = (await model.find()).filter(({ pzsId, name, pattern }) => {
      if (companyOf(pzsId) !== company) return false;
      return name
        ? [own.id, own.name?.value].includes(name)
        : parseSequenceParts(pattern).pattern === own.pattern;
    });
    return former.sort((a, b) => b.n - a.n)[0];
  }

  async function enforce(asked: Asked): Promise<Instance<Sequence>> {
    const { where, make, own } = await locate(asked);
    const found = await model.findOne({ where });
    if (found) return found;
    const { start, ...record } = make;
    if (!parseSequenceParts(record.pattern).pattern) throw unknownSequence(record.name ?? "");
    const former = own && (await formerRecord(make.pzsId, own));
    const n = Math.max(checkCounter(start - 1), former?.n ?? -1);
    return model.create({ ...record, n, ...(former?.vars && { vars: former.vars }) });
  }

  /** The pattern that was asked for, else the stored one, and the definition to be stored with it. */
  function patternFor(record: Sequence, definition: string): { pattern: string; stored: string } {
    const asked = parseSequenceParts(definition).pattern;
    if (!asked) return { pattern: parseSequenceParts(record.pattern).pattern, stored: record.pattern };
    const name = record.name || null;
    return { pattern: asked, stored: buildSequenceDef({ name, pattern: asked }) };
  }

  const getNextSequence: SequenceOperations["getNextSequence"] = (
    pzsId,
    definition,
    date,
    start,
    count = 1,
    commit = false,
    perIco = false,
    fake = false,
  ) =>
    inTurn(pzsId, async () => {
      if (!Number.isInteger(count) || Math.abs(count) > MOST_AT_ONCE) {
        throw makeHxError(`nie je možné vydať ${count} čísel naraz`);
      }
      const record = await enforce({ pzsId, definition, start, perIco });
      const { pattern, stored } = patternFor(record, definition);
      const last = checkCounter(record.n + count);
      const counters = count < 0 ? [last] : Array.from({ length: count }, (_, i) => record.n + 1 + i);
      const parts: { [part: string]: string } = {};
      const numbers = counters.map((n) =>
        sequenceResolvePattern(pattern, n, date || new Date(), record.vars, fake, parts),
      );
      const isIssued = commit && !fake && count !== 0;
      const instance = isIssued
        ? await model.updateAttributes(record.id, { n: last, pattern: stored })
        : record;
      return Object.assign(numbers, {
        _sequenceInstance: instance,
        _partResults: parts,
      }) satisfies SequenceNumbers;
    });

  async function reset(
    pzsId: string,
    name: string | null | undefined,
    definition: string | null | undefined,
    start: number,
  ): Promise<Instance<Sequence> | undefined> {
    const n = checkCounter(start);
    const asked = name ? buildSequenceDef({ name, pattern: "" }) : definition;
    if (!asked) throw unknownSequence("");
    const found = await find({ pzsId, definition: asked, byDefOnly: !name });
    if (!found && name) throw unknownSequence(name);
    return found && model.updateAttributes(found.id, { n });
  }

  return {
    enforceSequenceInstanceByDef: (pzsId, definition, start, perIco, byDefOnly) =>
      inTurn(pzsId, () => enforce({ pzsId, definition, start, perIco, byDefOnly })),

    getNextSequence,

    resetSequence(pzsId, name, definition, start = 0, req, cb) {
      const run = async () => {
        const holder = pzsId || companyOf(parsePzsKodFromIdentity(req && getIdentityFromReq(req)) || "");
        if (!holder) throw makeHxError("nie je známe, koho číselný rad sa má zmeniť");
        return inTurn(holder, () => reset(holder, name, definition, start));
      };
      return answerTo(cb, run());
    },

    followNumber: (pzsId, definition, number, { date, isSure = false } = {}) =>
      inTurn(pzsId, async () => {
        const record = await enforce({ pzsId, definition });
        const { pattern, stored } = patternFor(record, definition);
        const day = date || new Date();
        const parsed =
          matchNumber(pattern, number.trim()) ??
          matchNumber(pattern, withCounter(pattern, number.trim(), day, record.vars));
        if (!parsed) throw makeHxError(`"${number}" nezodpovedá číselnému radu "${record.name ?? pattern}"`);
        const typed = Object.fromEntries(parsed.vars.map(({ name, newValue = "" }) => [name, newValue]));
        const n = typed["@N"] === undefined ? record.n : checkCounter(Number(typed["@N"]));
        const own = Object.fromEntries(Object.entries(typed).filter(([name]) => !name.startsWith("@")));
        const vars = { ...record.vars, ...own };
        const result = sequenceResolvePattern(pattern, n, null, typed);
        const behindTyped = sequenceResolvePattern(pattern, n + 1, day, vars);
        if (isSure || isFurther(parsed.vars, { n, day }, record)) {
          await model.updateAttributes(record.id, { n, vars, pattern: stored });
          return { result, next: behindTyped };
        }
        return { result, next: sequenceResolvePattern(pattern, record.n + 1, day, record.vars), behindTyped };
      }),
  };
}
