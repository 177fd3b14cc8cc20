/*
 * Closes records against demo insurers that can be slowed, stopped or made to answer badly, and
 * checks what becomes of the prescriptions in them. The outcome is read in three places: status
 * and barcode in the stored record, the insurer's own books, and the notes that wait on the disk.
 * One practice with its insurers serves the whole run, so what earlier tests registered stays in
 * the books. Tests therefore search by section id, compare with a count taken before, or look at
 * the last entries. The final test reads the log that the others have filled.
 */
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { afterEach, describe, expect, it } from "vitest";
import type { Mood } from "../../../demo/services/poistovne/soap-server.ts";
import type { Hr } from "../../../shared/types/record.ts";
import { content, type FieldDraft, r, type SectionDraft, section, vd } from "../../../test/builders.ts";
import { InsuredPractice, shown } from "../../../test/insurers.ts";
import type { UserWindow } from "../../../test/server-process.ts";
import { shareForTries } from "../../../test/tries.ts";

let practice: InsuredPractice;
/**
 * Not a constant: the window is lost with the server process that one test kills, and a new one
 * takes its place. The helpers read the variable at the time of the call, so they go on working.
 */
let doctor: UserWindow;

/**
 * Only a close whose summary is this word wakes the service `ozvena`, which then holds that close
 * up. Other closes aren't delayed by it.
 */
const stalled = "čaká";

shareForTries(async () => {
  // Kept short so that the fixed waits further down are long enough for waiting prescriptions to
  // be tried again.
  const recoveryPause = 300;
  practice = await InsuredPractice.open({
    "vszp-predpis": { recoveryPause },
    "vszp-recovery": { recoveryPause },
    "union-predpis": {},
    // Another service for whose answer a close waits.
    ozvena: {
      stall: true,
      waitForMe: true,
      data: ["session"],
      subscribeTo: { DATA_SESSION_CLOSE: { where: [`session.summary == '${stalled}'`] } },
    },
  });
  doctor = await practice.server.openWindow("doktor");
  return () => practice.remove();
});
// Runs after a failed test too, so a broken insurer isn't left to the next one. It resets `vszp`
// alone: whoever changes another insurer has to reset it himself.
afterEach(() => practice.insurers.deeds.behave("vszp"));

const drug = (code = "0001", fields: { [name: string]: FieldDraft } = {}): SectionDraft =>
  r("", "1-0-0", { id: ["PERINDOPRIL | tbl", { id: code, idClassid: "liek" }], ...fields });
/**
 * Pairs of status and barcode in the order of the sections: `[1, barcode]` is registered, `[-1,
 * null]` refused, `[2, null]` still without an answer. A record without such sections gives
 * undefined, which the cancellations at the end rely on.
 */
const answers = (hr: Hr, code = "r") =>
  hr.data?.[code]?.map(({ value }) => [value["status"]?.value, value["barcode"]?.value]);
/**
 * Looks up the first prescription of the record alone. The ids must be unique over the whole run,
 * so the record has to come from `write` below.
 */
const registered = async (hr: Hr) => {
  const [{ id }] = hr.data?.["r"] ?? [{ id: "" }];
  const all = await practice.insurers.deeds.registered("vszp");
  return all.filter(({ record }) => record.ExternyIdentifikatorRiadku === id);
};
/** As a window does when a closed record is changed. */
const reopen = (record: Hr): Promise<Hr> =>
  doctor.call("PUT", `/patients/${record.patientId}/hrs/${record.id}`, { ...record, state: 0, grantSave: 1 });

const folder = () => join(practice.server.root, "vszp-recovery");
/** For a moment also the note about a request that has just left. */
const waiting = () => readdirSync(folder());

/** Sections get ids of their own, by which the insurer's books are searched. */
let last = 0;
/**
 * The record is stored twice: first as the builders make it, then with the new ids, because the
 * insurer is sent the id that is stored. The counter is never reset, so no two tests share an id.
 */
function write(lastName: string, ...sections: SectionDraft[]) {
  return practice.write(doctor, lastName, ...sections).then(async (record) => {
    for (const entry of Object.values(record.data ?? {}).flat()) entry.id = `t${++last}`;
    return doctor.call("PUT", `/patients/${record.patientId}/hrs/${record.id}`, record);
  });
}

