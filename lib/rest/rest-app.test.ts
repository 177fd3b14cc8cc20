/*
 * Starts one application with two models and a file store, then checks it from outside by HTTP
 * requests and from inside by calls to its models. The model definitions carry the hooks, watchers
 * and methods under test; what these observe goes into the shared `seen` list, which the tests
 * compare afterwards. The application and the store are made once, and the records and `seen` are
 * emptied before each test. Stored files are not, so the tests of files build on one container
 * that fills up.
 */
import { mkdir, readdir, readFile, writeFile } from "node:fs/promises";
import { request } from "node:http";
import { connect } from "node:net";
import { join } from "node:path";
import { Readable } from "node:stream";
import { setTimeout as wait } from "node:timers/promises";
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { startRestApp, type TestRestApp } from "../../test/rest-app.ts";
import { makeHxError } from "../utils.ts";
import {
  arg,
  createFileStore,
  defineModel,
  FileAnswer,
  type FileStore,
  type Model,
  method,
} from "./index.ts";

/**
 * This only tells the type checker that `app.models` and `rest.models` have these two entries. The
 * models themselves are registered by startRestApp in beforeAll, so a new model has to be added in
 * both places.
 */
declare module "../application.ts" {
  interface Models {
    ward: Model<Ward>;
    bed: Model<Bed> & { countBeds(): Promise<number> };
  }
}

interface Ward {
  name: string;
  floor?: number;
}
interface Bed {
  label: string;
  state?: number;
  wardId?: string;
  data?: object;
  note?: string | null;
  ts?: string;
}

/** What hooks, watchers and files report; emptied before every test. */
const seen: unknown[] = [];
/**
 * Set in beforeAll, because its root lies in the folder of the running application. The upload
 * handler reads the variable when it is called, so the model can be defined before the store
 * exists.
 */
let store: FileStore;

const ward = defineModel<Ward>({
  name: "ward",
  plural: "wards",
  database: "ambdata",
  tag: "ward",
  required: ["name"],
  relations: { beds: { type: "hasMany", model: "bed", foreignKey: "wardId" } },
  changed: {
    properties: ["floor"],
    when: "after",
    // Reads the record again to prove that the save is already done: when a replacement drops
    // floor 1, `oldValues` holds 1 and `stored` is undefined. Before the save, `stored` would
    // still be 1.
    onChanged: async ({ oldValues, newRecord }, { app }) => {
      const [id = ""] = Object.keys(newRecord);
      seen.push({ oldValues, stored: (await app.models.ward.getById(id)).floor });
    },
  },
  remoteHooks: {
    before: {
      // The hook changes the arguments in place, so the identity taken from the request is saved
      // together with the bed that was sent.
      __updateById__beds: ({ args, options }) => {
        Object.assign(args["data"] as object, { savedBy: options.identity });
      },
    },
    after: {
      // Assigning `ctx.result` replaces the answer. The filter touches what is read through the
      // relation and leaves the records stored, so a secret bed still counts in countBeds.
      __get__beds: (ctx) => {
        ctx.result = (ctx.result as Bed[]).filter((bed) => bed.note !== "secret");
      },
    },
  },
  methods: {
    query: method({
      route: ["GET /query", "POST /query"],
      accepts: {
        codes: arg.texts(),
        from: arg.date().optional(),
        deep: arg.boolean().default(true),
        limit: arg.number().default(null),
        opts: arg.object<{ context?: string }>().default({}),
      },
      // Returns the converted arguments as they are, so a test sees what each `arg` made of the
      // text. The answer is JSON, which turns the date into an ISO string.
      handler: (args) => args,
    }),
    // Replaces the generic update of the same route.
    renumber: method({
      route: "PATCH /",
      accepts: { pattern: arg.string() },
      // As this takes PATCH /wards, the tests of the generic update without an id in the path use
      // /beds.
      handler: ({ pattern }) => pattern,
    }),
    replaceIn: method({
      route: "PUT /:source/:id",
      accepts: { source: arg.string(), id: arg.string(), data: arg.body() },
      // The names occur in several places at once: for /calendar/5?source=x with the body `{ id:
      // 1, b: 2 }` the path wins, giving source "calendar" and id "5", while the body stays whole
      // in `data`.
      handler: (args) => args,
    }),
    slow: method({
      route: "GET /slow",
      timeout: 30,
      // The work lasts 200 ms, well over the timeout of 30, so the caller must get 408 before it
      // ends.
      handler: () => new Promise((resolve) => setTimeout(resolve, 200)),
    }),
    fail: method({
      route: "POST /fail",
      accepts: { how: arg.string() },
      // Gives both kinds of failure: an error with its own status and details, and a plain Error,
      // which is answered with 500 and its message.
      handler: ({ how }) => {
        if (how === "hx") throw makeHxError("Duplicitný kód", 422, { severity: 5 });
        throw new Error("has no identity assigned");
      },
    }),
    raw: method({
      route: "GET /raw",
      // The handler writes the response itself and returns nothing. `void` drops the value of
      // end(), so that it is not taken for a result to be sent.
      handler: (_args, { req, res }) => void res.writeHead(202, { "x-raw": "1" }).end(req.query["a"]),
    }),
    file: method({
      route: "GET /file/:kind",
      accepts: { kind: arg.string() },
      // The kind chooses the answer: "stream" needs an explicit type because it has no file name,
      // a name with "ž" becomes a download, and others are sent as plain files. Only answers made
      // from a path report to `seen`.
      handler: ({ kind }, { app }) => {
        const sent = () => seen.push("sent");
        const path = join(app.olvaPath(), kind);
        if (kind === "stream") return new FileAnswer(Readable.from(["a", "b"]), { type: "text/plain" });
        return new FileAnswer(path, { download: kind.includes("ž"), sent });
      },
    }),
    upload: method({
      route: "POST /upload",
      uploadLimit: 1000,
      accepts: { files: arg.files(), params: arg.object().default({}) },
      handler: async ({ files, params }) => {
        const stored = [];
        // Saved one after the other, so the second of two files with the same name meets the first
        // one already stored, and the names come back in the order of the files.
        for (const file of files) stored.push(await store.save("box", file));
        return { names: stored.map(({ name }) => name), params };
      },
    }),
  },
});

