import type { Database } from "./pouch.ts";
import type { StoredDoc, ViewOptions, ViewResult } from "./types.ts";

export type AllDocsResult = ViewResult<StoredDoc, { rev: string; deleted?: boolean }>;

/** The documents of a database in the order of their ids, `limit` a page; the last page may be empty. */
export async function* pagesOf(
  db: Database,
  options: ViewOptions & { limit: number },
): AsyncGenerator<AllDocsResult> {
  const { limit } = options;
  let last: string | undefined;
  for (;;) {
    // Each page starts at the last id of the one before. That document may be gone by now, so it is
    // recognised by its id instead of being skipped by its place.
    const asked = last === undefined ? limit : limit + 1;
    const page = await db.allDocs(
      last === undefined ? options : { ...options, skip: 0, startkey: last, limit: asked },
    );
    const isFull = page.rows.length >= asked;
    if (last !== undefined && page.rows[0]?.id === last) page.rows.shift();
    page.rows.length = Math.min(page.rows.length, limit);
    last = page.rows.at(-1)?.id ?? last;
    const isLast = !isFull || page.rows.length === 0;
    yield page;
    if (isLast) return;
  }
}
