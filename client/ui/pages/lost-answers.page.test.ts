/** When a connection breaks before the answer, the browser itself sends the request again, and tells nobody. */
import { readdirSync } from "node:fs";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import { type Line, openLine } from "../../../test/line.ts";
import { openPractice, type Practice, type PracticeWindow } from "../../../test/practice.ts";

let practice: Practice;
let line: Line;
let doctor: PracticeWindow;
let lost: readonly string[];

beforeAll(async () => {
  practice = await openPractice();
  line = await openLine(practice.url);
  // The window is given the address of the line, not that of the server, so what it sends passes
  // through there.
  doctor = await practice.openWindow("doktor", undefined, line.url);
  // Begins only when the window is open, so logging in still gets its answers. The list is looked
  // at again at the very end.
  lost = line.losePosts();
});
afterAll(async () => {
  line.close();
  await practice.close();
});

it("a new patient, his visit and his appointment are stored once, and the doctor hears nothing", async () => {
  // The code is stored without the slash that is typed in the query.
  const find = async () =>
    (await practice.call("GET", "/patients")).filter(({ code }: { code: string }) => code === "7602161237");
  await doctor.dispatch("sagaCreatePatient", { query: "Nový Peter 760216/1237" });
  await expect.poll(find).not.toEqual([]);
  await doctor.settled();
  // Asked again after the window has settled, because the poll stops at the first patient found.
  // One stored later by the repeated request would be among `others`.
  const [{ id }, ...others] = await find();
  expect(others).toEqual([]);

  await doctor.open(id);
  await doctor.type("Kontrola");
  await doctor.saved();
  expect(await practice.records(id)).toHaveLength(1);

  const [start, end] = ["2026-03-05T08:00:00+01:00", "2026-03-05T08:10:00+01:00"] as const;
  const appointment = {
    title: "Nový Peter",
    type: "K",
    start,
    end,
    ref: { source: "calendar", patientId: id },
  };
  // The wait is set up before the appointment is sent, or a quick answer could be missed.
  const answer = doctor.page.waitForResponse(/appointments.calendar/);
  await doctor.dispatch("sagaSaveAppointment", { data: appointment });
  await answer;
  const query = new URLSearchParams({ "filter[where][start]": start, "filter[where][end]": end });
  // The lists must be equally long, so a second appointment at the same time would fail here.
  expect(await practice.call("GET", `/appointments?${query}`)).toMatchObject([appointment]);
  expect(await doctor.page.getByText("Žiadne správy").count()).toBe(1);
  expect(doctor.faults).toEqual([]);
});

it("a file and a copy are stored, a task ticked off, a number drawn and a month closed once", async () => {
  const patientId = practice.patients[0]!.id;
  const owned = { patientId, ownerId: "A90001020@P90001020101", u: "doktor", time: new Date().toISOString() };
  const data = { p: [{ id: 1, order: 0, props: { type: "p" }, value: {} }] };
  const { id } = await practice.call("POST", `/patients/${patientId}/hrs`, {
    ...owned,
    data,
    type: "examination",
    state: 0,
  });
  const copy = { ...owned, originHrId: id, type: "reporting", mode: "x", data: {} };
  const task = { hrId: id, action: "sectionPToggleDone", sectionId: 1 };
  // Sends from within the page, so that the browser makes the request and repeats it. The code is
  // handed over as text because the module is loaded by the page, under its address there. The
  // path is split at the slashes: "hrs/alter" becomes two parts.
  const post = (path: string, body: object) =>
    doctor.page.evaluate(
      `import("/sagas/apis/endpoint.ts").then(({ apiS }) => apiS.post(${JSON.stringify(path.split("/"))}, ${JSON.stringify(body)}))`,
    );
  const stored = await doctor.page.evaluate(`(async () => {
    const { save } = await import("/sagas/apis/hx-files.ts");
    const form = new FormData();
    form.set("file", new Blob(["x"]), "lost.txt");
    return (await save({ container: "testContainer" }, form)).json();
  })()`);
  expect(stored).toMatchObject({ result: { files: { file: [{ name: "lost.txt" }] } } });
  // The names in the folder are joined, so a second file beside lost.txt would show.
  expect(readdirSync(join(practice.server.root, "binstore-files/testContainer")).join()).toBe("lost.txt");
  await post("hrReportings", copy);
  expect(await practice.call("GET", `/patients/${patientId}/hrReportings`)).toHaveLength(1);
  // The action turns the mark round. Done twice, it would leave the task open again, and `done`
  // below would be empty.
  await post("hrs/alter", { bulkPayload: [task] });
  const record = (await practice.records(patientId)).find((one) => one.id === id);
  expect(record?.data?.["p"]?.[0]?.value["done"]?.value).toBeTruthy();
  const draw = () => post("sequences/sequence", { sequencePattern: '"lost"{NNN}' });
  // The numbers have to follow each other without a gap. A request that counted twice would use up
  // 001, and the second draw would give a higher number.
  expect([await draw(), await draw()]).toEqual([["000"], ["001"]]);
  const month = { contextId: "auto", refDate: "2025/02", close: true };
  const config = { faOpts: { datumOdoslania: "05.03.2025" } };
  expect(await post("months/finishContext", { ...month, config })).toMatchObject({ _final: true });
  // Proves that posts were really hit. If the list were empty, all the checks above would have
  // passed without a single break.
  expect(lost).not.toEqual([]);
});
