/*
 * Runs searches and lookups by id against demo code lists that are installed and imported once,
 * before the first test. Searches and lookups of entities go through the REST routes, as windows
 * send them; what claims and record fields need is asked of the sources directly. All tests share
 * one app, and some put new sources into it or destroy a list, so their order matters.
 */
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import { installCodeLists } from "../../../demo/code-lists.ts";
import { openDatabase } from "../../../lib/db/client.ts";
import { importOlvaBundles } from "../../../lib/sources/import-bundles.ts";
import { type SourceId, Sources } from "../../../lib/sources/index.ts";
import type { SearchItem, SearchResult } from "../../../lib/sources/types.ts";
import { startRestApp, type TestRestApp } from "../../../test/rest-app.ts";
import { terminology } from "../terminology/model.ts";
import { search } from "./model.ts";

let rest: TestRestApp;
/**
 * Asks the app at each call, because some tests replace the sources while the file runs.
 */
const list = <Id extends SourceId>(id: Id) => rest.app.get("qzSources").getSourceCtlBySourceId(id);
beforeAll(async () => {
  rest = await startRestApp({ models: [search, terminology] });
  rest.app.set("qzSources", new Sources(rest.app));
  const folder = rest.app.olvaPath("olva-data");
  // The lists have to lie in the folder before the import reads it.
  installCodeLists(folder);
  const [results] = await importOlvaBundles(rest.app);
  // A skipped list would only show up later as searches that find nothing, so each result is
  // checked here.
  expect(results?.map((result) => result?._skip)).toEqual(results?.map(() => undefined));
}, 60_000);
afterAll(() => rest.close());

/**
 * Sends all queries in one request; an empty limit is sent along as an empty parameter.
 */
const find = async (queries: string[], limit = ""): Promise<SearchResult> => {
  const query = new URLSearchParams([
    ...queries.map((one) => ["queries[]", one]),
    ["opts[searchGlobalLimit]", limit],
  ]);
  return (await rest.get(`/search/multi?${query}`)).body;
};
/** Names without their packages, each once. */
const namesOf = (items: SearchItem[]) => [
  ...new Set(items.map(({ displayName }) => displayName.split(" | ")[0])),
];

