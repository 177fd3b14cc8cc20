/*
 * Finds, writes and deletes the documents of models and brings the views of their databases up to
 * date. Changes to a stored document go through one loop that reads it, derives the next state and
 * writes that under a revision, again after a conflict. Searches draw portions of possible matches
 * from a generator and test each document before it counts, so a portion may hold too much. The
 * lookup view is stored when a query finds it absent, so a search needs no earlier `autoupdate`.
 */
import { randomUUID } from "node:crypto";
import { openDatabase, RefusedDocuments } from "./client.ts";
import { designDocsOf, designIsActual, storeDesign } from "./design-docs.ts";
import { lookupDesign, lookupView } from "./lookups.ts";
import { createIfMissing, type Database, type OpenDatabase } from "./pouch.ts";
import { StoreError, statusOf } from "./store-error.ts";
import type { Connector, FindOptions, ModelSource, StoredDoc, ViewOptions, ViewResult } from "./types.ts";
import { whileUnchanged } from "./unchanged.ts";
import { buildMissingViews, isBuildUnfinished } from "./view-builder.ts";
import { whileViewsRest } from "./view-gate.ts";
import { bestLookup, matches, parseWhere, type Query, refuseRemovalOfAll } from "./where.ts";

/** Every request asks it for a token, an account and roles. */
const ASKED_ALWAYS = "amb-users";

const TRIES = 5;
/** The index is searched for each of them; more at a time would hold up every other window. */
const KEYS_AT_A_TIME = 50;
const DAY = 86_400_000;

