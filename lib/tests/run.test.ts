/*
 * Calls the procedures by request on an app that is started once, and compares the report as well
 * as what is stored afterwards. The setup fills in a patient, code lists and the settings for
 * owners; records are emptied before each test and added around one fixed day. The table of cases
 * runs a procedure dry and then writing. The later tests look at a run as a whole: which records
 * it takes, saves that overtake it, refused writes and roles.
 */
import { mkdir, writeFile } from "node:fs/promises";
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import type { DekurzJSON, Hr } from "../../shared/types/record.ts";
import { content, section } from "../../test/builders.ts";
import { type ClinicalApp, doctor, startClinicalApp } from "../../test/clinical-app.ts";
import { openDatabase } from "../db/client.ts";
import { Sources } from "../sources/index.ts";
import type { TestReport } from "./types.ts";

let rest: ClinicalApp;
/**
 * On this day summer time begins in central Europe, so the local day has 23 hours, from 23:00 UTC
 * of the 28th to 22:00 UTC of the 29th.
 */
const day = { examinedFrom: "2026-03-29", examinedUntil: "2026-03-29" };
const stamp = /^\d\d\.\d\d\.\d{4} \d\d:\d\d:\d\d$/;

/**
 * The id holds list and code: "liek/84090" gives "liek" and "84090". The list also goes into atc,
 * where the case of patchFixPL finds it again as idAtc.
 */
const item = (id: string, displayName: string, props: object) => {
  const [list, code] = id.split("/");
  return { _id: id, displayName, displayCode1: code, payloadSlim: { ids: { id: code, atc: list }, props } };
};

beforeAll(async () => {
  rest = await startClinicalApp({ withAccounts: true });
  rest.app.set("qzSources", new Sources(rest.app));
  rest.headers["identity"] = doctor;
  setRoles("admin", "admin", "lekar");
  await rest.loginAs("admin");
  // The signs in the name must come out escaped in the rows, and 24 is what patchBillTo0 has to
  // fetch.
  await rest.models.patient.create({ id: "p1", code: "7602161237", lastName: "Novák <&>", billTo: "24" });
  // SIRUP has an spUhr that may not be claimed, and 22222 is not in the list, so both refusals of
  // patchFixPL occur.
  for (const one of [
    item("liek/84090", "VAKCÍNA", { spUhr: "A" }),
    item("liek/11111", "SIRUP", { spUhr: "I" }),
    item("diagnoza/I10", "Hypertenzia", {}),
    item("vykon/60", "Konzultácia", { p24body: 210, p24cena: 7.5, p25_body: 1, p25_cena: 2 }),
  ]) {
    await openDatabase(`codesystem-${one._id.split("/")[0]}`).put(one);
  }
  // The window is in local time and encloses 08:00, which is the default record's 06:00 UTC.
  const settings = {
    windows: [{ from: "2026-03-29T07:59", until: "2026-03-29T08:01", owner: "MUDr. Eva", ownerId: "E1@P2" }],
    providers: [{ from: "@P22222333444", to: "@P1" }],
  };
  await mkdir(rest.app.olvaPath("config-pzs"), { recursive: true });
  await writeFile(rest.app.olvaPath("config-pzs", "_reallocate-owners.json"), JSON.stringify(settings));
}, 60_000);
afterAll(() => rest.close());
// Records of an earlier test lie on the same day and would be found by the next run.
beforeEach(() => rest.models.hr.destroyAll());

/**
 * Sets the roles of one user under the identity that the requests carry; other users keep theirs.
 */
const setRoles = (username: string, ...roles: string[]) =>
  Object.assign(rest.app.get("pzsAccount"), { [username]: { [doctor]: { roles } } });
/**
 * Writing is off unless the query says otherwise, since query is spread last.
 */
const run = async (procedure: string, query: object = {}): Promise<{ status: number; body: TestReport }> =>
  rest.get(`/hrs/test?${new URLSearchParams({ ...day, procedure, allowWrite: "0", ...query })}`);
/**
 * record comes last, so a key given as undefined takes the default away, as the case without a
 * code needs.
 */
const add = (record: Partial<Hr>) =>
  rest.models.hr.create(
    {
      patientId: "p1",
      code: "7602161237",
      time: "2026-03-29T06:00:00.000Z",
      type: "examination",
      state: 1,
      billTo: "25",
      ownerId: doctor,
      ...record,
    },
    { bulkRun: true },
  );
const withMeta = (...sections: Parameters<typeof content>) =>
  ({ _: {}, ...content(...sections) }) as DekurzJSON;
const drug = (value: string, props = {}, fields = {}) => section("pl", { id: [value, props], ...fields });

