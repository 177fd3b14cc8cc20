/*
 * Runs calendar import and export through a started app: files go in by the upload route, or once
 * by the model's own `importIcal`, and exports are read back from the app's data folder.
 * `calendar` and `event` build the text of a file, `upload` sends it, and `stored` shows what the
 * appointment store holds afterwards. All tests share one app, and both stores are emptied before
 * each test, so tests that ran side by side would delete each other's records. The expected times
 * carry the offsets of Central Europe, many of them close to a change of clocks.
 */
import { readFile, writeFile } from "node:fs/promises";
import iconv from "iconv-lite";
import { afterAll, beforeAll, beforeEach, describe, expect, it } from "vitest";
import { type ClinicalApp, startClinicalApp } from "../../../test/clinical-app.ts";
import { custom } from "../custom/model.ts";

let rest: ClinicalApp;
beforeAll(async () => {
  rest = await startClinicalApp({ models: [custom] });
});
afterAll(() => rest.close());
beforeEach(async () => {
  // Patients have to go too: an import looks for existing ones by their code, so those of an
  // earlier test would change the names that the next one expects.
  await Promise.all([rest.models.appointment.destroyAll(), rest.models.patient.destroyAll()]);
});

/**
 * Lines of a calendar file end with CRLF; the empty last item gives the closing line its own. A
 * zone is only a list of lines as well, so it can be passed like an event.
 */
const calendar = (...events: string[][]): string =>
  ["BEGIN:VCALENDAR", "VERSION:2.0", ...events.flat(), "END:VCALENDAR", ""].join("\r\n");
const event = (...lines: string[]): string[] => ["BEGIN:VEVENT", ...lines, "END:VEVENT"];
/**
 * Text is sent as UTF-8. Bytes are for content that a string can't hold, such as another encoding
 * or a letter cut in two.
 */
const upload = (text: string | Uint8Array<ArrayBuffer>, params?: object) => {
  const form = new FormData();
  form.set("file", new File([text], "objednavky.ics"));
  form.set("type", "ical");
  if (params) form.set("params", JSON.stringify(params));
  return rest.post("/customs/import-data", form);
};
/**
 * Sorted by `extId`, so that the expectations don't rest on the order in which the store answers.
 * A missing one compares as the text "undefined".
 */
const stored = async () =>
  (await rest.models.appointment.find()).sort((a, b) =>
    String(a.ref?.extId) < String(b.ref?.extId) ? -1 : 1,
  );

