/** What a doctor reads of prescriptions that left with the patient, but did not reach the insurer. */
import { expect, it } from "vitest";
import type { Hr } from "../../shared/types/record.ts";
import { r, section, vd } from "../../test/builders.ts";
import { InsuredPractice, shown } from "../../test/insurers.ts";
import type { UserWindow } from "../../test/server-process.ts";
import { shareForTries } from "../../test/tries.ts";

let practice: InsuredPractice;
/**
 * Replaced after the restart in the first test, because the old window was connected to the killed
 * server.
 */
let doctor: UserWindow;

shareForTries(async () => {
  const plugins = { "vszp-predpis": { recoveryPause: 300 }, "vszp-recovery": {} };
  practice = await InsuredPractice.open(plugins);
  doctor = await practice.server.openWindow("doktor");
  return () => practice.remove();
});

/**
 * The notices show only the bare name: `itemOf` cuts off "[0001]" and everything from the "|" on.
 */
const drug = (name: string) =>
  r("", "1-0-0", { id: [`[0001] ${name} | tbl`, { id: "0001", idClassid: "liek" }] });
/**
 * Writes a record with a diagnosis and one prescription for each name, closes it, and gives the
 * messages of that close.
 */
const prescribe = async (lastName: string, ...names: string[]): Promise<string[]> => {
  const record = await practice.write(doctor, lastName, vd("I10"), ...names.map(drug));
  return (await practice.close(doctor, record)).messages;
};
/**
 * The number in front is the severity of the message.
 */
const waits = "10 <b>Poisťovňa VšZP je nedostupná.</b> Predpisy sa odošlú neskôr, teraz ich treba vytlačiť:";
const listed = (window: UserWindow) => window.frames.findLast(({ type }) => type === "MESSAGE")?.payload;
/** As the window does when he deletes the last message. */
function deleteLast(window: UserWindow): void {
  // The payload carries the time of the newest notice listed, so whatever is told later survives
  // the deletion.
  const { code, payload } = listed(window).onDelete;
  window.send(code, payload, window.user.ci);
}

it("is one message for a day without the insurer, also after a restart, until it is deleted or all is sent", async () => {
  const colleague = await practice.server.openWindow("internista");
  await practice.insurers.stop();
  const dubovy = practice.named("Dubový");
  expect(await prescribe("Dubový", "Perindopril")).toEqual([`${waits}<br>– ${dubovy}, Perindopril`]);
  // Both wait for the same reason and so share one heading, with the newest first.
  const two = `${waits}<br>– ${practice.named("Borievková")}, Ibalin<br>– ${dubovy}, Perindopril`;
  expect(await prescribe("Borievková", "Ibalin")).toEqual([two]);
  // A close tells only the windows of the doctor who prescribed.
  expect(shown(colleague, 0)).toEqual([]);

  // After the kill the list can only come from the file of notices, and a new window gets it
  // without any further close.
  await practice.server.kill();
  await practice.startServer();
  doctor = await practice.server.openWindow("doktor");
  await expect.poll(() => shown(doctor, 0)).toEqual([two]);

  deleteLast(doctor);
  await expect.poll(() => listed(doctor).text).toBe(true);
  // The two deleted notices still wait but count as read, so only these four are listed: three in
  // the text, and 4 - 3 = 1 behind "Ďalšie".
  const many = await prescribe("Dubový", "A", "B", "C", "D");
  expect(many.at(-1)).toMatch(/, D<br>.*, C<br>.*, B<br>Ďalšie \(1\): otvorte správu\.$/);
  // The opened message lists all four, the oldest at the end.
  expect(listed(doctor).html).toMatch(/, A$/);

  // Once the insurer takes what waited, the notices are settled. A text of `true` then clears the
  // message, also for a window opened afterwards.
  await practice.startInsurers();
  await expect.poll(() => listed(doctor).text).toBe(true);
  const later = await practice.server.openWindow("doktor");
  await expect.poll(() => listed(later)?.text).toBe(true);
});

it("tells of a refusal only when the record closes all the same", async () => {
  // There is no diagnosis in this record, which is what the insurer refuses.
  const write = () => practice.write(doctor, "Dubový", drug("Perindopril"));
  const refusal = "Chýba diagnóza, pre ktorú sa predpisuje.";
  const record: Hr = await write();
  expect((await practice.close(doctor, record)).messages).toEqual([`5 ${refusal}`]);
  // The first close gave just the refusal itself. Forced, the record closes without the
  // prescription being registered, so now a notice has to say what becomes of it.
  const forced = await practice.close(doctor, record, { force: true });
  expect(forced.messages).toEqual([
    `10 <b>Poisťovňa VšZP odmietla: ${refusal}</b> Predpisy sa znova neodošlú, podľa potreby ich napíšte nanovo:` +
      `<br>– ${practice.named("Dubový")}, Perindopril`,
  ]);
  // A refusal is final, so deleting the message removes its notice altogether, and the next
  // message lists only what follows.
  deleteLast(doctor);

  // Only the registration gets a senseless answer, so its outcome is uncertain, while the
  // cancellation in the same record is refused.
  await practice.insurers.deeds.behave("vszp", { nonsense: "OK", only: ["UlozPreskripcnyZaznam"] });
  const both = await practice.write(doctor, "Dubový", drug("Ibalin"), section("xr", { barcode: "990000" }));
  const { stored, messages } = await practice.close(doctor, both);
  expect(stored.state).toBe(1);
  // Different outcomes stand under separate headings of one message. A refused `xr` section says
  // that the prescription remains valid, in place of the usual advice to write it anew.
  expect(messages.at(-1)).toMatch(
    /odmietla: .*Storno sa už neodošle, predpis platí ďalej:<br>– Dubový Jozef \d{4}, storno predpisu 990000/,
  );
  expect(messages.at(-1)).toMatch(/riadne neodpovedala.*treba ich vytlačiť:<br>– Dubový Jozef \d{4}, Ibalin/);
});
