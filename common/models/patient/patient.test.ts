/*
 * Tests the patient model through a running application, mostly by HTTP, so that routes, hooks and
 * views take part together. One application and one database serve all tests: patients pile up,
 * and each test makes its own with a fresh code. Headers, application settings and spies are
 * shared as well, so a test that changes them puts them back. Where a state has to arise that the
 * hooks would refuse or tidy up, documents are written with `pBulkDocs`, past the model's checks.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { pBulkDocs } from "../../../lib/model-helper.ts";
import type { Hr, Patient } from "../../../shared/types/record.ts";
import { hr, section, vd } from "../../../test/builders.ts";
import { type ClinicalApp, colleague, doctor, startClinicalApp } from "../../../test/clinical-app.ts";

let rest: ClinicalApp;
let count = 0;
/**
 * Counts through the whole run, giving `P1`, `P2` and so on, since a code used by an earlier test
 * would be refused as a duplicate.
 */
const newCode = () => `P${++count}`;

beforeAll(async () => {
  rest = await startClinicalApp({ withAccounts: true });
  await rest.loginAs("lekar");
  // Goes with every later request and becomes the caller's identity, which the expectations below
  // find again as `doctor`.
  rest.headers["identity"] = doctor;
});
afterAll(() => rest.close());
beforeEach(() => {
  // Emptied in place, so that `rest` keeps the same arrays. What `beforeAll` blocks and earlier
  // tests caused is gone before a test counts.
  rest.told.length = 0;
  rest.indexed.length = 0;
});

/**
 * Creates by HTTP, so the save hooks run. `extra` comes last and can override any default, even
 * the code; the status is checked here so that a failed setup does not show up later as something
 * else.
 */
const add = async (extra: Partial<Patient> = {}): Promise<Patient & { id: string; code: string }> => {
  const patient = { code: newCode(), lastName: "Novák", firstName: "Ján", billTo: "25", ...extra };
  const { status, body } = await rest.post("/patients", patient);
  expect(status).toBe(200);
  return body;
};
/**
 * Drops the builder's id, so a posted record does not bring one along.
 */
const record = (extra: Partial<Hr> = {}, ...sections: Parameters<typeof hr>): Partial<Hr> => {
  const { id: _id, ...draft } = hr(...sections);
  return { ...draft, ownerId: doctor, ...extra };
};
const stored = async (id: string) => (await rest.get(`/patients/${id}`)).body;
const withCode = (code: string) => rest.models.patient.find({ where: { code } });