const bed = defineModel<Bed, { countBeds(): Promise<number> }>({
  name: "bed",
  plural: "beds",
  database: "ambdata",
  tag: "bed",
  required: ["label"],
  hidden: ["data"],
  timeStampOnChange: true,
  changed: {
    properties: ["state", "data"],
    when: "before",
    // Runs before the save. Its return value reaches afterSave as `dataForAfterSave` in the state;
    // when it throws, as for state 3, the save goes on and that entry is missing.
    onChanged: ({ oldValues, newRecord, identity }) => {
      seen.push({ oldValues, identity });
      const [record] = Object.values(newRecord);
      if (record?.state === 3) throw new Error("nothing to do");
      // The record shares its objects with what is saved: answers of plugins get into it this way.
      Object.assign(record?.data ?? {}, { answered: true });
      return "closed";
    },
  },
  hooks: {
    // What was sent arrives as `instance` or as `data`, so both are looked at. The refusal comes
    // before the state is filled. For a change of label from "1" to "2" the state gets [false,
    // "1", "2"].
    beforeSave: ({ instance, data, currentInstance, isNewInstance, state }) => {
      const sent = instance ?? data;
      if (sent?.note === "refuse") throw makeHxError("odmietnuté");
      state["before"] = [isNewInstance, currentInstance?.label, sent?.label];
    },
    // Spreads the state that beforeSave filled, which shows that both hooks share one object. Of
    // the revision only the counter before the dash is kept, since the rest can't be predicted.
    afterSave: ({ state, instance }) => {
      seen.push({ ...state, rev: instance?._rev?.split("-")[0] });
    },
    // Gets the condition of the deletion, not the deleted document; a deletion by id gives `{ id
    // }`.
    afterDelete: ({ where }) => {
      seen.push({ where });
    },
  },
  // The function receives the model it extends, so countBeds can use find. It counts by loading
  // all beds, whatever ward they belong to.
  operations: (model) => ({ countBeds: async () => (await model.find()).length }),
});