describe("what doctors type, as windows send it, finds", () => {
  // Both rows on towns expect these two first, in this order.
  const bystrica = ["Banská Bystrica", "Banská Bystrica - Radvaň"];
  it.each<[typed: string, query: string, first: string[]]>([
    ["ibal 400", '@liek ibal 400 kod="400*"', ["IBALIN 400"]],
    ["ibal 40", '@liek ibal kod="40*"', ["IBALIN 400"]],
    ["ibal 40, as it is sent now", '@liek ibal 40 kod="40*"', ["IBALIN 400"]],
    ["a strength and a package", '@liek warfadem 5 100 kod="100*"', ["WARFADEM 5"]],
    ["a package alone", '@liek metforvit 120 kod="120*"', ["METFORVIT 1000"]],
    ["a beginning of a strength", "@liek metforvit 100*", ["METFORVIT 1000"]],
    ["50010", '@liek  kod="50010*"', ["PNEUMOVAK DEMO 0,5 ml"]],
    ["500* ol=1", '@liek  kod="500*" ol="1"', ["HEPAVAK B DEMO 1 ml", "HEXAVAK DEMO 0,5 ml"]],
    ["a substance", "@liek ibuprof ", ["IBALIN 200", "IBALIN 400", "IBALIN 600"]],
    ["alprazol 0,25", "@liek alprazol 0,25 ", ["ALPRAZOL 0,25"]],
    ["J4 astma", '@diagnoza astma kod="J4*"', ["Astma, nešpecifikovaná", "Nealergická astma"]],
    ["J45.0", '@diagnoza J45.0 kod="J45.0*"', ["Prevažne alergická astma"]],
    ["j450", '@diagnoza j450 kod="j450*"', ["Prevažne alergická astma"]],
    ["chripka", '@ockovanie chripka kod="chripka"', ["Chrípka"]],
    ["chr", '@ockovanie chr kod="chr"', ["Chrípka"]],
    ["299a", '@vykon 299a kod="299a*"', ["Indikácia laboratórneho vyšetrenia"]],
    ["974 in towns", '@psc 974 psc="974*"', bystrica],
    ["ban bys", "@psc ban bys ", [...bystrica, "Slovenská Ľupča"]],
    ["lipova katarina", "@lekar lipova katarina ", ["Lipová Katarína"]],
    ["A91148", '@lekar A91148 kod="A91148"', ["Alchemilková Anna"]],
    ["doctors of a town", '@lekar  mesto="banska bystrica" odbor="020"', ["Lipová Katarína"]],
    ["a provider's doctors", '@lekar  pzs="P90002008201"', ["Gaštanová Zuzana"]],
    ["slov", "@stat slov ", ["Slovensko", "Slovinsko"]],
    ["glukoza", "@labvys glukoza ", ["Glukóza", "Glukóza v moči"]],
    ["an aid's maker", "@pomocka  v=glukoton*", ["Glukomer", "Ihly do inzulínového pera 5 mm"]],
    ["a word of no item", "@liek nicnenajde ", []],
    ["a hint that the list doesn't know", "@stat  tel=1", []],
  ])("%s", async (_typed, query, first) => {
    const names = namesOf((await find([query])).items);
    // Only the beginning of the answer is compared, as more items may follow. Where nothing is
    // expected one name is still taken: a slice of length 0 would be empty whatever was found.
    expect(names.slice(0, first.length || 1)).toEqual(first);
  });

  it("each drug by its strength, and no package or code that begins with that number", async () => {
    const { items } = await find(["@liek *"], "1000");
    // Keeps names of one word and a whole number, such as "IBALIN 400"; "ALPRAZOL 0,25" and
    // "DIKLOVAL GEL 10" fall out, since they couldn't be split into a word and a number below.
    const drugs = namesOf(items).filter((name) => /^\p{L}+ \d+$/u.test(name!));
    // Guards the loop: with hardly any drugs left it would prove nothing.
    expect(drugs.length).toBeGreaterThan(50);
    const others: string[] = [];
    for (const name of drugs) {
      const [word, number] = name!.split(" ");
      const found = namesOf((await find([`@liek ${word} ${number} kod="${number}*"`])).items);
      // For "IBALIN 400" each name found has to end with " 400". Misses are gathered rather than
      // thrown at once, so a failure lists all drugs concerned.
      if (!found.every((one) => one?.endsWith(` ${number}`))) others.push(`${name}: ${found}`);
    }
    expect(others).toEqual([]);
  });

  it("limits each source, says which one was cut, and shows an item once", async () => {
    // The limit of 4 holds for each source, not for the whole answer: four drugs and one "atc"
    // item make five. Drugs are asked for by both queries, yet they come as one source and no item
    // is repeated.
    const { items, sources } = await find(["@liek @atc ibuprof", "@liek ibal "], "4");
    expect(sources).toEqual([
      { src: "liek", all: false },
      { src: "atc", all: true },
    ]);
    expect(items.map(({ classId }) => classId)).toEqual([...Array(4).fill("liek"), "atc"]);
    expect(new Set(items.map(({ itemId }) => itemId)).size).toBe(5);
    expect((await find(["@cinnost *"])).items.length).toBe(24);
    expect((await find(["@liek *"])).items.length).toBe(60);
  });

  it("by hints that only some of the sources know, or that only lift", async () => {
    // The same hint is sent to two sources together and then to "pomocka" alone: the first answer
    // holds just the one drug, while the second still finds the aid.
    expect(namesOf((await find(["@liek @pomocka metamival amb=1"])).items)).toEqual(["METAMIVAL INJ 500"]);
    expect(namesOf((await find(["@pomocka glukomer amb=1"])).items)).toContain("Glukomer");
    // With the question mark the hint sorts instead of filtering: the gel comes first, but all
    // three names stay.
    const lifted = namesOf((await find(["@liek dikloval ?gn=0"])).items);
    expect([lifted[0], lifted.length]).toEqual(["DIKLOVAL GEL 10", 3]);
  });
});

it("what windows show of an item is there to be shown", async () => {
  const options = rest.app.get("qzSources").loadClassOptions();
  // False means that the list has no rendering of its own; the loop below passes over such lists.
  expect([options["stat"], options["kalendar"]]).toEqual([false, false]);
  expect(options["zz_section"]).toMatchObject({ props: { positions: ["displayProps.qty"] } });
  // Windows fill these in.
  const later = /^(displayProps|info)\./;
  for (const [list, rendering] of Object.entries(options)) {
    if (!rendering || ["pacient", "zz_section"].includes(list)) continue;
    const { items } = await find([`@${list} *`], "1000");
    const shown = [rendering.props, rendering.detail].flatMap((part) =>
      typeof part === "object" ? part.positions : [],
    );
    // Follows a dotted path such as "displayProps.qty" into an item; a missing step gives
    // undefined instead of an error.
    const valueAt = (item: unknown, path: string) =>
      path.split(".").reduce<unknown>((value, name) => (value as { [name: string]: unknown })?.[name], item);
    // A path is reported when none of the items found has a truthy value there, so one filled item
    // is enough. Paths that windows fill in themselves are exempt.
    const empty = shown.filter((path) => !later.test(path) && !items.some((item) => valueAt(item, path)));
    // The list's name is compared along with the paths so that a failure tells which list it was.
    expect([list, empty]).toEqual([list, []]);
  }
});

