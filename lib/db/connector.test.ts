/*
 * Runs the connector against real databases in a temporary folder, once over LevelDB and once over
 * SQLite, and expects the same answers from both. A fixed set of records is written through the
 * connector itself, then lookups, refused removals, single writes and design documents are
 * checked. The tests of one storage kind share its databases and depend on their order: the
 * lookups expect exact ids, so they come before the tests that add or remove records. Month and
 * day conditions are meant in local time, so the expected ids need a zone at UTC+1 in winter and
 * UTC+2 in summer.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { createConnector } from "./connector.ts";
import { cached, createStorage, type OpenDatabase, type StorageKind } from "./pouch.ts";
import type { Connector, FindOptions, ModelSource, StoredDoc } from "./types.ts";

/**
 * Models made with this share one database, so only the tag, stored as `loopbackModel`, tells
 * their documents apart.
 */
const ambdata = (name: string, tag?: string): ModelSource => ({ name, tag, database: "ambdata" });
/**
 * `satisfies` checks the shape but keeps the literal keys, from which `ModelName` is taken.
 * `custom` has no tag on purpose, and only `patient` brings a view of its own; that view emits the
 * code in lower case.
 */
const models = {
  patient: {
    ...ambdata("patient", "patient"),
    designDocs: {
      patient: {
        views: { byCode: { map: "function (doc) { if (doc.code) emit(doc.code.toLowerCase()); }" } },
      },
    },
  },
  hr: ambdata("hr", "hr"),
  hrReporting: ambdata("hrReporting", "hr-r"),
  custom: ambdata("custom"),
  month: ambdata("month", "month"),
  doklad: ambdata("doklad", "doklad"),
  sequence: ambdata("sequence", "sequence"),
  dashboard: ambdata("dashboard", "dashboard"),
  appointment: { name: "appointment", tag: "appo", database: "amb-appointments" },
  patientInfo: { name: "patientInfo", tag: "p-info", database: "amb-info" },
  account: { name: "account", tag: "account", database: "amb-users" },
} satisfies { [name: string]: ModelSource };
type ModelName = keyof typeof models;

/**
 * The records sit on the edges of the conditions. h4 has no time, so no month may find it; d1 and
 * d2 differ in `zp` as number and text; a3 lasts no time at all; `leave` and `decades` begin long
 * before the days asked for. Ids must differ between models of one database, because they are the
 * document ids there.
 */
const documents: { [model in ModelName]?: { [id: string]: object } } = {
  patient: { p1: { code: "NovakJ1", rcClean: "8001011234" }, p2: { code: "KovacE2", rcClean: "7501011234" } },
  hr: {
    h1: { patientId: "p1", time: "2026-02-28T23:30:00.000Z" }, // 1 March, 0:30 here
    h2: { patientId: "p2", time: "2026-03-31T21:59:59.000Z" }, // the last second of March here
    h3: { patientId: "p3", time: "2026-03-31T22:00:00.000Z" },
    h4: { patientId: "p4" },
  },
  hrReporting: { r1: { patientId: "p1", originHrId: "h1" }, r2: { patientId: "p2", originHrId: "h2" } },
  custom: { "custom/patch-last": { value: 3 } },
  month: {
    m1: { month: "2026/03", context: "kap" },
    m2: { month: "2026/03", context: "vykony" },
    m3: { month: "2026/04", context: "kap" },
  },
  doklad: {
    d1: { ref: { month: "2026/03", context: "kap", zp: 25 } },
    d2: { ref: { month: "2026/03", context: "vykony", zp: "25" } },
    d3: { ref: { month: "2026/04", context: "kap", zp: 24 } },
  },
  sequence: {
    s1: { pzsId: "z1", pattern: "YYYY", name: "fa" },
    s2: { pzsId: "z2", pattern: "YYYY", name: "fa" },
  },
  dashboard: { b1: { active: false, order: 2 }, b2: { active: true, order: 10 } },
  appointment: {
    a1: {
      start: "2026-03-05T08:00:00+01:00",
      end: "2026-03-05T08:15:00+01:00",
      ref: { patientId: "p1", objId: "o1" },
    },
    a2: {
      start: "2026-03-05T23:50:00+01:00",
      end: "2026-03-06T00:10:00+01:00",
      ref: { patientId: "p2", extId: "x2" },
    },
    a3: { start: "2026-03-06T00:00:00+01:00", end: "2026-03-06T00:00:00+01:00", ref: { patientId: "p2" } },
    leave: { start: "2026-03-01T00:00:00+01:00", end: "2026-03-20T00:00:00+01:00" },
    decades: { start: "2010-01-01T00:00:00+01:00", end: "2026-03-05T12:00:00+01:00" },
  },
  patientInfo: { "A1@P1/NovakJ1": { patientCode: "NovakJ1" }, "A2@P1/NovakJ1": { patientCode: "NovakJ1" } },
  account: {
    u1: { username: "jan", email: "jan@example.sk" },
    u2: { username: "eva", email: "eva@example.sk" },
  },
};