let rest: TestRestApp;
beforeAll(async () => {
  // The application comes first because the store's root is asked from it, and the container must
  // exist before an upload saves into "box".
  rest = await startRestApp({ models: [ward, bed] });
  store = createFileStore({ root: rest.app.olvaPath("files"), maxFileSize: 1000 });
  await store.createContainer("box");
});
afterAll(() => rest.close());
beforeEach(async () => {
  await rest.models.ward.destroyAll();
  await rest.models.bed.destroyAll();
  // Emptied last, so that whatever the deletions above report to `seen` is dropped too.
  seen.length = 0;
});

/**
 * `data` is spread after the name, so a test can replace "A". The ward goes through the HTTP route
 * and comes back as a caller would see it, with id and revision.
 */
const makeWard = async (data: object = {}) => (await rest.post("/wards", { name: "A", ...data })).body;

describe("standard routes", () => {
  it("create, read, replace, change and delete", async () => {
    const made = await makeWard({ undeclared: { kept: [1] } });
    expect(made).toMatchObject({ name: "A", undeclared: { kept: [1] }, loopbackModel: "ward" });
    expect(made.id).toMatch(/^[0-9a-f-]{36}$/);
    const path = `/wards/${made.id}`;
    expect((await rest.get(path)).body).toEqual(made);
    // An old revision in the body does not matter: the last writer wins.
    await rest.put(path, { ...made, name: "B", undeclared: undefined });
    // JSON leaves out undefined, so `undeclared` is not sent and the replacement removes it. The
    // model name "x" is ignored: the answer says "ward" again.
    const { body } = await rest.put(path, { ...made, name: "C", undeclared: undefined, loopbackModel: "x" });
    expect(body).toEqual({ id: made.id, _id: made.id, _rev: body._rev, name: "C", loopbackModel: "ward" });
    expect((await rest.patch(path, { floor: 2 })).body).toMatchObject({ name: "C", floor: 2 });
    // A replacement without floor loses the 2 patched in above. PUT also creates a record under an
    // unknown id, where POST refuses an id that is taken with 409. Deleting twice is no error, it
    // just counts 0.
    expect((await rest.put("/wards", { id: made.id, name: "D" })).body).not.toHaveProperty("floor");
    expect((await rest.put("/wards", { id: "new one", name: "E" })).body.id).toBe("new one");
    expect((await rest.post("/wards", { id: "new one", name: "E" })).status).toBe(409);
    expect((await rest.delete(path)).body).toEqual({ count: 1 });
    expect((await rest.delete(path)).body).toEqual({ count: 0 });
  });

  it("answer 404 for an unknown id and 422 for a missing required field", async () => {
    for (const answer of [
      await rest.get("/wards/x"),
      await rest.put("/wards/x", { name: "A" }),
      await rest.patch("/beds/x", { label: "1" }),
      await rest.get("/wards/x/beds"),
      await rest.post("/wards/x/beds", { label: "1" }),
      await rest.get("/nothing"),
    ]) {
      expect(answer.status).toBe(404);
      expect(answer.body.error).toMatchObject({ statusCode: 404, name: "NotFoundError" });
    }
    const { id } = await makeWard();
    // An absent name, an empty one and null all count as blank. A patch is checked too, although
    // the stored ward has a name, because its null would overwrite it.
    for (const answer of [
      await rest.post("/wards", { floor: 1 }),
      await rest.put(`/wards/${id}`, { name: "" }),
      await rest.patch(`/wards/${id}`, { name: null }),
    ]) {
      expect(answer.status).toBe(422);
      expect(answer.body.error.details).toEqual({
        context: "ward",
        codes: { name: ["presence"] },
        messages: { name: ["can't be blank"] },
      });
    }
    expect((await rest.patch("/beds", { note: "x" })).status).toBe(422);
  });

  it("write neither other models' documents nor the databases' own", async () => {
    const made = await makeWard();
    // A body that would pass the required fields of both models and has the form of a design
    // document, so a refusal below must come from the id and not from a missing field.
    const view = { name: "x", label: "x", views: { byField: { map: "function () {}" } } };
    const statuses = [
      await rest.put(`/beds/${made.id}`, { label: "1" }),
      await rest.patch(`/beds/${made.id}`, { label: "1" }),
      await rest.patch("/beds", { id: made.id, label: "1" }),
      await rest.put("/beds", { id: made.id, label: "1" }),
      await rest.post("/beds", { id: "_design/evil", ...view }),
      await rest.put("/beds", { id: "_design/find", ...view }),
      await rest.put("/beds/_design%2Ffind", view),
      await rest.get("/beds/_design%2Ffind"),
    ].map(({ status }) => status);
    // In order: a ward's id sent to the bed routes gives 404 three times, and 409 for the PUT that
    // has the id in its body. A `_design/` id is answered 400 in a body and 404 in the path.
    expect(statuses).toEqual([404, 404, 404, 409, 400, 400, 404, 404]);
    expect((await rest.delete(`/beds/${made.id}`)).body).toEqual({ count: 0 });
    // Records of any kind are opened through the patients' route.
    expect((await rest.get(`/beds/${made.id}`)).body).toEqual(made);
  });

  it("list with a filter in brackets or as JSON", async () => {
    for (const floor of [1, 2, 25]) await makeWard({ name: `F${floor}`, floor });
    // Gives the sorted names, or the status when the answer is an error, so one helper serves both
    // kinds of expectation. Sorting makes the order of the database irrelevant.
    const names = async (query: string) => {
      const { body } = await rest.get(`/wards${query}`);
      return Array.isArray(body) ? body.map(({ name }) => name).sort() : body.error.statusCode;
    };
    expect(await names("")).toEqual(["F1", "F2", "F25"]);
    expect(await names("?filter[where][floor]=25")).toEqual(["F25"]);
    // A list in a condition matches any of its values. Text from the address finds numbers here:
    // "25" matches floor 25 and not floor 2.
    expect(await names("?filter[where][floor][]=1&filter[where][floor][]=2")).toEqual(["F1", "F2"]);
    const json = (filter: object) => `?filter=${encodeURIComponent(JSON.stringify(filter))}`;
    // An empty `fields` and a null `limit` mean no restriction, as if they had been left out.
    expect(await names(json({ fields: [], limit: null, where: { name: "F1" } }))).toEqual(["F1"]);
    expect(await names("?filter[limit]=2")).toHaveLength(2);
    expect(await names("?filter=x")).toBe(400);
    expect(await names("?filter[where]=x")).toBe(400);
    const { body } = await rest.get("/wards?filter[fields][]=name&filter[limit]=1");
    expect(Object.keys(body[0]).sort()).toEqual(["_id", "_rev", "id", "name"]);
    // Inside the process a number is not its text.
    expect(await rest.models.ward.find({ where: { floor: "25" } })).toEqual([]);
    // An undefined value is refused by its name instead of being dropped, because the condition
    // without it would match more records than the caller meant.
    await expect(rest.models.ward.find({ where: { floor: undefined } })).rejects.toThrow("where.floor");
  });

  it("delete by a condition, and nothing when it is missing or not understood", async () => {
    for (const floor of [1, 1, 2]) await makeWard({ floor });
    // Each of these could be misread as "no condition", which would delete all wards. For example,
    // `?where[floor=1` lacks a bracket and parseQuery makes it the flat key `where[floor`, so
    // there is no `where`; `?where[]=1` is a list, not a condition.
    const queries = [
      "",
      "?where=",
      "?where=x",
      "?where={}",
      '?where={"a":null}',
      "?where[floor=1",
      "?where[floor][x]=1",
      "?where[]=1",
    ];
    for (const query of queries) {
      // The query is compared along with the status, so a failure names the query that caused it.
      expect([query, (await rest.delete(`/wards${query}`)).status]).toEqual([query, 400]);
    }
    expect((await rest.delete("/wards?where[floor]=1")).body).toEqual({ count: 2 });
    expect(await rest.models.ward.find()).toHaveLength(1);
    await expect(rest.models.ward.destroyAll({ floor: undefined })).rejects.toThrow("where.floor");
  });
});

