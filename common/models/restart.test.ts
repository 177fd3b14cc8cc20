/*
 * Kills a running server while eight windows draw numbers at once, starts it again on the same
 * root and checks that neither settings nor issued numbers were lost. The settings are saved and
 * read back first, so the same expectation can be held against the second process. The numbers of
 * both runs gather in one list, which shows repeats and the order across the kill.
 */
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import type { SectionEntry } from "../../shared/types/record.ts";
import { startLimit } from "../../test/server.ts";
import { type ServerProcess, startServerProcess, type UserWindow } from "../../test/server-process.ts";

vi.setConfig({ testTimeout: 2 * startLimit });

const pzsId = "P90001020101";
const CLIENTS = 8;
const REQUESTS = 25;

let server: ServerProcess;
let windows: UserWindow[];
beforeAll(async () => {
  server = await startServerProcess();
  windows = await Promise.all(Array.from({ length: CLIENTS }, () => server.openWindow("doktor")));
});
afterAll(() => server.remove());

const draw = (window: UserWindow, sequencePattern: string): Promise<string[]> =>
  window.call("POST", "/sequences/sequence", { sequencePattern, date: "2026-03-05", perIco: true });

const section = (code: string, order: number, fields: { [name: string]: SectionEntry["value"][string] }) => ({
  [code]: [{ id: order, order, props: { type: code }, value: fields }],
});

it("settings and number books outlive a power cut", async () => {
  const first = windows[0]!;
  await first.call("POST", `/accounts/${first.user.id}/settings`, {
    ...section("a_details", 0, { telephone: { value: "0900&nbsp;111" } }),
    ...section("a_prefs", 1, { patientMode: { value: "História", props: { propValue: "history" } } }),
    ...section(`g-${pzsId}`, 2, {}),
    ...section(pzsId, 3, { name: { value: "Lipa &amp; syn" } }),
  });
  const readBy = async ({ user }: UserWindow) => {
    const { telephone, prefs, identities, ci } = user as unknown as {
      telephone: string;
      prefs: object;
      identities: { [identity: string]: { info: { pzs: { name: string } } } };
      ci: string;
    };
    return [telephone, prefs, identities[ci]?.info.pzs.name];
  };
  // Entities come back decoded, and of patientMode the propValue "history" is kept, not the label.
  const saved = ["0900 111", { hr_close_confirm: 1, patientMode: "history" }, "Lipa & syn"];
  expect(await readBy(await server.openWindow("doktor"))).toEqual(saved);

  // As a document asks for a number, and as the closing does.
  const definitions = ['"fa0"{RRRR}{NNNN}', "{RRRR}{NNNN}"];
  const issued: string[] = [];
  let killed: Promise<void> | undefined;
  const client = async (window: UserWindow, place: number) => {
    for (let i = 0; i < REQUESTS; i++) {
      // Place plus round alternates the two patterns, so neighbouring windows ask for different
      // ones in the same round. A request cut off by the kill adds no number.
      const numbers = await draw(window, definitions[(place + i) % 2]!).catch(() => []);
      issued.push(...numbers);
      // The first promise is kept, so the server is killed once even if more answers arrive.
      if (issued.length > 100) killed ??= server.kill();
    }
  };
  await Promise.all(windows.map(client));
  await killed;
  expect(issued.length).toBeGreaterThan(100);
  // Fewer than 8 × 25 = 200 numbers show that the kill struck before the work was done.
  expect(issued.length).toBeLessThan(CLIENTS * REQUESTS);

  server = await startServerProcess({ root: server.root });
  const window = await server.openWindow("doktor");
  expect(await readBy(window)).toEqual(saved);
  for (const definition of definitions) issued.push(...(await draw(window, definition)));
  expect(new Set(issued).size).toBe(issued.length);
  // Sorted downwards as text, the two numbers drawn after the restart have to be the greatest, the
  // very last one on top.
  const [next, ...others] = issued.toSorted().toReversed();
  expect(issued.at(-1)).toBe(next);
  expect(issued.at(-2)).toBe(others[0]);
});
