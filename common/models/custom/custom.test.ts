/*
 * Tests the custom model: maintenance, the note of the last upgrade, the view of the practice,
 * code list notes and imports. One app with mocked code list sources serves all tests, and `visit`
 * is there to give the record database a view of its own. The tests share the database and the
 * current login, so their order matters: documents written by one are still there for the next,
 * and whoever logs in as admin changes the rights of later requests.
 */
import { afterAll, beforeAll, describe, expect, it, vi } from "vitest";
import { openDatabase, queryView } from "../../../lib/db/client.ts";
import type { StoredDoc } from "../../../lib/db/types.ts";
import { ConfigHelper } from "../../../lib/practice/config-helper.ts";
import type { PzsConfig } from "../../../lib/practice/types.ts";
import { defineModel } from "../../../lib/rest/index.ts";
import { startRestApp, type TestRestApp } from "../../../test/rest-app.ts";
import { custom } from "./model.ts";

const pzsId = "P22222333444";
/**
 * Spread into both entries of the configuration; none of these keys may appear in what
 * `config-pzs-users` answers.
 */
const secrets = {
  admins: ["admin"],
  sequences: { fa0: {} },
  accounts: { a: ["lekar"] },
  config: { vszp: {} },
};
const pzsConfig = {
  [pzsId]: { code: pzsId, name: "Lipa", ...secrets },
  [`A11111020@${pzsId}`]: { code: "A11111020", pzs: pzsId, name: "MUDr. Ján Vzor, PhD.", ...secrets },
} as unknown as PzsConfig;

/**
 * Its records are the documents of `ambdata` tagged `hr`, so the rebuild test can ask for them by
 * view and over REST.
 */
const visit = defineModel<{ ward: string }>({
  name: "visit",
  plural: "visits",
  database: "ambdata",
  tag: "hr",
  designDocs: {
    visit: { views: { byWard: { map: "function (doc) { if (doc.ward) emit(doc.ward, null); }" } } },
  },
});

const rebuildAllIndexesOn = vi.fn(async (_ids: string[]) => {});
const rebuild = vi.fn(async () => {});
const hxToUI = vi.fn();
let rest: TestRestApp;
beforeAll(async () => {
  rest = await startRestApp({
    models: [custom, visit],
    withAccounts: true,
    settings: {
      pzsConfig,
      hxToUI,
      dbgState: null,
      qzSources: {
        // The same pair of mocks for any source, so a test sees only which of the two was called
        // and with what.
        getSourceCtlBySourceId: () => ({ rebuildAllIndexesOn, rebuild }),
        // Only the first list gets a note in a test below; the second must add nothing to the
        // answer.
        codeLists: () => [{ database: "codesystem-liek" }, { database: "codesystem-atc" }],
      },
    },
  });
  rest.app.set("configHelper", new ConfigHelper(rest.app));
  await rest.loginAs("sestra");
});
afterAll(() => rest.close());

it("maintenance is only for the account admin", async () => {
  // Verb, path and body. The same calls are sent under both accounts, so the difference in status
  // comes from the account alone.
  const calls: [string, string, object?][] = [
    ["get", "/customs/rebuild-views"],
    ["post", "/customs/fix-models"],
    ["post", "/customs/dbgState", { state: "true" }],
  ];
  const send = async () => {
    const statuses = [];
    for (const [verb, path, body] of calls) {
      statuses.push((await rest[verb as "post"](path, body as object)).status);
    }
    return statuses;
  };
  expect(await send()).toEqual([403, 403, 403]);
  // Still "false": the refused call changed nothing.
  expect((await rest.get("/customs/dbgState")).body).toEqual({ dbgState: "false" });
  await rest.loginAs("admin");
  expect(await send()).toEqual([204, 200, 200]);
  // Reading the state is open to the nurse's account too, and it now shows what the admin set.
  await rest.loginAs("sestra");
  expect((await rest.get("/customs/dbgState")).body).toEqual({ dbgState: "true" });
  // The records of all models lie in the same database.
  expect((await rest.get("/customs")).status).toBe(404);
});

it("remembers the last upgrade", async () => {
  const { custom } = rest.models;
  expect(await custom.getPatchLastApplied()).toBeNull();
  // Zero must come back as zero and not as "nothing applied", and null must overwrite an earlier
  // number.
  for (const value of [4, 0, null]) {
    await custom.setPatchLastApplied(value);
    expect(await custom.getPatchLastApplied()).toBe(value);
  }
  // Null is stored in the document; the document itself stays.
  expect(await custom.findById("custom/patch-last")).toMatchObject({ lastApplied: null });
});

it("makes views anew while nobody finds them missing", async () => {
  // Each of the three queries below must find exactly these 1500. The test on old documents adds
  // more of kind `hr`, so this one has to run before it.
  const docs = Array.from({ length: 1500 }, (_, i) => ({ _id: `v${i}`, loopbackModel: "hr", ward: "A" }));
  await openDatabase("ambdata").bulkDocs(docs);
  let isOver = false;
  // Not awaited here, so that the queries run during the rebuild. The flag is set on failure as
  // well, which ends the loop and lets the later `await` report the error.
  const rebuilt = rest.models.custom.runMaintenance("rebuild-views").finally(() => {
    isOver = true;
  });
  const counts = new Set<number>();
  let asked = 0;
  // A quick rebuild could end before anything is asked. With three answers a round, at least seven
  // rounds are made, which is 21 answers.
  while (!isOver || asked < 20) {
    const answers = await Promise.all([
      queryView("ambdata", "visit", "byWard", { key: "A" }),
      queryView("ambdata", "find", "byField", { startkey: ["hr"], endkey: ["hr", {}] }),
      rest.get("/visits?filter[where][ward]=A").then(({ body }) => ({ rows: body })),
    ]);
    // A view found missing or half built would add another number to the set, such as 0.
    for (const { rows } of answers) counts.add(rows.length);
    asked += answers.length;
  }
  await rebuilt;
  expect([...counts]).toEqual([1500]);
});

