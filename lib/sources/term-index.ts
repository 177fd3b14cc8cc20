/** An item as the index knows it; this is also how it is stored. */
export interface Entry {
  id: string;
  /** By its comparison the items stand in their order. */
  order: string;
  /** Folded words, the name's first, and the values of hints as "$kod=j450"; one a line, each once. */
  terms: string;
  /** The result that a window gets, as JSON. */
  item: string;
  /** Revision of the document that it was made of. */
  rev?: string;
}

/** One way to meet a condition: a term that begins with the text, or is the text. */
export interface Way {
  text: string;
  exact?: boolean;
  /** The text names the item itself, which puts it before those that only hold the word. */
  isCode?: boolean;
  /** The text is a number: "10" begins "100", but not the package "100x5". */
  isNumber?: boolean;
}

/** Any of the ways suffices. */
export type Condition = Way[];

export interface TermQuery {
  /** All of them hold. None: every item is meant. */
  conditions: Condition[];
  /** Items that meet one of these come first. */
  lifts: Condition[];
}

interface Slot extends Omit<Entry, "item"> {
  /** Outside the heap: the items of all lists are most of what the server holds. */
  item: Buffer;
}

const level = { code: 0, codeBeginning: 1, nameBeginning: 2, rest: 3 } as const;
const NOT_LIFTED = 4;
const NOT_FOUND = 255;

/** The terms of a hint lie apart from those of others, all by their first two letters. */
const groupOf = (term: string): string => term.slice(0, term.indexOf("=") + 3);

/** Finds items by the beginnings of their terms, all in memory. */
export class TermIndex {
  readonly #slots: (Slot | undefined)[] = [];
  readonly #free: number[] = [];
  readonly #places = new Map<string, number>();
  readonly #groups = new Map<string, Map<string, number[]>>();

  get size(): number {
    return this.#places.size;
  }

  ids(): string[] {
    return [...this.#places.keys()];
  }

  revisionOf(id: string): string | undefined {
    return this.#slotOf(id)?.rev;
  }

  /** Terms of a known item. */
  termsOf(id: string): string[] {
    return this.#slotOf(id)?.terms.split("\n") ?? [];
  }

  /** The items that have the term. */
  entriesOf(term: string): Entry[] {
    const places = this.#groups.get(groupOf(term))?.get(term) ?? [];
    return places.flatMap((place) => {
      const slot = this.#slots[place];
      return slot ? { ...slot, item: slot.item.toString() } : [];
    });
  }

  /** Adds the item or replaces the one with its id. */
  put({ item, ...entry }: Entry): void {
    this.remove(entry.id);
    const place = this.#free.pop() ?? this.#slots.length;
    this.#slots[place] = { ...entry, item: Buffer.from(item) };
    this.#places.set(entry.id, place);
    for (const term of entry.terms.split("\n")) {
      const key = groupOf(term);
      let group = this.#groups.get(key);
      if (!group) {
        group = new Map();
        this.#groups.set(key, group);
      }
      const places = group.get(term);
      if (places) places.push(place);
      else group.set(term, [place]);
    }
  }

  remove(id: string): void {
    const place = this.#places.get(id);
    if (place === undefined) return;
    for (const term of this.termsOf(id)) {
      const group = this.#groups.get(groupOf(term));
      const others = group?.get(term)?.filter((one) => one !== place) ?? [];
      if (others.length > 0) group?.set(term, others);
      else group?.delete(term);
    }
    this.#slots[place] = undefined;
    this.#free.push(place);
    this.#places.delete(id);
  }

  /** The items that one of the queries finds, the best ones first. */
  find(queries: readonly TermQuery[], limit: number): { items: string[]; all: boolean } {
    const ranks = new Uint8Array(this.#slots.length).fill(NOT_FOUND);
    for (const query of queries) this.#rank(query, ranks);

    // Most items of a short query stand behind those that are shown: only near the limit are names compared.
    const counts = new Uint32Array(NOT_FOUND + 1);
    for (const rank of ranks) counts[rank]!++;
    const count = ranks.length - counts[NOT_FOUND]!;
    let lastRank = 0;
    for (let seen = counts[0]!; seen < limit && lastRank < NOT_FOUND - 1; ) seen += counts[++lastRank]!;

    const best: number[] = [];
    const isBefore = (a: number, b: number): boolean => {
      if (ranks[a] !== ranks[b]) return ranks[a]! < ranks[b]!;
      const [first, second] = [this.#slots[a]!, this.#slots[b]!];
      return first.order === second.order ? first.id < second.id : first.order < second.order;
    };
    for (let place = 0; place < ranks.length; place++) {
      if (ranks[place]! > lastRank) continue;
      if (best.length >= limit && !isBefore(place, best.at(-1)!)) continue;
      let [from, to] = [0, best.length];
      while (from < to) {
        const middle = (from + to) >> 1;
        if (isBefore(place, best[middle]!)) to = middle;
        else from = middle + 1;
      }
      best.splice(from, 0, place);
      if (best.length > limit) best.pop();
    }
    return { items: best.map((place) => this.#slots[place]!.item.toString()), all: count <= limit };
  }

  #slotOf(id: string): Slot | undefined {
    const place = this.#places.get(id);
    return place === undefined ? undefined : this.#slots[place];
  }

  /** Lowers the rank of every item that meets all conditions. */
  #rank({ conditions, lifts }: TermQuery, ranks: Uint8Array): void {
    const met = new Uint16Array(this.#slots.length);
    const levels = new Uint8Array(this.#slots.length).fill(level.rest);
    conditions.forEach((ways, number) => {
      for (const way of ways) {
        for (const [term, places] of this.#beginning(way)) {
          const reached = !way.isCode
            ? level.rest
            : term.length === way.text.length
              ? level.code
              : level.codeBeginning;
          for (const place of places) {
            if (met[place]! < number) continue;
            met[place] = number + 1;
            if (reached < levels[place]!) levels[place] = reached;
          }
        }
      }
    });
    const lifted = new Set<number>();
    for (const way of lifts.flat())
      for (const [, places] of this.#beginning(way)) for (const place of places) lifted.add(place);

    const words = conditions.flat().filter(({ text }) => !text.startsWith("$"));
    for (let place = 0; place < met.length; place++) {
      if (met[place] !== conditions.length) continue;
      const slot = this.#slots[place];
      if (!slot) continue;
      let rank = levels[place]!;
      if (rank > level.nameBeginning && words.some(({ text }) => slot.terms.startsWith(text)))
        rank = level.nameBeginning;
      if (lifts.length > 0 && !lifted.has(place)) rank += NOT_LIFTED;
      if (rank < ranks[place]!) ranks[place] = rank;
    }
  }

  /** The terms that meet one way, with the places of their items. */
  *#beginning({ text, exact, isNumber }: Way): Generator<[string, number[]]> {
    const key = groupOf(text);
    if (exact) {
      const places = this.#groups.get(key)?.get(text);
      if (places) yield [text, places];
      return;
    }
    const isWhole = key.length === text.indexOf("=") + 3;
    const groups = isWhole ? [this.#groups.get(key)] : this.#groupsBeginning(text);
    for (const group of groups) {
      for (const pair of group ?? []) {
        const isOther = isNumber && /^[\d.]+x/.test(pair[0].slice(text.length));
        if (pair[0].startsWith(text) && !isOther) yield pair;
      }
    }
  }

  *#groupsBeginning(text: string): Generator<Map<string, number[]>> {
    for (const [key, group] of this.#groups) if (key.startsWith(text)) yield group;
  }
}
