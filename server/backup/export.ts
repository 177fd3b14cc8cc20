/**
 * The second stage: a file for each document, which outlives any database format, and the way back.
 * Needs a finished copy. `_native-done.json` in `_export_` marks it done.
 */
import { mkdir, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import * as models from "../../common/models/index.ts";
import { designDocsOf } from "../../lib/db/design-docs.ts";
import { pagesOf } from "../../lib/db/pages.ts";
import { createStorage, type Database, type PouchConstructor, type StorageKind } from "../../lib/db/pouch.ts";
import type { ModelSource, StoredDoc } from "../../lib/db/types.ts";
import { quickViewBuilder } from "../../lib/db/view-builder.ts";
import { filesBelow } from "../../lib/files-below.ts";
import { slices } from "../../lib/lists.ts";
import { createLogger } from "../../lib/logger.ts";
import { BackupQuick } from "./copy.ts";
import { DiskAwayError, DiskWatch, type Room } from "./disk.ts";
import { ExitError } from "./exit-error.ts";
import { placeOf } from "./export-tree.ts";
import { FILES_AT_A_TIME } from "./files.ts";
import { databaseFolder, exportFolder, isMarked, kindIn, mark, nativeMarker } from "./folders.ts";

/**
 * Documents in a page on export, and in a bulk write on import, where all of them are in memory
 * together.
 */
const DOCS_AT_A_TIME = 200;
const PROGRESS = 10_000;

const log = createLogger("olva-backup");

/** Code lists and search entries are imported or made anew; the last one is an old server's list of its databases. */
const isImportant = (database: string): boolean =>
  !/^(_|codesystem-|col-termIndex-|pouch__all_dbs__$)/.test(database);

/** Tells every few seconds how far it is. */
function progress(): (done: number, all: number, refused?: number) => void {
  // Counts from the start, so a database that is done within ten seconds logs no progress at all.
  let last = Date.now();
  return (done, all, refused = 0) => {
    if (Date.now() - last < PROGRESS) return;
    last = Date.now();
    // The lower bound of 1 keeps a total of 0 from giving NaN. Rounded down, so 100 appears only
    // when everything is read: 1999 of 2000 is still 99.
    const share = Math.floor((100 * done) / Math.max(all, 1));
    if (refused) log.info("%d%% ... %d / %d dokumentov (chýb %d)", share, done, all, refused);
    else log.info("%d%% ... %d / %d dokumentov", share, done, all);
  };
}

/** Under a numbered name where another document has the same: ids differ by more than file names can. */
async function writeNew(folder: string, file: string, text: string): Promise<void> {
  // "h1.json" splits into "h1" and ".json", so the second one becomes "h1 (2).json". A name
  // without the ending, such as "_designa", becomes "_designa (2)".
  const [, name, extension] = /^(.*?)(\.json)?$/.exec(file) ?? [];
  for (let number = 1; ; number++) {
    const path = join(folder, number === 1 ? file : `${name} (${number})${extension ?? ""}`);
    try {
      // The flag creates the file or fails with EEXIST in one step. Many of these run at once, and
      // a separate look beforehand would let two of them take the same name.
      return await writeFile(path, text, { flag: "wx" });
    } catch (error) {
      const { code } = error as NodeJS.ErrnoException;
      if (code === "ENOENT") {
        await mkdir(folder, { recursive: true });
        // The loop adds the one back, so the same name is tried again now that its folder exists.
        // Folders are thus made only when first needed.
        number--;
      } else if (code !== "EEXIST") throw error;
    }
  }
}

/**
 * An export counts only once its marker is there, and the marker is written last. On the way back,
 * the import has to come before the indexes, as these are built only for databases that exist.
 */
export class BackupNative {
  readonly #backup: string;
  readonly #folder: string;
  readonly #room: Room | undefined;

  /** @param backup the folder of one backup */
  constructor(backup: string, room?: Room) {
    this.#backup = backup;
    this.#room = room;
    this.#folder = join(backup, exportFolder);
  }

  isDone(): Promise<boolean> {
    return isMarked(join(this.#folder, nativeMarker));
  }

  markAsDone(): Promise<void> {
    return mark(this.#folder, nativeMarker);
  }

  /** Half an export of an earlier run is made anew. */
  async createFrom(kind: StorageKind): Promise<void> {
    if (!(await new BackupQuick(this.#backup).isDone()))
      throw new ExitError(`nedokončená quick záloha v '${this.#backup}'`, 401);
    // What is left of an old export would make the plain mkdir in exportDb fail, and an old marker
    // would vouch for new, unfinished files.
    await this.remove();
    const disk = await DiskWatch.of(this.#backup);
    try {
      await this.exportAllDbs(join(this.#backup, databaseFolder), kind);
      // With the disk pulled, the files may have landed on another one under the same path.
      // Checked before marking, so that such an export is never taken for a finished one.
      if (!(await disk.isThere())) throw new DiskAwayError(dirname(this.#backup));
      await this.markAsDone();
    } catch (error) {
      await this.remove();
      throw error;
    }
  }

  remove(): Promise<void> {
    return rm(this.#folder, { recursive: true, force: true });
  }

  async exportAllDbs(databases: string, usual: StorageKind): Promise<void> {
    const began = Date.now();
    log.info("exportujem doležité databázy");
    await mkdir(join(this.#folder, "data"), { recursive: true });
    await mkdir(databases, { recursive: true });
    // The files decide before the setting does: with "sqlite" as the usual kind, a folder that
    // holds only subfolders is still opened as "leveldb".
    const Storage = createStorage(databases, await kindIn(databases, usual));
    for (const name of (await Storage.allDbs!()).filter(isImportant)) {
      const db = new Storage(name);
      try {
        await this.exportDb(name, db);
      } finally {
        // An open one would still change its files while they are packed.
        await db.close();
      }
    }
    log.info({ cas: Date.now() - began }, "všetky databázy vyexportované");
  }

  async exportDb(name: string, db: Database): Promise<void> {
    const tell = progress();
    const folder = join(this.#folder, "data", name);
    await mkdir(folder);
    let read = 0;
    for await (const page of pagesOf(db, { limit: DOCS_AT_A_TIME, include_docs: true })) {
      for (const rows of slices(page.rows, FILES_AT_A_TIME)) {
        // Asked again before every 50 files, as nobody knows the size of the export beforehand. On
        // a disk shared with the databases it throws ENOSPC, which ends the export, and createFrom
        // removes what was written.
        this.#room?.check();
        // A row without a document writes nothing but still counts as read, so that the progress
        // reaches the total.
        await Promise.all(rows.map(({ doc }) => doc && this.#write(name, folder, doc, db)));
        read += rows.length;
        tell(read, page.total_rows);
      }
    }
  }

  async #write(name: string, folder: string, doc: StoredDoc, db: Database): Promise<void> {
    const place = placeOf(name, doc);
    // Design documents of the patient records end here. After an import, rebuildAllDbViews makes
    // the indexes from the models instead.
    if (!place) return;
    // Pages bring only stubs of attachments. A second read fetches the contents, and only for
    // documents that have some, so that the file is complete by itself.
    const whole = doc["_attachments"] ? await db.get(doc._id, { attachments: true }) : doc;
    await writeNew(join(folder, ...place.folders), place.file, JSON.stringify(whole));
  }

  /** Makes the databases anew in an empty folder. */
  async importAllDbs(Storage: PouchConstructor): Promise<void> {
    log.info("importujem dáta zo zálohy ...");
    const data = join(this.#folder, "data");
    // The folder names are the database names, just as exportDb made them.
    for (const name of await readdir(data)) {
      const db = new Storage(name);
      await this.importDb(name, db);
      await db.close();
    }
  }

  async importDb(name: string, db: Database): Promise<void> {
    // Where a file lies doesn't matter here: the id comes from its content, so "h1 (2).json"
    // returns under its own _id.
    const files = await filesBelow(join(this.#folder, "data", name));
    const tell = progress();
    let done = 0;
    let refused = 0;
    for (const slice of slices(files, DOCS_AT_A_TIME)) {
      const docs = await Promise.all(
        slice.map(async (file) => {
          // A new database knows no earlier revisions and would refuse a document that names one
          // as a conflict. Without it, each starts at a first revision.
          const { _rev, ...doc } = JSON.parse(await readFile(file, "utf8")) as StoredDoc;
          return doc;
        }),
      );
      // A bulk write doesn't throw for single documents but reports them in its results. One that
      // is refused is logged and counted, and the rest still go in.
      for (const result of await db.bulkDocs(docs)) {
        if (!result.error) continue;
        refused++;
        log.error({ result }, "databáza %s odmietla dokument", name);
      }
      done += slice.length;
      tell(done, files.length, refused);
    }
    if (refused) log.warn("databáza %s naimportovaná s %d chybami", name, refused);
    else {
      const { doc_count } = await db.info();
      log.info("databáza %s naimportovaná, vytvorených %d záznamov", name, doc_count);
    }
  }

  /** Built in one pass, while nobody waits for them. */
  async rebuildAllDbViews(Storage: PouchConstructor): Promise<void> {
    log.info("vytváram indexy pre databázy");
    const stored = (Object.values(models) as ModelSource[]).filter((model) => model.database);
    const existing = await Storage.allDbs!();
    // Several models may share a database. The set opens it once, and the views of all its models
    // are built together.
    for (const name of new Set(stored.map((model) => model.database))) {
      // Opening a database that doesn't exist would create an empty one.
      if (existing.includes(name)) {
        const own = stored.filter((model) => model.database === name);
        await this.rebuildViews(new Storage(name), own);
      } else log.info("neexistujúca databáza %s", name);
    }
  }

  /**
   * Takes over the database and closes it, so the caller must not use it afterwards.
   */
  async rebuildViews(db: Database, own: ModelSource[]): Promise<void> {
    await quickViewBuilder(db, designDocsOf(own));
    await db.close();
  }
}
