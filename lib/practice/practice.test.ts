/*
 * Runs the reading of practice files, remote tables, price lists and the configuration helper
 * against real files and real HTTP requests to a fake site. A test writes its practice as JSON,
 * turns it into entries with readPzsFiles or load, and checks what comes out. The fake site
 * answers from the paths set in site.files and logs what was asked in site.requests, so a test can
 * change an answer midway and count the requests. The temporary folder and the site are shared
 * through two variables that are filled anew before a test runs; caches on disk thus start empty.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, describe, expect, it, vi } from "vitest";
import { addDays } from "../../shared/calendar-helper.ts";
import { createFakeSite, type FakeSite } from "../../test/fake-site.ts";
import type { ServerApp } from "../application.ts";
import { createConfigHelper } from "./config-helper.ts";
import { Downloader, Source } from "./git-sources.ts";
import { loadPzsData, parsePriceParams, readPzsFiles } from "./pzs-data.ts";
import { createInstance } from "./remote-configs.ts";
import { chewSummaryConfig } from "./summary-config.ts";

const defaultsFolder = join(import.meta.dirname, "../../server/demo");
let folder: string;
let site: FakeSite;

beforeEach(async () => {
  folder = mkdtempSync(join(tmpdir(), "olva-practice-"));
  site = await createFakeSite();
});
// Some tests move the clock with vi.setSystemTime, so it is put back here; otherwise the next test
// would judge the age of its cached files by a foreign date.
afterEach(async () => {
  vi.useRealTimers();
  await site.close();
  rmSync(folder, { recursive: true });
});

/**
 * Files add up: a second call in the same test writes beside those of the first, and one of the
 * same name is overwritten. The name without ".json" is what the reader derives the keys from, so
 * "P1-A20" becomes the identity "A20@P1".
 */
const writePractice = (files: { [name: string]: unknown }) => {
  mkdirSync(join(folder, "config-pzs"), { recursive: true });
  for (const [name, content] of Object.entries(files))
    writeFileSync(join(folder, "config-pzs", `${name}.json`), JSON.stringify(content));
  return join(folder, "config-pzs");
};

/**
 * The hosts leave out bitbucket on purpose of one case below, where a source without an address
 * has to be reported. The timeout of 300 ms keeps tests short in which the site gives no answer,
 * and archives get eight times as long, 2.4 seconds.
 */
const load = (configFolder: string, labDefIdentity?: string) =>
  loadPzsData({
    folder: configFolder,
    defaultsFolder,
    tables: createInstance(join(folder, "tmp"), {
      sumar: `${site.url}/sumar.csv`,
      labdef: `${site.url}/labdef.csv`,
      labmap: `${site.url}/labmap.csv`,
    }),
    priceListFolder: join(folder, "tmp/cenniky"),
    hosts: { github: site.url, githubApi: `${site.url}/api`, gitlab: site.url, timeout: 300 },
    ...(labDefIdentity && { labDefIdentity }),
  });

