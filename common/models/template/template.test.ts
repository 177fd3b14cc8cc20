/*
 * Tests the synchronisation of templates against a real folder and database, and then the views.
 * The first test fills the database with documents that each stand for one case, syncs a folder
 * over them and compares everything stored with one expected state. Later syncs in it must leave
 * that state untouched. The second test queries the documents that the first has left, so it
 * depends on running after it.
 */
import { mkdir, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import { openDatabase, queryView } from "../../../lib/db/client.ts";
import { startRestApp, type TestRestApp } from "../../../test/rest-app.ts";
import { type Template, template } from "./model.ts";

const source = "github:olva/vzory";
let rest: TestRestApp;
let folder: string;
beforeAll(async () => {
  rest = await startRestApp({ models: [template] });
  folder = rest.app.olvaPath("vzory");
});
afterAll(() => rest.close());

/**
 * The folder is made anew each time, so a file left out of the argument is gone from it. A string
 * is written as it is, which allows broken JSON.
 */
async function sync(files: { [name: string]: Partial<Template> | string }): Promise<void> {
  await rm(folder, { recursive: true, force: true });
  await mkdir(folder);
  for (const [name, content] of Object.entries(files)) {
    await writeFile(join(folder, name), typeof content === "string" ? content : JSON.stringify(content));
  }
  await rest.models.template.syncVzory(source, folder);
}

/**
 * New documents have a random UUID of 36 characters as their id, so they are listed by title;
 * those with the short ids set up below keep them as keys. Revisions are left out, as they can't
 * be foretold.
 */
async function stored(): Promise<{ [id: string]: Template }> {
  const { rows } = await openDatabase("amb-templates").allDocs({ include_docs: true });
  const docs = rows.flatMap(({ doc }) => (doc && !doc._id.startsWith("_design") ? [doc] : []));
  return Object.fromEntries(
    docs.map(({ _id, _rev, ...doc }) => [_id.length === 36 ? String(doc["title"]) : _id, doc as Template]),
  );
}

it("brings a collection up to date and leaves all others alone", async () => {
  const own = { title: "Chrípka", shortcut: "ch", data: { t: [] } };
  const old = {
    source,
    title: "Angína",
    type: "x",
    summary: "s",
    shortcut: "a1",
    tags: ["a", "b"],
    hide: true,
  };
  // t1 and t2 are duplicates, of which t1 is kept; "gone" has no file. "foreign" shares a title
  // with them but belongs to another source.
  await openDatabase("amb-templates").bulkDocs([
    { _id: "own", ...own },
    { _id: "foreign", title: "Angína", source: "iný" },
    { _id: "t1", ...old },
    { _id: "t2", ...old },
    { _id: "gone", source, title: "Zrušený", shortcut: "zr" },
  ]);
  const files = {
    "1.json": { title: "Angína", type: "examination", data: { t: [1] }, shortcut: "an", tags: ["-a", "c"] },
    "2.json": { title: "Chrípka", shortcut: "ch", description: "d", _id: "cudzie", _rev: "1-x" },
    "3.json": { title: "Nový", shortcut: "zr", if: "vek > 18" },
    "readme.txt": "x",
  };
  await sync(files);
  // t1 keeps its shortcut a1 and the field hide but loses summary, which its file lacks. Chrípka
  // gets no shortcut, as "own" holds ch, and its file's _id is ignored. Nový can take zr because
  // "gone" is dropped in the same run.
  const expected = {
    own,
    foreign: { title: "Angína", source: "iný" },
    t1: {
      source,
      title: "Angína",
      type: "examination",
      data: { t: [1] },
      shortcut: "a1",
      tags: ["b", "c"],
      hide: true,
    },
    Chrípka: { title: "Chrípka", description: "d", source },
    Nový: { title: "Nový", shortcut: "zr", if: "vek > 18", source },
  };
  expect(await stored()).toEqual(expected);

  // Nothing new: workstations have nothing to fetch.
  const { update_seq } = await openDatabase("amb-templates").info();
  // The same files again must write nothing, which the unchanged sequence number of the database
  // proves.
  await sync(files);
  expect((await openDatabase("amb-templates").info()).update_seq).toBe(update_seq);

  // A broken file says nothing about its template, an empty folder nothing at all.
  await sync({ "1.json": files["1.json"], "2.json": "{" });
  // Left unchecked until the comparison below, which covers the broken file, the empty folder and
  // the skipped sync at once.
  await sync({});
  const qz = rest.app.get("qz");
  qz["skipSyncVzory"] = true;
  await sync({ "1.json": { title: "Iný" } });
  expect(await stored()).toEqual(expected);
  // The switch is looked at before the folder is read, so a missing folder does no harm while it
  // is set and rejects once it is removed.
  await expect(rest.models.template.syncVzory(source, join(folder, "nikde"))).resolves.toBeUndefined();
  delete qz["skipSyncVzory"];
  await expect(rest.models.template.syncVzory(source, join(folder, "nikde"))).rejects.toThrow("ENOENT");
});

it("has the views that workstations ask", async () => {
  const ids = async (view: string, key: string) =>
    (await queryView("amb-templates", "template", view, { key })).rows.map(({ id }) => id).sort();
  expect(await ids("byTitle", "Angína")).toEqual(["foreign", "t1"]);
  // The template Chrípka from the folder is absent here, since it was stored without the shortcut.
  expect(await ids("byShortcut", "ch")).toEqual(["own"]);
  expect(await ids("bySource", "iný")).toEqual(["foreign"]);
});