/**
 * Each row gives a title, the model, the options and the expected ids, which must stand in sorted
 * order. Months are local: h3 at 22:00 UTC on 31 March is already midnight of 1 April, so
 * "2026/03" gives h1 and h2 only. Appointments match when they overlap the range, with their end
 * excluded: 07:10 to 08:00 UTC is 8:10 to 9:00 here, which a1 (8:00 to 8:15) still touches, but a
 * range from 8:15 on no longer finds it. Values compare strictly unless `textValues` is set.
 */
const finds: [string, ModelName, FindOptions, string[]][] = [
  [
    "records of patients, no reporting copies",
    "hr",
    { where: { patientId: ["p1", "p2", "p9"] } },
    ["h1", "h2"],
  ],
  ["records of a local month", "hr", { where: { month: "2026/03" } }, ["h1", "h2"]],
  ["two conditions", "hr", { where: { month: "2026/03", patientId: "p2" } }, ["h2"]],
  ["a whole model", "hr", {}, ["h1", "h2", "h3", "h4"]],
  ["an empty list", "hr", { where: { patientId: [] } }, []],
  ["copies by origin", "hrReporting", { where: { originHrId: "h2" } }, ["r2"]],
  ["copies by patient", "hrReporting", { where: { patientId: "p1" } }, ["r1"]],
  ["patient by code, case as stored", "patient", { where: { code: "NovakJ1" } }, ["p1"]],
  ["patient by birth number", "patient", { where: { rcClean: "7501011234" } }, ["p2"]],
  ["a number is not its text", "patient", { where: { rcClean: 7501011234 } }, []],
  ["by id and tag", "patient", { where: { id: ["p1", "h1"] } }, ["p1"]],
  ["summaries", "patientInfo", { where: { patientCode: "NovakJ1" } }, ["A1@P1/NovakJ1", "A2@P1/NovakJ1"]],
  ["sequence by pattern", "sequence", { where: { pzsId: "z1", pattern: "YYYY" } }, ["s1"]],
  ["sequence by name", "sequence", { where: { pzsId: "z2", name: "fa" } }, ["s2"]],
  ["account", "account", { where: { email: "eva@example.sk" } }, ["u2"]],
  ["closings of a month", "month", { where: { ref: { month: "2026/03" } } }, ["m1", "m2"]],
  ["closing of a context", "month", { where: { ref: { month: "2026/03", context: "kap" } } }, ["m1"]],
  ["closings by context alone", "month", { where: { ref: { context: "kap" } } }, ["m1", "m3"]],
  ["accounting documents", "doklad", { where: { ref: { month: "2026/03" } } }, ["d1", "d2"]],
  ["of one insurer, strictly", "doklad", { where: { ref: { month: "2026/03", zp: 25 } } }, ["d1"]],
  [
    "of one insurer, as text",
    "doklad",
    { where: { ref: { month: "2026/03", zp: "25" } }, textValues: true },
    ["d1", "d2"],
  ],
  ["a field without a lookup", "dashboard", { where: { order: 2 } }, ["b1"]],
  ['"false" of a query', "dashboard", { where: { active: "false" }, textValues: true }, ["b1"]],
  ["appointment by its section", "appointment", { where: { objId: "o1" } }, ["a1"]],
  ["appointment by its import", "appointment", { where: { extId: "x2" } }, ["a2"]],
  ["appointments of patients", "appointment", { where: { patientId: ["p1", "p2"] } }, ["a1", "a2", "a3"]],
  [
    "a local day",
    "appointment",
    { where: { start: "2026-03-05", end: "2026-03-05" } },
    ["a1", "a2", "decades", "leave"],
  ],
  [
    "the day after",
    "appointment",
    { where: { start: "2026-03-06", end: "2026-03-06" } },
    ["a2", "a3", "leave"],
  ],
  [
    "a range in UTC",
    "appointment",
    { where: { start: "2026-03-05T07:10:00.000Z", end: "2026-03-05T08:00:00.000Z" } },
    ["a1", "decades", "leave"],
  ],
  [
    "an end is no longer taken",
    "appointment",
    { where: { start: "2026-03-05T08:15:00+01:00", end: "2026-03-05T08:30:00+01:00" } },
    ["decades", "leave"],
  ],
  [
    "a range of one patient",
    "appointment",
    { where: { patientId: "p2", start: "2026-03-05", end: "2026-03-05" } },
    ["a2"],
  ],
  ["documents without a tag", "custom", {}, ["custom/patch-last"]],
];