describe("one code, one patient", () => {
  it("leaves exactly one of those who are created at once", async () => {
    const code = newCode();
    const answers = await Promise.all(
      ["Novák", "Novotný", "Nováková"].map((lastName) => rest.post("/patients", { code, lastName })),
    );
    // Sorted, because it is open which of the three requests wins; only the numbers of accepted
    // and refused ones are fixed.
    expect(answers.map(({ status }) => status).sort()).toEqual([200, 422, 422]);
    const refused = answers.find(({ status }) => status === 422);
    expect(refused?.body.error.message).toBe(`Duplicitný kód pacienta ${code}`);
    expect(await withCode(code)).toHaveLength(1);
  });

  it("refuses another's code to a known patient, also when both change at once", async () => {
    const [first, second] = [await add(), await add()];
    expect((await rest.patch("/patients", { id: first.id, code: second.code })).status).toBe(422);
    // A patient saved with his own unchanged code must pass: the check leaves out the document
    // with his id.
    expect((await rest.put(`/patients/${first.id}`, first)).status).toBe(200);
    const code = newCode();
    // Neither has the code yet when both requests start, so comparing with the stored patients
    // alone would let both through.
    const answers = await Promise.all(
      [first, second].map((patient) => rest.put(`/patients/${patient.id}`, { ...patient, code })),
    );
    expect(answers.map(({ status }) => status).sort()).toEqual([200, 422]);
    expect(await withCode(code)).toHaveLength(1);
  });

  it("takes a save back when somebody else wrote the code into the database meanwhile", async () => {
    const { patient } = rest.models;
    const known = await add({ comment: "pôvodný" });
    // Plays another writer of the database. The next check runs as usual and finds the code free;
    // then a rival document with that code is stored before the save goes on. The replacement
    // holds for one call, so the check in `afterSave` is the real one and meets the rival.
    const sneakIn = (code: string) => {
      const { checkForDuplicity } = patient;
      vi.spyOn(patient, "checkForDuplicity").mockImplementationOnce(async (...args) => {
        await checkForDuplicity(...args);
        await pBulkDocs(patient, [{ _id: `x${code}`, loopbackModel: "patient", code, lastName: "X" }]);
      });
    };
    const [taken, alsoTaken] = [newCode(), newCode()];
    sneakIn(taken);
    const changed = { id: known.id, code: taken, comment: "nový" };
    expect((await rest.patch("/patients", changed)).status).toBe(422);
    // An update is taken back to the former values, the comment included, not merely to the former
    // code.
    expect(await stored(known.id)).toMatchObject({ code: known.code, comment: "pôvodný", lastName: "Novák" });

    sneakIn(alsoTaken);
    expect((await rest.post("/patients", { code: alsoTaken, lastName: "Y" })).status).toBe(422);
    // A creation is taken back by removing the new patient, so only the rival is left.
    expect((await withCode(alsoTaken)).map(({ lastName }) => lastName)).toEqual(["X"]);
    vi.restoreAllMocks();
  });

  it("accepts everything during an initial import, and tells nobody", async () => {
    // With this set, `beforeSave` returns before the check for duplicates, and `afterSave` returns
    // before it tells or indexes anything.
    rest.app.set("importMode", true);
    try {
      const { code } = await add();
      await add({ code });
      expect(await withCode(code)).toHaveLength(2);
      expect([rest.told, rest.indexed]).toEqual([[], []]);
    } finally {
      // The application is shared: left on, the mode would switch off the duplicate checks in the
      // tests that follow.
      rest.app.set("importMode", false);
    }
  });
});

describe("a saved patient", () => {
  it("is announced to the plugins and found at once", async () => {
    const patient = await add();
    await stored(patient.id);
    await rest.patch("/patients", { id: patient.id, firstName: "Jozef" });
    await rest.patch("/patients", { id: patient.id, billTo: "24", rc: "760216/1237" });
    // Three saves give two messages: `firstName` is not among the watched properties, so its
    // change alone is not announced. `changed` lists `rc` although there was no former number,
    // because it is taken from the keys of `oldValues`.
    expect(rest.told).toMatchObject([
      { msg: "DATA_PATIENT_NEW", identity: doctor, payload: { patient: { id: patient.id } } },
      {
        msg: "DATA_PATIENT_CHANGE",
        identity: doctor,
        payload: {
          patient: { id: patient.id, billTo: "24", firstName: "Jozef" },
          oldValues: { billTo: "25" },
          changed: ["billTo", "rc"],
        },
      },
    ]);
    // Creation and both updates index once each, whether announced or not; the read in between
    // adds nothing. The deletion then brings the fourth entry.
    expect(rest.indexed).toEqual([patient.id, patient.id, patient.id]);
    await rest.delete(`/patients/${patient.id}`);
    expect(rest.indexed).toHaveLength(4);
    expect(await rest.models.deleteLog.find({ where: { docId: patient.id } })).toHaveLength(1);
    expect(await rest.models.patientInfo.find({ where: { patientCode: patient.code } })).toEqual([]);
  });

  it("keeps his line in the waiting room when his code is corrected", async () => {
    const { id, code } = await add();
    // The code occurs twice in the entry, in `code` and inside `query`, and `query` is also the
    // key under which the entry stands. A corrected code has to change all three, while reason and
    // order stay.
    const entry = { code, reason: "kontrola", order: 4, past: false, query: `@pacient kod=${code}` };
    await rest.post("/stacks/data", [{ op: "add", path: `/patients/${entry.query}`, value: entry }]);
    const corrected = newCode();
    await rest.patch("/patients", { id, code: corrected });
    const query = `@pacient kod=${corrected}`;
    expect((await rest.get("/stacks/data")).body.patients).toEqual({
      [query]: { ...entry, code: corrected, query },
    });
  });

  it("keeps its clean birth number with the other one, and nothing that belongs to the caller", async () => {
    const patient = await add({ rc: "760216 / 1237", "@my": { line: "x" } });
    const clean = async () => (await rest.models.patient.findById(patient.id))?.rcClean;
    expect(await clean()).toBe("7602161237");
    expect(await rest.models.patient.findById(patient.id)).not.toHaveProperty("@my");
    await rest.patch("/patients", { id: patient.id, rc: "7602161248" });
    expect(await clean()).toBe("7602161248");
    await rest.patch("/patients", { id: patient.id, rc: "" });
    // An emptied number must overwrite the stored clean form with an empty string. If the field
    // were just left out of the update, the old digits would stay and still lead to this patient.
    expect(await clean()).toBe("");
  });
});

