import { sumAmounts } from "../../shared/money.ts";
import { giveWay } from "../give-way.ts";
import { isMap } from "../is-map.ts";

/**
 * Where every amount of a closing comes from and where it goes: the priced rows of the batches, the rows of the
 * invoices, their totals. The invoices are summed from facts, and the overview of the month is drawn from them.
 */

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

/** Never changed in place. */
export interface Fact {
  readonly fId: number;
  /** A batch file, an invoice, the total of an invoice; priced rows have none. */
  readonly type?: "report" | "doklad" | "money";
  readonly src?: FactSource | readonly object[];
  readonly origin?: FactOrigin;
  readonly target?: FactTarget;
  readonly r?: FactRecord;
  readonly errors?: readonly FactError[];
}

export type FactPatch = Partial<Omit<Fact, "fId">>;

/** Group id to the facts of the group, as a batch report keeps it. */
export interface FactIndex {
  [groupId: string]: { refs: number[] };
}

/** Lays a change over a fact: source, origin, target and record keep what it doesn't name. */
function merge(fact: Fact, patch: FactPatch): Fact {
  const merged: { [name: string]: unknown } = { ...fact };
  for (const [name, value] of Object.entries(patch)) {
    const old = merged[name];
    merged[name] = isMap(old) && isMap(value) ? { ...old, ...value } : value;
  }
  return merged as unknown as Fact;
}

/** The facts of one closing run. An id is the place of its fact. */
export class FactStore {
  readonly #facts: Fact[] = [];

  /** Gives the fact of the id to the patch, or a new one when there is none, and keeps what comes back. */
  updateFact(factId: number | null, patch: FactPatch | ((fact: Fact) => Fact)): Fact {
    const fId = factId ?? this.#facts.length;
    const fact = this.#facts[fId] ?? { fId };
    const updated = typeof patch === "function" ? patch(fact) : merge(fact, patch);
    this.#facts[fId] = updated;
    return updated;
  }

  getFact(factId: number): Fact | undefined {
    return this.#facts[factId];
  }

  getAll(): readonly Fact[] {
    return this.#facts;
  }

  /** The list as JSON, indented by two blanks. */
  async dump(): Promise<string> {
    const parts: string[] = [];
    for (const fact of this.#facts) {
      parts.push(JSON.stringify([fact], null, 2).slice(1, -2));
      await giveWay();
    }
    return parts.length > 0 ? `[${parts.join(",")}\n]` : "[]";
  }

  getFactGroup(groupId: FactGroupId, factIndex: FactIndex | undefined): FactGroup {
    return new FactGroup(this, factIndex?.[groupId]);
  }
}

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
  readonly #group: { refs: number[] };

  constructor(store: FactStore, group: { refs: number[] } = { refs: [] }) {
    this.#store = store;
    this.#group = group;
  }

  refs(): number[] {
    return this.#group.refs;
  }

  updateFacts(patch: FactPatch): void {
    for (const id of this.refs()) this.#store.updateFact(id, patch);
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
}
