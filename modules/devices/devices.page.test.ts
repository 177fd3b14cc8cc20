/*
 * Runs the blood-pressure module against a real page, with a shell script in place of the meter's
 * program. A test writes the script, has the doctor press the key and hands the record that the
 * page names to the module's handler; then it compares the lines of the record and the messages
 * gathered in `told`. The tests share one practice, one window and one options object, so a test
 * that shortens the patience has to put it back.
 */
import { chmodSync, existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, beforeEach, expect, it, vi } from "vitest";
import type { OpenRecord } from "../../shared/types/desktop.ts";
import { type Desktop, installDesktop } from "../../test/desktop.ts";
import { openPractice, type Practice, type PracticeWindow } from "../../test/practice.ts";
import { dialogs } from "../shell/dialogs.ts";
import { messages } from "../shell/messages.ts";
import type { DesktopWindow } from "../shell/window.ts";
import devices from "./index.ts";

const folder = mkdtempSync(join(tmpdir(), "olva-meter-"));
const program = join(folder, "omron_790IT.exe");
/**
 * The module keeps this very object and reads it at each measurement, so a test can change the
 * patience after devices() has been called.
 */
const options = { places: [program, join(folder, "other")], patience: 30_000 };
const told: string[] = [];
const ask = vi.spyOn(dialogs, "ask");

let practice: Practice;
let doctor: PracticeWindow;
let desktop: Desktop;
let window: DesktopWindow;

/** A meter that does what these lines of a shell say. */
function meter(...lines: string[]): void {
  writeFileSync(program, ["#!/bin/sh", ...lines].join("\n"));
  chmodSync(program, 0o755);
}
const line = (minutesAgo: number, sys: number) => {
  // The British form is "17/04/2018, 21:04:05"; without its comma it is what the pattern in
  // omron.ts accepts.
  const time = new Date(Date.now() - minutesAgo * 60_000).toLocaleString("en-GB").replace(",", "");
  return `echo "${time} SYS: ${sys} DIA: 85 PULSE:  76"`;
};
/**
 * Holds the reading open until goOn() is called. The name `go` is relative because runReader
 * starts the program in the program's own folder, which is where goOn() writes.
 */
const wait = "while [ ! -e go ]; do sleep 0.1; done";
const goOn = () => writeFileSync(join(folder, "go"), "");

/** The doctor presses the key; what the page says reaches the module. */
async function press(): Promise<{ done: Promise<unknown> }> {
  await desktop.got();
  await doctor.press("Alt+Shift+Z");
  let record: OpenRecord | undefined;
  await expect
    .poll(async () => {
      const said = (await desktop.got()).find(([channel]) => channel === "devices-get-data");
      // Keeps the record once it is found, so a later poll without that message can't lose it.
      record ??= (said?.[1] as { record: OpenRecord } | undefined)?.record;
      return record;
    })
    .toBeDefined();
  // The promise travels inside an object: returned bare, it would be awaited by the caller's
  // `await press()`, and no test could act while the reading runs.
  return { done: messages.take(window, "devices-get-data", { record }) };
}
const pressures = async () => (await doctor.lines()).filter((text) => text.startsWith("zfp"));

devices(options);
beforeAll(async () => {
  mkdirSync(folder, { recursive: true });
  practice = await openPractice();
  doctor = await practice.openWindow("doktor", async (page) => {
    desktop = await installDesktop(page);
  });
  // Scripts of the module run in the doctor's real page, so its own function decides whether the
  // record is still open.
  window = { name: "main", run: (text: string) => doctor.page.evaluate(text) } as unknown as DesktopWindow;
  vi.spyOn(dialogs, "message").mockImplementation(async (text, title) => void told.push(`${title}: ${text}`));
});
beforeEach(() => {
  told.length = 0;
  ask.mockResolvedValue(true);
  // A `go` left by the test before would let the next waiting script through at once.
  rmSync(join(folder, "go"), { force: true });
});
afterAll(async () => {
  await practice.close();
  rmSync(folder, { recursive: true });
  expect(doctor.faults).toEqual([]);
});

