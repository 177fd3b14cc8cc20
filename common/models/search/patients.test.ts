/*
 * Runs patient searches through the REST routes of a started clinical app and compares the names
 * found with those of five patients saved at the start. One group covers what can be typed and the
 * shape of an item, another the index through saves, deletions and writes past the model, and the
 * last test the log. All share one app and its stored data, so the index tests depend on the order
 * of their steps. Replacing the app's Sources stands for a restart, because the database stays as
 * it was.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it } from "vitest";
import { openDatabase, pBulkDocs } from "../../../lib/db/client.ts";
import { createLogger } from "../../../lib/logger.ts";
import { Sources } from "../../../lib/sources/index.ts";
import type { SearchResult } from "../../../lib/sources/types.ts";
import { type ClinicalApp, startClinicalApp } from "../../../test/clinical-app.ts";
import { terminology } from "../terminology/model.ts";
import { terminologyAdmin } from "../terminology-admin/model.ts";
import { search } from "./model.ts";

let rest: ClinicalApp;
beforeAll(async () => {
  rest = await startClinicalApp({ models: [search, terminology, terminologyAdmin] });
  rest.app.set("qzSources", new Sources(rest.app));
  // The digits 7602 begin Novák's code and rc, but stand inside BE760299 and at the end of
  // Hruška's 5501017602. A search that matched in the middle would give more than one name for
  // them.
  for (const [code, lastName, firstName, more] of [
    [
      "7602161237",
      "Novák",
      "Ján",
      { rc: "760216/1237", telephone: "02/5555 1234, 0905 123 456", comment: "hluchý" },
    ],
    ["7652101234", "Nováková", "Jana", { rc: "765210/1234", email: "Jana@Example.com" }],
    ["8855123456-CZ", "Čierna", "Jiřina", { title: "Ing." }],
    ["BE760299", "Chudý", "Štefan", {}],
    ["5501017602", "Hruška", "Janko", { rc: "550101/7602" }],
  ] as const)
    await rest.models.patient.create({ id: `id-${code}`, code, lastName, firstName, ...more });
});
afterAll(() => rest.close());

/**
 * Sends all queries in one request, as repeated queries[] values, and keeps the names in the order
 * of the answer.
 */
const find = async (...queries: string[]): Promise<string[]> => {
  const { body } = await rest.get(
    `/search/multi?${new URLSearchParams(queries.map((one) => ["queries[]", one]))}`,
  );
  return (body as SearchResult).items.map(({ displayName }) => displayName);
};

describe("patients are found", () => {
  // The second value is what is sent; the first only names the case in the test's title. A value
  // without a star must match whole: kod=BE7602 finds nobody, though BE760299 begins with it.
  it.each([
    ["novak jan", "@pacient novak jan ", ["Novák Ján", "Nováková Jana"]],
    ["jan nov", "@pacient jan nov ", ["Novák Ján", "Nováková Jana"]],
    ["7602", '@pacient  kod="7602*" rc="7602*"', ["Novák Ján"]],
    ["7602161237", '@pacient  kod="7602161237*" rc="7602161237"', ["Novák Ján"]],
    ["760216/1237", '@pacient  rc="7602161237"', ["Novák Ján"]],
    ["novak 765210", '@pacient novak kod="765210*" rc="765210*"', ["Nováková Jana"]],
    ["a code that is no birth number", '@pacient  kod="8855123456-CZ*"', ["Čierna Jiřina"]],
    ["the new patient's code", "@pacient kod=BE760299", ["Chudý Štefan"]],
    ["the beginning of a code without its star", "@pacient kod=BE7602", []],
    ["the id of his document, which fields keep", "@pacient  rc=id-BE760299", ["Chudý Štefan"]],
    ["part of such an id", "@pacient rc=id-BE*", []],
    ["telephone", '@pacient tel="+421905123456"', ["Novák Ján"]],
    ["mail", "@pacient mail=jana@example.com", ["Nováková Jana"]],
    ["mail by its other name", "@pacient email=jana@*", ["Nováková Jana"]],
    ["a misspelt name", "@pacient novka", []],
    ["without a tag", "hruska", ["Hruška Janko"]],
    [
      "everybody, in Slovak order",
      "@pacient *",
      ["Čierna Jiřina", "Hruška Janko", "Chudý Štefan", "Novák Ján", "Nováková Jana"],
    ],
    ["nothing to look for", "@pacient mesto=Zvolen", []],
  ])("by %s", async (_typed, query, names) => {
    // The order is compared too, which the row for everybody needs: in Slovak, Ch comes after H,
    // so Hruška stands before Chudý.
    expect(await find(query)).toEqual(names);
  });

  // The limit of 1 leaves the first of the two patients that "novak jan" finds above, and the
  // source then reports all: false. The patient's comment appears as true, without its text.
  it("as items that windows open, enrich and keep in records", async () => {
    const { body } = await rest.get("/search?query=novak%20jan&opts[searchGlobalLimit]=1");
    expect(body).toEqual({
      sources: [{ src: "pacient", all: false }],
      queryInfo: [],
      items: [
        {
          sourceId: "pacient",
          classId: "pacient",
          itemId: "id-7602161237",
          displayName: "Novák Ján",
          displaySubtitle: "",
          displayCode1: "7602161237",
          displayDesc1: "",
          displayProps: {},
          payloadSlim: {
            ids: { id: "id-7602161237", code: "7602161237" },
            props: { firstName: "Ján", lastName: "Novák", comment: true },
          },
        },
      ],
    });
    // The slash between source and id is sent as %2F, so that it stays within one segment of the
    // path.
    for (const id of ["id-7602161237", "pacient%2Fid-7602161237"])
      expect((await rest.get(`/terminology/codesystem/pacient/entity/${id}`)).body).toEqual(body.items[0]);
  });
});