describe("practices and identities", () => {
  it("a practice inherits from its higher unit, an identity from its practice", () => {
    const { entries, accountMap } = readPzsFiles(
      writePractice({
        "P00000000001-A00000020-old": { accounts: { admin: ["admin"] }, config: { vszp: { username: "u" } } },
        P00000000001: {
          accounts: { jana: ["lekar"] },
          config: { zp: { "24": {} }, vszp: { enable: 1 } },
          name: "Ambulancia",
        },
        P00000: { ico: 12345678, formerIcos: 12345687, name: "Nemocnica" },
        "P00000-A00000001": { code: "A1" },
        _ignored: { name: "x" },
      }),
      defaultsFolder,
    );
    // Keys come from the file names and not from the field "code": the file with code "A1" is
    // still "A00000001@P00000". The name with a leading underscore gives no entry, while "-old" is
    // dropped from the key of a file that has no plain one beside it.
    expect(Object.keys(entries)).toEqual([
      "P00000",
      "P00000000001",
      "A00000001@P00000",
      "A00000020@P00000000001",
    ]);
    // The number comes from P00000, whose code is the beginning of this one, while the name is the
    // practice's own.
    expect(entries["P00000000001"]).toMatchObject({
      code: "P00000000001",
      ico: 12345678,
      // As somebody wrote it by hand.
      formerIcos: ["12345687"],
      name: "Ambulancia",
    });
    expect(entries["A00000020@P00000000001"]).toMatchObject({
      code: "A00000020",
      pzs: "P00000000001",
      accounts: { jana: ["lekar"], admin: ["admin"] },
      config: { zp: { "24": {} }, vszp: { username: "u" } },
    });
    // The match above would also pass with a leftover "enable: 1". This exact comparison shows
    // that a section of the identity replaces the inherited one whole, while sections it lacks,
    // such as zp, come through.
    expect(entries["A00000020@P00000000001"]?.config?.["vszp"]).toEqual({ username: "u" });
    // The map goes from account to identity to roles. An account written in the practice's file is
    // listed under the identity that inherits it, not under the practice.
    expect(accountMap).toEqual({
      jana: { "A00000020@P00000000001": { roles: ["lekar"] } },
      admin: { "A00000020@P00000000001": { roles: ["admin"] } },
    });
  });

  it("copies that people keep beside their files change nothing", () => {
    const old = { accounts: { byvala: ["sestra"] }, config: { vszp: { username: "old" } } };
    const files = { P1: { name: "Lipa" }, "P1-A20": { config: { vszp: { username: "new" } } } };
    // This must be read before the copies are written, because they go into the same folder.
    const alone = readPzsFiles(writePractice(files), defaultsFolder);
    const copies = [
      "P1 - Copy",
      "Copy of P1",
      "P1-old",
      "P1-2026",
      "P1-zaloha2",
      "P1-v2",
      "P1-A20-old",
      "P1-A20 (copy)",
      "P1-A20 - kópia",
    ];
    const practice = writePractice(Object.fromEntries(copies.map((name) => [name, old])));
    expect(readPzsFiles(practice, defaultsFolder)).toEqual(alone);
    // Equality alone would also hold if both readings were wrong in the same way, so the value
    // itself is checked too.
    expect(alone.entries["A20@P1"]?.config?.["vszp"]).toEqual({ username: "new" });
  });

  it("a doctor's changes of a price list go with the list of the practice", () => {
    const own = { 24: { params: "a=1" }, 25: { params: "a=2" }, 27: { src: "own" } };
    const practice = writePractice({
      P1: { config: { cenniky: { 24: { src: "shared" } } } },
      "P1-A00000020": { config: { cennikyVlastne: own } },
    });
    // Unlike other sections, these are joined payer by payer. 24 takes its src from the practice
    // and its params from the doctor, 27 is the doctor's own, and 25 drops out because neither
    // side gives it a src.
    const { cenniky } = readPzsFiles(practice, defaultsFolder).entries["A00000020@P1"]!.config!;
    expect(cenniky).toEqual({ 24: { src: "shared", params: "a=1" }, 27: { src: "own" } });
  });

  it("no folder is an empty practice; an identity without its practice and a broken file end the start", () => {
    expect(readPzsFiles(join(folder, "none"), defaultsFolder)).toEqual({ entries: {}, accountMap: {} });
    const orphan = writePractice({ "P1-A00000020": {} });
    expect(() => readPzsFiles(orphan, defaultsFolder)).toThrow(
      "Missing configuration file for PZS. Required for configuration A00000020@P1,",
    );
    // With P1.json present the practice is no longer missing, so the error now comes from its
    // broken content, and it has to name the file.
    writeFileSync(join(orphan, "P1.json"), "{ name: ");
    expect(() => readPzsFiles(orphan, defaultsFolder)).toThrow("P1.json");
  });

  it("passwords stay in the configuration, which walks without its operations", async () => {
    site.files["/sumar.csv"] = sumarSheet;
    const { config } = await load(
      writePractice({
        P1: { admins: ["x"], name: "A", config: { a: 1 } },
        "P1-A00000020": {
          specialization: "020",
          config: { vszp: { username: "u", password: "p" }, synlab: { passkey: "k" }, list: [1] },
        },
      }),
    );
    // The object also carries functions such as getSafeIdentity and getPriceBuilders. They must
    // stay out of its keys, or code that walks the identities would take them for entries.
    expect(Object.keys(config)).toEqual(["P1", "A00000020@P1"]);
    const safe = config.getSafeIdentity("A00000020@P1");
    expect(safe.pzs).toEqual(expect.objectContaining({ code: "P1", name: "A" }));
    expect(safe.pzs).not.toHaveProperty("config");
    expect(safe).not.toHaveProperty("accounts");
    expect(safe.config).toMatchObject({
      vszp: { username: "u" },
      synlab: { passkey: "k" },
      list: [1],
      cfgLabDef: false,
    });
    // Searching the whole text finds the key at any depth. The full configuration must still hold
    // the password two lines below, so the safe form has to be built without changing the
    // original.
    expect(JSON.stringify(safe)).not.toContain("password");
    expect(safe.config.cfgSumar.explicit.map((group) => group.code)).toEqual(["B", "A"]);
    expect(config["A00000020@P1"]?.config?.["vszp"]).toEqual({ username: "u", password: "p" });
    // "toString" is found on every plain object through its prototype. It must be treated like an
    // unknown identity and not give back the inherited function.
    expect(config.getSafeIdentity("toString")).toEqual({
      pzs: {},
      config: { cfgLabDef: false, cfgSumar: expect.anything() },
    });
  });
});

