import { sumAmounts } from "../../shared/money.ts";
import { giveWay } from "../give-way.ts";
import { deepMerge } from "../qzeditors/deep-merge.ts";

/**
 * Where every amount of a closing comes from and where it goes: the priced rows of the batches, the rows of the
 * invoices, their totals. The invoices are summed from facts, and the overview of the month is drawn from them.
 */

/** Facts of priced rows have no type. */
export const factTypes = { report: "report", doklad: "doklad", money: "money" } as const;

/** Groups in which batch reports keep the facts of their rows: priced performances, drugs, social insurance. */
export const factGroups = {
  gSpecialnaPolozka: "gSpecialnaPolozka",
  gPL: "pl",
  gSocPoist: "gSocPoist",
} as const;
export type FactGroupId = (typeof factGroups)[keyof typeof factGroups];

/** Amounts are numbers in facts of batch rows and texts with two decimals in those of invoices. */
export interface FactRecord {
  readonly id?: string | undefined;
  readonly code?: string | undefined;
  readonly label?: string | undefined;
  readonly price?: number | string;
  readonly count?: number;
  readonly sum?: number | string;
  /** Points of all performances, and of one. */
  readonly bodyCelkom?: number;
  readonly body?: number;
  readonly codes?: readonly string[];
  readonly total?: string;
  readonly sequence?: string;
}

/** The visit and the doctor behind an amount, or the file and the key of a batch or an invoice. */
export interface FactSource {
  readonly hrId?: string | undefined;
  readonly patientId?: string | undefined;
  /** The claiming identity, and the one that examined. */
  readonly ownerId?: string | undefined;
  readonly oown?: string | undefined;
  readonly fn?: string;
  readonly ref?: object;
  readonly [name: string]: unknown;
}

/** The row of a batch file that carries the fact; errors of a whole batch have no row. */
export interface FactOrigin {
  readonly fn: string;
  readonly rowId: number | null;
  readonly contextId?: string;
}

export interface FactTarget {
  readonly fn: string;
  readonly rowId?: string | null;
  readonly [ref: string]: unknown;
}

export interface FactError {
  readonly msg: string;
  readonly comment?: string | undefined;
  /** 1 an error, 0 a tip. */
  readonly severity: number;
  readonly row: number | null;
}

/** Never changed in place: the store finds facts by their origin. */
export interface Fact {
  readonly fId: number;
  readonly type?: keyof typeof factTypes;
  readonly src?: FactSource | readonly object[];
  readonly origin?: FactOrigin;
  readonly target?: FactTarget;
  readonly r?: FactRecord;
  readonly errors?: readonly FactError[];
}

export type FactPatch = Partial<Omit<Fact, "fId">>;

/** A test of every fact; or facts by their ids; or by batch file, and in it by row. */
export type WhichFacts =
  | ((fact: Fact, factId: number) => boolean)
  | { readonly ids: Iterable<number> }
  | { readonly fn: string; readonly rowId?: number | null };

/** Group id to the facts of the group, as a batch report keeps it. */
export interface FactIndex {
  [groupId: string]: { refs: number[] };
}

const FACTS_AT_A_TIME = 1000;

export class FactStore {
  #facts = new Map<number, Fact>();
  /** Batch file and row to the ids of their facts. */
  #byOrigin = new Map<string, Map<number | null, Set<number>>>();
  #nextId = 0;

  /** Gives the fact of the id to the patch, or a new one when there is none, and keeps what comes back. */
  updateFact(factId: number | null | undefined, patch: (fact: Fact) => Fact): Fact {
    const known = factId === null || factId === undefined ? undefined : this.#facts.get(factId);
    return known ? this.#put(factId as number, patch(known)) : this.#add(patch);
  }

  /** Without any such fact, `noFound` may make one. */
  updateFacts(
    which: WhichFacts,
    patch: FactPatch | ((fact: Fact) => Fact),
    noFound?: (fact: Fact) => Fact,
  ): void {
    const ids = this.#idsOf(which);
    for (const id of ids) {
      const fact = this.#facts.get(id) as Fact;
      this.#put(id, typeof patch === "function" ? patch(fact) : (deepMerge(fact, patch) as Fact));
    }
    if (ids.length === 0 && noFound) this.#add(noFound);
  }

  getFact(factId: number): Fact | undefined {
    return this.#facts.get(factId);
  }