describe("the index", () => {
  // Looked up at each call, since restart() replaces the manager and a source kept from before
  // would belong to the old one.
  const source = () => rest.app.get("qzSources").getSourceCtlBySourceId("pacient");
  /** As after a restart: a new manager knows nothing but what was stored. */
  const restart = () => rest.app.set("qzSources", new Sources(rest.app));
  beforeEach(() => source().checked());

  it("is current before a save answers, and after a restart", async () => {
    const made = await rest.post("/patients", { code: "0001011234", lastName: "Žltá", firstName: "Eva" });
    // Nothing is awaited between the save and this search, so an index updated later would fail
    // here.
    expect(await find("zlta")).toEqual(["Žltá Eva"]);
    restart();
    expect(await find("zlta")).toEqual(["Žltá Eva"]);

    await rest.patch(`/patients/${made.body.id}`, { code: "0001015678", lastName: "Modrá" });
    // Name and code changed in one save. Both old ones are asked together, and an entry left under
    // either would put a name into the list.
    expect(await find("zlta", "kod=0001011234")).toEqual([]);
    restart();
    expect(await find("zlta", "kod=0001011234")).toEqual([]);
    expect(await find("modra", "kod=0001015678")).toEqual(["Modrá Eva"]);

    await rest.delete(`/patients/${made.body.id}`);
    expect(await find("modra")).toEqual([]);
    restart();
    expect(await find("modra")).toEqual([]);

    // The same code is used again after its patient was deleted, and this time the deletion goes
    // by a filter instead of an id.
    await rest.post("/patients", { code: "0001011234", lastName: "Žltá" });
    await rest.delete(`/patients?${new URLSearchParams({ where: '{"code":"0001011234"}' })}`);
    expect(await find("zlta")).toEqual([]);
  });

  it("finds out what was written past it", async () => {
    const docs = [{ _id: "x", loopbackModel: "patient", code: "X1", lastName: "Obnovený" }];
    // This writes straight to the database, so no save of the patient model takes place.
    await pBulkDocs("ambdata", docs);
    restart();
    // The result is not compared, as the document need not be found before checked() has resolved.
    await find("obnoveny");
    await source().checked();
    expect(await find("obnoveny")).toEqual(["Obnovený"]);
    await source().removeByIds(["x"]);
    await rest.post("/terminologyadmin/index/build", { sourceId: "pacient" });
    expect(await find("obnoveny")).toEqual([]);
  });

  it("keeps the ids of patients under their codes", async () => {
    const code = "$kod=7602161237";
    const leaf = await openDatabase(source().getDefaultTermEngine().database).get(code);
    expect(leaf["docIds"]).toEqual(["id-7602161237"]);
  });
});

it("logs how long a search took when the settings want it, and not for whom it looked", async () => {
  const lines: string[] = [];
  createLogger({ initialStreams: [{ type: "stream", stream: { write: (line) => lines.push(line) } }] }, true);
  for (const logQueryPerf of [false, true]) {
    rest.app.set("qz", { ...rest.app.get("qz"), logQueryPerf });
    await find("novak jan");
  }
  // Two searches ran but one line is expected, so the one with the setting off wrote nothing. The
  // pattern is anchored at both ends and leaves no room for the name.
  expect(lines.map((line) => JSON.parse(line).msg)).toEqual([
    expect.stringMatching(/^\d+ ms for 2 results of pacient$/),
  ]);
});