it("takes the last measurement into the record, which has got its id meanwhile, and leaves the caret", async () => {
  await doctor.open(practice.patients[0]!.id);
  // The last line that fits the pattern counts, so 144 is taken and 120 is not; the echoed texts
  // fit nothing and are skipped. Three minutes is within the limit of 15, hence no message.
  meter("echo OMRON 790IT", line(14, 120), line(3, 144), "echo Weekly summary 1", wait);
  const { done } = await press();
  await doctor.type("Bolesti hlavy");
  await doctor.saved();
  goOn();
  await done;
  await doctor.type(" od rana");
  const [text, pressure, ...others] = await doctor.lines();
  expect([text, others]).toEqual(["t: Bolesti hlavy od rana", []]);
  expect(pressure).toMatch(/^zfp: .*144.*85.*76/);
  expect(told).toEqual([]);

  // Sixteen minutes is past the limit: the values still go in, in place of the earlier section,
  // and a warning follows.
  meter(line(16, 150));
  await (await press()).done;
  expect(await pressures()).toEqual(["zfp: 150, 85, 76"]);
  expect(told).toEqual([
    expect.stringMatching(
      /^Meranie tlaku: Namerané hodnoty boli namerané príliš dávno '\d\d\.\d\d\.\d{4} \d\d:\d\d'\. Skontrolujte/,
    ),
  ]);
});

it("shows the values in place of writing them to the next patient", async () => {
  const [, first, second] = practice.patients;
  await doctor.open(first!.id);
  meter(wait, line(0, 190));
  const { done } = await press();
  // The request still carries the first patient's record, so the page has to refuse the values
  // now.
  await doctor.open(second!.id);
  goOn();
  await done;
  expect(await pressures()).toEqual([]);
  expect(told).toEqual([
    expect.stringContaining(`${first!.firstName} ${first!.lastName} už nie je otvorený`),
  ]);
  expect(told[0]).toContain("SYS 190, DIA 85, pulz 76");
  await doctor.open(first!.id);
  expect(await pressures()).toEqual([]);
});

it("tells of a meter that hangs, fails or is missing, and reads again afterwards", async () => {
  await doctor.open(practice.patients[3]!.id);
  const failed = "Meranie tlaku: Načítanie dát z tlakomeru OMRON bolo neúspešné.";
  // What the program started goes with it.
  options.patience = 1500;
  // The background part would make `late` after 3 seconds, but patience ends after 1.5. Killing
  // the shell alone would let it live on.
  meter("(sleep 3; touch late) &", "sleep 60", line(0, 120));
  const { done } = await press();
  // This press meets the reading that still hangs and ends at once, so its message comes first in
  // `told`.
  await (await press()).done;
  await done;
  // A good line doesn't help when the program ends with a code other than 0.
  meter(line(0, 120), "exit 3");
  await (await press()).done;
  // Output without a measurement ends quietly, and so does the doctor's refusal below; neither
  // adds to `told`.
  meter("echo nothing new");
  await (await press()).done;
  ask.mockResolvedValue(false);
  meter("touch late");
  await (await press()).done;
  ask.mockResolvedValue(true);
  rmSync(program);
  await (await press()).done;
  expect(told).toEqual([
    "Meranie tlaku: Predchádzajúce meranie ešte prebieha.",
    failed,
    failed,
    `Meranie tlaku: Neboln nájdený externý program: ${program}`,
  ]);
  expect(await pressures()).toEqual([]);
  options.patience = 30_000;
  meter(line(0, 120));
  await (await press()).done;
  expect(await pressures()).toHaveLength(1);
  // Together with the 1.5 seconds of patience already spent, this passes the moment at which
  // `late` would have appeared.
  await new Promise((resolve) => setTimeout(resolve, 1500));
  expect(existsSync(join(folder, "late"))).toBe(false);
});