/**
 * The second column packs order, code and title of a group. The rows hold the edge cases: a1
 * occurs twice and stays in A where it came first, group A has two titles of which the first
 * counts, and the last row has no code and is left out. Order 9 comes before 10, which a
 * comparison as text would turn round.
 */
const sumarSheet = [
  "Olva ID,Poradie:Skratka:Názov skupiny,Poradie v skupine,Podmienka špecializacie,Iné",
  'a1,"10:A:Prvá",2,,x',
  "a2,10:A:Iná,1,!001, 002,",
  "b1,9:B:Druhá,,020,",
  "a1,9:B:Druhá,,,",
  ",9:B:Druhá,,,",
].join("\n");

describe("remote tables", () => {
  it("orders groups by number, keeps the first row of a code, and is asked once a day", async () => {
    // The quotes keep the comma inside one cell, so the condition names two codes. The one "!" in
    // front applies to both.
    site.files["/sumar.csv"] = sumarSheet.replace("!001, 002", '"!001, 002"');
    const tables = createInstance(folder);
    const url = `${site.url}/sumar.csv`;
    const { data } = await tables.loadCfgSumar(url);
    expect(data).toEqual([
      { code: "B", title: "Druhá", chips: [{ code: "b1", spec: ["020"] }] },
      {
        code: "A",
        title: "Prvá",
        chips: [{ code: "a2", spec: ["001", "002"], exclude: true }, { code: "a1" }],
      },
    ]);
    // The day may have ended meanwhile.
    vi.setSystemTime(statSync(tables.getCacheFileName("sumar")).ctime);
    // "csv: false" says that the data came from the saved copy, and the single logged request
    // confirms it.
    expect(await tables.loadCfgSumar(url)).toEqual({ csv: false, data });
    expect(site.requests).toHaveLength(1);
  });

  it("an older copy serves without a network; a sheet without its columns fails", async () => {
    const tables = createInstance(folder);
    const url = `${site.url}/labmap.csv`;
    await expect(tables.loadCfgLabMap(url)).rejects.toThrow("404");
    // Brackets and spaces are stripped from both columns: "[12]" gives "12" and " 13 " gives "13".
    // Rows with an empty side, "[]" and "14,", are skipped.
    site.files["/labmap.csv"] = "Lab_ID,Zjednocujúci kód\n[12],GLU\n[],X\n 13 , CRP \n14,";
    expect(await tables.loadCfgLabMap(url)).toEqual({ csv: true, data: { "12": "GLU", "13": "CRP" } });
    await expect(tables.loadCfgLabDef(url)).rejects.toThrow("Poradie");
    site.files["/labmap.csv"] = null;
    const hasty = createInstance(folder, {}, 200);
    // The copy is from the same day, so the second argument is needed to make it ask at all. A
    // forced request reports its failure instead of falling back on the copy.
    await expect(hasty.loadCfgLabMap(url, true)).rejects.toThrow("timeout");
    vi.setSystemTime(addDays(statSync(hasty.getCacheFileName("labmap")).ctime, 1));
    expect(await hasty.loadCfgLabMap(url)).toEqual({ csv: false, data: { "12": "GLU", "13": "CRP" } });
    // The five are the 404, the first good sheet, the one without its columns, the forced request
    // and the one a day later, which failed and let the old copy serve.
    expect(site.requests).toHaveLength(5);
  });
});