/** The connector over the databases that `open` gives; by default those of this process's client. */
export function createConnector(open: OpenDatabase = openDatabase): Connector {
  const read = async (model: ModelSource, id: string): Promise<StoredDoc | undefined> => {
    // An empty id would read the database's own description from a remote server.
    if (!id) return undefined;
    try {
      return await open(model.database).get(id);
    } catch (error) {
      // A deleted document answers 404 too, so callers can't tell it from one that never was.
      if (statusOf(error) === 404) return undefined;
      throw error;
    }
  };

  const write = async (model: ModelSource, doc: StoredDoc): Promise<StoredDoc> => {
    const db = open(model.database);
    const put = () => db.put(doc);
    const { rev } = await put().catch(async (error) => {
      // Only a remote database can be missing.
      if (statusOf(error) !== 404) throw error;
      await createIfMissing(db);
      return put();
    });
    return { ...doc, _rev: rev };
  };

  /** Reads the current document and writes what `change` makes of it, again when another writer was faster. */
  const rewrite = async (
    model: ModelSource,
    id: string,
    change: (current: StoredDoc) => StoredDoc,
  ): Promise<StoredDoc | undefined> => {
    for (let tries = 1; ; tries++) {
      const current = await read(model, id);
      if (!current) return undefined;
      // Runs anew for each attempt, so it must derive everything from the document it is given. It
      // stands outside the `try`: what it throws, such as the conflict in `patch`, ends the loop
      // at once.
      const next = change(current);
      try {
        return await write(model, next);
      } catch (error) {
        // Another try helps only when the write bore the revision just read. If the caller of
        // `replace` gave 1-a while 2-b is stored, each try would bear 1-a and fail alike, so the
        // first conflict is thrown.
        if (statusOf(error) !== 409 || next._rev !== current._rev || tries >= TRIES) throw error;
      }
    }
  };

  const search = async (model: ModelSource, options: FindOptions): Promise<StoredDoc[]> => {
    const query = parseWhere(model.tag, options.where, options.textValues);
    const limit = options.limit ?? Number.POSITIVE_INFINITY;
    // By id, because the same document can come in several rows or portions and must count only
    // once towards the limit.
    const found = new Map<string, StoredDoc>();
    if (limit > 0) {
      for await (const docs of candidates(open, model, query, limit)) {
        for (const doc of docs) {
          if (found.size < limit && ofModel(doc, model) && matches(doc, model.tag, query))
            found.set(doc._id, doc);
        }
        if (found.size >= limit) break;
      }
    }
    const docs = [...found.values()];
    // Cut down only after matching, so a condition may use a field that isn't returned. An empty
    // list gives whole documents.
    return options.fields?.length ? docs.map((doc) => pick(doc, options.fields!)) : docs;
  };

  const find = async (model: ModelSource, options: FindOptions = {}): Promise<StoredDoc[]> => {
    if (model.database !== ASKED_ALWAYS) return search(model, options);
    // Undefined values must not vanish from the question.
    const question = JSON.stringify([model.tag, options], (_key, value) =>
      value === undefined ? ["?"] : value,
    );
    return whileUnchanged(open(model.database), question, () => search(model, options));
  };

  const findById = (model: ModelSource, id: string): Promise<StoredDoc | undefined> =>
    model.database === ASKED_ALWAYS
      ? whileUnchanged(open(model.database), id, () => read(model, id))
      : read(model, id);

  return {
    create(model, data) {
      // Without a revision the write is that of a new document: an id already in use ends in a
      // conflict instead of overwriting.
      const { _rev, ...doc } = plain(data);
      const tag = model.tag ? { loopbackModel: model.tag } : {};
      return write(model, { ...doc, ...tag, _id: idOf(data) ?? randomUUID() });
    },

    findById,
    find,

    async replace(model, id, data) {
      const { _rev, ...doc } = plain(data);
      // Properties absent from the data are lost, unlike in `patch`. A revision in the data goes
      // before the current one, so a stale one is refused.
      const stored = await rewrite(model, id, (current) => ({
        ...doc,
        ...tagOf(current, model),
        _id: id,
        _rev: _rev ?? current._rev!,
      }));
      if (!stored) throw new StoreError(404, "NotFound", `no ${model.name} has the id ${id}`);
      return stored;
    },

    patch(model, id, data, revision) {
      const { _rev, ...properties } = plain(data);
      return rewrite(model, id, (current) => {
        // Checked on every attempt: if somebody writes between the read and the write, the next
        // round finds another revision and reports the conflict.
        if (revision && revision !== current._rev) {
          throw new StoreError(409, "Conflict", `${model.name} ${id} has been changed since`);
        }
        return { ...current, ...properties, ...tagOf(current, model), _id: id };
      });
    },

    async remove(model, id) {
      const removed = await rewrite(model, id, ({ _id, _rev }) => ({ _id, _rev: _rev!, _deleted: true }));
      return removed !== undefined;
    },

    async removeAll(model, where, textValues) {
      if (where) refuseRemovalOfAll(model.tag, where);
      let count = 0;
      for (let tries = 1; ; tries++) {
        // Searched anew each round, so a refused document that no longer matches is spared. With
        // 10 found and 2 refused the count is 8; if both still match and go, it ends at 10.
        const docs = await find(model, { where, textValues });
        const results = await open(model.database).bulkDocs(
          docs.map(({ _id, _rev }) => ({ _id, _rev, _deleted: true })),
        );
        const refused = results.filter((result) => result.error);
        count += docs.length - refused.length;
        if (refused.length === 0) return count;
        // Written to in the meantime: what is still meant goes with the next try.
        if (tries >= TRIES) throw new RefusedDocuments(model.database, refused);
      }
    },

    async autoupdate(models) {
      for (const [database, designs] of byDatabase(models)) {
        const db = open(database);
        await createIfMissing(db);
        const changed: string[] = [];
        for (const [name, design] of Object.entries(designs)) {
          if (!(await storeDesign(db, name, design))) continue;
          changed.push(...Object.keys(design.views).map((view) => `${name}/${view}`));
        }
        const isRemote = db.adapter === "http";
        // A local database goes on even with unchanged designs while an earlier build is
        // unfinished.
        if (changed.length === 0 && (isRemote || !(await isBuildUnfinished(db)))) continue;
        await db.viewCleanup();
        // Over all records this takes its time, better now than when the first patient stands at the desk.
        if (isRemote) await Promise.all(changed.map((view) => db.query(view, { limit: 0 })));
        else await whileViewsRest(db, () => buildMissingViews(db));
      }
    },

    async isActual(models) {
      for (const [database, designs] of byDatabase(models)) {
        const db = open(database);
        for (const [name, design] of Object.entries(designs)) {
          if (!(await designIsActual(db, name, design))) return false;
        }
      }
      return true;
    },
  };
}

function byDatabase(models: readonly ModelSource[]) {
  const databases = [...new Set(models.map((model) => model.database))];
  return databases.map(
    (name) => [name, designDocsOf(models.filter((model) => model.database === name))] as const,
  );
}