describe("relations", () => {
  it("reach only what belongs to the document", async () => {
    const [a, b] = [await makeWard(), await makeWard()];
    const { body: made } = await rest.post(`/wards/${a.id}/beds`, { label: "1", extra: "stays" });
    await rest.post(`/wards/${a.id}/beds`, { label: "2", note: "secret" });
    expect(made.wardId).toBe(a.id);
    // The empty limit means none. Both beds belong to ward a, but the after hook takes out the
    // secret one.
    expect(
      (await rest.get(`/wards/${a.id}/beds?filter[limit]=`)).body.map(({ id }: Bed & { id: string }) => id),
    ).toEqual([made.id]);
    expect((await rest.get(`/wards/${a.id}/beds/${made.id}`)).body.label).toBe("1");
    for (const answer of [
      await rest.get(`/wards/${b.id}/beds/${made.id}`),
      await rest.put(`/wards/${b.id}/beds/${made.id}`, { label: "x" }),
      await rest.delete(`/wards/${b.id}/beds/${made.id}`),
    ]) {
      expect(answer.status).toBe(404);
    }
    const headers = { identity: "A@P" };
    // A PUT through the relation merges: `extra` stays although it is not sent. The foreign key
    // comes from the path, so the body can't move the bed to ward b.
    const saved = await rest.put(`/wards/${a.id}/beds/${made.id}`, { label: "3", wardId: b.id }, { headers });
    expect(saved.body).toMatchObject({ label: "3", extra: "stays", wardId: a.id, savedBy: "A@P" });
    // Two windows that have read the same revision: the second one has to read again.
    const read = { headers: { "if-match": saved.body._rev } };
    // Started without await, so both requests carry the same revision while neither is finished.
    // Either may win, hence the sorted statuses: one 200 and one 409.
    const labels = ["4", "5"].map((label) => rest.put(`/wards/${a.id}/beds/${made.id}`, { label }, read));
    expect((await Promise.all(labels)).map(({ status }) => status).sort()).toEqual([200, 409]);
    // A patient and its records are deleted side by side: the parent may be gone first.
    await rest.delete(`/wards/${a.id}`);
    // The ward is gone by now, yet its beds are found by their foreign key. The count of 0
    // includes the secret bed, which the reading route hides.
    expect((await rest.delete(`/wards/${a.id}/beds`)).status).toBe(204);
    expect(await rest.models.bed.countBeds()).toBe(0);
  });
});

