/*
 * Tests both eZdravie plugins through a real server process, with windows that send messages and
 * collect frames, and a gateway whose mood and card the tests set through gateway.deeds. A test
 * notes how many frames a window has, acts, and polls until a frame, a gateway record or a file in
 * ez-recovery shows the outcome. Server, gateway and patients are shared by the whole file and the
 * tests run one after the other. Moods and cards are put back after each test, but written records
 * remain, so findings carry texts of their own.
 */
import { mkdtempSync, readdirSync, readFileSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, afterEach, beforeAll, describe, expect, it, vi } from "vitest";
import type { EzdravieDeeds, Mood } from "../../demo/services/ezdravie/index.ts";
import { type StandIn, startStandIn } from "../../demo/services/start.ts";
import type { EzRecoveryRecord } from "../../lib/ezdravie/waiting.ts";
import { olvaToNcziId } from "../../shared/luhn-calc.ts";
import type { ExaminationFilter } from "../../shared/types/plugin.ts";
import type { Hr, Patient } from "../../shared/types/record.ts";
import { content, type FieldDraft, type SectionDraft, section } from "../../test/builders.ts";
import { shown } from "../../test/insurers.ts";
import { startLimit } from "../../test/server.ts";
import { type ServerProcess, startServerProcess, type UserWindow } from "../../test/server-process.ts";

/**
 * Handed to the gateway at its first start and again when a test restarts it.
 */
const folder = mkdtempSync(join(tmpdir(), "olva-ezdravie-"));
const doctorsCard = "20090001020";
const colleaguesCard = "20090002001";
let gateway: StandIn<EzdravieDeeds>;
let server: ServerProcess;
let doctor: UserWindow;
let patients: (Patient & { id: string })[];

/**
 * With an hour between reminders, none falls among the messages that a test compares word for
 * word.
 */
const plugins = { "ezdravie-vysetrenie": {}, "ezdravie-recovery": { reminderPause: 3_600_000 } };
/**
 * Also used after the server was killed: the root of the former process is passed on, so the new
 * one finds the same data and waiting visits.
 */
async function start(): Promise<void> {
  server = await startServerProcess({
    settings: { ...gateway.settings, hxplugins: { plugins } },
    ...(server && { root: server.root }),
  });
  doctor = await server.openWindow("doktor");
  // The card check of the new window has to be over, or its messages would mix with those of the
  // first test.
  await said("END", "overHpro");
}

beforeAll(async () => {
  gateway = await startStandIn("ezdravie", folder);
  await start();
  // Read once. A test that changes a patient has to put him back, or this copy no longer fits the
  // server.
  patients = await doctor.call("GET", "/patients");
}, startLimit);
afterAll(async () => {
  await gateway.stop();
  await server.remove();
  rmSync(folder, { recursive: true });
});
// The gateway outlives each test, so a refusal or a foreign card would otherwise reach the next
// one.
afterEach(async () => {
  await gateway.deeds.behave();
  await gateway.deeds.insertCard(doctorsCard);
});

const poll = { interval: 20, timeout: 40_000 };
/**
 * The start is the number of frames before the act, so that older messages don't count.
 */
const since = (from: number, window = doctor) => shown(window, from);

/** Until the plugin has ended this process, or said this. */
async function said(type: string, what: string, from = 0, window = doctor): Promise<void> {
  // A process is recognised by its exact id, a message by a part of its text.
  const isIt = ({ type: its, payload }: UserWindow["frames"][number]) =>
    its === type && (payload.processId === what || String(payload.text).includes(what));
  // The frames are sliced anew at each poll, since more of them arrive meanwhile. The text serves
  // as the message of a failure.
  await vi.waitFor(() => expect(window.frames.slice(from).some(isIt), what).toBe(true), poll);
}

/**
 * Fails with the name at once, instead of sending a message without a patient.
 */
const patient = (lastName: string) => {
  const found = patients.find((one) => one.lastName === lastName);
  if (!found) throw new Error(`${lastName} is not in the cast`);
  return found;
};
/**
 * Written without the slash, as in the ids of processes and in the patient's number at the
 * registry.
 */
const rcOf = (lastName: string) => String(patient(lastName).rc).replace("/", "");

