/** Keys that go from window to window, while a report opens and closes: real ones, of a hand that waits for nothing. */
import { setTimeout as wait } from "node:timers/promises";
import { afterAll, beforeAll, describe, expect, it } from "vitest";
import type { Hr, Patient } from "../../../../shared/types/record.ts";
import type { UserWindow } from "../../../../test/server-process.ts";
import { startWorkstation, type Workstation, type WorkstationKind } from "../../../../test/workstation.ts";

// The cases share one workstation and its records, so their order counts: Breza has to read just
// "zdravy" until the cases of the table are through, and the case after them is the first to add
// words there.
describe.each<WorkstationKind>(["browser", "desktop"])("in the %s", (kind) => {
  let workstation: Workstation;
  let doctor: UserWindow;
  let patients: (Patient & { id: string })[];

  // Searches the list that was read once before the cases; a name missing there fails at the first
  // use of its id or code.
  const called = (name: string) => patients.find(({ lastName }) => lastName === name)!;
  const strike = (rhythm: number, ...keys: string[]) => workstation.strike(rhythm, ...keys);
  /** What the open visits of today say. */
  const written = async (name: string): Promise<string> => {
    const records: Hr[] = await doctor.call("GET", `/patients/${called(name).id}/hrs`);
    const own = records.filter(({ state, u }) => state === 0 && u === "doktor");
    // A line break tag becomes a newline, so the untouched record of Breza reads "zdravy\n".
    // Several visits would be joined by a comma.
    return own
      .flatMap(({ data }) => data?.["t"] ?? [])
      .map(({ value }) => String(value["t"]?.value).replace(/<br>/g, "\n"))
      .join();
  };
  /** As somebody does it who watches the screen. */
  const open = async (name: string) => {
    await strike(30, "alt+h", ...called(name).code!);
    await wait(1500);
    await strike(30, "Return");
    await wait(1500);
  };
  // Asked every 10 ms, so that the next keys follow the return of the focus as closely as
  // possible.
  const backInMain = () => expect.poll(() => workstation.isInMain(), { interval: 10 }).toBe(true);
  const report = async (...keys: string[]) => {
    // Counted before the keys are struck: the focus may change while they are still on their way,
    // and a later count would wait for a second change.
    const before = workstation.focusChanges();
    await strike(60, "ctrl+p", ...keys);
    await expect.poll(() => workstation.focusChanges()).toBeGreaterThan(before);
  };

  beforeAll(async () => {
    workstation = await startWorkstation(kind);
    doctor = await workstation.server.openWindow("doktor");
    patients = await doctor.call("GET", "/patients");
    await open("Breza");
    await strike(30, ..."zdravy");
    // Its last option is to print by itself.
    await strike(30, "ctrl+p", ..."lekarska");
    await wait(1000);
    await strike(30, "ctrl+shift+p");
    await wait(1500);
    // Later cases count on this choice: after "lekarska" they wait for the main window without
    // striking a key, while after "opis" they have to strike Escape.
    await strike(60, "Tab", "Tab", "Tab", "space", "ctrl+Return");
    await wait(1000);
  });
  // The workstation is undefined when its start has failed, and that error should be the one that
  // is seen.
  afterAll(() => workstation?.stop());

  it.each([
    ["a print", 60, [..."lekarska", "Return"]],
    ["a print", 120, [..."lekarska", "Return"]],
    ["an export", 60, [..."ambulantna", "ctrl+e"]],
  ])(
    "%s that takes the call of the next patient leaves nothing of his text to the former one, at %i ms a key",
    async (_name, rhythm, keys) => {
      await open("Breza");
      await report(...keys);
      await strike(
        rhythm,
        "alt+h",
        ...called("Orech").code!,
        "Return",
        ..."kasel trva tri dni a plucka su ciste",
      );
      await backInMain();
      // Differs from case to case, 609, 1209 and 6011, so the text of an earlier case can't
      // satisfy the check below.
      const number = `${rhythm}${keys.length}`;
      await strike(60, "alt+h", ...called("Malinová").code!, "Return", ...number);
      // Breza is read only after this later text has been saved; read at once, a stray letter
      // might not have reached the server yet.
      await expect.poll(() => written("Malinová")).toContain(number);
      expect(await written("Breza")).toBe("zdravy\n");
    },
  );

  it("who waits for the report to close, or closes it himself, loses no letter", async () => {
    await open("Breza");
    await report(..."lekarska", "Return");
    await backInMain();
    await wait(450);
    await strike(60, ..."hned");
    await wait(1000);
    await report(..."opis", "Return");
    await wait(1500);
    await strike(0, "Escape");
    await backInMain();
    // No hand is quicker.
    await wait(100);
    await strike(60, ..."potom");
    // Either order will do, as the place of the cursor isn't tested. The dot matches no newline,
    // so both words must stand whole on one line.
    await expect.poll(() => written("Breza")).toMatch(/hned.*potom|potom.*hned/);
  });

  it("a list that comes late takes nothing of the sentence that is being written by then", async () => {
    await open("Jedľa");
    await workstation.drive((page) =>
      page.evaluate(() => {
        // Kept before it is replaced, or the new function would call itself.
        const { fetch } = window;
        window.fetch = async (...request) => {
          if (String(request[0]).includes("/patients/query")) await new Promise((go) => setTimeout(go, 4000));
          return fetch(...request);
        };
      }),
    );
    const before = workstation.focusChanges();
    await strike(60, "ctrl+p", ..."zoznam pacientov", "Return");
    // These 83 keys at 90 ms take about 7.5 seconds, so a list held back for 4 seconds arrives in
    // the middle of the sentence.
    const sentence = "tri dni kasel a teplota, v noci nespal, pil caj a uzival paralen, dnes je to lepsie";
    await strike(90, ...sentence);
    await expect.poll(() => workstation.focusChanges(), { timeout: 10_000 }).toBeGreaterThan(before);
    await expect.poll(() => written("Jedľa")).toContain(sentence);
  });
});
