/*
 * Runs the move of capitated patients against a started application, asked through one window that
 * works as the doctor. The tests share the application, its stored records and its sign-in, so
 * their order counts: each leaves its patients behind, and the counts expected later include
 * whoever the doctor still capitates. The patient of the same-doctor test stays with him and would
 * raise the count of the parallel test if stored earlier. The last test changes the sign-in for
 * good.
 */
import { afterAll, beforeAll, expect, it } from "vitest";
import type { Hr } from "../../shared/types/record.ts";
import { hr, section } from "../../test/builders.ts";
import { type ClinicalApp, colleague, doctor, startClinicalApp } from "../../test/clinical-app.ts";
import { startWindows, type WorkingWindow } from "../../test/windows.ts";

let rest: ClinicalApp;
let windows: Awaited<ReturnType<typeof startWindows>>;
let own: WorkingWindow;

beforeAll(async () => {
  rest = await startClinicalApp({ withAccounts: true });
  await rest.loginAs("admin");
  windows = await startWindows(rest);
  own = await windows.open(doctor);
});
afterAll(async () => {
  await windows.close();
  await rest.close();
});

/**
 * The builder's id is left out, so each record is created without it. With another section code
 * the record is ordinary work of the doctor and says nothing about capitation.
 */
const capitation = (day: string, ownerId: string, code = "kp") => {
  const { id: _id, ...record } = hr(section(code, { date: [day, { propValue: `${day}T10:00:00.000Z` }] }));
  return { ...record, ownerId, time: `${day}T10:00:00.000Z`, state: 1 };
};

/** A patient with records; stored without a word. */
async function add(code: string, ...records: Hr[]): Promise<string> {
  const { patient, hr } = rest.models;
  const { id } = await patient.create({ code, lastName: code, billTo: "24" });
  for (const record of records) await hr.create({ ...record, patientId: id }, { bulkRun: true });
  await own.get(`/patients/${id}`);
  return id;
}

it("moves those whom the doctor capitates to another one, with what he did since", async () => {
  // Two records around the date of the move, 2026-03-01: the one from 2025 has to stay with the
  // doctor, the one from April has to go along.
  const moved = await add("MOVED", capitation("2025-01-10", doctor), {
    ...capitation("2026-04-01", doctor, "x"),
    summary: "later",
  });
  // The colleague capitates this patient since February, so in March he is no longer the doctor's.
  // With the patient who has no records at all, that leaves a count of 1.
  await add("GONE", capitation("2025-01-10", doctor), capitation("2026-02-10", colleague));
  await add("NEVER");
  const print = { "zaznam-vysetrenia": { posTop: 12 } };
  await own.put("/patientInfos/byCode", { patientCode: "MOVED", data: { print } });

  const { hr, patientInfo } = rest.models;
  // A snapshot of records and infos, to show that the dry run writes neither.
  const before = await Promise.all([hr.find(), patientInfo.find()]);
  // Has no dryRun on purpose: the request must then only count.
  const move = { fromLekar: doctor, toLekar: colleague, dFrom: "2026-03-01" };
  expect((await own.post("/patients/rekap", move)).body).toEqual({ rekapitovanych: 1 });
  expect(await Promise.all([hr.find(), patientInfo.find()])).toEqual(before);
  // A function, because frames are still arriving; it is evaluated after the window has settled.
  const texts = () => own.frames.filter(({ type }) => type === "MESSAGE").map(({ payload }) => payload);
  await own.settled();
  expect(texts().at(0)).toEqual({ id: "hx-rekap", text: "Analyzujem info...", severity: 0 });
  expect(texts().at(-1)).toEqual({
    id: "hx-rekap",
    text: "Presunutých celkom by bolo: 1...</br>na príklad: MOVED",
    severity: 0,
  });

  expect((await own.post("/patients/rekap", { ...move, dryRun: false })).body).toEqual({ rekapitovanych: 1 });
  // Sorted here, so the comparison doesn't depend on the order of the find. ISO texts sort by
  // time.
  const records = (await hr.find({ where: { patientId: moved } })).sort((a, b) =>
    String(a.time).localeCompare(String(b.time)),
  );
  // The list must match in length too: the old capitation, the new one at the date of the move,
  // and the later record with its new owner.
  expect(records).toMatchObject([
    { ownerId: doctor },
    {
      id: expect.stringMatching(/^\$/),
      state: 1,
      type: "session",
      summary: "Presun kapitácie",
      time: "2026-03-01T00:00:00.000Z",
      ts: "2026-03-01T00:00:00.000Z",
      ownerId: colleague,
      billTo: "24",
      code: "MOVED",
      xrekap: true,
      data: {
        kp: [
          {
            id: 2,
            order: 0,
            props: { type: "kp" },
            value: {
              date: { value: "01.03.2026", props: { propValue: "2026-03-01T00:00:00.000Z" } },
              comment: { value: "rekapitácia" },
              prev_lekar: { value: doctor, props: { idClassid: "lekar", id: "A11111020" } },
            },
          },
        ],
      },
    },
    { ownerId: colleague, xrekap: true, summary: "later" },
  ]);

  // The claims of March name the new doctor at once.
  const item = { id: moved, _info: (await patientInfo.collectInfosForAll()).get("MOVED")! };
  // Puts its result into the item itself, which is why the return value isn't used.
  patientInfo.batchGetKapitovany([item], "2026/03");
  expect(item).toMatchObject({ _kap: { lekar: colleague } });
  expect(item._info[colleague]).toMatchObject({ kapitovany: true, print });
  expect((await own.get("/patients/checkKapitovany?patientCode=MOVED")).body).toEqual({
    identity: colleague,
  });
  // The same move again finds nobody, since the patient now belongs to the colleague.
  expect((await own.post("/patients/rekap", { ...move, dryRun: false })).body).toEqual({ rekapitovanych: 0 });
  expect(rest.told.filter(({ msg }) => msg.includes("SESSION"))).toEqual([]);
});

it("moves nobody twice when it is asked for twice at the same moment", async () => {
  const patientId = await add("TWICE", capitation("2025-01-10", doctor));
  const move = { fromLekar: doctor, toLekar: colleague, dFrom: "2026-03-01", dryRun: false };
  const ask = async () => (await own.post("/patients/rekap", move)).body.rekapitovanych;
  // Sorted, since either request may be served first. The second one sees the result of the first
  // and counts 0.
  expect((await Promise.all([ask(), ask()])).sort()).toEqual([0, 1]);
  // The original capitation and a single new one; a double move would leave three.
  expect(await rest.models.hr.find({ where: { patientId } })).toHaveLength(2);
});

it("moves nobody to the doctor who has him", async () => {
  const patientId = await add("KEPT", capitation("2025-01-10", doctor));
  // Not a dry run, so a missing refusal would show up as a second record.
  const move = { fromLekar: doctor, toLekar: doctor, dFrom: "2026-03-01", dryRun: false };
  const { status, body } = await own.post("/patients/rekap", move);
  expect([status, body.error?.message]).toEqual([
    422,
    'V poli "Na lekára" vyberte iného lekára, než je pôvodný.',
  ]);
  expect(await rest.models.hr.find({ where: { patientId } })).toHaveLength(1);
});

it("is for who is admin in the identity in which he works", async () => {
  await rest.loginAs("lekar");
  const move = { fromLekar: doctor, toLekar: colleague, dFrom: "2026-03-01", dryRun: false };
  expect((await own.post("/patients/rekap", move)).status).toBe(403);
});