it("a birth number that another card has is told to the window that gave it, and to nobody during a bulk change", async () => {
  const told: unknown[][] = [];
  // Keeps only `MESSAGE` frames and cuts off that first word, so each entry of `told` is the
  // message, its emitter and one more argument.
  rest.app.set("hxToUI", (...frame: unknown[]) => void (frame[0] === "MESSAGE" && told.push(frame.slice(1))));
  rest.headers["spark"] = "w1";
  const [rc, other] = ["206201/1006", "206202/1005"];
  // One from an older version lacks the clean form.
  await pBulkDocs(rest.models.patient, [
    {
      _id: "twin",
      loopbackModel: "patient",
      code: newCode(),
      lastName: "Hruška & syn",
      firstName: "Adam",
      rc,
    },
  ]);
  const { id, code } = await add({ lastName: "Hruška", firstName: "Alex" });
  await rest.patch("/patients", { id, rc: "2062" });
  await rest.patch("/patients", { id, rc });
  // Polled, because `afterSave` starts `tellSharedNumber` without waiting for it: the answer to
  // the save may come before the message. The count of 1 also shows that the incomplete number
  // before it gave none.
  await expect.poll(() => told.length).toBe(1);
  await rest.patch("/patients", { id, comment: "x" });
  await rest.patch("/patients", { id, rc: other });
  // The second message is the one for leaving the shared number; the change of the comment in
  // between adds none.
  await expect.poll(() => told.length).toBe(2);
  const emitter = { spark: "w1", identity: doctor };
  // Both messages carry the same id, built from the digits of the shared number. The later one has
  // `text: true` instead of a text and belongs to the change away from that number.
  expect(told).toMatchObject([
    [
      { id: "rc-2062011006", severity: 10, text: expect.stringContaining(`Hruška Alex (${code})`) },
      emitter,
      1,
    ],
    [{ id: "rc-2062011006", text: true }, emitter, 1],
  ]);
  // The other patient's name is escaped, as the text is meant for a page.
  expect(told[0]?.[0]).toMatchObject({ text: expect.stringContaining("Hruška &amp; syn Adam") });
  // Gives the shared number again, this time as a bulk change, which must stay silent. The
  // ordinary change after it sends the third message; waiting for that one gives a wrong warning
  // time to arrive before the texts are counted.
  await rest.models.patient.updateAttributes(id, { rc }, { bulkRun: true });
  await rest.patch("/patients", { id, rc: other });
  await expect.poll(() => told.length).toBe(3);
  expect(told.filter(([message]) => (message as { text: unknown }).text !== true)).toHaveLength(1);
  delete rest.headers["spark"];
  // The collecting function would otherwise go on receiving the frames of later tests.
  rest.app.set("hxToUI", () => {});
});