/** What the window is shown about a message, without who the patient is. */
async function ask(msg: string, lastName: string, payload: object = {}, window = doctor): Promise<string[]> {
  // Noted before sending, so that a quick answer isn't missed.
  const from = window.frames.length;
  window.send(msg, { patient: patient(lastName), ...payload }, window.user.ci);
  // Waits for the end of this patient's process; what is said later is not in the result.
  await said("END", `${rcOf(lastName)}|eVysetrenia`, from, window);
  return since(from, window).filter((text) => !text.includes("je v eZdravi"));
}
const search = (lastName: string, filter?: ExaminationFilter, window = doctor) =>
  ask("UI_CALL_EVYSETRENIE", lastName, { filter }, window);
/** The last message that had this. */
const last = (member: string, window = doctor) =>
  window.frames.findLast(({ payload }) => payload?.[member])?.payload[member];
const lastHtml = (window = doctor): string => last("html", window);

type Stored = Hr & { id: string };
/**
 * Begins an open visit, state 0, which is not sent yet. The owner is the doctor, whichever window
 * writes it.
 */
const writeAt = (window: UserWindow, lastName: string, ...sections: SectionDraft[]): Promise<Stored> => {
  const { id, code, billTo } = patient(lastName);
  const record = { patientId: id, code, billTo, time: new Date().toISOString(), ownerId: doctor.user.ci };
  return window.call("POST", `/patients/${id}/hrs`, {
    ...{ ...record, type: "examination", state: 0, u: "doktor" },
    data: content(...sections),
  });
};
const write = (lastName: string, ...sections: SectionDraft[]) => writeAt(doctor, lastName, ...sections);
/**
 * Sends the whole record, so data left out of the changes falls back to that of the record passed
 * in. After a change, go on with the returned one.
 */
const save = (record: Stored, changes: object): Promise<Stored> =>
  doctor.call("PUT", `/patients/${record.patientId}/hrs/${record.id}`, { ...record, ...changes });

/** Closes it; what the window was told until it was asked whether to print. */
async function close(record: Stored): Promise<string[]> {
  const from = doctor.frames.length;
  await save(record, { state: 1 });
  // This question comes after the outcome of the write, so the result has both, in that order.
  await said("MESSAGE", "Želáte si tlačiť ?", from);
  return since(from).filter((text) => !text.includes("je v eZdravi"));
}
const finding = (text: string) => section("o", { o: text });
const option = (propValue: string): FieldDraft => ["voľba", { propValue }];

const recovery = () => join(server.root, "ez-recovery");
/**
 * Looks into the folders of all doctors. Files that were given up end in .bak and don't count.
 */
const waiting = (): EzRecoveryRecord[] =>
  readdirSync(recovery(), { recursive: true, encoding: "utf8" })
    .filter((name) => name.endsWith(".json"))
    .map((name) => JSON.parse(readFileSync(join(recovery(), name), "utf8")));
/** A click on the reminder, until all is sent or the run has ended with its message. */
const resend = () => doctor.send("UI_EZ_RECOVERY_START", {}, doctor.user.ci);
/**
 * Finds records by a part of their text and gives their ids; a test therefore needs a wording that
 * no other uses.
 */
const arrived = async (text: string) =>
  (await gateway.deeds.records()).filter(({ entry }) => entry.includes(text)).map(({ id }) => id);

const kept = "5 Nepodarilo sa zapísať záznam z vyšetrenia, skúsime to neskôr";
const print = "0 Želáte si tlačiť ?";