  /** In the order of their ids, as everywhere. */
  getAll(): Fact[] {
    return [...this.#facts.values()];
  }

  find(test: (fact: Fact, factId: number) => boolean): Fact | undefined {
    for (const [id, fact] of this.#facts) if (test(fact, id)) return fact;
    return undefined;
  }

  /** Ids go on growing. */
  cleanup(): void {
    this.#facts = new Map();
    this.#byOrigin = new Map();
  }

  /** As JSON, made in portions: a month has tens of thousands of facts. */
  async dump(): Promise<string> {
    const facts = this.getAll();
    const parts: string[] = [];
    for (let start = 0; start < facts.length; start += FACTS_AT_A_TIME) {
      await giveWay();
      const part = JSON.stringify(facts.slice(start, start + FACTS_AT_A_TIME), null, 2);
      parts.push(part.slice("[\n".length, -"\n]".length));
    }
    return parts.length > 0 ? `[\n${parts.join(",\n")}\n]` : "[]";
  }

  /** Takes what was dumped. The positions are the ids from then on, whatever `fId` says. */
  load(collection: readonly Fact[]): void {
    this.cleanup();
    for (const [id, fact] of collection.entries()) this.#put(id, fact);
    this.#nextId = Math.max(this.#nextId, collection.length);
  }

  getFactGroup(groupId: string, factIndex: FactIndex | undefined): FactGroup {
    return new FactGroup(this, factIndex?.[groupId]);
  }

  #add(make: (fact: Fact) => Fact): Fact {
    const fId = this.#nextId++;
    return this.#put(fId, make({ fId }));
  }

  #put(id: number, fact: Fact): Fact {
    const old = this.#facts.get(id)?.origin;
    if (old?.fn !== fact.origin?.fn || old?.rowId !== fact.origin?.rowId) {
      if (old) this.#byOrigin.get(old.fn)?.get(old.rowId)?.delete(id);
      if (fact.origin) this.#idsOfRow(fact.origin).add(id);
    }
    this.#facts.set(id, fact);
    return fact;
  }

  #idsOfRow({ fn, rowId }: FactOrigin): Set<number> {
    const rows = this.#byOrigin.get(fn) ?? new Map<number | null, Set<number>>();
    this.#byOrigin.set(fn, rows);
    const ids = rows.get(rowId) ?? new Set();
    rows.set(rowId, ids);
    return ids;
  }

  #idsOf(which: WhichFacts): number[] {
    if (typeof which === "function")
      return [...this.#facts].flatMap(([id, fact]) => (which(fact, id) ? id : []));
    if ("ids" in which) return [...new Set(which.ids)].filter((id) => this.#facts.has(id)).sort(ascending);
    const rows = this.#byOrigin.get(which.fn);
    const found = which.rowId === undefined ? [...(rows?.values() ?? [])] : [rows?.get(which.rowId) ?? []];
    return found.flatMap((ids) => [...ids]).sort(ascending);
  }
}

const ascending = (a: number, b: number): number => a - b;

export interface FactTotal {
  /** That of the last fact. */
  price: number | string;
  count: number;
  sum: number;
  bodyCelkom: number;
  /** With `stats`: the different codes, labels and prices, and the first label. */
  _code?: string[];
  _label?: string[];
  _price?: (number | string)[];
  label?: string;
}

const distinct = <T>(values: readonly (T | undefined)[]): T[] => [
  ...new Set(values.filter((value): value is T => Boolean(value))),
];

/** The facts of one group of a batch report. */
export class FactGroup {
  readonly #store: FactStore;
  #group: { refs: number[] };

  constructor(store: FactStore, group: { refs: number[] } = { refs: [] }) {
    this.#store = store;
    this.#group = group;
  }

  refs(): number[] {
    return this.#group.refs;
  }

  updateFacts(patch: FactPatch): void {
    this.#store.updateFacts({ ids: this.refs() }, patch);
  }

  allFacts(): (Fact | undefined)[] {
    return this.refs().map((id) => this.#store.getFact(id));
  }

  total(stats = false): FactTotal {
    const records = this.allFacts().flatMap((fact) => (fact ? (fact.r ?? {}) : []));
    const total: FactTotal = {
      price: records.at(-1)?.price ?? 0,
      count: sumAmounts(records.map(({ count }) => count)),
      sum: sumAmounts(records.map(({ price }) => price)),
      bodyCelkom: sumAmounts(records.map(({ bodyCelkom }) => bodyCelkom)),
    };
    if (!stats) return total;
    const _label = distinct(records.map(({ label }) => label));
    return {
      ...total,
      _code: distinct(records.map(({ code }) => code)),
      _label,
      _price: distinct(records.map(({ price }) => price)),
      ...(_label[0] !== undefined && { label: _label[0] }),
    };
  }

  /** A group for each key, in the order in which the keys come; facts without one are left out. */
  splitByFactKey(keyOf: (fact: Fact) => string | false | undefined): Map<string, FactGroup> {
    const groups = new Map<string, FactGroup>();
    for (const id of this.refs()) {
      const fact = this.#store.getFact(id);
      const key = fact && keyOf(fact);
      if (!key) continue;
      const group = groups.get(key) ?? new FactGroup(this.#store);
      group.refs().push(id);
      groups.set(key, group);
    }
    return groups;
  }

  concat(group: FactGroup): void {
    this.#group.refs.push(...group.refs());
  }

  /** Shows an empty group from now on; the report's own stays as it is. */
  cleanup(): void {
    this.#group = { refs: [] };
  }
}