describe("remote methods", () => {
  it("take typed arguments from path, body and query", async () => {
    const nothing = { deep: true, limit: null, opts: {} };
    // A single `codes=a` becomes a list of one, an empty `limit=` becomes null, and lists and
    // objects may come as JSON or in brackets. What is absent takes its default.
    const cases: [query: string, expected: object][] = [
      ["codes[]=a&deep=false&limit=25", { codes: ["a"], deep: false, limit: 25, opts: {} }],
      ["codes=a&limit=&from=2026-03-01", { ...nothing, codes: ["a"], from: "2026-03-01T00:00:00.000Z" }],
      ['codes=["a","b"]&opts={"context":"x"}', { ...nothing, codes: ["a", "b"], opts: { context: "x" } }],
      ["codes[]=a&opts[context]=x", { ...nothing, codes: ["a"], opts: { context: "x" } }],
    ];
    for (const [query, expected] of cases) {
      expect((await rest.get(`/wards/query?${query}`)).body).toEqual(expected);
    }
    expect((await rest.post("/wards/query", { codes: ["a", 5], deep: false })).body).toMatchObject({
      codes: ["a", "5"],
      deep: false,
    });
    // The empty query fails because `codes` has no default; the others hold a value that can't be
    // converted, such as a list where `opts` needs an object.
    for (const query of ["", "codes=a&deep=maybe", "codes=a&limit=x", "codes=a&from=x", "codes=a&opts=[1]"]) {
      expect([query, (await rest.get(`/wards/query?${query}`)).status]).toEqual([query, 400]);
    }
    expect((await rest.put("/wards/calendar/5?source=x", { id: 1, b: 2 })).body).toEqual({
      source: "calendar",
      id: "5",
      data: { id: 1, b: 2 },
    });
    expect((await rest.patch("/wards?pattern=YYYY")).body).toBe("YYYY");
    expect((await rest.get("/wards/raw?a=1")).status).toBe(202);
  });

  it("take long lists, long names and large bodies", async () => {
    const codes = Array.from({ length: 5000 }, (_, i) => `mkch-10/${i}`);
    // Some 114,000 characters, far above the 16 KB that Node allows for headers by default, so the
    // request passes only on a server with a raised limit.
    const query = codes.map((code) => `codes[]=${encodeURIComponent(code)}`).join("&");
    expect(query.length).toBeGreaterThan(100_000);
    expect((await rest.get(`/wards/query?${query}`)).body.codes).toEqual(codes);
    // The encoded slash must stay inside one step of the path. Split there, the route would see
    // another source and one step too many.
    const name = `${"správa ".repeat(30)}/1`;
    expect((await rest.put(`/wards/${encodeURIComponent(name)}/x`, {})).body.source).toBe(name);
    const text = "x".repeat(3_000_000);
    expect((await rest.post("/wards/query", { codes: [text] })).body.codes).toEqual([text]);
  });

  it("answer errors with status, message and details", async () => {
    expect((await rest.post("/wards/fail", { how: "hx" })).body).toEqual({
      error: { statusCode: 422, name: "Error", message: "Duplicitný kód", details: { severity: 5 } },
    });
    const { status, body } = await rest.post("/wards/fail", { how: "plain" });
    expect([status, body.error.message]).toEqual([500, "has no identity assigned"]);
    expect((await rest.get("/wards/slow")).status).toBe(408);
    // Broken JSON can't come from serializing an object, so the text is sent by fetch directly.
    const broken = await fetch(`${rest.url}/wards/fail`, {
      method: "POST",
      body: "{",
      headers: { "content-type": "application/json" },
    });
    expect([broken.status, ((await broken.json()) as { error: object }).error]).toMatchObject([
      400,
      { statusCode: 400 },
    ]);
  });

  it("run once for all requests of one id and path, and answer each of them, also with a refusal", async () => {
    const send = (path: string, id?: string, body: object = { name: "twice" }) =>
      rest.post(path, body, id ? { headers: { "request-id": id } } : {});
    const count = async () => (await rest.models.ward.find({ where: { name: "twice" } })).length;
    // The first two overlap, so the second has to join work that is still running. The third comes
    // after the end and must get the kept result.
    const [first, second] = await Promise.all([send("/wards", "a"), send("/wards", "a")]);
    const third = await send("/wards", "a");
    expect([second.body.id, third.body.id]).toEqual([first.body.id, first.body.id]);
    expect(await count()).toBe(1);

    // The id "a" was used for /wards, but on another path it stands for other work. The second
    // body would be valid, yet it gets the first refusal because id and path are the same.
    const refusals = [await send("/beds", "a", {}), await send("/beds", "a", { label: "mended meanwhile" })];
    expect(refusals.map(({ status }) => status)).toEqual([422, 422]);
    await send("/wards", "b");
    await send("/wards");
    await send("/wards");
    // One ward for all requests with id "a", one for "b", and one for each of the two without an
    // id, which are never joined.
    expect(await count()).toBe(4);
    await rest.models.ward.destroyAll({ name: "twice" });
  });

  it("read a JSON body of a GET", async () => {
    const body = JSON.stringify({ codes: ["a"] });
    // fetch refuses a body on a GET, so this uses the request of node:http. The length in
    // characters equals the length in bytes because the text is plain ASCII.
    const answer = await new Promise<string>((resolve, reject) => {
      const headers = { "content-type": "application/json", "content-length": body.length };
      request(`${rest.url}/wards/query`, { method: "GET", headers }, async (res) => {
        resolve((await res.toArray()).join(""));
      })
        .on("error", reject)
        .end(body);
    });
    expect(JSON.parse(answer)).toMatchObject({ codes: ["a"] });
  });
});