describe("the owner of incoming data", () => {
  const byCode = (code: string) => rest.models.patient.getPatientOwnerByPatientCode(code);
  const byRc = (rc: string) => rest.models.patient.getPatientOwnerByPatientRc(rc);

  it("is nobody for a patient found by code, and that of the latest record by birth number", async () => {
    const { id, code } = await add({ rc: "800101/0001" });
    expect(await byCode(code)).toEqual({ patientId: id, code, owner: "system", ownerId: "system" });
    expect(await byRc("8001010001")).toMatchObject({ ownerId: "system" });
    // The colleague's record is both dated later and saved later than the doctor's, so it is the
    // one whose owner counts.
    for (const [ownerId, time] of [
      [doctor, "2026-01-01T10:00:00Z"],
      [colleague, "2026-02-01T10:00:00Z"],
    ]) {
      await rest.post(`/patients/${id}/hrs`, record({ ownerId, time, owner: ownerId }));
    }
    expect(await byRc("8001010001")).toEqual({ patientId: id, code, owner: colleague, ownerId: colleague });
  });

  it("is found for patients stored without a clean birth number, and must be the only one", async () => {
    const old = { loopbackModel: "patient", lastName: "Stará", rc: "805101/0002", code: newCode() };
    // Written past the hooks, so no `rcClean` is made. The search still works because the view
    // takes the digits from `rc`: `805101/0002` is found as `8051010002`.
    await pBulkDocs(rest.models.patient, [{ _id: "old", ...old }]);
    expect(await byRc("8051010002")).toMatchObject({ patientId: "old" });
    // The same code and number under a second id, which the model's own save would refuse. Now
    // both searches have two hits and must reject.
    await pBulkDocs(rest.models.patient, [{ _id: "old2", ...old }]);
    await expect(byRc("8051010002")).rejects.toThrow("RC pacienta '8051010002' nie je unikatne!");
    await expect(byCode(old.code)).rejects.toThrow(`CODE pacienta'${old.code}' nie je unikatne!`);
    await expect(byRc("")).rejects.toThrow("Neznamy pacient s RC ''!");
    await expect(byCode("nobody")).rejects.toThrow("Neznámy pacient s 'code':'nobody'!");
  });
});

describe("a patient's records", () => {
  it("hide accounting documents from who is no doctor", async () => {
    const { id } = await add();
    await rest.post(`/patients/${id}/hrs`, record());
    await rest.post(`/patients/${id}/hrs`, record({ type: "accounting-document" }));
    const types = async (query = "") => {
      const { body } = await rest.get(`/patients/${id}/hrs${query}`);
      return (body as Hr[]).map(({ type }) => type).sort();
    };
    const all = ["accounting-document", "examination"];
    // Copies the headers and the login before the test changes them, so that `finally` can put
    // back both.
    const { authorization, ...headers } = rest.headers;
    try {
      expect(await types()).toEqual(all);
      // First the doctor's login without an identity, then another login with the doctor's
      // identity: either one alone is not enough to see accounting documents.
      delete rest.headers["identity"];
      expect(await types()).toEqual(["examination"]);
      await rest.loginAs("sestra");
      rest.headers["identity"] = doctor;
      expect(await types()).toEqual(["examination"]);
      // The caller asks for `time` alone, yet `type` comes back and the document stays hidden.
      // Choosing fields must not become a way round the restriction.
      expect(await types("?filter[fields][0]=time")).toEqual(["examination"]);
    } finally {
      Object.assign(rest.headers, headers, { authorization });
    }
  });

  it("note strange saves while closing is examined, and are saved all the same", async () => {
    rest.app.set("dbgState", "true");
    try {
      const { id } = await add();
      const { body } = await rest.post(`/patients/${id}/hrs`, record({ state: 1 }, vd("I10")));
      const path = `/patients/${id}/hrs/${body.id}`;
      await rest.put(path, { ...body, summary: "a", logClose: [] });
      // With `grantSave` 1, state 1 and no keys in `data`, the save counts as empty. The request
      // brings no `logClose`, so the list starts anew with one entry, while `summary` survives
      // because the update leaves fields that were not sent as they are.
      const { body: saved } = await rest.put(path, { state: 1, data: {}, grantSave: 1 });
      expect(saved).toMatchObject({ summary: "a", logClose: [{ u: doctor, msg: "empty data" }] });
      // Without `grantSave` the stored state decides: the record is already closed and the request
      // brings a list, so a note with the time is added to it.
      expect((await rest.put(path, { ...body, logClose: [] })).body.logClose).toMatchObject([
        { ts: expect.any(String), msg: "saved after closed!" },
      ]);
    } finally {
      // Later saves of records would otherwise be examined too.
      rest.app.set("dbgState", null);
    }
  });
});