it("a chip stays for whom its condition names, or does not exclude", () => {
  const groups = [
    {
      code: "A",
      title: "",
      chips: [{ code: "a1" }, { code: "a2", spec: ["020"] }, { code: "a3", spec: ["020"], exclude: true }],
    },
    { code: "B", title: "", chips: [{ code: "b1", spec: ["009"] }] },
  ];
  // Packs the result into short strings, one per remaining group. A group that loses all its chips
  // disappears: for "020" only "a1,a2" is left, and b1 shows up among the excluded keys.
  const seen = (specialization?: string) => {
    const { explicit, excludedKeys } = chewSummaryConfig(groups, specialization);
    return [explicit.map((group) => group.chips.map((chip) => chip.code).join()), excludedKeys.join()];
  };
  expect(seen("020")).toEqual([["a1,a2"], "a3,b1"]);
  expect(seen("009")).toEqual([["a1,a3", "b1"], "a2"]);
  // Without a specialization a condition that names codes is not met, so a2 and b1 go, while one
  // that excludes codes does not apply, so a3 stays.
  expect(seen(undefined)).toEqual([["a1,a3"], "a2,b1"]);
});

describe("price lists", () => {
  it.each([
    [
      "owner/lists#test/24/020/",
      { site: "github", repo: "owner/lists", branchOrTag: "test", dir: "24/020/" },
    ],
    ["owner/lists#/24", { site: "github", repo: "owner/lists", branchOrTag: "master", dir: "24" }],
    ["GitLab:o/l#v1", { site: "gitlab", repo: "o/l", branchOrTag: "v1", dir: "" }],
  ])("reads the source %s", (text, expected) => {
    // The folder is split at "/" and joined again, so a final slash survives as in "24/020/". A
    // "#" followed directly by "/" means the branch master, and the site's keyword is read in any
    // case.
    expect(Source.parseSrc(text)).toEqual(expected);
  });

  // One source for each part that is checked: the repository, the branch and the folder.
  it.each([["../x/y#a"], ["o/l#../a"], ["o/l#a/../../b"]])("refuses the source %s", (text) => {
    expect(() => Source.parseSrc(text)).toThrow("..");
  });

  it("reads parameters with a decimal comma", () => {
    // Pieces without "=" or without a value are skipped, but an unreadable value is kept as NaN.
    // Spaces around a name belong to the name, as " e " shows.
    expect(parsePriceParams("a=1;b=2,5;x;c=;d=x; e = 1")).toEqual({ a: 1, b: 2.5, d: Number.NaN, " e ": 1 });
  });

  it("two payers share one download with parameters of their own, and a new commit replaces the copy", async () => {
    // Changes the commit and its archive together, since the commit decides whether a copy is out
    // of date. The top folder's name is arbitrary because unpacking drops it.
    const commit = (sha: string, price: number) => {
      site.files["/api/repos/o/lists/commits/main"] = JSON.stringify({ sha });
      site.files["/o/lists/archive/main.tar.gz"] = site.archive("lists-0123abc", {
        "24/cennik.json": JSON.stringify({ price }),
        "24/deep/other.json": "{}",
        "25/readme.txt": "",
      });
    };
    commit("one", 1);
    const { config } = await load(
      writePractice({
        P1: {},
        "P1-A00000020": {
          config: {
            cenniky: {
              "24": { src: "o/lists#main/24/", params: "k=1,5" },
              "25": { src: "o/lists#main/24/" },
              "27": { nosync: true },
            },
          },
        },
      }),
    );
    const first = await config.getPriceBuilders("A00000020@P1");
    expect(first._hasError).toBe(false);
    expect(first["24"]).toMatchObject({ data: { price: 1, params: { k: { value: 1.5 } } } });
    expect(first["25"]).toMatchObject({ data: { price: 1 } });
    expect(first["25"]?.data).not.toHaveProperty("params");
    expect(first).not.toHaveProperty("27");
    // Both payers name the same source text, which the downloader keeps as one source, so the
    // archive is fetched once.
    expect(site.requests.filter((path) => path.endsWith(".tar.gz"))).toHaveLength(1);

    // A damaged archive leaves the old list, and is not kept itself.
    commit("two", 2);
    const archive = site.files["/o/lists/archive/main.tar.gz"] as Buffer;
    site.files["/o/lists/archive/main.tar.gz"] = archive.subarray(0, 60);
    expect((await config.getPriceBuilders("A00000020@P1"))["24"]).toMatchObject({ data: { price: 1 } });
    site.files["/o/lists/archive/main.tar.gz"] = archive;
    // The commit is the same as in the failed attempt. This works only because the damaged archive
    // was deleted; if it were still there, it would be taken again instead of being fetched.
    expect((await config.getPriceBuilders("A00000020@P1"))["24"]).toMatchObject({ data: { price: 2 } });

    // Without the service the copy of the last time serves.
    site.files["/api/repos/o/lists/commits/main"] = null;
    // With no commit to compare, needsDownload gives null, which counts as no, and the copy is
    // left alone.
    expect((await config.getPriceBuilders("A00000020@P1"))["24"]).toMatchObject({ data: { price: 2 } });
  });

  it("notes what is missing, and what a service that breaks off leaves", async () => {
    const source = (repo: string) => ({ src: `o/${repo}#main/` });
    for (const repo of ["empty", "cut"]) site.files[`/api/repos/o/${repo}/commits/main`] = '{"sha":"1"}';
    site.files["/o/empty/archive/main.tar.gz"] = site.archive("empty-main", { "sub/a.json": "{}" });
    site.files["/o/cut/archive/main.tar.gz"] = site
      .archive("cut-main", { "a.json": JSON.stringify("x".repeat(5000)) })
      .subarray(0, 60);
    const { config } = await load(
      writePractice({
        P1: {},
        "P1-A1": {
          config: {
            cenniky: {
              "24": source("empty"),
              "25": source("cut"),
              "27": source("none"),
              "28": { src: "bitbucket:o/none#main/" },
              soc: { src: "../x#a" },
            },
          },
        },
      }),
    );
    const builders = await config.getPriceBuilders("A1@P1");
    expect(builders._hasError).toBe(true);
    // Payer 24 was downloaded, but its only JSON file lies in a subfolder and does not count as a
    // price list, hence the message without a failed download. Sorting makes the check independent
    // of the order in which payers finish.
    expect(builders._info.map(({ zp, msg }) => [zp, msg instanceof Error ? "error" : msg]).sort()).toEqual([
      ["24", "chýbajúci cenník"],
      ["25", "chýbajúci cenník, nepodarilo sa ho stiahnuť"],
      ["27", "chýbajúci cenník, nepodarilo sa ho stiahnuť"],
      ["28", "chýbajúci cenník, nastavenie gitHosts nemá adresu služby bitbucket"],
      ["soc", "error"],
    ]);
  });

  it("nothing of an archive leaves its folder", async () => {
    site.files["/api/repos/o/evil/commits/main"] = '{"sha":"1"}';
    // The first name begins with "24" and so passes the comparison with the wanted folder, which
    // leaves "../../evil.json" as its path. The ordinary file next to it must still arrive.
    site.files["/o/evil/archive/main.tar.gz"] = site.archive("evil-main", {
      "24../../evil.json": "{}",
      "24/a.json": "{}",
    });
    const downloader = new Downloader(join(folder, "lists"), {
      github: site.url,
      githubApi: `${site.url}/api`,
    });
    downloader.addSource("o/evil#main/24");
    const [synced] = await downloader.syncAll();
    expect(readFileSync(join(synced?.target ?? "", "a.json"), "utf8")).toBe("{}");
    expect(() => readFileSync(join(folder, "lists/evil.json"))).toThrow();
  });
});

