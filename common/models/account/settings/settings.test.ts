/*
 * Runs the settings through a started REST app: forms are posted as the page would send them, then
 * the stored account, the files on disk and the configuration held by the app are compared with
 * what is expected. The app and its folder serve the whole run, while the configuration files are
 * written and loaded anew before each test and "doktor" logs in again. A file that a test adds
 * beside them is not cleared by that setup.
 */
import { mkdir, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import JSON5 from "json5";
import { afterAll, beforeAll, beforeEach, describe, expect, it } from "vitest";
import { readPzsFiles } from "../../../../lib/practice/pzs-data.ts";
import type { PzsConfig } from "../../../../lib/practice/types.ts";
import {
  FieldAddress,
  FieldFiles,
  FieldHtml,
  FieldList,
  FieldN,
  FieldPassword,
  FieldSwitchLogical,
  FieldTime,
} from "../../../../lib/qzeditors/fields/index.ts";
import { startRestApp, type TestRestApp } from "../../../../test/rest-app.ts";
import { type SettingsDraft, settingsForm } from "../../../../test/settings-form.ts";

const company = "P22222";
const pzs = "P22222333444";
const otherPzs = "P77777333444";
/**
 * The key of an identity has the practice behind the @, its file has the practice first:
 * A11111020@P22222333444 is kept in P22222333444-A11111020.json.
 */
const doctor = `A11111020@${pzs}`;
const colleague = `B55555008@${pzs}`;

/**
 * The user "doktor" is an admin of the first practice, no admin of the second, and has just the
 * role "lekar" in the colleague's file; the tests of refused changes rest on that. The practice's
 * file is a string because it must hold a comment, unquoted names and single quotes, which
 * JSON.stringify would not write.
 */
const files = {
  [`${company}.json`]: { config: { udzs: { enable: 1, username: "spolocny", password: "tajne-udzs" } } },
  [`${pzs}.json`]: `{
    // written by hand
    name: 'Lipa', ico: 90001020, admins: ['doktor'], vlastne: 'ostáva',
    accounts: { doktor: ['lekar', 'admin'], sestra: ['sestra'] },
    config: {
      udzs: { enable: 1, username: 'spolocny', password: 'tajne-udzs' },
      ecasenka: { enable: 1, key: 'k1', secret: 's1' },
      cenniky: { '25': { src: 'zdroj25', params: { koef: 1.25 } } },
    },
  }`,
  [`${otherPzs}.json`]: { name: "Cudzia", admins: ["iny"] },
  [`${pzs}-A11111020.json`]: {
    name: "MUDr. Vzor",
    specialization: "020",
    config: {
      vszp: { enable: 1, username: "u", password: "p", extra: 1 },
      "lab-sync": { medirex: { host: "ftp.example", user: "lab", pass: "labpass" } },
    },
  },
  [`${pzs}-B55555008.json`]: { name: "MUDr. Kolega", accounts: { doktor: ["lekar"] } },
};

let rest: TestRestApp;
let folder: string;
let userId: string;

beforeAll(async () => {
  rest = await startRestApp({ models: [], withAccounts: true });
  folder = rest.app.olvaPath("config-pzs");
  await mkdir(folder);
});
afterAll(() => rest.close());
// Files come first, then both maps that the app keeps of them, so that memory and disk agree when
// a test begins. Logging in again brings "doktor" back after a test that went on as someone else.
beforeEach(async () => {
  for (const [name, content] of Object.entries(files)) {
    await writeFile(join(folder, name), typeof content === "string" ? content : JSON.stringify(content));
  }
  const { entries, accountMap } = readPzsFiles(folder, join(import.meta.dirname, "../../../../server/demo"));
  rest.app.set("pzsConfig", entries as PzsConfig);
  rest.app.set("pzsAccount", accountMap);
  ({ userId } = await rest.loginAs("doktor"));
});

const text = (name: string, value: string) => new FieldHtml(name).setDefault(value);
const password = (name: string, value = "") => new FieldPassword(name).setDefault(value);
/**
 * The label differs from the id, so a test would notice if the text shown were stored in place of
 * the id.
 */
const list = (name: string, id: string | number) =>
  new FieldList(name, "", "", [{ id, label: `popis ${id}` }]).setDefault(id);
const flag = (name: string, on: number) => new FieldSwitchLogical(name).setDefault(on);
const number = (name: string, value: number | null) => new FieldN(name).decimals(2).setDefault(value);

/**
 * For forms of the user who logged in during setup. It checks the answer itself, so a refused form
 * fails here and not at a later comparison.
 */
const save = async (sections: SettingsDraft[]) => {
  const { status, body } = await rest.post(`/accounts/${userId}/settings`, settingsForm(sections));
  expect(body).toBeUndefined();
  expect(status).toBe(204);
};
/**
 * Reads from disk at each call. JSON5 is needed because a file that no save has touched may still
 * be the handwritten one.
 */
const file = async (name: string) => JSON5.parse(await readFile(join(folder, `${name}.json`), "utf8"));

describe("the user's own settings", () => {
  it("are stored by their sections, and one field changes nothing else", async () => {
    await save([
      {
        code: "a_details",
        fields: [
          text("display", "Dr. A&amp;B"),
          text("emailSupport", "a@example.com"),
          password("_password"),
        ],
      },
      {
        code: "a_prefs",
        fields: [
          flag("hr_close_confirm", 0),
          list("patientMode", "split"),
          list("startPage", "stack"),
          number("searchGlobalLimit", 0),
          number("historyPreopenLatest", 0),
        ],
      },
      { code: "a_editor_prefs", fields: [flag("autoSearch", 1), list("fontSize", "")] },
      {
        code: "a_calendar_prefs",
        fields: [flag("weekends", 1), new FieldTime("minTime").setDefault("07:30"), list("slotDuration", 15)],
      },
      { code: "a_section_hotkeys", fields: [list("1", "r"), text("2", "nič")] },
    ]);
    // The number 0 becomes null for `searchGlobalLimit` but stays 0 for `historyPreopenLatest`.
    // Hotkey 2 was sent as plain text with no chosen id, which counts as an empty choice.
    // `startPage` was sent too and must not appear.
    const prefs = {
      hr_close_confirm: 0,
      patientMode: "split",
      searchGlobalLimit: null,
      historyPreopenLatest: 0,
      editor_prefs: { autoSearch: 1, fontSize: "" },
      calendar_prefs: { weekends: 1, minTime: "07:30", slotDuration: 15 },
      section_hotkeys: { 1: "r", 2: "" },
    };
    const stored = async () => rest.models.account.getById(userId);
    expect(await stored()).toMatchObject({ display: "Dr. A&B", emailSupport: "a@example.com", prefs });
    // The match above would let additional members pass; this one fails if `startPage` gets
    // stored.
    expect((await stored()).prefs).toEqual(prefs);

    // Three saves at once, each of which writes `prefs` whole. Unless they take turns, the last
    // one would put back the old values of the others. The emptied number must arrive as null,
    // since undefined would mean that it was not sent.
    await Promise.all([
      save([{ code: "a_calendar_prefs", fields: [flag("showCalendarOnStack", 0)] }]),
      save([{ code: "a_prefs", fields: [number("historyPreopenLatest", null)] }]),
      save([{ code: "a_editor_prefs", fields: [flag("autoSearch", 0)] }]),
    ]);
    expect((await stored()).prefs).toEqual({
      ...prefs,
      historyPreopenLatest: null,
      calendar_prefs: { ...prefs.calendar_prefs, showCalendarOnStack: 0 },
      editor_prefs: { autoSearch: 0, fontSize: "" },
    });
  });

  it("change the password as it was typed", async () => {
    // A user of his own, so the password of "doktor" stays as the other tests need it.
    const { userId: id } = await rest.loginAs("novy");
    const login = async (password: string) =>
      (await rest.post("/accounts/login", { username: "novy", password })).status;
    // `save` posts to the account of "doktor", so this form needs its own address. The `password`
    // called here is the field helper; the parameter of the same name hides it just inside
    // `login`.
    const send = (value: string) =>
      rest.post(
        `/accounts/${id}/settings`,
        settingsForm([{ code: "a_details", fields: [password("_password", value)] }]),
      );
    // Markup that leaves nothing but blanks counts as an empty field: the form is accepted and the
    // old password still works.
    expect((await send("&nbsp;<br>")).status).toBe(204);
    expect(await login("novy-heslo")).toBe(200);
    // The field sends HTML, so the entities must be decoded before the password is stored: `&amp;`
    // is one typed sign, not five.
    expect((await send("a&amp;b&nbsp;&lt;c")).status).toBe(204);
    expect(await login("a&b <c")).toBe(200);
    // The window that changed it stays logged in.
    expect((await rest.get(`/accounts/${id}/settings`)).status).toBe(200);
  });

  it("are nobody else's", async () => {
    await rest.loginAs("sestra");
    expect((await rest.get(`/accounts/${userId}/settings`)).status).toBe(403);
    expect((await rest.post(`/accounts/${userId}/settings`, {})).status).toBe(403);
  });
});

describe("practices", () => {
  it("are shown to their administrators without secrets", async () => {
    const { body } = await rest.get(`/accounts/${userId}/settings`);
    // An exact comparison, so a leaked `secret`, the `udzs` login, `admins` or `accounts` would
    // fail it. The other practice is missing because its `admins` do not name the user. The number
    // in `ico` stays a number, as it is in the file.
    expect(body).toEqual({ [pzs]: { name: "Lipa", ico: 90001020, config: { ecasenka: { key: "k1" } } } });
  });

  it("change in their file, and their identities follow", async () => {
    // This field brings street, city and zip as separate properties, whereas `reg_address` below
    // is text alone and gets split at its commas.
    const address = new FieldAddress("address").setDefault({
      props: { street: "Lipová 4", city: "Bystrica", zip: "04001" },
    });
    await save([
      { code: `g-${pzs}` },
      {
        code: pzs,
        fields: [
          text("name", "Lipa &amp; syn"),
          address,
          text("ico", "90001020"),
          text("reg_address", "Dlhá 1, Zvolen"),
        ],
      },
      { code: `${pzs}ecasenka`, fields: [text("key", "k2"), password("secret")] },
      { code: `g-${otherPzs}` },
      { code: otherPzs, fields: [text("name", "Prepísaná")] },
    ]);
    // The form sent `ico` as text, but "90001020" counts as the same as the stored number, so the
    // file keeps the number. The empty `secret` field leaves "s1" in place, and members that the
    // form knows nothing of survive.
    const written = await file(pzs);
    expect(written).toMatchObject({
      name: "Lipa & syn",
      street: "Lipová 4",
      city: "Bystrica",
      zip: "04001",
      ico: 90001020,
      reg_street: "Dlhá 1",
      reg_city: "Zvolen",
      vlastne: "ostáva",
      admins: ["doktor"],
      config: { ecasenka: { enable: 1, key: "k2", secret: "s1" } },
    });
    // Its sections were in the same form. They are passed over without an error, and the rest is
    // still saved.
    expect(await file(otherPzs)).toEqual(files[`${otherPzs}.json`]);
    // The doctor's own file has no `ecasenka`: the new key reaches the identity from the practice,
    // and in the app's memory, not just on disk.
    expect((rest.app.get("pzsConfig")[doctor] as PzsConfig[string]).config?.["ecasenka"]).toMatchObject({
      key: "k2",
    });
    expect(await readdir(folder)).toEqual(expect.arrayContaining(["_.json", "__.json"]));
  });

  it("lose nothing of their higher unit's when they get the first of their own", async () => {
    // Written after the setup has loaded the files, so the practice has no `config` of its own on
    // disk while the app still remembers one.
    await writeFile(join(folder, `${pzs}.json`), JSON.stringify({ admins: ["doktor"] }));
    await save([{ code: `g-${pzs}` }, { code: `${pzs}ecasenka`, fields: [text("key", "k3")] }]);
    // The company's `udzs` has to be written down beside the new value, or the practice's first
    // own `config` would cut it off. There is no "s1" in `ecasenka`: the save went by the file on
    // disk, not by what was loaded before.
    expect(await file(pzs)).toEqual({
      admins: ["doktor"],
      config: { ...files[`${company}.json`].config, ecasenka: { key: "k3" } },
    });
  });
});

describe("identities", () => {
  // The switch gets the wanted id as its value, so it can also carry 2. The password is empty
  // unless given, which means that the old one is kept.
  const service = (enable: number, username: string, typed = "") => [
    flag("enable", 0)
      .setValues([{ id: enable, label: "x" }])
      .setDefault(enable),
    text("username", username),
    password("password", typed),
  ];

  it("change where the user is their administrator", async () => {
    const stamp = new FieldFiles("stamp").setDefault({
      props: { f0: { path: "hx://pečiatka 1.png", size: 5 } },
    });
    await save([
      { code: `g-${doctor}` },
      { code: doctor, fields: [text("name", "MUDr. Vzor, PhD."), text("specialization", "iná"), stamp] },
      { code: `${doctor}vszp`, fields: service(2, "u&amp;v") },
      { code: `${doctor}alphalab`, fields: service(1, "portal", "heslo&lt;") },
      {
        code: `${doctor}ceny_24`,
        fields: [text("src", "zdroj24"), flag("sync", 0), text("params", "koef=1,5"), flag("bezfaktury", 1)],
      },
      {
        code: `${doctor}ceny_25`,
        fields: [text("src", "zdroj25"), flag("sync", 1), text("params", "koef=1,25")],
      },
      { code: `${doctor}lab-sync_title` },
      {
        code: `${doctor}lab-sync_medirex`,
        fields: [flag("enable", 1), text("user", "lab"), password("pass"), list("useDate", "dateReceived")],
      },
      { code: `${doctor}prescrObmedzenia`, fields: [text("prescrObmedzenia", "int, neu,")] },
    ]);
    // `vszp` keeps its password and `extra`, since the form's values are laid over the old ones.
    // The password for `alphalab` lands in `passkey`. List 25 is missing because "koef=1,25" reads
    // as the inherited map { koef: 1.25 } and the rest of it is equal too. `sync` 0 is stored
    // turned round, as `nosync` true. The specialization "iná" has no chosen id, so "020" stays,
    // and the comma at the end of "int, neu," adds no empty code.
    expect(await file(`${pzs}-A11111020`)).toEqual({
      name: "MUDr. Vzor, PhD.",
      specialization: "020",
      stamp: "hx://pečiatka 1.png",
      config: {
        vszp: { enable: 2, username: "u&v", password: "p", extra: 1 },
        alphalab: { enable: 1, username: "portal", passkey: "heslo<" },
        cennikyVlastne: { 24: { src: "zdroj24", nosync: true, params: "koef=1,5", bezfaktury: true } },
        "lab-sync": {
          medirex: { host: "ftp.example", user: "lab", pass: "labpass", enable: 1, useDate: "dateReceived" },
        },
        prescrObmedzenia: ["INT", "NEU"],
      },
    });
  });

  it("change in the file that counts, not in a copy beside it", async () => {
    // Its name begins like that of the real file, so a search by the beginning of the name could
    // pick the wrong one.
    const copy = join(folder, `${pzs}-A11111020-old.json`);
    await writeFile(copy, JSON.stringify({ name: "Kedysi" }));
    await save([{ code: `g-${doctor}` }, { code: doctor, fields: [text("name", "MUDr. Nová")] }]);
    expect(await file(`${pzs}-A11111020`)).toMatchObject({ name: "MUDr. Nová" });
    expect(await file(`${pzs}-A11111020-old`)).toEqual({ name: "Kedysi" });
    // The setup rewrites its own files but deletes none, so the copy would stay for the tests that
    // follow.
    await rm(copy);
  });

  // The form repeats values already in force: the same name, the shared `udzs` login with an empty
  // password, and a `union` of 0 and "" that counts as the same as having none. Nothing differs,
  // so the doctor's file must stay exactly as it was.
  it("write nothing down that they inherit, and nothing where the user is no administrator", async () => {
    const sections = (identity: string, name: string) => [
      { code: `g-${identity}` },
      { code: identity, fields: [text("name", name)] },
      { code: `${identity}udzs`, fields: service(1, "spolocny") },
      { code: `${identity}union`, fields: service(0, "") },
    ];
    await save([...sections(doctor, "MUDr. Vzor"), ...sections(colleague, "Prepísaný")]);
    expect(await file(`${pzs}-A11111020`)).toEqual(files[`${pzs}-A11111020.json`]);
    expect(await file(`${pzs}-B55555008`)).toEqual(files[`${pzs}-B55555008.json`]);
    await save([{ code: `g-${doctor}` }, { code: `${doctor}udzs`, fields: service(1, "vlastny") }]);
    // One changed member writes down the whole login, with the inherited password in it, because a
    // service is compared and stored as one value.
    expect((await file(`${pzs}-A11111020`)).config.udzs).toEqual({
      enable: 1,
      username: "vlastny",
      password: "tajne-udzs",
    });
  });

  it("follow the practice in the price lists that they leave alone, unless they had lists of their own", async () => {
    const changeList = (params: string) =>
      save([{ code: `g-${doctor}` }, { code: `${doctor}ceny_24`, fields: [text("params", params)] }]);
    // Works out the configuration from the files as they are now, without the app's memory, which
    // does not know of files that the test writes itself.
    const inForce = () => readPzsFiles(folder, folder).entries[doctor]?.config;
    await changeList("koef=2");
    const practice = { config: { cenniky: { 24: { src: "a" }, 25: { src: "novy25" } } } };
    await writeFile(join(folder, `${pzs}.json`), JSON.stringify(practice));
    // List 24 joins the practice's `src` with the doctor's own `params`; list 25 comes from the
    // practice as it now is. `udzs` is gone, since the practice's new `config` has none and the
    // company's does not come through beside it.
    expect(inForce()).toEqual({
      vszp: expect.anything(),
      "lab-sync": expect.anything(),
      cenniky: { 24: { src: "a", params: "koef=2" }, 25: { src: "novy25" } },
    });
    // Nothing of the practice's is written down with it, and what is as the practice has it follows it again.
    await changeList("koef=4");
    const { vszp, "lab-sync": labs } = files[`${pzs}-A11111020.json`].config;
    const written = async () => (await file(`${pzs}-A11111020`)).config;
    expect(await written()).toEqual({ vszp, "lab-sync": labs, cennikyVlastne: { 24: { params: "koef=4" } } });
    // The practice's list 24 has no `params`, and empty counts as the same as none. With no
    // difference left, payer 24 is taken out and an empty `cennikyVlastne` remains.
    await changeList("");
    expect(await written()).toEqual({ vszp, "lab-sync": labs, cennikyVlastne: {} });

    const own = { config: { cenniky: { 27: { src: "vlastny27" } } } };
    await writeFile(join(folder, `${pzs}-A11111020.json`), JSON.stringify(own));
    await changeList("koef=3");
    // With `cenniky` in the identity's own file, 27 is the one list in force: the practice's 24
    // and 25 do not come in.
    expect(inForce()).toEqual({ cenniky: { 27: { src: "vlastny27" } } });
  });

  it("keep printer profiles of several prints", async () => {
    const profile = (printId: string, profileId: string, x: number | null, remove = 0) => ({
      code: "printer-profile",
      parent: 1,
      fields: [
        text("printId", printId),
        text("profileId", profileId),
        text("printerId", ""),
        number("x", x),
        number("y", null),
        new FieldN("_delete").setDefault(remove),
      ],
    });
    const stored = async () => (await file(`${pzs}-A11111020`)).config.printProfiles;
    const heading = { code: `g-${doctor}` };
    // The three sections have the same code and are told apart by `printId` and `profileId`. Each
    // is laid over the result of the one before, otherwise "lekár" would replace "sestra" under
    // "Recept".
    await save([
      heading,
      profile("Recept", "sestra", 2.5),
      profile("Recept", "lekár", null),
      profile("PN", "a", 1),
    ]);
    // The empty numbers of "lekár" became 0, so its profile holds nothing but blanks and zeros. It
    // must be stored all the same, which is why profiles are compared strictly.
    expect(await stored()).toEqual({
      Recept: { sestra: { printerId: "", x: 2.5, y: 0 }, lekár: { printerId: "", x: 0, y: 0 } },
      PN: { a: { printerId: "", x: 1, y: 0 } },
    });
    // With `_delete` set, the profile is dropped and its other fields do not matter; its neighbour
    // under the same print stays.
    await save([heading, profile("Recept", "lekár", 0, 1)]);
    expect(Object.keys((await stored()).Recept)).toEqual(["sestra"]);
  });
});

it("gives the entry of a practice, once", async () => {
  const { account } = rest.models;
  expect(await account.settingsPzsGet(pzs)).toMatchObject({ name: "Lipa" });
  // An identity that exists but is no practice, a code that nobody has, and a name that every
  // plain object inherits, which a lookup without an own-property check would find.
  for (const unknown of [doctor, "P0", "constructor"]) {
    const answers: unknown[] = [];
    await account.settingsPzsGet(unknown, (error, entry) => answers.push([error?.message, entry]));
    // Leaves time for a second call of the callback. The comparison below expects a list of
    // exactly one answer, so an error reported twice would fail.
    await new Promise((resolve) => setImmediate(resolve));
    expect(answers).toEqual([[`unknown pzsId: ${unknown}`, undefined]]);
  }
});
