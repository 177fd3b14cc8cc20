import vm from "node:vm";
import createAbstractMapReduce from "pouchdb-abstract-mapreduce";

type Emit = (key: unknown, value?: unknown) => void;
type MapFunction = (doc: unknown) => void;
type Reduce = (keys: [unknown, string][] | null, values: unknown[], rereduce: boolean) => unknown;

interface Compiled {
  map: MapFunction;
  setEmit(emit: Emit): void;
}

const compiledMaps = new Map<string, Compiled>();

/**
 * One context for each map function, kept for the life of the process. The stock library makes a new one for
 * every document, which takes four fifths of the time that building a view needs.
 */
function compileMap(source: string): Compiled {
  const known = compiledMaps.get(source);
  if (known) return known;
  let emit: Emit = () => {};
  const context = vm.createContext({
    emit: (key: unknown, value?: unknown) => emit(key, value),
    isArray: Array.isArray,
    toJSON: JSON.stringify,
    sum,
    log() {},
  });
  const map = vm.runInContext(`(${source.replace(/;\s*$/, "")})`, context, { timeout: 1000 });
  if (typeof map !== "function") throw new TypeError(`not a map function: ${source.slice(0, 80)}`);
  const compiled: Compiled = {
    map,
    setEmit(next) {
      emit = next;
    },
  };
  compiledMaps.set(source, compiled);
  return compiled;
}

function mapper(source: string | MapFunction, emit: Emit): MapFunction {
  const { map, setEmit } = compileMap(String(source));
  return (doc) => {
    setEmit(emit);
    map(doc);
  };
}

export interface EmittedRow {
  key: unknown;
  value?: unknown;
}

/** What a map function emits for a document; when it fails on it, what it emitted before, as in the library. */
export function rowsOf(mapSource: string, doc: object): EmittedRow[] {
  const rows: EmittedRow[] = [];
  const { map, setEmit } = compileMap(mapSource);
  setEmit((key, value) => {
    rows.push(value === undefined || value === null ? { key } : { key, value });
  });
  try {
    map(doc);
  } catch {}
  return rows;
}

function sum(values: unknown[]): number {
  return values.reduce<number>((total, value) => total + Number(value), 0);
}

const builtInReduces: { [name: string]: Reduce } = {
  _sum: (_keys, values) => sum(values),
  _count: (_keys, values) => values.length,
  _stats: (_keys, values) => {
    const numbers = values.map(Number);
    return {
      sum: sum(numbers),
      min: Math.min(...numbers),
      max: Math.max(...numbers),
      count: numbers.length,
      sumsqr: sum(numbers.map((n) => n * n)),
    };
  },
};

function reducer(source: string | Reduce): Reduce {
  const text = String(source);
  const builtIn = builtInReduces[text.trim()];
  if (builtIn) return builtIn;
  return vm.runInContext(`(${text})`, vm.createContext({ sum }), { timeout: 1000 }) as Reduce;
}

function checkView(
  designDoc: { _id: string; views: { [name: string]: { map?: unknown } } },
  view: string,
): void {
  const map = designDoc.views[view]?.map;
  if (typeof map !== "string") {
    throw Object.assign(new Error(`${designDoc._id} has no map function text for the view ${view}`), {
      status: 404,
      name: "not_found",
    });
  }
}

interface Queried {
  adapter: string;
  info(): Promise<{ update_seq: number | string }>;
  get(id: string): Promise<unknown>;
  _cachedViews?: { [signature: string]: unknown };
}
type Query = (
  this: Queried,
  view: unknown,
  options?: { stale?: string },
  callback?: unknown,
) => Promise<unknown>;

/** Views as the library answers them by itself. */
export const stock: { query: Query; viewCleanup: unknown } = createAbstractMapReduce(
  "mrviews",
  mapper,
  reducer,
  checkView,
);

interface Known {
  seq: number | string;
  design: { views: { [view: string]: { map: string; reduce?: string } } };
  index: unknown;
}

/** For each open database, what was known of a view when it was last asked. */
const indexed = new WeakMap<Queried, Map<string, Known>>();

/** The name under which the library keeps the index of a view open in `_cachedViews`. */
export const signatureOf = ({ map, reduce }: { map?: string; reduce?: string }): string =>
  `${map}${reduce || "undefined"}undefined`;

/** The index that the library keeps open for a view; none after it was removed. */
function openIndex(database: Queried, view: string, design: Known["design"]): unknown {
  return database._cachedViews?.[signatureOf(design.views[view.split("/").at(-1)!] ?? {})];
}

/**
 * Without a write since its last answer a view needs neither its design document nor a look for changes, which
 * both take longer than most answers.
 */
const query: Query = async function (view, options = {}, callback) {
  if (typeof view !== "string" || options.stale || callback || this.adapter === "http") {
    return stock.query.call(this, view, options, callback);
  }
  const views = indexed.get(this) ?? new Map<string, Known>();
  indexed.set(this, views);
  const { update_seq: seq } = await this.info();
  const known = views.get(view);
  if (known?.seq === seq && known.index && known.index === openIndex(this, view, known.design)) {
    const get = async (id: string) => (id.startsWith("_design/") ? known.design : this.get(id));
    const unchanged = Object.create(this, { get: { value: get } });
    return stock.query.call(unchanged, view, { ...options, stale: "ok" });
  }
  const design = (await this.get(`_design/${view.split("/")[0]}`)) as Known["design"];
  const result = await stock.query.call(this, view, options);
  views.set(view, { seq, design, index: openIndex(this, view, design) });
  return result;
};

interface WithIndexes {
  _cachedViews?: { [signature: string]: Promise<{ db: { close(): Promise<void> } }> };
  _close(callback: (error?: unknown) => void): void;
}

/** Closing a database closes its indexes too: the next process to open it would find them locked. */
export function closeWithIndexes(database: WithIndexes): void {
  const { _close: close } = database;
  database._close = (callback) => {
    const open = Object.values(database._cachedViews ?? {});
    const closing = open.map(async (index) => (await index).db.close());
    void Promise.allSettled(closing).then(() => close.call(database, callback));
  };
}

/** Views for the database library. The index folders are named as the stock library names them. */
export const mapReduce = { query, viewCleanup: stock.viewCleanup };