describe("files", () => {
  it("are answers, with a name when they are downloads", async () => {
    await writeFile(join(rest.app.olvaPath(), "plain.csv"), "a;b");
    await writeFile(join(rest.app.olvaPath(), "žiadanka 1.pdf"), "pdf");
    const plain = await rest.get("/wards/file/plain.csv");
    expect(plain).toMatchObject({ status: 200, body: "a;b" });
    expect(plain.headers.get("content-type")).toBe("text/csv; charset=utf-8");
    const download = await rest.get(`/wards/file/${encodeURIComponent("žiadanka 1.pdf")}`);
    // The plain name has "_" in place of the letter outside ASCII, for clients that don't read the
    // second form. That one holds the full name in UTF-8, where "ž" is the bytes C5 BE.
    expect(download.headers.get("content-disposition")).toBe(
      `attachment; filename="_iadanka 1.pdf"; filename*=UTF-8''%C5%BEiadanka%201.pdf`,
    );
    // Polled because the caller can have the whole body before the server reports it as sent. The
    // stream and the missing file are asked for later, so exactly two reports are due.
    await expect.poll(() => seen).toEqual(["sent", "sent"]);
    expect((await rest.get("/wards/file/stream")).body).toBe("ab");
    expect((await rest.get("/wards/file/missing")).body.error.statusCode).toBe(404);
  });

  // `params` travels as JSON text in a form field and must arrive as an object. The files share
  // one field name, so they have to be told apart by their order.
  const form = (...files: [name: string, content: string][]) => {
    const data = new FormData();
    data.append("params", '{"a":1}');
    for (const [name, content] of files) data.append("file", new Blob([content]), name);
    return data;
  };

  it("are stored under names of their own, up to the limit", async () => {
    const { body } = await rest.post("/wards/upload", form(["a.txt", "first"], ["a.txt", "second"]));
    expect(body.params).toEqual({ a: 1 });
    const [first, second] = body.names;
    expect(first).toBe("a.txt");
    expect(second).toMatch(/^a-.+\.txt$/);
    expect(await readFile(await store.find("box", first), "utf8")).toBe("first");
    expect(await readFile(await store.find("box", second), "utf8")).toBe("second");
    // The limit is inclusive: 1000 bytes pass and 1001 do not. The listing below proves that
    // nothing of the refused file stays in the container.
    expect((await rest.post("/wards/upload", form(["limit", "x".repeat(1000)]))).status).toBe(200);
    expect((await rest.post("/wards/upload", form(["over", "x".repeat(1001)]))).status).toBe(413);
    expect((await store.list("box")).sort()).toEqual([second, first, "limit"].sort());
    // This method declares no files, so a form is a type of body it does not take.
    expect((await rest.post("/wards/fail", form(["a.txt", "x"]))).status).toBe(415);
    await store.remove("box", first);
    await expect(store.find("box", first)).rejects.toMatchObject({ status: 404 });
  });

  it("leave nothing behind when the caller goes while they arrive", async () => {
    const temporary = rest.app.olvaPath("uploads");
    await mkdir(temporary);
    // os.tmpdir reads the variable at each call, so temporary files go to a folder of this test,
    // where anything left over is easy to see.
    vi.stubEnv(process.platform === "win32" ? "TEMP" : "TMPDIR", temporary);
    // The header promises 5000 bytes, but just the beginning of one file follows, so the server is
    // still waiting for the rest when the socket is destroyed.
    const head = "POST /api/wards/upload HTTP/1.1\r\nHost: x\r\nContent-Length: 5000\r\n";
    const part = '--B\r\nContent-Disposition: form-data; name="f"; filename="a"\r\n\r\nx';
    for (let call = 0; call < 40; call++) {
      const socket = connect(Number(new URL(rest.url).port), "127.0.0.1");
      socket.write(`${head}Content-Type: multipart/form-data; boundary=B\r\n\r\n${part}`);
      // Waits 0 to 3 ms in turn, so the connections break at different moments of the upload.
      await wait(call % 4);
      socket.destroy();
    }
    await expect.poll(() => readdir(temporary)).toEqual([]);
    vi.unstubAllEnvs();
  });

  it("can't leave their container", async () => {
    // The same names are tried as a file and as a container. They must give 400, unlike a proper
    // name that is merely not there, which gives 404.
    for (const name of ["../x", "..", "a/b", "a\\b", "", ".hidden", "c:x"]) {
      await expect(store.find("box", name)).rejects.toMatchObject({ status: 400 });
      await expect(store.list(name)).rejects.toMatchObject({ status: 400 });
    }
  });
});