describe("configuration helper", () => {
  const helperOver = (files: { [name: string]: unknown }) => {
    const { entries } = readPzsFiles(writePractice(files), defaultsFolder);
    return createConfigHelper({ get: () => entries } as unknown as ServerApp);
  };

  it("tells which kinds of doctors the practice has", () => {
    const specialists = { P1: {}, "P1-A00000001": { care: "5" }, "P1-A00000032": { care: 9 } };
    const helper = helperOver(specialists);
    expect([helper.hasStandardLekar(), helper.faNeedsSpad(), helper.hasSpecialistaLekar()]).toEqual([
      false,
      true,
      true,
    ]);
    const mixed = helperOver({ ...specialists, "P1-A00000020": { specialization: "A" } });
    expect([mixed.hasStandardLekar(), mixed.faNeedsSpad()]).toEqual([true, false]);
    expect(mixed.jeLekarKapitujuci("A00000020@P1")).toBe(false);
    // There is no such entry, so the answer rests on the key alone. Where an entry exists, its
    // specialization or its code takes precedence, as the cases around this one show.
    expect(mixed.jeLekarKapitujuci("B00000020@P1")).toBe(true);
    const key = "A00000010@P1";
    const corrected = helperOver({ P1: {}, "P1-A00000010": { code: "A00000020" } });
    expect([corrected.jeLekarKapitujuci(key), corrected.jeLekarSecialista(key)]).toEqual([true, false]);
  });

  it("names doctors and the sides of an invoice", () => {
    const helper = helperOver({
      P00000000001: {
        ico: 123,
        reg_name: "MUDr. Vzor s. r. o.",
        tel: "1",
        config: { zp: { "25": { name: "VšZP", dic: null } } },
      },
      "P00000000001-A00000020": { name: "MUDr. Ján Vzor, PhD." },
      "P00000000001-A00000001": { name: "Vzor,Ján" },
    });
    // Titles before and after the name are dropped and the last word remains. The brackets hold
    // the last three characters of the doctor's code and of the practice's.
    expect(helper.getLekarNameFromCode("A00000020@P00000000001", true)).toBe("Vzor [020@001]");
    expect(helper.getLekarNameFromCode("A00000001@P00000000001", true)).toBe("Ján [001@001]");
    expect(helper.getLekarNameFromCode("X@P", true)).toBeUndefined();
    expect(helper.getDodavatel("123")).toEqual({
      name: "MUDr. Vzor s. r. o.",
      ico: 123,
      dic: "",
      icdph: "",
      tel: "1",
    });
    expect(helper.getOdberatelZP("123", "25")).toEqual({ name: "VšZP", dic: "" });
    // A known practice without data for the payer gives an empty object, an unknown one gives
    // undefined, so callers can tell the two apart.
    expect(helper.getOdberatelZP("123", "24")).toEqual({});
    expect(helper.getOdberatelZP("9", "24")).toBeUndefined();
  });

  it("keeps price lists that loaded whole, and says which are missing", async () => {
    site.files["/api/repos/o/l/commits/main"] = '{"sha":"1"}';
    const { config } = await load(
      writePractice({ P1: {}, "P1-A1": { config: { cenniky: { "25": { src: "o/l#main/" } } } } }),
    );
    const helper = createConfigHelper({ get: () => config } as unknown as ServerApp);
    await expect(helper.warmupPriceBuilders()).rejects.toMatchObject({
      status: 422,
      message: /^lekár: A1@P1\. .*, ZP: 25$/,
    });
    // The failed attempt must not have been remembered: once the archive exists, the same helper
    // loads it. After that not even the commit is asked for again.
    site.files["/o/l/archive/main.tar.gz"] = site.archive("l-main", { "a.json": "{}" });
    await helper.warmupPriceBuilders();
    const asked = site.requests.length;
    await helper.warmupPriceBuilders("A1@P1");
    expect(site.requests).toHaveLength(asked);

    // Who changes a list in the settings is paid by it at once.
    const cenniky = { "25": { src: "o/l#main/", params: "cenaBodu=0,05" } };
    // Replaces the configuration in place, behind the back of the helper that already holds a
    // loaded list. The new params must still show, so a kept list may not outlive the settings it
    // was made from.
    Object.assign(config["A1@P1"]!, { config: { cenniky } });
    const changed = await helper.getPriceBuilders("A1@P1");
    expect(changed?.["25"]?.data.params).toEqual({ cenaBodu: { value: 0.05 } });
  });
});