describe("the card", () => {
  // Each row gives the state of the card, how to bring it about, and what the window must be told;
  // the right card brings no message.
  it.each<[string, () => Promise<void>, string[]]>([
    ["is the doctor's", async () => {}, []],
    [
      "is somebody else's",
      () => gateway.deeds.insertCard(colleaguesCard),
      ["5 Identita lekára nie je zhodná s použitou HPRO kartou."],
    ],
    ["is missing", () => gateway.deeds.insertCard(""), ["5 Nie je zasunutá HPRO karta."]],
    [
      "can't be asked for",
      () => gateway.deeds.behave({ status: 14 }),
      ["5 Nie je možné pripojiť sa k OLVA eZdravie serveru."],
    ],
  ])("%s", async (_what, prepare, messages) => {
    await prepare();
    const from = doctor.frames.length;
    // Makes the plugin check the card again without a new login.
    doctor.send("UI_IDENTITY_CHANGE", doctor.user.ci, doctor.user.ci);
    await said("END", "overHpro", from);
    expect(since(from)).toEqual(messages);
  });

  it.each<[string, Mood, string]>([
    ["a missing card", { status: 1 }, "5 Nie je zasunutá HPRO karta."],
    ["a refusal", { refusal: { code: "E5", text: "Preťažené" } }, "5 E5 Preťažené"],
  ])("%s is told in the doctor's words when a patient is opened", async (_what, mood, message) => {
    // Limited to the search, so that the insurer check, which also runs when a patient is opened,
    // adds no message of its own.
    await gateway.deeds.behave({ ...mood, only: ["VyhladajZaznamyOVysetreniach_v3"] });
    expect(await ask("UI_PATIENT_ACTIVATED", "Breza")).toEqual([message]);
  });
});

