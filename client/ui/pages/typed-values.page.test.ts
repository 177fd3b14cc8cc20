/** What a hand types or chooses in a field, and what is stored, claimed and sent of it. */
import { afterAll, beforeAll, expect, it } from "vitest";
import { BulkBuilder753a } from "../../../lib/closing/batches/753a.ts";
import type { Hr } from "../../../shared/types/record.ts";
import { claimsRun, filesOf, findingsOf, javor, person, visit } from "../../../test/claims.ts";
import { openPractice, type Practice, type PracticeWindow } from "../../../test/practice.ts";

let practice: Practice;
let doctor: PracticeWindow;
let lastPatient = 0;
const nextPatient = () => practice.patients[lastPatient++]!.id;

beforeAll(async () => {
  practice = await openPractice();
  doctor = await practice.openWindow("internista");
});
afterAll(async () => {
  await practice?.close();
  expect(doctor.faults).toEqual([]);
});

async function newest(patientId: string): Promise<Hr & { id: string }> {
  await doctor.saved();
  const records = await practice.records(patientId);
  return records.sort((a, b) => String(b.time).localeCompare(String(a.time)))[0]!;
}
const stored = async (patientId: string) => (await newest(patientId)).data!;

const vrbova = "[A91001001/P91000001101] Vrbová Alena";

it("claims the referring doctor, searched, remembered or stored without the reason", async () => {
  const claimed = async (data: Hr["data"]) => {
    const batch = new BulkBuilder753a(claimsRun());
    await batch.addHr(visit("9. 8:00", person("Novák", "Ján"), [], { ownerId: javor, data }));
    const [text] = Object.values(await filesOf(batch));
    return [text?.split("\r\n").at(-1)?.split("|").slice(16, 23), findingsOf(batch)];
  };
  const claim = [["O", "P91000001101", "A91001001", "", "", "M", "20260302"], []];
  const write = async (chooseDoctor: () => PromiseLike<unknown>) => {
    const patient = nextPatient();
    await doctor.open(patient);
    await doctor.type("od.").listed();
    await chooseDoctor();
    expect(await doctor.caret()).toBe("datum:");
    await doctor.type("2.3.26").press("Control+End").add("vd", "i10").press("Control+End").add("vv", "5702");
    return patient;
  };

  const patient = await write(() =>
    doctor.press("ArrowDown", "ArrowDown", "Enter").found().type("vrbova").found().press("Enter").inEditor(),
  );
  const data = await stored(patient);
  expect(await claimed(data)).toEqual(claim);

  // As prescriptions remember who recommended them.
  await doctor.page.evaluate(() => {
    const memory = JSON.parse(localStorage.getItem("expandHistory")!);
    for (const { value } of Object.values<{ value: { props: unknown } }>(memory.od)) value.props = null;
    localStorage.setItem("expandHistory", JSON.stringify(memory));
  });
  const next = await write(() => doctor.press("ArrowUp", "Enter").inEditor());
  expect(await claimed(await stored(next))).toEqual(claim);

  const old = nextPatient();
  const { id: _id, _id: _key, _rev, ...copy } = (await newest(next)) as Hr & { [key: string]: unknown };
  const { propValue: _reason, ...ids } = data["od"]![0]!.value["reason"]!.props!;
  const od = [{ ...data["od"]![0]!, value: { reason: { value: vrbova, props: ids } } }];
  await practice.call("POST", `/patients/${old}/hrs`, { ...copy, patientId: old, data: { ...data, od } });
  await doctor.open(old);
  await doctor.press("Control+Home", "Tab").type("2.3.26").press("Tab");
  expect(await claimed(await stored(old))).toEqual(claim);
}, 120_000);
