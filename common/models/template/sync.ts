/*
 * Brings the stored templates of one source in line with a folder of JSON files. The files are
 * read into a map by title, the stored documents of that source are sorted into kept and dropped,
 * and the differences go to the database in one bulk write. Documents of other sources are read
 * too, but just for the shortcuts they occupy. When nothing differs, nothing is written.
 */
import { randomUUID } from "node:crypto";
import { readdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { isDeepStrictEqual } from "node:util";
import { RefusedDocuments } from "../../../lib/db/client.ts";
import { createLogger } from "../../../lib/logger.ts";
import { getDbNameFromModel, pAllDocs, pBulkDocs } from "../../../lib/model-helper.ts";
import type { Model } from "../../../lib/rest/index.ts";
import type { Template } from "./model.ts";

type Stored = Template & { _id: string; _rev?: string };

const log = createLogger("template");

interface Folder {
  templates: Map<string, Template>;
  /** False when a file could not be read: what it holds is unknown then, not gone. */
  isWhole: boolean;
}

async function readTemplates(folder: string): Promise<Folder> {
  // A folder that can't be read rejects the whole call, unlike a single bad file, which is logged
  // and passed over.
  const entries = await readdir(folder, { withFileTypes: true });
  const names = entries.filter((entry) => entry.isFile() && entry.name.endsWith(".json"));
  const templates = new Map<string, Template>();
  let isWhole = true;
  // Sorted by name, so that of two files with the same title the same one wins on every run: the
  // first.
  for (const { name } of names.sort((a, b) => (a.name < b.name ? -1 : 1))) {
    try {
      const template = JSON.parse(await readFile(join(folder, name), "utf8")) as Template;
      if (!template?.title) throw new Error("it has no title");
      if (!templates.has(template.title)) templates.set(template.title, template);
    } catch (error) {
      isWhole = false;
      log.error({ err: error }, "%s is passed over", join(folder, name));
    }
  }
  return { templates, isWhole };
}

/** A tag that begins with "-" takes that tag away. */
function mergeTags(old: string[] = [], given: string[] = []): string[] {
  // Old tags a and b with given "-a" and c become b and c. Removal comes last, so a tag both given
  // and taken away is gone.
  const removed = given.filter((tag) => tag.startsWith("-")).map((tag) => tag.slice(1));
  const added = given.filter((tag) => !tag.startsWith("-"));
  return [...new Set([...old, ...added])].filter((tag) => !removed.includes(tag));
}

export async function syncVzory(model: Model<Template>, source: string, folder: string): Promise<void> {
  if (model.app.get("qz")["skipSyncVzory"]) return;
  const { templates, isWhole } = await readTemplates(folder);
  // Without this an empty folder would count as whole and drop every template of the source.
  if (templates.size === 0) return;

  const { rows } = await pAllDocs(model, { include_docs: true });
  const stored = rows.flatMap(({ id, doc }) =>
    doc && !id.startsWith("_design/") ? (doc as unknown as Stored) : [],
  );
  const kept = new Map<string, Stored>();
  const dropped = new Set<Stored>();
  for (const doc of stored) {
    if (doc.source !== source) continue;
    // Of several documents with one title the first stays. A title missing from the folder is
    // dropped only if all files could be read.
    if (kept.has(doc.title) || (isWhole && !templates.has(doc.title))) dropped.add(doc);
    else kept.set(doc.title, doc);
  }

  // Shortcuts of all sources count, except those of dropped documents, which are free again for
  // the templates below.
  const shortcuts = new Set(stored.flatMap((doc) => (dropped.has(doc) ? [] : (doc.shortcut ?? []))));
  const freeShortcut = (shortcut: string | undefined) => {
    if (!shortcut || shortcuts.has(shortcut)) return {};
    shortcuts.add(shortcut);
    return { shortcut };
  };

  const changes: object[] = [...dropped].map(({ _id, _rev }) => ({ _id, _rev, _deleted: true }));
  for (const [title, given] of templates) {
    // An _id or _rev from a file is set aside, so a file can't choose which document it
    // overwrites.
    const { data, type, summary, if: condition, shortcut, tags, _id, _rev, ...others } = given;
    const current = { data, type, summary, if: condition };
    const old = kept.get(title);
    // A stored document keeps its further fields and its shortcut; the file decides data, type,
    // summary and if, and one of these that it lacks disappears. The other fields of a file count
    // for a new document alone.
    const next = {
      ...(old ?? { ...others, _id: randomUUID(), source }),
      ...current,
      ...(!old?.shortcut && freeShortcut(shortcut)),
      ...((old?.tags || tags) && { tags: mergeTags(old?.tags, tags) }),
    };
    // As it will be read back: without undefined fields.
    const doc = JSON.parse(JSON.stringify(next));
    if (!isDeepStrictEqual(doc, old)) changes.push(doc);
  }
  if (changes.length === 0) return;
  // Documents are refused one by one: those accepted stay written even when the call then throws.
  const refused = (await pBulkDocs(model, changes)).filter(({ error }) => error);
  if (refused.length > 0) throw new RefusedDocuments(getDbNameFromModel(model), refused);
}