describe("hooks", () => {
  it("see one state from before to after, and the document before and after", async () => {
    const { body } = await rest.post("/beds", { label: "1" });
    expect(body.ts).toMatch(/^\d{4}-.*Z$/);
    await rest.patch(`/beds/${body.id}`, { label: "2" });
    await rest.put(`/beds/${body.id}`, { label: "3" });
    await rest.delete(`/beds/${body.id}`);
    // The label is not watched and state and data are never sent, so no `oldValues` entries come
    // between. The revisions 1, 2 and 3 show that each request wrote once.
    expect(seen).toEqual([
      { before: [true, undefined, "1"], rev: "1" },
      { before: [false, "1", "2"], rev: "2" },
      { before: [false, "2", "3"], rev: "3" },
      { where: { id: body.id } },
    ]);
  });

  it("stop a save with their error", async () => {
    const { body } = await rest.post("/beds", { label: "1" });
    expect((await rest.patch(`/beds/${body.id}`, { note: "refuse" })).body.error.message).toBe("odmietnuté");
    // Equal to the first answer including `_rev`, so nothing was written at all.
    expect((await rest.get(`/beds/${body.id}`)).body).toEqual(body);
  });

  it("learn of changed properties before the save, and may answer into it", async () => {
    const { bed } = rest.models;
    const { id } = await bed.create({ label: "1", state: 0, data: { a: 1 } });
    const identity = "A@P";
    seen.length = 0;
    await bed.updateAttributes(id, { state: 1, data: { a: 2 } }, { identity });
    expect(seen).toMatchObject([
      { oldValues: { [id]: { state: 0, data: { a: 1 } } }, identity },
      { dataForAfterSave: "closed" },
    ]);
    // `answered` was not sent: the watcher put it into the object that was about to be saved.
    expect((await bed.getById(id)).data).toEqual({ a: 2, answered: true });
    seen.length = 0;
    // State 1 is already stored and label is not watched, so there is nothing to report. The next
    // call does change the state, but asks for the watcher to be skipped.
    await bed.updateAttributes(id, { state: 1, label: "2" });
    await bed.updateAttributes(id, { state: 2 }, { skipChanged: true });
    expect(seen.filter((entry) => "oldValues" in (entry as object))).toEqual([]);
    // A watcher that refuses does not stop the save.
    await bed.updateAttributes(id, { state: 3 });
    expect((await bed.getById(id)).state).toBe(3);
    expect(seen.at(-1)).not.toHaveProperty("dataForAfterSave");
  });

  it("learn of changed properties after the save", async () => {
    const { ward } = rest.models;
    const { id } = await ward.create({ name: "A", floor: 1 });
    await ward.replaceById(id, { name: "B", floor: 1 });
    // The replacement before left floor at 1 and is not reported. Here floor disappears, which
    // counts as a change.
    await ward.replaceById(id, { name: "B" });
    expect(seen).toEqual([{ oldValues: { [id]: { floor: 1 } }, stored: undefined }]);
  });
});

it("updates the one match of a condition or creates", async () => {
  const { ward } = rest.models;
  const first = await ward.upsertWithWhere({ name: "A" }, { name: "A", floor: 1 });
  // One ward matches, so it is updated and keeps the name that is not sent. Once a second "A"
  // exists, the call rejects instead of choosing one of them.
  const second = await ward.upsertWithWhere({ name: "A" }, { floor: 2 });
  expect(second).toMatchObject({ id: first.id, name: "A", floor: 2 });
  await ward.create({ name: "A" });
  await expect(ward.upsertWithWhere({ name: "A" }, { floor: 3 })).rejects.toThrow("several");
});