it("gets a barcode for each prescription, or the insurer's reason", async () => {
  const record = await write("Dubový", drug(), drug("0002"));
  const refused = await practice.close(doctor, record);
  // Two equal messages, not one with the reason doubled: both refusals go out under the same id,
  // and the set in `tellOutcomes` holds an equal reason once.
  expect(refused.messages).toEqual(Array(2).fill("5 Chýba diagnóza, pre ktorú sa predpisuje."));
  expect(refused.stored.state).toBe(0);
  // A status of -1 without a barcode is what `checkPredpisStatus` lets through, so the next close
  // sends both again.
  expect(answers(refused.stored)).toEqual(Array(2).fill([-1, null]));
  const undosed = r("", "", { id: ["PERINDOPRIL | tbl", { id: "0001", idClassid: "liek" }] });
  // The order of the sections decides here: the first drug stands before the diagnosis and is
  // refused for want of one, while the undosed drug stands after it and lacks only its dosage. The
  // later message carries both reasons, so the last one is compared.
  const { messages: both } = await practice.close(doctor, await write("Dubový", drug(), vd("I10"), undosed));
  expect(both.at(-1)).toBe("5 Chýba diagnóza, pre ktorú sa predpisuje.<br>Chýba dávkovanie.");

  const [diagnosis] = content(vd("I10"))["vd"] ?? [];
  // The order of -1 puts the diagnosis ahead of the two drugs that are already in the record.
  // Appended behind them, it would not count for them.
  const { stored, messages } = await practice.close(doctor, refused.stored, {
    // As some patients are stored.
    billTo: "2521",
    data: { ...refused.stored.data, vd: [{ ...diagnosis, order: -1 }] },
  });
  expect([stored.state, messages]).toEqual([1, []]);
  const barcodes = (await practice.insurers.deeds.registered("vszp")).map(({ barcode }) => barcode);
  // The two are sent side by side, so which drug gets which barcode is open. Sorting leaves only
  // the question whether both new barcodes have arrived.
  expect(
    answers(stored)
      ?.map(([, barcode]) => barcode)
      .sort(),
  ).toEqual(barcodes.slice(-2));
});

it("reaches the insurer for a foreigner who was added to the demo practice", async () => {
  const guest = {
    firstName: "László",
    lastName: "Kővári",
    code: "123456789-HU",
    billTo: "25",
    gender: "male",
  };
  practice.patients.push(await doctor.call("POST", "/patients", guest));
  const { stored, messages } = await practice.close(doctor, await write("Kővári", vd("I10"), drug()));
  expect([stored.state, messages]).toEqual([1, []]);
});

it("cancels a prescription, and says why when it can't", async () => {
  // Makes a record whose only section is the cancellation, so state and messages can come from
  // nothing else.
  const close = async (barcode: string, props: object = {}, changes = {}) => {
    const record = await write("Dubový", section("xr", { barcode: [barcode, { ...props }] }));
    const { stored, messages } = await practice.close(doctor, record, changes);
    return { state: stored.state, messages, stored };
  };
  const { stored } = await practice.close(doctor, await write("Dubový", vd("I10"), drug()));
  const [[, barcode] = []] = answers(stored) ?? [];

  // With the property set, only one way of cancelling is tried. It is the wrong one for this
  // prescription, so the refusal stands and the record stays open.
  expect(await close(String(barcode), { propOpakovany: true })).toMatchObject({
    state: 0,
    messages: [`5 Preskripčný záznam ${barcode} sa ruší inou operáciou.`],
  });
  // Nobody knows whether it was a repeated one: both ways are tried, and one is enough.
  const cancelled = await close(String(barcode));
  expect(cancelled.state).toBe(1);
  expect(await registered(stored)).toMatchObject([{ isCancelled: true }]);
  // The record was opened again: what is cancelled stays so, though the insurer refuses to do it twice.
  const before = (await practice.insurers.deeds.seen("vszp")).length;
  expect((await practice.close(doctor, await reopen(cancelled.stored))).stored.state).toBe(1);
  // A section with a barcode is cancelled at every close, whether or not that was done before.
  // Without the property both ways are tried, hence two more requests.
  expect((await practice.insurers.deeds.seen("vszp")).length).toBe(before + 2);
  expect(await close("990000")).toMatchObject({
    state: 0,
    messages: [expect.stringMatching("5 Preskripčný záznam 990000 neexistuje.<br>")],
  });
});