describe("queries", () => {
  let ids: { [name: string]: string };
  beforeAll(async () => {
    const people: { [name: string]: Partial<Patient> } = {
      Čierna: { birthDate: "1976-02-16", billTo: "24" },
      Dlhý: { birthDate: "1980-01-01T23:00:00.000Z", code: "FOREIGN1-DE" },
      Cibuľa: {},
    };
    ids = {};
    for (const [lastName, extra] of Object.entries(people)) {
      // The first name `Q` marks these three, so that `names` can leave out the patients of the
      // other tests.
      ids[lastName] = (await add({ lastName, firstName: "Q", ...extra })).id;
    }
    const visit = (name: string, time: string, extra: Partial<Hr> = {}, ...sections: Parameters<typeof hr>) =>
      rest.models.hr.create({ ...record({ time, ...extra }, ...sections), patientId: ids[name]! });
    // The three visits lie around the borders of 5 May in local time. In UTC the first is at 22:10
    // on 4 May and the third at 22:10 on 5 May, so a search by UTC days would find the wrong
    // people.
    await visit("Čierna", "2022-05-05T00:10:00+02:00");
    await visit("Dlhý", "2022-05-05T23:50:00+02:00");
    await visit("Cibuľa", "2022-05-06T00:10:00+02:00");
    // Written to the wrong patient, and cancelled.
    await visit("Cibuľa", "2022-05-05T12:00:00+02:00", { state: 2 });
    // State 2 must not count: otherwise this visit would put its patient among those seen from 6
    // May on, and the one above would add a third to those seen on 5 May.
    await visit("Čierna", "2022-05-06T12:00:00+02:00", { state: 2 });
    const kp = section("kp", { date: ["1.4.2022", { propValue: "2022-04-01T10:00:00.000Z" }] });
    await visit("Čierna", "2022-04-01T10:00:00Z", {}, kp);
    // Recorded by the colleague, so this patient is capitated by somebody but not by the calling
    // doctor. The queries below have to tell these apart.
    await visit("Dlhý", "2022-04-01T10:00:00Z", { ownerId: colleague }, kp);
    // Each read runs `addOwnInfo`, so the merged info of all three has been asked for once before
    // the queries begin.
    for (const id of Object.values(ids)) await rest.get(`/patients/${id}`);
  });
  const names = async (query: { [name: string]: string }) => {
    const { body } = await rest.get(`/patients/query?${new URLSearchParams(query)}`);
    return (body as Patient[]).filter(({ firstName }) => firstName === "Q").map(({ lastName }) => lastName);
  };

  // The order of the names is part of each expectation. The birth date `1980-01-01T23:00:00.000Z`
  // is midnight of 2 January in Central Europe, so `bornUntil` 2 January leaves that patient out:
  // the given day does not count. The patient without a birth date is missing from both birth
  // searches.
  it.each<[string, { [name: string]: string }, string[]]>([
    ["all of them, in Slovak order", {}, ["Cibuľa", "Čierna", "Dlhý"]],
    [
      "seen on a day, from its first to its last minute",
      { examinedFrom: "2022-05-05", examinedUntil: "2022-05-05" },
      ["Čierna", "Dlhý"],
    ],
    ["seen from a day on", { examinedFrom: "2022-05-06" }, ["Cibuľa"]],
    ["born after a day, which does not count itself", { bornFrom: "1976-02-16" }, ["Dlhý"]],
    ["born before a day", { bornUntil: "1980-01-02" }, ["Čierna"]],
    ["of one insurer", { billTo: "24" }, ["Čierna"]],
    ["foreigners", { nonsk: "1" }, ["Dlhý"]],
    ["no foreigners", { nonsk: "0" }, ["Cibuľa", "Čierna"]],
    ["capitated by anybody", { kapit: "1" }, ["Čierna", "Dlhý"]],
    ["capitated by nobody", { kapit: "0" }, ["Cibuľa"]],
  ])("find %s", async (_what, query, expected) => {
    expect(await names(query)).toEqual(expected);
  });

  it("say what the caller's identity knows", async () => {
    const id = ids["Čierna"]!;
    const { code } = await stored(id);
    const lastFromTime = "2022-05-05T10:00:00.000Z";
    await rest.put("/patientInfos/byCode", {
      patientCode: code,
      data: { print: { "zaznam-vysetrenia": { lastFromTime } } },
    });
    const { body } = await rest.get("/patients/query?examinedFrom=2022-05-04&includeHr=true");
    const found = (name: string) => body.find(({ lastName }: Patient) => lastName === name);
    // `_lastHr` is the visit of 5 May at 00:10 local time, as the later one is cancelled. `__.hrs`
    // has all three records nevertheless: the cancelled one and the one from April, before
    // `examinedFrom`, are there too.
    expect(found("Čierna")).toMatchObject({
      id,
      _lastPrint: lastFromTime,
      _lastHr: "2022-05-04T22:10:00.000Z",
      _nextAppo: null,
      _kap: "01.04.2022",
      __: { hrs: [{ patientId: id }, { patientId: id }, { patientId: id }] },
    });
    // Null means that nobody has capitated the patient; the empty string in the next line means
    // that another identity has, and its date is not shown.
    expect(found("Cibuľa")._kap).toBeNull();
    expect(found("Dlhý")._kap).toBe("");

    // No identities are sent, so the route takes the caller's own, and the answer has just that
    // one under the code. `keys` limits it to the two values named.
    const query = new URLSearchParams({ codes: JSON.stringify([code]), keys: '["lastHr","kapitovany"]' });
    expect((await rest.get(`/patients/inspect?${query}`)).body).toEqual({
      [code]: { [doctor]: { lastHr: "2022-05-04T22:10:00.000Z", kapitovany: true } },
    });
  });

  it("walk through every patient, also when many have one code", async () => {
    // Seven patients with one code against batches of 3: the border between two batches must fall
    // among equal codes, where going on by the code alone would repeat or skip some.
    const docs = Array.from({ length: 7 }, (_, i) => ({
      _id: `same${i}`,
      code: "SAME",
      loopbackModel: "patient",
    }));
    await pBulkDocs(rest.models.patient, docs);
    const seen: string[] = [];
    for await (const { id } of rest.models.patient.streamAllPatientIds(3)) seen.push(id);
    // Two separate checks: nobody comes twice, and nobody is missing compared with a plain search.
    expect(new Set(seen).size).toBe(seen.length);
    expect(seen.sort()).toEqual((await rest.models.patient.find()).map(({ id }) => id).sort());
  });
});