describe("a closed visit", () => {
  it("is found by the next doctor, also by the exchange ticket that it answers", async () => {
    const sent = await write("Breza", section("vl", { text: "ECHO srdca" }), finding("prvý nález"));
    const messages = await close(sent);
    // The id of the written record serves below as the exchange ticket that the second visit
    // answers.
    const [ticket = ""] = await arrived("prvý nález");
    expect(messages).toEqual([`0 Zápis bol úspešný: ${ticket}`, print]);
    expect(waiting()).toEqual([]);

    // A section "od" with reason "V" and an id is what searchByTicket looks for.
    const od = section("od", { reason: option("V"), id: ticket });
    // The text is HTML already. It must come back with the same entities, neither lost nor escaped
    // twice.
    const answer = await write("Breza", od, finding("5 &lt; 6 &amp; EF 45 %"));
    await close(answer);
    // Changed before the window is opened, because a login checks the card.
    await gateway.deeds.insertCard(colleaguesCard);
    const internist = await server.openWindow("internista");
    expect(await ask("UI_PATIENT_ACTIVATED", "Breza", {}, internist)).toEqual(["0 Zoznam vyšetrení"]);
    expect(lastHtml(internist)).toContain("<b>Popis:</b> 5 &lt; 6 &amp; EF 45 %</p>");
    expect(lastHtml(internist)).toContain(`data-id="${ticket}"`);
    // A filter by one record changes the title from the list to the single record.
    expect(await search("Breza", { IDZaznamuVysetrenia: ticket }, internist)).toEqual([
      "0 Záznam o vyšetrení",
    ]);
    expect(lastHtml(internist)).toContain("prvý nález");
    await internist.close();

    await gateway.deeds.insertCard(doctorsCard);
    const change = (record: Stored, type: string) => ({
      session: record,
      section: { id: record.data?.[type]?.[0]?.id, type },
    });
    const from = doctor.frames.length;
    // Neither a change in the finding nor a patient without a birth number may start a search.
    // Both are sent first, so that a process of theirs would be counted below.
    const passedOver = { ...change(answer, "o"), patient: patient("Breza") };
    doctor.send("UI_DOC_CHANGE", passedOver, doctor.user.ci);
    doctor.send("UI_PATIENT_ACTIVATED", { patient: { ...patient("Breza"), rc: "" } }, doctor.user.ci);
    expect(await ask("UI_DOC_CHANGE", "Breza", change(answer, "od"))).toEqual([
      `0 Vyšetrenía pre VL=${ticket}`,
    ]);
    // The search by ticket gives the visit that answers it, not the one that issued it.
    expect(lastHtml()).toContain("EF 45 %");
    expect(lastHtml()).not.toContain("prvý nález");
    // One START for three messages: the first two were passed over.
    expect(doctor.frames.slice(from).filter(({ type }) => type === "START")).toHaveLength(1);
  });

  it("is no laboratory result, and nothing that was only booked", async () => {
    const results = await write("Breza", finding("z laboratória"));
    await save(results, { type: "lab-results", state: 1 });
    const booking = section("obj", { time: "o týždeň" });
    const booked = await write("Breza", booking);
    await save(booked, { type: "appointment", state: 1 });
    // The same booking, but with a finding beside it, which makes it a visit to be written despite
    // its type.
    const visit = await write("Breza", booking, finding("z ordinácie"));
    await close({ ...visit, type: "appointment" });
    // The number at the registry follows from the time stamp of the visit, so a record can be
    // looked for even if it was never announced.
    const numberOf = ({ ts = "" }: Stored) => olvaToNcziId("90001", String(ts));
    const ids = (await gateway.deeds.records()).map(({ id }) => id);
    expect([results, booked, visit].map((one) => ids.includes(numberOf(one)))).toEqual([false, false, true]);
  });

  it("ends as it was closed last, however long the registry thinks about its patient", async () => {
    const record = await write("Jedľa", finding("prvý záver"));
    const from = doctor.frames.length;
    const asked = (await gateway.deeds.seen()).length;
    // Holds up the lookup of the patient, so that the first closing is still under way when the
    // second comes.
    await gateway.deeds.behave({ delay: 1500, only: ["getJruzId"] });
    await save(record, { state: 1 });
    // Once the gateway has been asked, the first write is known to be waiting there; only then may
    // the delay be lifted.
    await expect.poll(async () => (await gateway.deeds.seen()).length, poll).toBeGreaterThan(asked);
    await gateway.deeds.behave();
    const data = content(finding("posledný záver"));
    // Reopened with new data and closed again. The inner save gives the record that the outer one
    // closes.
    await save(await save(record, { state: 0, grantSave: 1, data }), { state: 1 });
    const written = () => since(from).filter((text) => text.includes("Zápis bol úspešný"));
    // Both closings report success, but the later text must be the one that remains.
    await expect.poll(written, poll).toHaveLength(2);
    expect(await arrived("posledný záver")).toHaveLength(1);
  });

  it("stays one record however often it is closed", async () => {
    const record = await write("Orech", finding("prvé znenie"));
    await close(record);
    const ids = await arrived("prvé znenie");
    const opened = await save(record, { state: 0, grantSave: 1, data: content(finding("druhé znenie")) });
    await close(opened);
    // The same id with the new text: the record was replaced, not joined by a second one.
    expect(await arrived("druhé znenie")).toEqual(ids);
    expect(await arrived("prvé znenie")).toEqual([]);
  });

  it("of a patient whom the registry doesn't know stays here", async () => {
    // This refusal of the lookup means that the patient isn't registered. It is a final answer, so
    // the visit is not kept for later, unlike after a failure.
    await gateway.deeds.behave({ refusal: { code: "E700002", text: "neznámy" }, only: ["getJruzId"] });
    const record = await write("Cukor", finding("nikde"));
    const from = doctor.frames.length;
    await save(record, { state: 1 });
    // Nothing was written, so this waits for the end of the write itself instead of for the print
    // question.
    await said("END", `${rcOf("Cukor")}zapisVysetrenia`, from);
    expect(since(from)).toEqual(["5 pacient nebol v NCZI nájdený"]);
    expect(waiting()).toEqual([]);

    // He was registered since: searches believe what was once said, a write asks anew.
    await gateway.deeds.behave();
    expect(await search("Cukor")).toEqual(["5 pacient nebol v NCZI nájdený"]);
    expect(await close(await write("Cukor", finding("už áno")))).toEqual([
      expect.stringContaining("Zápis bol úspešný"),
      print,
    ]);
  });
});

it("asks for the patient's consent, and then shows what was asked for", async () => {
  expect(await search("Klenová", { pageSize: "5" })).toEqual(["5 Vyžaduje sa súhlas pacienta"]);
  // The message brings a button. Its payload still has the filter of the refused search, so that
  // the same search can follow the consent.
  const [{ code, payload }] = last("actions");
  expect(payload).toMatchObject({ filter: { pageSize: "5" } });
  // Plays the click on that button by sending its code with its payload.
  await ask(code, "Klenová", payload);
  // The consent holds from now on: a new search finds nothing, but is no longer refused.
  expect(await search("Klenová")).toEqual(["0 Nenašli sa žiadne záznamy"]);
});