describe("what the doctor reads when the insurer", () => {
  const uncertain = expect.stringMatching(/^10 .*riadne neodpovedala.*– Dubový Jozef \d{4}, PERINDOPRIL/);
  // A fault is a clear refusal: the record stays open with -1. After an answer that can't be read
  // the prescription may be registered, so the record closes with 2 and the doctor is warned. The
  // markup in the fault must reach him escaped.
  it.each<[string, Mood, number, string[]]>([
    ["has a fault", { fault: "ORA-01017: <b>chyba</b>" }, 0, ["5 ORA-01017: &lt;b&gt;chyba&lt;/b&gt;"]],
    ["shows a page", { page: "<html><body>Údržba</body></html>" }, 1, [uncertain]],
    ["talks nonsense", { nonsense: "OK" }, 1, [uncertain]],
    ["leads elsewhere", { page: "", status: 302 }, 1, [uncertain]],
  ])("%s", async (_what, mood, state, messages) => {
    await practice.insurers.deeds.behave("vszp", mood);
    const record = await write("Dubový", vd("I10"), drug());
    const closed = await practice.close(doctor, record);
    // A run through what waits may tell it once more, in the same place.
    expect([closed.stored.state, [...new Set(closed.messages)]]).toEqual([state, messages]);
    expect(answers(closed.stored)).toEqual([[state ? 2 : -1, null]]);
    await expect.poll(waiting).toEqual([]);
  });
});

it("hands over each doctor's prescriptions with his own login", async () => {
  // The delay makes the requests of the three doctors overlap; one after another, a mixed-up login
  // would hardly show.
  await practice.insurers.deeds.behave("vszp", { delay: 300 });
  const internist = await practice.server.openWindow("internista");
  const paediatrician = await practice.server.openWindow("pediater");
  const before = (await practice.insurers.deeds.seen("vszp")).length;
  const records = await Promise.all([
    write("Borievková", vd("I10"), ...Array.from({ length: 10 }, () => drug())),
    practice.write(internist, "Klenová", vd("I50.0"), drug(), drug("0003")),
    practice.write(paediatrician, "Jahodová", vd("J45.0"), drug("0002")),
  ]);
  const closed = await Promise.all(
    [doctor, internist, paediatrician].map((window, place) => practice.close(window, records[place] as Hr)),
  );
  expect(closed.map(({ stored, messages }) => [stored.state, messages])).toEqual(Array(3).fill([1, []]));
  const seen = (await practice.insurers.deeds.seen("vszp")).slice(before) as unknown as {
    login: { username: string };
    input: {
      Vstup: { TokenPouzivatela: { Login: string }; PreskripcnyZaznam: { KodPredpisujuciLekar: string } };
    };
  }[];
  // Three places name the doctor: the login of the connection, the token inside the request and
  // the code of the prescriber. Joined into one text, they have to agree within the same request.
  const names = seen.map(({ login, input: { Vstup } }) =>
    [login.username, Vstup.TokenPouzivatela.Login, Vstup.PreskripcnyZaznam.KodPredpisujuciLekar].join(),
  );
  // Ten, two and one prescriptions, sorted because the order in which they arrive is not fixed.
  expect(names.sort()).toEqual([
    ...Array(1).fill("gastanova,gastanova,A90003008"),
    ...Array(2).fill("javor,javor,A90002001"),
    ...Array(10).fill("lipova,lipova,A90001020"),
  ]);
});

const noted = () => waiting().map((name) => readFileSync(join(folder(), name), "utf8"));

it("keeps a prescription for an insurer who is not there, and registers it once when he is back", async () => {
  const [record, cancelled] = [
    await write("Dubový", vd("I10"), drug()),
    await write("Dubový", vd("I10"), drug()),
  ];
  await practice.insurers.stop();
  for (const one of [record, cancelled]) {
    const { stored } = await practice.close(doctor, one);
    expect([stored.state, answers(stored)]).toEqual([1, [[2, null]]]);
  }
  await doctor.next("SAGA_SESSION_R_WARNING");
  await expect.poll(waiting).toHaveLength(2);
  // One of the two visits is called off while its prescription waits. Its note must go without
  // anything being registered.
  await doctor.call("PATCH", "/hrs", { id: cancelled.id, state: 2 });

  await practice.startInsurers();
  await expect.poll(waiting).toEqual([]);
  // An empty folder shows only that the first sending is over. The pause leaves time for a second
  // one, which would appear as another entry in the books.
  await wait(700);
  expect([await registered(record), await registered(cancelled)]).toMatchObject([
    [{ username: "lipova" }],
    [],
  ]);
});

it("keeps a prescription while the insurer is closed for maintenance, and registers it once afterwards", async () => {
  const waits = /^10 <b>Poisťovňa VšZP je nedostupná\.<\/b> Predpisy sa odošlú neskôr.*PERINDOPRIL/;
  // The status 503 makes the difference to the page in the table above: there the prescription may
  // have been taken, here it has not, so it can wait and be sent later.
  const closed = { page: "<html><body>Údržba</body></html>", status: 503 };
  await practice.insurers.deeds.behave("vszp", closed);
  const { stored, messages } = await practice.close(doctor, await write("Dubový", vd("I10"), drug()));
  expect([stored.state, answers(stored)]).toEqual([1, [[2, null]]]);
  expect(messages).toEqual([expect.stringMatching(waits)]);
  // Several runs later it still waits.
  await wait(1500);
  await expect.poll(waiting).toHaveLength(1);
  await practice.insurers.deeds.behave("vszp");
  await expect.poll(waiting).toEqual([]);
  expect(await registered(stored)).toHaveLength(1);
});