it("one source that fails leaves the others' items", async () => {
  const sources = new Sources(rest.app);
  rest.app.set("qzSources", sources);
  // Only this instance is broken: the method is replaced on the source that the app will use for
  // the next request.
  sources.getSourceCtlBySourceId("atc").search = async () => {
    throw new Error("disk failure");
  };
  const { items, error } = await find(["@liek ibal ", "@atc ibu "]);
  // The drugs' three names arrive although the other source threw, and the error carries the name
  // of the source that failed.
  expect([namesOf(items).length, error]).toEqual([3, "atc: disk failure"]);
  // Later tests need an app whose "atc" source works again.
  rest.app.set("qzSources", new Sources(rest.app));
});

describe("items by their ids", () => {
  const ask = (entity: string[]) =>
    rest.get(`/terminology/codesystem/entities?${new URLSearchParams(entity.map((id) => ["entity[]", id]))}`);

  it("come under the id that was asked for", async () => {
    // Besides plain ids there is a second code of an aid, a doctor with and without a provider, an
    // unknown diagnosis, a code in the wrong case and a list that isn't answered for.
    const asked = [
      "vykon/71.TDPN",
      "diagnoza/J45.0",
      "pomocka/A10001",
      "pomocka/ZP100200",
      "lekar/A90001020",
      "lekar/A90001020/P90001020101",
      "psc/974 01",
      "diagnoza/X99",
      "vykon/71.tdpn",
      "vzor/1",
    ];
    const { body } = await ask(asked);
    const codes = Object.fromEntries(
      Object.entries<{ [id: string]: SearchItem }>(body).map(([name, items]) => [
        name,
        Object.fromEntries(Object.entries(items).map(([id, item]) => [id, item.displayCode1])),
      ]),
    );
    // "ZP100200" leads to the item A10001 but stays the key, so a caller finds the answer under
    // what it asked. Ids without an item are left out silently, and "vzor" doesn't appear even as
    // an empty list.
    expect(codes).toEqual({
      vykon: { "71.TDPN": "71.TDPN" },
      diagnoza: { "J45.0": "J45.0" },
      pomocka: { A10001: "A10001", ZP100200: "A10001" },
      lekar: { A90001020: "A90001020", "A90001020/P90001020101": "A90001020" },
      psc: { "974 01": "974 01" },
    });
  });

  it("fail as a whole while a list is missing: left out, they would count as abolished", async () => {
    // The database stays destroyed for the tests that follow, so whatever reads this list has to
    // run earlier.
    await openDatabase("codesystem-potravina").destroy();
    rest.app.set("qzSources", new Sources(rest.app));
    expect((await ask(["liek/0001", "potravina/0001"])).status).toBe(503);
    // The missing list harms only requests that name it.
    expect((await ask(["liek/0001"])).status).toBe(200);
  });

  it("have all that windows show and records keep", async () => {
    // The id is taken bare or with its list in front; there the slash is encoded, so that it stays
    // within one segment of the path.
    for (const id of ["0001", "liek%2F0001"]) {
      expect((await rest.get(`/terminology/codesystem/liek/entity/${id}`)).body).toEqual({
        sourceId: "liek",
        classId: "liek",
        itemId: "liek/0001",
        displayName: "PERINDOPRIL GAŠTAN 5 | tbl 90x5 mg",
        displaySubtitle: "perindoprilum",
        displayCode1: "0001",
        displayProps: {},
        payloadSlim: {
          ids: { id: "0001", ul: "perindoprilum", atc: "C09AA04", sp: "ora", f: "tbl", ezId: "0001@1" },
          props: {
            atcName: "Perindopril",
            spUhr: "I",
            cena: 7.4,
            vnl: "Rx",
            uzp_1zvj: 6.5,
            dpl: 0.9,
            gp: 1,
            sdl: 5,
            jd: "mg",
          },
        },
      });
    }
    // A single entity that doesn't exist is an error, unlike in the request for many, which leaves
    // it out.
    expect((await rest.get("/terminology/codesystem/liek/entity/9")).status).toBe(404);
  });
});