describe("the short view", () => {
  it("shows a comment or a table, as text or safe as a part of a page", async () => {
    const { id, code } = await add({
      comment: "<script>x</script>\nvolať",
      birthDate: "1976-02-16",
      email: "a@b.sk",
    });
    const view = (query: string) => rest.get(`/patients/info?${query}`);
    // Without a format the comment comes as it was written. With `html`, as in the next check, it
    // is escaped and its line break becomes a tag.
    expect((await view(`id=${id}`)).body).toBe("<script>x</script>\nvolať");
    expect((await view(`code=${code}&format=html`)).body).toBe("&lt;script&gt;x&lt;/script&gt;<br/>volať");
    const { body } = await view(`id=${id}&kind=full`);
    // The table is escaped even without a format. The line break inside the comment stays as it
    // is, so splitting by lines spreads that single row over two entries.
    expect(body.split("\n")).toEqual([
      "<table><tr><td>Meno</td><td>Ján</td></tr>",
      "<tr><td>Priezvisko</td><td>Novák</td></tr>",
      "<tr><td>Dátum narodenia</td><td>16.02.1976</td></tr>",
      "<tr><td>Kapitovaný</td><td>nie</td></tr>",
      "<tr><td>Telefón</td><td></td></tr>",
      "<tr><td>Email</td><td>a@b.sk</td></tr>",
      "<tr><td>Poznámka</td><td>&lt;script&gt;x&lt;/script&gt;",
      "volať</td></tr>",
      "<tr><td>Posledné vyšetrenie</td><td></td></tr>",
      "<tr><td>Objednaný na</td><td></td></tr></table>",
    ]);
    expect((await view("id=none")).body.error.message).toBe('nepodarilo sa nájsť pacienta. ["none"]');
    // An unknown kind is answered with an error that quotes it, not with an empty view.
    expect((await view(`id=${id}&kind=all`)).body.error.message).toBe('neznámy dotaz na info ("all")');
  });
});