it("sends what the record says then, and writes the answer into it for good", async () => {
  const [corrected, reopened] = [
    await write("Dubový", vd("I10"), drug("0001", { qty: "3" })),
    await write("Dubový", vd("I10"), drug("0001", { qty: "3" })),
  ];
  await practice.insurers.stop();
  const { stored: known } = await practice.close(doctor, corrected);
  // Works on a copy, because `known` is needed once more below as the outdated state of another
  // window.
  const change = (record: Hr, qty: string): Hr => {
    const changed = structuredClone(record);
    Object.assign(changed.data?.["r"]?.[0]?.value ?? {}, { qty: { value: qty } });
    return changed;
  };
  const save = (record: Hr) => doctor.call("PUT", `/patients/${record.patientId}/hrs/${record.id}`, record);
  await save(change(known, "1"));
  const opened = await reopen((await practice.close(doctor, reopened)).stored);
  // Opened before the insurer is back, or the message about the altered record could be missed.
  const colleague = await practice.server.openWindow("internista");
  await practice.startInsurers();

  await expect.poll(async () => (await registered(corrected)).length).toBe(1);
  const [{ barcode, record } = { barcode: "", record: {} }] = await registered(corrected);
  expect(record.MnozstvoVykazane).toBe("1");
  const { payload } = await colleague.next("PATIENT_HR_ALTERED");
  expect(answers(payload.hr as Hr)).toEqual([[1, barcode]]);
  // A window that still takes it for waiting.
  const late = await save(change(known, "2"));
  // The outdated copy has status 2 and no barcode. Saving it changes the quantity, but must not
  // wipe out the answer that has come meanwhile.
  expect([answers(late), late.data.r[0].value.qty.value]).toEqual([[[1, barcode]], "2"]);

  // Who has opened a record again has all the time that he needs.
  await wait(700);
  // One note is left, that of the reopened record: while the record is open, nothing is sent for
  // it.
  expect([waiting().length, await registered(reopened)]).toEqual([1, []]);
  const { stored, messages } = await practice.close(doctor, change(opened, "1"));
  expect([stored.state, messages]).toEqual([1, []]);
  await expect.poll(waiting).toEqual([]);
  expect(await registered(reopened)).toMatchObject([{ record: { MnozstvoVykazane: "1" } }]);
});

it("tells all windows what the insurer refuses later", async () => {
  const record = await write("Dubový", vd("I10"), drug());
  await practice.insurers.stop();
  const { stored } = await practice.close(doctor, record);
  // The diagnosis is taken out of the closed record while the prescription waits. What is sent
  // later follows the record as it is then, so the insurer refuses it.
  const { vd: _diagnosis, ...data } = stored.data ?? {};
  await doctor.call("PUT", `/patients/${record.patientId}/hrs/${record.id}`, { ...stored, data });
  const colleague = await practice.server.openWindow("internista");
  await practice.startInsurers();
  await expect
    .poll(() => shown(colleague, 0).at(-1))
    .toMatch(/odmietla: Chýba diagnóza, .*znova neodošlú.*Dubový Jozef \d{4}, PERINDOPRIL/);
  expect(answers(await doctor.call("GET", `/hrs/${record.id}`))).toEqual([[-1, null]]);
  await expect.poll(waiting).toEqual([]);
});

it("closes in time when the insurer says nothing, takes a late answer, and sends nothing twice", async () => {
  // Both delays are longer than the 25 s that a close waits. The answer after 27 s still finds its
  // way into the record; the one after 40 s is not taken, and the status stays at 2.
  await practice.insurers.deeds.behave("vszp", { delay: 40_000 });
  await practice.insurers.deeds.behave("union", { delay: 27_000 });
  const [silent, late] = await Promise.all(
    ["Dubový", "Tŕňová"].map(async (lastName) =>
      practice.close(doctor, await write(lastName, vd("I10"), drug())),
    ),
  );
  // Too late, both would be open.
  for (const closed of [silent, late])
    expect([closed?.stored.state, answers(closed?.stored as Hr)]).toEqual([1, [[2, null]]]);
  const now = async (closed = late) => answers(await doctor.call("GET", `/hrs/${closed?.stored.id}`));
  await expect.poll(now).toEqual([[1, expect.stringMatching(/^27/)]]);
  await expect.poll(waiting).toEqual([]);
  await wait(700);
  // The silent insurer did register it. A second entry would mean that an unanswered request had
  // been sent again.
  expect(await registered(silent?.stored as Hr)).toHaveLength(1);
  expect(await now(silent)).toEqual([[2, null]]);
  await practice.insurers.deeds.behave("union");
});