/**
 * Conditions that are empty, undefined, of a wrong shape or not readable as a month or time. A
 * removal without any condition empties the model, so one that silently lost its meaning would
 * delete far more than was asked.
 */
const misunderstood: [ModelName, unknown][] = [
  ["month", { ref: { month: undefined } }],
  ["month", { ref: {} }],
  ["month", { month: { gt: "2026/01" } }],
  ["month", {}],
  ["patient", { a: null }],
  ["patient", { a: null, b: ["x", null] }],
  ["month", "[object Object]"],
  ["hr", { month: "March" }],
  ["appointment", { start: "room 5" }],
  ["appointment", { start: undefined }],
];

// The callback runs once for each storage kind, so each has its own folder, databases and
// connector.
describe.each<StorageKind>(["leveldb", "sqlite"])("connector over %s", (kind) => {
  let folder: string;
  // Kept beside the connector so that tests can look at a database directly, past the connector's
  // own rules.
  let open: OpenDatabase;
  let store: Connector;

  beforeAll(async () => {
    folder = await mkdtemp(join(tmpdir(), "olva-connector-"));
    const Storage = createStorage(folder, kind);
    open = cached((name) => new Storage(name));
    store = createConnector(open);
    // Written through `create`, which adds the tag of the model; the lookups rely on it. The key
    // of each record becomes its document id.
    for (const [name, docs] of Object.entries(documents)) {
      for (const [id, doc] of Object.entries(docs))
        await store.create(models[name as ModelName], { id, ...doc });
    }
  });
  afterAll(() => rm(folder, { recursive: true, force: true }));

  it.each(finds)("finds %s", async (_what, model, options, ids) => {
    const found = await store.find(models[model], options);
    // The order of the results is not part of what is promised here, hence the sorting.
    expect(found.map((doc) => doc._id).sort()).toEqual(ids);
  });

  it("stops at the limit and keeps the asked fields", async () => {
    expect(await store.find(models.hr, { limit: 3 })).toHaveLength(3);
    // Zero is a limit like others and must not be taken for a missing one.
    expect(await store.find(models.hr, { limit: 0 })).toEqual([]);
    const [patient] = await store.find(models.patient, { where: { code: "NovakJ1" }, fields: ["rcClean"] });
    // The id and revision come along although only `rcClean` was asked for; `code` and the tag
    // stay out.
    expect(patient).toEqual({ _id: "p1", _rev: expect.any(String), rcClean: "8001011234" });
  });

  it.each(misunderstood)("refuses to remove from %s by %j", async (model, where) => {
    const before = await store.find(models[model]);
    // The cast lets conditions through that the types would forbid, as they may come from callers
    // that are not type-checked. The refusal has to be a 400, not merely some failure.
    await expect(store.removeAll(models[model], where as never)).rejects.toMatchObject({ statusCode: 400 });
    // Compares whole documents with their revisions, so even a rewrite without a removal would
    // show.
    expect(await store.find(models[model])).toEqual(before);
  });

  // One record goes through its whole life here, and each step builds on the revision left by the
  // step before.
  it("writes, merges, replaces and removes", async () => {
    const { patient } = models;
    const created = await store.create(patient, { code: "New1", born: new Date(0), nothing: undefined });
    expect(created._id).toMatch(/^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/);
    // A date is stored as its ISO text, and the tag is added without being given.
    expect(created).toEqual({
      _id: created._id,
      _rev: created._rev,
      loopbackModel: "patient",
      code: "New1",
      born: "1970-01-01T00:00:00.000Z",
    });
    expect(await store.findById(patient, created._id)).toEqual(created);
    // An id that is in use is a conflict; `create` never writes over a record.
    await expect(store.create(patient, { id: created._id })).rejects.toMatchObject({ status: 409 });

    // A patch goes onto the current record whatever `_rev` it carries, so the made-up "9-old" does
    // no harm. An undefined value leaves the stored one alone: `code` stays "New1".
    const merged = await store.patch(patient, created._id, { name: "Ján", code: undefined, _rev: "9-old" });
    expect(merged).toMatchObject({ name: "Ján", code: "New1" });
    // The id and tag in the body do not count: the record keeps its id and stays a patient. Fields
    // that the new body lacks, here `name` and `born`, are gone.
    const replaced = await store.replace(patient, created._id, {
      id: "other",
      code: "New2",
      loopbackModel: "hr",
    });
    expect(replaced).toEqual({
      _id: created._id,
      _rev: replaced._rev,
      loopbackModel: "patient",
      code: "New2",
    });
    expect(await store.findById(patient, created._id)).toEqual(replaced);
    // Unlike a patch, a replacement respects the `_rev` it is given. That of the creation is two
    // writes old by now, so it is refused.
    await expect(store.replace(patient, created._id, { _rev: created._rev })).rejects.toMatchObject({
      status: 409,
    });

    expect(await store.remove(patient, created._id)).toBe(true);
    // Removing what is already gone is no error; the result only tells whether there was something
    // to remove.
    expect(await store.remove(patient, created._id)).toBe(false);
    expect(await store.findById(patient, created._id)).toBeUndefined();
    // For a missing record a patch gives undefined, whereas a replacement fails with 404. Neither
    // may bring the removed record back.
    expect(await store.patch(patient, created._id, { a: 1 })).toBeUndefined();
    await expect(store.replace(patient, created._id, {})).rejects.toMatchObject({ status: 404 });
    // A removed id can be used again, although the database still knows its deleted revision.
    expect(await store.create(patient, { id: created._id })).toMatchObject({ _id: created._id });
    await store.remove(patient, created._id);
  });

  it("loses no property when windows save one record at the same time", async () => {
    const { _id } = await store.create(models.hr, {});
    // The patches start without waiting for one another. If one were merged into a record read
    // before another's write and then stored over it, that other key would be missing at the end.
    await Promise.all(["a", "b", "c", "d"].map((key) => store.patch(models.hr, _id, { [key]: 1 })));
    expect(await store.findById(models.hr, _id)).toMatchObject({ a: 1, b: 1, c: 1, d: 1 });
    await store.remove(models.hr, _id);
  });

  it("removes only what the condition names", async () => {
    // m1 and m2 belong to March; m3 of April has to survive.
    expect(await store.removeAll(models.month, { ref: { month: "2026/03" } })).toBe(2);
    expect((await store.find(models.month)).map((doc) => doc._id)).toEqual(["m3"]);
    // An explicit undefined means the whole model, in contrast to the empty object, which is
    // refused above. Only m3 was left, hence 1.
    expect(await store.removeAll(models.month, undefined)).toBe(1);
    // The accounting documents lie in the same database, and two of them have the same month in
    // `ref`, yet a removal stays within its model.
    expect(await store.find(models.doklad)).toHaveLength(3);
  });

  it("keeps no content of old revisions", async () => {
    const first: StoredDoc = await store.create(models.hr, { text: "long" });
    await store.patch(models.hr, first._id, { text: "short" });
    // Asks the database itself for the revision that the patch replaced; its text must not be
    // readable any more.
    await expect(open("ambdata").get(first._id, { rev: first._rev! })).rejects.toMatchObject({ status: 404 });
  });

  it("brings design documents up to their definition, removed ones too", async () => {
    const all = Object.values(models);
    // Nothing has called `autoupdate` before this point, so the lookups above worked without
    // design documents being up to date.
    expect(await store.isActual(all)).toBe(false);
    await store.autoupdate(all);
    expect(await store.isActual(all)).toBe(true);
    const db = open("ambdata");
    // The key is in lower case because the view emits it so; `find` by code, in contrast, takes
    // the case as stored.
    const byCode = async () =>
      (await db.query("patient/byCode", { key: "novakj1" })).rows.map((row) => row.id);
    expect(await byCode()).toEqual(["p1"]);
    // `patient` comes from the model's definition, while `find` is named by no model here and is
    // added by the connector. Deleting leaves a deleted revision behind, over which the update has
    // to write again.
    for (const name of ["patient", "find"]) {
      const design = await db.get(`_design/${name}`);
      await db.remove(design._id, design._rev!);
    }
    expect(await store.isActual(all)).toBe(false);
    // A lookup must still answer while the design documents are missing, not fail or come back
    // empty.
    expect(await store.find(models.patient, { where: { code: "NovakJ1" } })).toHaveLength(1);
    await store.autoupdate(all);
    expect(await byCode()).toEqual(["p1"]);
  });
});