describe("import", () => {
  it("stores each event once, as the file has it now", async () => {
    const visit = (summary: string, type: string, time: string) =>
      event("UID:1", `SUMMARY:${summary}`, `CATEGORIES:${type}`, `DTSTART:${time}`, `DTEND:${time}`);
    expect((await upload(calendar(visit("Kontrola", "K", "20260305T070000Z")))).status).toBe(204);
    const [first] = await stored();
    await upload(calendar(visit("Odber\\, nalačno", "OKI", "20260706T070000Z")));
    // The same `id` shows that the event was updated and not replaced by a new one. Start and end
    // are equal in the file, and such a visit gets five minutes: 07:00 UTC is 09:00 in July, so it
    // ends at 09:05.
    expect(await stored()).toEqual([
      expect.objectContaining({
        id: first?.id,
        title: "Odber, nalačno",
        type: "OKI",
        start: "2026-07-06T09:00:00+02:00",
        end: "2026-07-06T09:05:00+02:00",
        patient: "",
        ref: { extId: "1", patientId: null },
      }),
    ]);
    const path = rest.app.olvaPath("again.ics");
    await writeFile(path, calendar(visit("Kontrola", "K", "20260305T070000Z")));
    // The prefix is put before the UID, so event 1 becomes "stary-1" and stands beside "1" instead
    // of overwriting it.
    await rest.models.appointment.importIcal(path, undefined, "stary-");
    expect((await stored()).map(({ ref }) => ref?.extId)).toEqual(["1", "stary-1"]);
  });

  it("reads times with a zone, in UTC, without any, of whole days and by their length", async () => {
    // A zone that the file itself describes, five hours behind UTC the whole year: 03:00 there is
    // 08:00 UTC, which is 09:00 here in March.
    const zone = [
      ...["BEGIN:VTIMEZONE", "TZID:Far", "BEGIN:STANDARD", "DTSTART:19700101T000000"],
      ...["TZOFFSETFROM:-0500", "TZOFFSETTO:-0500", "END:STANDARD", "END:VTIMEZONE"],
    ];
    const at = (uid: string, ...times: string[]) => event(`UID:${uid}`, "SUMMARY:x", ...times);
    const file = calendar(
      zone,
      at("a", "DTSTART;TZID=Central Europe Standard Time:20260329T010000", "DTEND:20260329T010000Z"),
      at("b", "DTSTART;TZID=Europe/Bratislava:20261025T033000", "DURATION:PT45M"),
      at("c", "DTSTART;TZID=Far:20260305T030000", "DTEND;TZID=Far:20260305T031000"),
      at("d", "DTSTART:20260705T080000", "DTEND:20260705T081000"),
      at("e", "DTSTART;VALUE=DATE:20260329"),
    );
    const read = async () => (await stored()).map(({ start, end }) => [start, end]);
    // Event a ends at 01:00 UTC, the moment when clocks jump from 02:00 to 03:00. Event b starts
    // after the clocks went back, so it already has +01:00, and 45 minutes lead to 04:15. Event d
    // names no zone and is read as local time. Event e is a whole day and ends at the next
    // midnight, though that day has only 23 hours.
    const here = [
      ["2026-03-29T01:00:00+01:00", "2026-03-29T03:00:00+02:00"],
      ["2026-10-25T03:30:00+01:00", "2026-10-25T04:15:00+01:00"],
      ["2026-03-05T09:00:00+01:00", "2026-03-05T09:10:00+01:00"],
      ["2026-07-05T08:00:00+02:00", "2026-07-05T08:10:00+02:00"],
      ["2026-03-29T00:00:00+01:00", "2026-03-30T00:00:00+02:00"],
    ];
    await upload(file);
    expect(await read()).toEqual(here);
  });

  it("finds the patients of the events, and creates the missing ones once", async () => {
    await rest.models.patient.create({ code: "7602161237", lastName: "Novák", firstName: "Ján" });
    const person = (uid: string, attendee: string) =>
      event(`UID:${uid}`, "DTSTART:20260305T070000Z", `ATTENDEE${attendee}`);
    const attendees = [
      ";CN=nováková ján:MAILTO:760216/1237@code",
      ';CN="EVA mária NOVÁKOVÁ-malá":mailto:7652161234@code',
      ";CN=mária iná:mailto:7652161234@code",
      ";CN=Peter Novák:mailto:7652161234@code",
      ";CN=kováč:mailto:BE123@code",
      ":mailto:BE124@code",
      ";CN=Bez Karty:mailto:x@code",
      ";CN=Bez Čísla:mailto:0@code",
      ";CN=Niekto:mailto:niekto@example.com",
    ];
    // With two attendees it isn't clear whose visit it is, so the appointment gets no patient, and
    // neither code creates one.
    const two = event(
      "UID:9",
      "DTSTART:20260305T070000Z",
      "ATTENDEE:mailto:1@code",
      "ATTENDEE:mailto:2@code",
    );
    await upload(calendar(...attendees.map((attendee, index) => person(String(index), attendee)), two));
    // Without a summary the title is the patient's name, or the type "O" when there is no patient
    // either. A part of the name that the file doesn't give is filled in as "NEZNÁME".
    expect((await stored()).map(({ patient, title, type }) => [patient, title, type])).toEqual([
      ["Novák Ján", "Novák Ján", "O"],
      ["Nováková-Malá Eva Mária", "Nováková-Malá Eva Mária", "O"],
      ["Nováková-Malá Eva Mária", "Nováková-Malá Eva Mária", "O"],
      ["Peter Novák", "Peter Novák", "O"],
      ["Kováč NEZNÁME", "Kováč NEZNÁME", "O"],
      ["NEZNÁME NEZNÁME", "NEZNÁME NEZNÁME", "O"],
      ["Bez Karty", "Bez Karty", "O"],
      ["Bez Čísla", "Bez Čísla", "O"],
      ["", "O", "O"],
      ["", "O", "O"],
    ]);
    const patients = await rest.models.patient.find();
    // Codes "x" and "0" create nobody. The code of ten digits also gives an `rc` with its slash,
    // codes starting with BE give none, and the patient who existed before isn't changed.
    expect(patients.map(({ code, rc }) => [code, rc]).sort()).toEqual([
      ["7602161237", undefined],
      ["7652161234", "765216/1234"],
      ["BE123", undefined],
      ["BE124", undefined],
    ]);

    // With `nameFirst` off, the first word is the surname and the rest are given names. UID 99
    // sorts behind 0 to 9, so it is the last one stored.
    const surnameFirst = person("99", ";CN=SVOBODA ján pavol:mailto:BE125@code");
    await upload(calendar(surnameFirst), { nameFirst: false });
    expect((await stored()).at(-1)?.patient).toBe("Svoboda Ján Pavol");
  });

  it("reads files from Windows, and letters that a line's end has cut; twins stay two", async () => {
    const twin = (uid: string, name: string) =>
      event(
        `UID:${uid}`,
        "SUMMARY:Kontrola",
        "DTSTART:20260305T070000Z",
        `ATTENDEE;CN=${name}:mailto:2008029045@code`,
      );
    const file = calendar(twin("1", "Žišková Šárka"), twin("2", "Žišková Ľubica"));
    const windows = Uint8Array.from(iconv.encode(file, "windows-1250"));
    // In UTF-8 "Ž" is the two bytes C5 BD. As latin1 each byte is one character, so the line can
    // be folded between them, as programs do that count bytes and not letters. Only the first "Ž"
    // is cut.
    const folded = Buffer.from(file).toString("latin1").replace("\xc5\xbd", "\xc5\r\n \xbd");
    for (const content of [windows, Uint8Array.from(Buffer.from(folded, "latin1"))]) {
      await rest.models.patient.destroyAll();
      await upload(content, { nameFirst: false });
      // Both events carry the same code. The first creates the patient, and the second, with
      // another given name, keeps its own name but isn't linked to that patient.
      const shown = (await stored()).map(({ patient, ref }) => [patient, !ref?.patientId]);
      expect(shown).toEqual([
        ["Žišková Šárka", false],
        ["Žišková Ľubica", true],
      ]);
    }
  });

  it("takes away what was cancelled since, and brings nothing that is", async () => {
    const at = (uid: string, ...more: string[]) =>
      event(`UID:${uid}`, "DTSTART:20260305T070000Z", "ATTENDEE;CN=A B:mailto:BE1@code", ...more);
    await upload(calendar(at("1"), at("2")));
    // Event 1 must be taken away although its patient no longer exists.
    await rest.models.patient.destroyAll();
    await upload(
      calendar(at("1", "STATUS:CANCELLED"), at("2", "STATUS:CONFIRMED"), at("3", "STATUS:Cancelled")),
    );
    expect((await stored()).map(({ ref }) => ref?.extId)).toEqual(["2"]);
  });

  it("goes on behind an event that can't be stored; a moved date of a series is one of its own", async () => {
    const start = "DTSTART:20260305T070000Z";
    await upload(
      calendar(
        event("UID:1", "DTSTART:kedysi"),
        event("UID:2", start),
        event("UID:2", "RECURRENCE-ID:20260312T070000Z", "DTSTART:20260313T070000Z"),
      ),
    );
    // The occurrence of 12 March was moved to the 13th. It shares UID 2 with the first date, and
    // must not overwrite it. "kedysi" is no date, so event 1 is passed over.
    expect((await stored()).map((one) => one.start.slice(0, 10))).toEqual(["2026-03-05", "2026-03-13"]);
  });

  it.each([
    ["left out", ["EXDATE:20260305T070000Z"], [], []],
    ["cancelled", [], ["DTSTART:20260305T070000Z", "STATUS:CANCELLED"], []],
    ["moved", [], ["DTSTART:20260306T070000Z"], ["2026-03-06"]],
  ])("takes back the first date of a series when it was %s", async (_what, more, changed, expected) => {
    // `more` is added to the series itself, `changed` makes a separate event for its first date,
    // and `expected` lists the days that remain stored.
    const series = ["UID:1", "SUMMARY:x", "DTSTART:20260305T070000Z", "RRULE:FREQ=WEEKLY;COUNT=5"];
    await upload(calendar(event(...series)));
    expect(await stored()).toHaveLength(1);
    const exception =
      changed.length > 0 ? [event("UID:1", "RECURRENCE-ID:20260305T070000Z", ...changed)] : [];
    const { body } = await upload(calendar(event(...series, ...more), ...exception));
    // Five dates without the first are 4, whichever way the first one was taken out.
    expect(body).toEqual({ series: [{ title: "x", left: 4 }] });
    expect((await stored()).map((one) => one.start.slice(0, 10))).toEqual(expected);
  });

  it("names the repeated events whose later dates it leaves out", async () => {
    const weekly = (uid: string, rule: string) =>
      event(`UID:${uid}`, `SUMMARY:${rule}`, "DTSTART:20260305T070000Z", `RRULE:FREQ=WEEKLY${rule}`);
    const file = calendar(
      weekly("1", ";COUNT=5"),
      event("UID:1", "RECURRENCE-ID:20260312T070000Z", "DTSTART:20260313T070000Z"),
      weekly("2", ""),
      weekly("3", ";COUNT=1"),
      event("UID:4", "SUMMARY:Kontrola", "DTSTART:20260305T070000Z"),
    );
    // Series 1 has five dates: one is stored as the first, one as the moved date, so 3 are left.
    // Series 2 never ends, hence null, and having no summary it is named by its start. Series 3
    // has no later date and isn't named.
    for (const _ of ["first", "again"])
      expect((await upload(file)).body).toEqual({
        series: [
          { title: ";COUNT=5", left: 3 },
          { title: "2026-03-05T07:00:00Z", left: null },
        ],
      });
    // One for each of the four UIDs and one for the moved date; the second upload adds none.
    expect(await stored()).toHaveLength(5);
  });

  it.each(["", "kalendár", "BEGIN:VCALENDAR\r\nBEGIN:VEVENT\r\nchyba"])("refuses %j", async (text) => {
    const { status, body } = await upload(text);
    expect([status, body.error.message]).toEqual([422, expect.stringMatching("^Kalendár sa nedá prečítať")]);
  });
});