it("registers once what the insurer took before a power cut, and asks before it sends the rest again", async () => {
  const { stored: earlier } = await practice.close(doctor, await write("Dubový", vd("I10"), drug(), drug()));
  const [first, second] = (answers(earlier) ?? []).map(([, barcode]) =>
    section("xr", { barcode: [String(barcode), { propOpakovany: false }] }),
  ) as [SectionDraft, SectionDraft];
  const { stored: cancelled } = await practice.close(doctor, await write("Dubový", first));
  const cancelling = await write("Dubový", second);
  const countCancelled = async () =>
    (await practice.insurers.deeds.registered("vszp")).filter(({ isCancelled }) => isCancelled).length;
  const before = await countCancelled();
  const answered = await write("Dubový", vd("I10"), drug());
  const unanswered = await write("Dubový", vd("I10"), drug());
  const isRegistered = (record: Hr) => expect.poll(async () => (await registered(record)).length).toBe(1);

  // The closes are cut off by the kill and would reject. Turning that into a text lets the test
  // check below that none of them had finished before.
  const breakOff = (record: Hr, changes = {}) =>
    practice.close(doctor, record, changes).catch(() => "broken off");
  const closings = [breakOff(answered, { summary: stalled })];
  // The answer is on the disk, but `ozvena` still holds the close up, so the record doesn't have
  // it yet. Only now may the insurer be slowed down, or this answer would be late as well.
  await expect.poll(noted).toEqual([expect.stringContaining('"status":1')]);
  await practice.insurers.deeds.behave("vszp", { delay: 5000 });
  closings.push(breakOff(unanswered), breakOff(cancelling));
  // The insurer must have both requests in his books before the server dies; his answers are 5 s
  // late and get lost. Killed sooner, the server might never have sent them.
  await isRegistered(unanswered);
  await expect.poll(countCancelled).toBe(before + 1);
  await practice.server.kill();
  expect(await Promise.all(closings)).toEqual(Array(3).fill("broken off"));
  await practice.insurers.deeds.behave("vszp");

  await practice.startServer();
  doctor = await practice.server.openWindow("doktor");
  const closeAsBefore = async (record: Hr) => {
    const { stored, messages } = await practice.close(doctor, record);
    // At his login the doctor has read what other insurers' silence left.
    return [stored.state, answers(stored), messages.filter((text) => !text.startsWith("10 "))];
  };
  // Whoever cancels the visit of that prescription reads that it may be valid.
  const open = () =>
    doctor.frames.flatMap(({ type, payload }) => (type === "OPEN_CANCELLATIONS" ? payload.barcodes : []));
  await expect.poll(open).toContain(second.fields["barcode"]?.value);
  const [{ barcode } = {}] = await registered(answered);
  // The barcode comes from the note that outlived the kill. One entry in the books shows that
  // nothing was sent a second time.
  expect(await closeAsBefore(answered)).toEqual([1, [[1, barcode]], []]);
  expect(await registered(answered)).toHaveLength(1);

  // Here the note has no answer. The first close sends nothing, refuses and says that the answer
  // was lost; the doctor decides by closing again, and only that second close brings a barcode.
  expect(await closeAsBefore(unanswered)).toEqual([
    0,
    [[-1, null]],
    [expect.stringMatching("^5 PERINDOPRIL: Odpoveď poisťovne sa stratila")],
  ]);
  expect(await registered(unanswered)).toHaveLength(1);
  expect(await closeAsBefore(unanswered)).toEqual([1, [[1, expect.any(String)]], []]);
  await expect.poll(waiting).toEqual([]);
  // The insurer refuses to cancel anything twice.
  for (const record of [await reopen(cancelled), cancelling])
    expect(await closeAsBefore(record)).toEqual([1, undefined, []]);
});

it("writes no password into any log", () => {
  const log = readFileSync(join(practice.server.root, "log/vszp-req.log"), "utf8");
  // Without these two checks an empty log would pass too. They need the requests of the tests
  // above, so this one can't run alone.
  expect(log).toContain("UlozPreskripcnyZaznam");
  expect(log).toContain("***");
  expect(log + practice.server.output()).not.toContain("demo-vszp");
});