describe("the procedure", () => {
  /** Rows with JSON are compared by what they contain. */
  const having = (...texts: string[]) => expect.stringMatching(texts.join("[^]*"));
  const stored = (code: string, field: string, value: object) => ({
    data: { [code]: [{ value: { [field]: value } }] },
  });

  // A case names the procedure, the record's differences from the default, the rows expected, with
  // "id" for the record's id, and what is stored afterwards; null means that the record is gone.
  it.each<[name: string, record: Partial<Hr>, rows: unknown[][], after: object | null]>([
    ["patchRemoveEmptyDekurz", { data: withMeta() }, [["empty dekurz.UZATVORENY!", "id"]], null],
    [
      "patchRemoveEmptyDekurz",
      { data: withMeta(), summary: "telefonát: Warfarin vysadiť" },
      [],
      { summary: "telefonát: Warfarin vysadiť" },
    ],
    [
      "patchRemoveEmptyDekurz",
      { data: {}, bak_data: content(section("t")) } as Partial<Hr>,
      [],
      { data: {} },
    ],
    // As the server writes it: one kind of section and nothing else.
    ["patchRemoveEmptyDekurz", { data: content(section("kp")) }, [], { data: { kp: [{ id: "s0" }] } }],
    [
      "patchFixReallocateOwner",
      {},
      [["2026-03-29T06:00:00.000Z", "08:00", "p1", "id", "E1@P2"]],
      { owner: "MUDr. Eva", ownerId: "E1@P2", ownerIdBak: doctor },
    ],
    [
      "patchFixReallocateOwnerNO",
      {},
      [["2026-03-29T06:00:00.000Z", "", "p1", "id", `${doctor} -&gt; A11111020@P1`]],
      { ownerId: "A11111020@P1" },
    ],
    [
      "patchFixSearchFields",
      { data: content(section("vd", { id: "[I10] tlak" }), section("r", { id: "[9] ?" }), drug("bez kódu")) },
      [
        ["id", having("code:7602161237\n {2}u:,zp:25"), "vd", having("I10", "s0"), having("Hypertenzia")],
        ["id", expect.anything(), "r", having("9"), "chyba: nemam data"],
      ],
      stored("vd", "id", { value: "[I10] Hypertenzia", props: { id: "I10", idClassid: "diagnoza" } }),
    ],
    [
      "patchFixVykon",
      { billTo: "24", data: content(section("vv", { id: ["[60] Konzultácia", { id: "60" }] })) },
      [["id", "60:  x ", "60: 210 x 7.5"]],
      stored("vv", "id", { props: { id: "60", propP24body: 210, propP24cena: 7.5 } }),
    ],
    [
      "patchFixPL",
      { data: content(drug("[15463] STARÁ"), drug("[11111] SIRUP"), drug("[22222] NEZNÁMA")) },
      [
        ["update", "id", "[15463] STARÁ", "#convert [84090] VAKCÍNA"],
        ["#error:spUhr@liekConvertedCode", "id", "[11111] SIRUP", "#refresh SIRUP"],
        ["#missing@liekConvertedCode", "id", "[22222] NEZNÁMA", "#refresh"],
      ],
      {
        data: {
          pl: [
            {
              value: {
                id: { value: "[84090] VAKCÍNA", props: { id: "84090", idAtc: "liek", propSpUhr: "A" } },
              },
            },
            {},
            {},
          ],
        },
      },
    ],
    [
      "patchFixDate",
      {
        data: content(
          section("p", {
            date: ["", { propValue: "Sun Mar 29 2026 03:30:00 GMT+0200 (CEST)" }],
            text: ["", { propValue: "Paralen 500" }],
            done: ["", { propValue: "Thu raz" }],
          }),
        ),
      },
      [
        ["p/0/value/date/props/propValue", "id"],
        ["neplatny datum", "id"],
      ],
      stored("p", "date", { props: { propValue: "2026-03-29T01:30:00.000Z" } }),
    ],
    ["patchBillTo0", { billTo: 0 }, [["billTo:0 -> 24", "id"]], { billTo: "24" }],
    ["patchBillTo0", { billTo: "0", patientId: "gone" }, [["missing patient!", "id"]], { billTo: "0" }],
    [
      "patchRestoreBakData",
      { data: {}, summary: "<b>", bak_data: content(section("t")) },
      [["restorable", "7602161237/id", "&lt;b&gt;", "", "1", expect.stringMatching(stamp), "t"]],
      { data: { t: [{ id: "s0" }] } },
    ],
    ["patchRestoreBakData", { data: {} }, [["non", ...Array(6).fill(expect.anything())]], { data: {} }],
    [
      "patchHrCode1",
      { code: undefined, data: withMeta(section("t")) },
      [
        [
          'code: "" -> "7602161237"',
          "<br/>id",
          `/25<br/>${doctor}`,
          "1",
          expect.stringMatching(stamp),
          "",
          "_,t",
        ],
      ],
      { code: "7602161237" },
    ],
    [
      "patchHrCode1",
      { code: "OLD", data: {} },
      [['<span class="error">empty&closed</span>', ...Array(6).fill(expect.anything())]],
      { code: "7602161237" },
    ],
    [
      "patchPlPayoffNull",
      { data: withMeta(drug("x", {}, { payoff: ["0", { propValue: 0 }] }), drug("y", {}, { payoff: "2" })) },
      [["", "7602161237<br/>id", having("&quot;0&quot;"), having("&quot;payoff&quot;", "&quot;&quot;")]],
      {
        data: {
          pl: [{ value: { payoff: { value: "", props: {} } } }, { value: { payoff: { value: "2" } } }],
        },
      },
    ],
    ["patchPlPayoffNull", { data: withMeta(drug("x", {}, { payoff: "10" })) }, [], {}],
    [
      "patchHrPropProp",
      { data: withMeta(section("ab", { a: ["1", { propPropValue: 1, propOther: 2 }] }), section("zfp")) },
      [["", "7602161237<br/>id", having("propPropValue"), having("propValue")]],
      stored("ab", "a", { value: "1", props: { propValue: 1, propOther: 2 } }),
    ],
    [
      "patchBLVUnsetPriority",
      { data: content(section("b-lv", {}, { priority: 20 }), section("b-lv", {}, { priority: 5 })) },
      [["Novák &lt;&amp;&gt;", "7602161237", "29.03.2026 08:00:00", "=> B-LV prečítané"]],
      { data: { "b-lv": [{ props: { priority: null } }, { props: { priority: 5 } }] } },
    ],
    ["testX", {}, [["some output, cell a1"]], {}],
  ])("%s %#", async (name, record, rows, after) => {
    const before = await add(record);
    // The id is known once the record is added. A cell that is just "id", or ends in it after a
    // slash or a line break tag, gets it, and what stands before is kept: "7602161237/id" keeps
    // the code.
    const shown = rows.map((row) =>
      row.map((cell) =>
        typeof cell === "string" ? cell.replace(/^(.*<br\/>|.*\/)?id$/, `$1${before.id}`) : cell,
      ),
    );
    // The dry run comes first and must change nothing, so the writing run examines the same record
    // and has to report the same rows.
    const dry = await run(name);
    expect(dry).toMatchObject({ status: 200, body: { title: name, rows: shown } });
    expect(dry.body.headers).toHaveLength(rows[0]?.length ?? dry.body.headers.length);
    expect(await rest.models.hr.findById(before.id)).toEqual(before);

    expect((await run(name, { allowWrite: "1" })).body.rows).toEqual(shown);
    const stored = await rest.models.hr.findById(before.id);
    if (after === null) expect(stored).toBeUndefined();
    else expect(stored).toMatchObject({ ...after, loopbackModel: "hr", patientId: before.patientId });
    // Looks at the raw document, not through the model. A removed record is replaced by an empty
    // object and passes.
    for (const added of ["id", "_patient", "_ownerName"]) {
      expect(
        await openDatabase("ambdata")
          .get(before.id)
          .catch(() => ({})),
      ).not.toHaveProperty(added);
    }
  });

  // Codes repeat across records: "2" is in h0 and h1 but counts once, and the empty one in h2
  // counts as #missing, which makes three.
  it("stat-hr counts what all records hold, each time anew", async () => {
    const codes = [["1", "2"], ["2"], [""]];
    for (const [index, list] of codes.entries()) {
      const data = content(...list.map((id) => drug("x", { id })));
      await add({ id: `h${index}`, time: `2026-03-29T0${index}:00:00Z`, data });
    }
    const rows = [
      ["pl", "1, 2, #missing [3]"],
      ["----", "----"],
      ["h0", "pl={1, 2} [2]"],
      ["h1", "pl={2} [1]"],
      ["h2", "pl={#missing} [1]"],
    ];
    expect((await run("stat-hr")).body.rows).toEqual(rows);
    expect((await run("stat-hr")).body).toMatchObject({ rows, memo: { pl: { count: 3 } } });
  });
});