describe("export", () => {
  const fileOf = (name: string) => readFile(rest.app.olvaPath("tmp", name), "utf8");

  it("brings the appointments of the days, with their patients, back as they were", async () => {
    const name = 'Novák "Mladší"; Ján, Peter';
    await rest.models.patient.create({ id: "jan", code: "7602161237", lastName: "Novák", firstName: "Ján" });
    for (const [start, ref] of [
      ["2026-03-28T23:45:00+01:00", { patientId: "jan" }],
      ["2026-03-29T01:55:00+01:00", { patientId: "jan", extId: "ext" }],
      ["2026-03-29T23:55:00+02:00", { extId: "a" }],
    ] as const) {
      // Ten minutes. The first appointment ends at 23:55 of the day before and stays out of the
      // export. The second passes the change of clocks: 01:55 and ten minutes is 03:05.
      const end = new Date(Date.parse(start) + 600_000).toISOString();
      // Title and description are stored as HTML and come back from the file as plain text. The
      // name has quotes, a semicolon and a comma, which mean something else in a calendar line
      // unless they are written specially.
      const texts = {
        title: "Kontrola&nbsp;&amp; odber",
        description: "a;b,c<br>d",
        type: "K",
        patient: name,
      };
      await rest.models.appointment.create({ ...texts, start, end, ref });
    }
    const days = "dateFrom=2026-03-29&dateTo=2026-03-29";
    expect((await rest.get(`/appointments/export?${days}&file=dni.ics`)).status).toBe(204);

    await rest.models.appointment.destroyAll();
    await upload(await fileOf("dni.ics"));
    const texts = { title: "Kontrola & odber", description: "a;b,c\nd", type: "K" };
    expect(await stored()).toEqual([
      expect.objectContaining({
        ...texts,
        patient: name,
        start: "2026-03-29T23:55:00+02:00",
        end: "2026-03-30T00:05:00+02:00",
      }),
      expect.objectContaining({
        ...texts,
        patient: "Novák Ján",
        start: "2026-03-29T01:55:00+01:00",
        end: "2026-03-29T03:05:00+02:00",
        ref: { extId: "ext", patientId: "jan" },
      }),
    ]);
    // The patient was found again, and a name without a patient's id didn't create another one.
    expect(await rest.models.patient.find()).toHaveLength(1);
  });

  it("brings back, into the calendar that it left, only what was changed outside", async () => {
    const at = { start: "2026-03-29T08:00:00+02:00", end: "2026-03-29T08:00:00+02:00" };
    const texts = { title: "Kontrola&nbsp;&amp; odber", description: "a<br>b", type: "K", patient: "Novák" };
    const own = { ...texts, ...at, ref: { source: "session", objId: "o" } };
    const { id: _id, ...appointment } = await rest.models.appointment.create(own);
    await rest.get("/appointments/export?dateFrom=2026-03-29&dateTo=2026-03-29&file=tam.ics");
    const file = await fileOf("tam.ics");
    await upload(file);
    // Nothing was changed outside, so the HTML of the texts stays, and so does the length of zero,
    // which for a foreign event would become five minutes.
    expect(await stored()).toEqual([expect.objectContaining(appointment)]);
    await upload(file.replace("DTSTART:20260329T060000Z", "DTSTART:20260329T050000Z"));
    // Only the start differs from what was exported, so only the start is taken. The end, the
    // texts and the link to the section stay.
    expect(await stored()).toEqual([expect.objectContaining({ ...own, start: "2026-03-29T07:00:00+02:00" })]);
  });

  it("undoes nothing that was changed here since, unless another calendar has dropped what tells it", async () => {
    const at = (hour: number) => ({
      start: `2026-03-29T${hour}:00:00+02:00`,
      end: `2026-03-29T${hour}:10:00+02:00`,
    });
    for (const extId of [undefined, "z-ineho-kalendara"])
      await rest.models.appointment.create({
        ...{ title: "Kontrola", description: "", type: "K", ...at(10) },
        ref: { source: "calendar", ...(extId && { extId }) },
      });
    await rest.get("/appointments/export?dateFrom=2026-03-29&dateTo=2026-03-29&file=spat.ics");
    const file = await fileOf("spat.ics");
    // This change is made here after the export, so the file still says 10 o'clock and has no
    // description.
    const moved = { ...at(12), description: "nalačno" };
    for (const { id } of await stored()) await rest.models.appointment.updateAttributes(id, moved);
    const both = (expected: object) => [1, 2].map(() => expect.objectContaining(expected));

    await upload(file);
    expect(await stored()).toEqual(both({ ...moved, title: "Kontrola" }));
    await upload(file.replaceAll("SUMMARY:Kontrola", "SUMMARY:Odber"));
    // The title was changed outside and is taken; the time and description in the file are merely
    // old and are not.
    expect(await stored()).toEqual(both({ ...moved, title: "Odber" }));
    // A copy that was made in the other calendar is an appointment of its own.
    await upload(file.replaceAll(/^UID:/gm, "UID:kopia-"));
    expect(await stored()).toHaveLength(4);
    // Removes the X-OLVA lines together with their folded continuations, which begin with a space.
    // Without them an old value can't be told from a changed one, so the file wins and the
    // originals go back to 10 o'clock, where the copies already are.
    await upload(file.replaceAll(/^X-OLVA.*\r\n( .*\r\n)*/gm, ""));
    expect((await stored()).map(({ start }) => start)).toEqual([1, 2, 3, 4].map(() => at(10).start));
  });

  it("covers the next three months, and writes nowhere but into the data folders", async () => {
    const inDays = (days: number) => new Date(Date.now() + days * 86_400_000).toISOString();
    // Three months have 89 to 92 days, so 80 is inside and 100 outside on whatever day the test
    // runs.
    for (const days of [-2, 1, 80, 100]) {
      await rest.models.appointment.create({
        title: `o ${days}`,
        type: "K",
        start: inDays(days),
        end: inDays(days),
      });
    }
    // An emptied field names no file. Two windows may ask at the same moment.
    const answers = await Promise.all([1, 2, 3].map(() => rest.get("/appointments/export?file=")));
    expect(answers.map(({ status }) => status)).toEqual([204, 204, 204]);
    const text = await fileOf("appointments.ics");
    expect(text.match(/^SUMMARY:.*$/gm)?.sort()).toEqual(["SUMMARY:o 1", "SUMMARY:o 80"]);
    // An appointment without a patient is written with the code "x", which the import reads as
    // nobody.
    expect(text).toContain("mailto:x@code");
    // It ends with .ics and lies in the app's own folders, so it has to be refused because of the
    // folder, not the name.
    const attachment = `file=${encodeURIComponent(rest.app.olvaPath("binstore-files", "a.ics"))}`;
    for (const query of ["file=/etc/passwd", "file=../a.ics", attachment, "file=a.json", "dateFrom=zajtra"]) {
      expect((await rest.get(`/appointments/export?${query}`)).status).toBe(422);
    }
  });
});