it("says when a patient is insured elsewhere", async () => {
  const changed = { ...patient("Breza"), billTo: "27" };
  // Opening a patient also searches his records, so the warning is looked for among the messages
  // and not at a fixed place.
  expect(await ask("UI_PATIENT_ACTIVATED", "Breza", { patient: changed })).toContainEqual(
    expect.stringMatching(/^10 nesprávna ZP, evidovaný u: 2[45]$/),
  );
});

it("shows the message of a visit as it is written", async () => {
  const session = await write("Breza", finding("a &lt; b"));
  expect(await ask("UI_VYSETRENIE_XML", "Breza", { session })).toEqual(["0 eVyšetrenie - view XML"]);
  // Escaped in two steps: the text a < b stands in the XML as a &lt; b, and showing that XML as
  // text turns its & into &amp; once more.
  expect(last("dialog").body).toContain("&lt;originalText&gt;a &amp;lt; b&lt;/originalText&gt;");
});

describe("a visit that can't be written", () => {
  // Only the write is refused; the patient can still be looked up.
  const refused = { refusal: { code: "E5", text: "Preťažené" }, only: ["ZapisZaznamOVysetreni_v3"] };

  it("waits without any login, is announced at the next login, and goes when somebody asks", async () => {
    await gateway.deeds.behave(refused);
    const record = await write("Breza", finding("čaká"));
    expect(await close(record)).toEqual([kept, print]);
    const text = "Error: <kodChyby>E5</kodChyby><nazov>Preťažené</nazov>";
    // The try made on closing isn't counted: retry is null and repeated is 0, so the first run may
    // send the visit at once. The number of the patient was found before the refusal and is kept
    // along.
    expect(waiting()).toEqual([
      {
        idPrPzs: doctorsCard,
        ezIdPatient: `1${rcOf("Breza")}`,
        action: "zapisVysetrenie",
        created: expect.any(String),
        ...{ retry: null, repeated: 0, msg: text, log: [{ retry: null, msg: text }] },
        identity: {
          eZdravie: {
            zdravotnyPracovnik: doctorsCard,
            specializacia: "020",
            specializaciaText: "všeobecné lekárstvo",
          },
          pzs: { eZdravie: { odbornyUvar: "40001020101" } },
        },
        session: expect.objectContaining({ id: record.id, ts: record.ts }),
      },
    ]);
    // A second window of the same doctor, whose login brings the reminder.
    const other = await server.openWindow("doktor");
    await said("MESSAGE", "Máte neodoslané záznamy (1) do eZdravie.", 0, other);
    await other.close();

    // The change of a window keeps the number, and a foreign path leads nowhere.
    const edited = {
      ...record,
      state: 1,
      ts: "2020-01-01T00:00:00.000Z",
      data: content(finding("opravené")),
    };
    const change = (session: object) =>
      doctor.send("UI_DOC_CHANGE", { session, section: { type: "o", id: 1 } }, doctor.user.ci);
    // An open visit and an id that climbs out of the folder must both be ignored. They go ahead of
    // the valid change, so once that one is seen, they have been received as well.
    change({ ...edited, state: 0 });
    change({ ...edited, id: `../${doctorsCard}/${record.id}` });
    change(edited);
    await expect.poll(() => JSON.stringify(waiting()), poll).toContain("opravené");
    // Still a single file, with the old time stamp; resave shows that its content was changed
    // after it was kept.
    expect(waiting()).toMatchObject([
      { session: { id: record.id, ts: record.ts }, resave: expect.any(String) },
    ]);

    await gateway.deeds.behave();
    resend();
    await expect.poll(waiting, poll).toEqual([]);
    // What arrives is the corrected text, while the refused one never does.
    expect([await arrived("opravené"), await arrived("čaká")]).toMatchObject([[expect.any(String)], []]);
  });

  it("waits for a gateway that is away", async () => {
    await gateway.stop();
    expect(await close(await write("Breza", finding("bez brány")))).toEqual([kept, print]);
    // A gateway that is away proves nothing about the patient, so this message differs from the
    // one about a patient who wasn't found.
    expect(await search("Hruška")).toEqual(["5 pacienta sa nepodarilo overiť v NCZI"]);
    // The server keeps running, so the write must find the new gateway without a restart.
    gateway = await startStandIn("ezdravie", folder);
    resend();
    await expect.poll(waiting, poll).toEqual([]);
    expect(await arrived("bez brány")).toHaveLength(1);
  }, 60_000);

  it("goes again when it was changed while it was sent", async () => {
    await gateway.deeds.behave(refused);
    const record = await write("Breza", finding("pôvodné"));
    await close(record);
    // The record is taken, but the answer is held back, which leaves time for a change in the
    // middle of the write.
    await gateway.deeds.behave({ holds: true, only: refused.only });
    resend();
    await expect.poll(() => arrived("pôvodné"), poll).toHaveLength(1);
    const session = { ...record, state: 1, data: content(finding("zmenené počas")) };
    doctor.send("UI_DOC_CHANGE", { session, section: { type: "o", id: 1 } }, doctor.user.ci);
    await expect.poll(() => JSON.stringify(waiting()), poll).toContain("zmenené počas");
    // The stamp of this change. A different one later shows that the visit was noted again after
    // the first write had ended.
    const changed = waiting().map(({ resave }) => resave);
    await gateway.deeds.behave();
    // Once that is written, the change is noted anew.
    await expect.poll(() => waiting().map(({ resave }) => resave), poll).not.toEqual(changed);
    // A fresh start: the new content has no failed try behind it.
    expect(waiting()).toMatchObject([{ repeated: 0 }]);
    // A click does nothing as long as the first run is ending.
    const waitingAfterClick = () => {
      resend();
      return waiting();
    };
    // A single click could fall into the end of the first run and be lost, so each poll clicks
    // again.
    await expect.poll(waitingAfterClick, poll).toEqual([]);
    expect(await arrived("zmenené počas")).toHaveLength(1);
  });

  it("keeps what was changed while it was refused once more, and goes with its cancelled visit", async () => {
    await gateway.deeds.behave(refused);
    const record = await write("Breza", finding("prvý pokus"));
    await close(record);
    const opened = await save(record, { state: 0, grantSave: 1, data: content(finding("druhý pokus")) });
    // Refused after a second and a half, so that the change below arrives while the write is still
    // open.
    await gateway.deeds.behave({ ...refused, delay: 1500 });
    const asked = (await gateway.deeds.seen()).length;
    const closing = close(opened);
    await expect.poll(async () => (await gateway.deeds.seen()).length, poll).toBeGreaterThan(asked);
    const session = { ...record, state: 1, data: content(finding("dopísané počas")) };
    doctor.send("UI_DOC_CHANGE", { session, section: { type: "o", id: 1 } }, doctor.user.ci);
    // The closing fails with the second text, which must not overwrite the third one in the file.
    expect(await closing).toEqual([kept, print]);
    await expect.poll(() => JSON.stringify(waiting()), poll).toContain("dopísané počas");

    // The file goes with the visit, without a run being asked for.
    await save(session, { state: 2, force: true });
    await expect.poll(waiting, poll).toEqual([]);
  });

  it("goes to the patient whose birth number has been put right meanwhile", async () => {
    await gateway.deeds.behave(refused);
    const { id, rc } = patient("Rakytová");
    await close(await write("Rakytová", finding("správny človek")));
    expect(waiting()).toMatchObject([{ ezIdPatient: `1${rcOf("Rakytová")}` }]);
    await doctor.call("PATCH", "/patients", { id, rc: "760216 / 1237" });
    // The number found for the old birth number is dropped. With null there, the next run looks
    // the patient up by the new one, here stored without blanks and slash.
    await expect.poll(waiting, poll).toMatchObject([{ ezIdPatient: null, rc: "7602161237" }]);
    await gateway.deeds.behave();
    resend();
    await expect.poll(waiting, poll).toEqual([]);
    const records = await gateway.deeds.records();
    expect(records.find(({ entry }) => entry.includes("správny človek"))?.patient).toBe("17602161237");
    const from = doctor.frames.length;
    // Puts the patient back as the copy in patients has him.
    await doctor.call("PATCH", "/patients", { id, rc });
    // The window is told that nobody else has the number that he leaves.
    await expect.poll(() => since(from), poll).toContain("- rc-7602161237");
  });

  it("counts no try when card or gateway are gone, and one when it is refused", async () => {
    await gateway.deeds.insertCard("");
    // Nobody can look him up either.
    for (const name of ["Gaštan", "Topoľ"])
      expect(await close(await write(name, finding("bez karty")))).toEqual([kept, print]);
    // Without a card the lookup fails too, so the birth number is kept in place of the patient's
    // number. The order of the two files is left open.
    expect(waiting().map(({ ezIdPatient, rc }) => [ezIdPatient, rc])).toEqual(
      expect.arrayContaining([
        [null, rcOf("Gaštan")],
        [null, rcOf("Topoľ")],
      ]),
    );
    const failure = "Opravný zápis do NCZI zlyhal. Možno karta ?";
    // Starts a run that is expected to fail, waits for its message and gives the counts of both
    // visits.
    const runs = async () => {
      const from = doctor.frames.length;
      resend();
      await said("MESSAGE", failure, from);
      return waiting().map(({ repeated }) => repeated);
    };
    // The run ends when it asks for the card, before any visit is touched.
    expect(await runs()).toEqual([0, 0]);
    await gateway.deeds.insertCard(doctorsCard);
    // Now the card is there, but the write answers with status 14, which ends the run and leaves
    // the record as it was.
    await gateway.deeds.behave({ status: 14, only: refused.only });
    expect(await runs()).toEqual([0, 0]);

    await gateway.deeds.behave(refused);
    resend();
    // A refusal is a real try. The log has two entries, because the reason differs from the one
    // noted when the patient couldn't be verified.
    await expect
      .poll(() => waiting().map(({ repeated, log }) => [repeated, log.length]), poll)
      .toEqual([
        [1, 2],
        [1, 2],
      ]);
    // They are left alone for an hour now.
    await gateway.deeds.behave();
    resend();
    // Nothing announces that nothing was sent, so this waits a fixed time.
    await new Promise((resolve) => setTimeout(resolve, 500));
    expect(waiting()).toHaveLength(2);
    // Nothing is written of visits that were deleted.
    for (const { session } of waiting()) await doctor.call("DELETE", `/hrs/${session.id}`);
    // A run looks whether the visit still exists before it looks at the pause, so the hour doesn't
    // keep these files.
    resend();
    await expect.poll(waiting, poll).toEqual([]);
    expect(await arrived("bez karty")).toEqual([]);
  });

  it(
    "is written after a power cut in the middle",
    async () => {
      // The write reaches the gateway but gets no answer, so the server can be killed in the
      // middle of it.
      await gateway.deeds.behave({ stalls: true, only: refused.only });
      const record = await write("Breza", finding("výpadok"));
      const from = (await gateway.deeds.seen()).length;
      // Saved without close, whose print question would have to wait for the stalled write.
      await save(record, { state: 1 });
      // Counts the writes since this test began. The gateway runs on while the server is down, so
      // its list covers both of them.
      const writes = async () =>
        (await gateway.deeds.seen()).slice(from).filter(({ name }) => name === refused.only[0]);
      await expect.poll(writes, poll).toHaveLength(1);
      await server.kill();
      await gateway.deeds.behave();
      await start();
      // The second write comes without a click: the restarted server takes up the visit by itself.
      await expect.poll(writes, poll).toHaveLength(2);
      expect(await arrived("výpadok")).toHaveLength(1);
      expect(waiting()).toEqual([]);
    },
    startLimit,
  );
});

it("twenty visits begun at once by ten windows arrive under twenty numbers", async () => {
  // Ten windows with two visits each, begun without waiting for one another.
  const windows = await Promise.all(Array.from({ length: 10 }, () => server.openWindow("doktor")));
  const records = await Promise.all(
    [...windows, ...windows].map((window, n) => writeAt(window, "Breza", finding(`naraz ${n}.`))),
  );
  await Promise.all(records.map((record) => save(record, { state: 1 })));
  await expect.poll(async () => (await arrived("naraz")).length, poll).toBe(20);
  // Numbers follow from the time stamps, so two visits begun in the same moment must still get
  // different ones.
  expect(new Set(await arrived("naraz")).size).toBe(20);
}, 60_000);