describe("a run", () => {
  const unread = () => content(section("b-lv", {}, { priority: 20 }));

  it("takes the whole local days, of one insurer or patient", async () => {
    // 23:59:59.9 local time, in the last second of the day.
    await add({ id: "late", time: "2026-03-29T21:59:59.900Z", patientId: "p2" });
    // Midnight local time, still in winter time, is the first moment. The insurer is a number
    // here, and the query for "24" must find it.
    await add({ id: "early", time: "2026-03-28T23:00:00.000Z", billTo: 24 });
    // Midnight again, by now in summer time, belongs to the next day and is not counted.
    await add({ id: "next", time: "2026-03-29T22:00:00.000Z" });
    // testX gives one row per record, so the rows count the records examined.
    const count = async (query = {}) => (await run("testX", query)).body.rows.length;
    expect([await count(), await count({ billTo: "24" }), await count({ patientId: "p2" })]).toEqual([
      2, 1, 1,
    ]);
  });

  // The record is saved between the moment it is examined and the moment its change is written.
  // The run must notice this and examine the saved one instead of overwriting it.
  it("examines a record anew that was saved meanwhile, and keeps what was written there", async () => {
    await add({ id: "h1", data: unread() });
    await add({ id: "h2", data: {} });
    const source = rest.app.get("qzSources").getSourceCtlBySourceId("pacient");
    // Taken before the spy is set, to pass the run's own documents on to the real method.
    const bulkUpdate = source.bulkUpdate.bind(source);
    const typed = { ...unread(), ...content(section("t", { text: "bolesti hlavy" })) };
    // Just the first write is overtaken; the one after the new examination goes through.
    const overtake = (id: string) =>
      vi.spyOn(source, "bulkUpdate").mockImplementationOnce(async (docs) => {
        await rest.models.hr.updateAttributes(id, { data: typed });
        return bulkUpdate(docs);
      });
    overtake("h1");
    expect((await run("patchBLVUnsetPriority", { allowWrite: "1" })).body.rows).toHaveLength(1);
    const read = { "b-lv": [{ props: { priority: null } }] };
    // Both changes survive: the priority is cleared, and the text typed meanwhile is there.
    expect((await rest.models.hr.getById("h1")).data).toMatchObject({ ...read, t: typed.t });

    // h2 was empty when first examined, so its removal was queued; with the new content it is
    // neither removed nor reported.
    overtake("h2");
    expect((await run("patchRemoveEmptyDekurz", { allowWrite: "1" })).body.rows).toEqual([]);
    expect((await rest.models.hr.getById("h2")).data).toEqual(typed);
  });

  it("leaves the patients' information as the records are then", async () => {
    await add({ data: unread() });
    await rest.models.patientInfo.buildByPatientCode("7602161237", doctor);
    const lastLab = async () => (await rest.models.patientInfo.getMergedInfo(doctor, "7602161237")).lastLab;
    // Without this check, an undefined at the end could also mean that nothing was ever there.
    expect(await lastLab()).toBe("2026-03-29T06:00:00.000Z");
    // The information was built before and isn't rebuilt by the test, so the run itself must bring
    // it up to date.
    await run("patchBLVUnsetPriority", { allowWrite: "1" });
    expect(await lastLab()).toBeUndefined();
  });

  it("fails when a document is refused", async () => {
    await add({ data: unread() });
    const source = rest.app.get("qzSources").getSourceCtlBySourceId("pacient");
    // One refused write must fail the whole request instead of ending in a report of success.
    vi.spyOn(source, "bulkUpdate").mockRejectedValueOnce(new Error("disk full"));
    expect((await run("patchBLVUnsetPriority", { allowWrite: "1" })).status).toBe(500);
  });

  it("is for admins in their identity, some procedures for the user admin or other roles", async () => {
    // hlavna lacks the role that majitel has besides admin, while majitel has the same roles as
    // the user admin. A difference between those two comes from the user name alone, as with
    // stat-hr.
    setRoles("hlavna", "admin");
    setRoles("majitel", "admin", "lekar");
    const allowed = async (username: string) => {
      // The login is shared, so the users must be tried one after another.
      await rest.loginAs(username);
      // "nič" is no procedure: whoever is an admin gets 200 with a message for it, not an error.
      const names = ["patchHrPropProp", "patchRestoreBakData", "patchBLVUnsetPriority", "stat-hr", "nič"];
      return Promise.all(names.map(async (name) => (await run(name)).status));
    };
    expect(await allowed("lekar")).toEqual([403, 403, 403, 403, 403]);
    expect(await allowed("hlavna")).toEqual([200, 200, 403, 403, 200]);
    expect(await allowed("majitel")).toEqual([200, 200, 200, 403, 200]);
    expect(await allowed("admin")).toEqual([200, 200, 200, 200, 200]);
    // Plain objects inherit a "constructor", so a simple lookup by name would find a function that
    // is no procedure.
    expect((await run("constructor")).body).toEqual(["unknown test procedure"]);
  });
});