/** Documents among which all matches are, in portions: by id, else by the best field, else all of the model's tag. */
async function* candidates(
  open: OpenDatabase,
  model: ModelSource,
  query: Query,
  limit: number,
): AsyncGenerator<StoredDoc[]> {
  const db = open(model.database);
  const tag = model.tag ?? null;

  const ids = query.conditions.find((condition) => condition.field === "_id");
  if (ids) {
    const { rows } = await db.allDocs({ keys: ids.values.map(String), include_docs: true });
    // Ids that are unknown or deleted give rows without a document, which vanish here.
    yield rows.flatMap((row) => row.doc ?? []);
    return;
  }

  const lookup = bestLookup(model.tag, query);
  if (lookup) {
    const keys = [...new Set(lookup.values)].map((value) => [tag, lookup.field, value]);
    // 120 values make three queries of 50, 50 and 20; the later ones aren't sent once the search
    // has enough.
    for (let start = 0; start < keys.length; start += KEYS_AT_A_TIME) {
      yield docsOf(await lookUp(db, { keys: keys.slice(start, start + KEYS_AT_A_TIME) }));
    }
    return;
  }

  if (query.range && tag === "appo") {
    // Whole days since 1970 in UTC: from 100,000,000 until 200,000,000 gives days 1 to 2. The
    // borders take in too much, which is left to `matches`.
    const day = (time: number) => Math.floor(time / DAY);
    const days = {
      startkey: [tag, "day", day(query.range.from)],
      endkey: [tag, "day", day(query.range.until)],
    };
    yield docsOf(await lookUp(db, days));
    // Texts sort after numbers in view keys, so the day range can't reach these rows; they are
    // asked for separately, whatever the range.
    yield docsOf(await lookUp(db, { key: [tag, "day", "long"] }));
    return;
  }
  if (query.range) {
    const time = (instant: number) => [tag, "time", new Date(instant).toISOString()];
    yield docsOf(await lookUp(db, { startkey: time(query.range.from), endkey: time(query.range.until) }));
    return;
  }

  // An object sorts after texts in view keys, so this end lies behind every key of the tag whose
  // second part is a text.
  const all = { startkey: [tag], endkey: [tag, {}] };
  if (limit === Number.POSITIVE_INFINITY) {
    yield docsOf(await lookUp(db, all));
    return;
  }
  // A document may stand in several rows; growing pages reach a small limit without reading everything.
  for (let skip = 0, size = Math.max(20, limit * 2); ; skip += size, size *= 4) {
    // With a limit of 5 the pages are rows 0 to 19, 20 to 99, then 100 to 419. A page shorter than
    // asked for was the last.
    const page = await lookUp(db, { ...all, skip, limit: size });
    yield docsOf(page);
    if (page.rows.length < size) return;
  }
}

async function lookUp(db: Database, options: ViewOptions): Promise<ViewResult> {
  const view = `${lookupView.design}/${lookupView.view}`;
  try {
    return await db.query(view, { ...options, include_docs: true });
  } catch (error) {
    if (statusOf(error) !== 404) throw error;
    // A new database, or maintenance removed its design documents.
    await createIfMissing(db);
    await storeDesign(db, lookupView.design, lookupDesign);
    return db.query(view, { ...options, include_docs: true });
  }
}

function docsOf(result: ViewResult): StoredDoc[] {
  return result.rows.flatMap((row) => row.doc ?? []);
}

/** Models without a tag own the documents without one. */
function ofModel(doc: StoredDoc, model: ModelSource): boolean {
  // A tag of null counts as none, hence the step through undefined.
  return !doc._id.startsWith("_design/") && (doc.loopbackModel ?? undefined) === model.tag;
}

function tagOf(current: StoredDoc, model: ModelSource): { loopbackModel?: string } {
  // The stored document's own tag wins, so a write through another model doesn't move it.
  const tag = current.loopbackModel ?? model.tag;
  return tag ? { loopbackModel: tag } : {};
}

function idOf(data: object): string | undefined {
  const { id, _id } = data as { id?: unknown; _id?: unknown };
  // Numbers become texts: 7 is stored as "7". An empty id counts as none, and `create` then draws
  // a random one.
  const given = id ?? _id;
  return given === undefined || given === "" ? undefined : String(given);
}

/** The data as it will be stored: dates as texts, no undefined properties, and the id only as `_id`. */
function plain(data: object): { _rev?: string; [key: string]: unknown } {
  // `_deleted` goes too, so that data can't delete a document by way of a write.
  const { id, _id, _deleted, ...doc } = JSON.parse(JSON.stringify(data));
  return doc;
}

function pick(doc: StoredDoc, fields: string[]): StoredDoc {
  const kept: StoredDoc = { _id: doc._id };
  if (doc._rev) kept._rev = doc._rev;
  for (const field of fields) if (field in doc) kept[field] = doc[field];
  return kept;
}