it("rebuilds the search entries of patients, and refuses what it doesn't know", async () => {
  const { custom } = rest.models;
  // With ids only those documents are indexed again; without them, as below, the whole index is
  // rebuilt.
  await custom.runMaintenance("rebuild-index-patient", { docIds: ["a", "b"] });
  expect(rebuildAllIndexesOn).toHaveBeenCalledWith(["a", "b"]);
  expect(rebuild).not.toHaveBeenCalled();
  await custom.runMaintenance("rebuild-index-patient");
  expect(rebuild).toHaveBeenCalledOnce();
  await expect(custom.runMaintenance("drop-all")).rejects.toThrow('"drop-all"');
});

it("gives old documents their kind and leaves the others alone", async () => {
  // Each document with the tag expected afterwards. `o3` has a record type too, but `originHrId`
  // is looked at first, so it becomes `hr-r`. `o7` keeps the tag it has, though its `rc` would
  // make it a patient.
  const kinds: [StoredDoc, string | undefined][] = [
    [{ _id: "o1", type: "examination", patientId: "p" }, "hr"],
    [{ _id: "o2", type: "lab-results", rc: "7602301234" }, "hr"],
    [{ _id: "o3", type: "examination", originHrId: "o1" }, "hr-r"],
    [{ _id: "o4", rc: "7602301234" }, "patient"],
    [{ _id: "o5", stackData: { patients: [] } }, "stack"],
    [{ _id: "o6", type: "accounting" }, undefined],
    [{ _id: "o7", rc: "7602301234", loopbackModel: "other" }, "other"],
    [{ _id: "custom/note", lastApplied: 3 }, undefined],
  ];
  await openDatabase("ambdata").bulkDocs(kinds.map(([doc]) => doc));
  await rest.loginAs("admin");
  // Forgets earlier messages, so that the last call checked below comes from this run.
  hxToUI.mockClear();
  // `o1` to `o5`; the 1500 visits from before have their tag already.
  expect((await rest.post("/customs/fix-models")).body.fixed).toBe(5);
  // Asked by keys, the rows come in the order of the keys and can be compared with `kinds` one by
  // one.
  const { rows } = await openDatabase("ambdata").allDocs({
    keys: kinds.map(([{ _id }]) => _id),
    include_docs: true,
  });
  expect(rows.map(({ doc }) => doc?.loopbackModel)).toEqual(kinds.map(([, kind]) => kind));
  // The second number counts all documents of the database, including those of other tests, so it
  // is left open.
  expect(hxToUI.mock.lastCall?.[1]).toMatchObject({ text: expect.stringMatching(/^fixModels: 5\/\d+$/) });
});

it("shows the practice without its settings", async () => {
  // Only the practitioner gets a `shortName`; its digits are the last three of `code` and of
  // `pzs`.
  expect((await rest.get("/customs/config-pzs-users")).body).toEqual({
    [pzsId]: { code: pzsId, name: "Lipa" },
    [`A11111020@${pzsId}`]: {
      code: "A11111020",
      pzs: pzsId,
      name: "MUDr. Ján Vzor, PhD.",
      shortName: "Vzor [020@444]",
    },
  });
});

it("tells which code lists are imported", async () => {
  const meta = {
    type: "codesystem",
    bundleId: "liek",
    checksum: "abc",
    importedOn: "2026-01-02T03:04:05.000Z",
  };
  // The ordinary entry `liek/1` must not be taken for a note, and `_id` must not get into the
  // answer.
  await openDatabase("codesystem-liek").bulkDocs([{ _id: "liek/1" }, { _id: "\uffffmeta/liek", ...meta }]);
  expect((await rest.get("/customs/meta")).body).toEqual({ liek: meta });
});

describe("import", () => {
  // Sends the form as a window would: a file, its type and, if given, the parameters as JSON text.
  const send = (type: string, name: string, params?: object) => {
    const form = new FormData();
    form.set("file", new File(["x"], name));
    form.set("type", type);
    if (params) form.set("params", JSON.stringify(params));
    return rest.post("/customs/import-data", form);
  };

  it("goes to the importer of its type", async () => {
    const importIcal = vi.fn(async () => {});
    // The importer is looked up among the models when the request comes, so a mock added after the
    // start is found.
    Object.assign(rest.models, { appointment: { importIcal } });
    expect((await send("ical", "kalendar.ics", { nameFirst: false })).status).toBe(204);
    expect(importIcal).toHaveBeenCalledWith(expect.any(String), { nameFirst: false });
  });

  it("says what it can't read", async () => {
    // The ending of the name doesn't fit the type; the message has to name the file.
    const sheet = await send("xlsx-patients", "pacienti.doc", {});
    expect([sheet.status, sheet.body.error.message]).toEqual([
      422,
      'nepodporovaný typ súboru "pacienti.doc"',
    ]);
    expect((await send("print-settings", "a.json")).status).toBe(422);
  });
});