describe("what claims ask", () => {
  it("points and prices of a service for an insurer", async () => {
    const vykon = list("vykon");
    // Codes are matched by case: "60" exists, "60r" doesn't, and the lookup rejects instead of
    // giving undefined.
    await expect(vykon.getItemById("60r")).rejects.toThrow("item not found");
    const item = await vykon.getItemById("60");
    expect([vykon.getBody(item, "25"), vykon.getBody(item, "24"), vykon.getBody(item, "99")]).toEqual([
      440,
      430,
      undefined,
    ]);
    // An insurer without points of its own gives undefined above; with the third argument set, 420
    // is given instead.
    expect(vykon.getBody(item, "99", true)).toBe(420);
    expect(await vykon.vvInfo("CU25", "60")).toEqual({ body: 440, cena: 17.6 });
    // A price passed in for the service replaces the list's 17.6, while the points stay 440.
    // "CU25" and "25" lead to the same points.
    expect(await vykon.vvInfo("25", "60", { 60: { cena: 20 } })).toEqual({ body: 440, cena: 20 });
    // Unlike getItemById, an unknown service doesn't reject here; both values are false.
    expect(await vykon.vvInfo("25", "nothing")).toEqual({ body: false, cena: false });
  });

  it("a doctor's codes and kind of care", async () => {
    const lekar = list("lekar");
    const doctor = await lekar.getItemById("A90001020/P90001020101");
    // The provider's code holds two of the answers: in P90001020101 the first six characters are
    // P90001 and the next three the specialization 020. The kind of care ends in the number
    // passed, 841 for 1 and 849 for 9; the call with the bare payload and no number gives false.
    expect([
      lekar.getKodLekara(doctor),
      lekar.getKodPzs(doctor),
      lekar.getIdentifikatorPzs(doctor),
      lekar.getSpecialization(doctor),
      lekar.getTypStarostlivosti(doctor, 1),
      lekar.getTypStarostlivosti(doctor, 9),
      lekar.getTypStarostlivosti({ payloadSlim: doctor.payloadSlim }),
    ]).toEqual(["A90001020", "P90001020101", "P90001", "020", "841", "849", false]);
  });

  it("supplements, sex and country of a patient", () => {
    const pacient = list("pacient");
    // Insurer and service may come as text or as numbers; where no supplement applies the answer
    // is null, not a count of 0.
    expect([
      pacient.getIPP("", "2521", "60R"),
      pacient.getIPP("", 25, 841),
      pacient.getIPP("", "24", "60"),
    ]).toEqual([{ code: "IPP1", count: 1 }, { code: "IPP3", count: 1 }, null]);
    expect([pacient.getSex({ gender: "female" }), pacient.getSex({}), pacient.getRc({ rc: "" })]).toEqual([
      "F",
      "",
      false,
    ]);
    // Pairs of a patient and a record. The code alone can settle the country, as "1-CZ" does; with
    // "a b" the patient's country decides, and with neither the answer is empty.
    const countries = [
      [{}, { code: "7602161237" }],
      [{}, { code: "1-CZ" }],
      [{ country: "Česká republika" }, { code: "a b" }],
      [{ country: "Slovensko" }, {}],
      [{}, {}],
    ] as const;
    expect(countries.map(([patient, record]) => pacient.getCountryCode(patient, record))).toEqual([
      "SK",
      "CZ",
      "CZ",
      "SK",
      "",
    ]);
  });

  it("a record's field as if its item had just been chosen", async () => {
    const liek = list("liek");
    // The stored text is out of date on purpose: only the id may decide which item is taken.
    const field = { value: "[0001] starý názov", props: { id: "0001" } };
    const code = liek.getCodeFromSectionIdValue("r", {
      id: 1,
      order: 0,
      props: { type: "r" },
      value: { id: field },
    });
    const item = await liek.getItemByIdCached(code ?? "");
    // The text is built anew from the code in brackets and the item's present name. The item's ids
    // and props go into the field under prefixed names: atc becomes idAtc, dpl becomes propDpl.
    expect(liek.overrideFieldSearchProps(field, item!, "liek")).toMatchObject({
      value: "[0001] PERINDOPRIL GAŠTAN 5 | tbl 90x5 mg",
      props: { id: "0001", idClassid: "liek", idAtc: "C09AA04", propDpl: 0.9 },
    });
    // The cached lookup gives undefined for an unknown id, where getItemById rejects.
    expect(await liek.getItemByIdCached("9")).toBeUndefined();
  });
});
