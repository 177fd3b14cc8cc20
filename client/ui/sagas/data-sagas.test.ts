/** What is brought in by hand, and the remembered choices that are renewed at login. */
import { runSaga } from "redux-saga";
import { afterAll, beforeAll, beforeEach, expect, it, vi } from "vitest";
import { ExpandHistory } from "../../../lib/qzeditors/expand-history.ts";
import { Workflows } from "../../../test/workflows.ts";
import { Store } from "../features/store-adaptor.ts";
import { workSagaImportPrintSettings, workUpdateExpandHistory } from "./data-sagas.ts";

/**
 * One server and store serve both tests, so whatever a test changes on them must be put back
 * before the next.
 */
const ui = new Workflows();
beforeAll(() => ui.start());
afterAll(() => ui.stop());
// Remembered choices live in localStorage, so a new map for each test keeps one test's history out
// of the other. A missing key gives null, as in a browser.
beforeEach(() => {
  ui.server.writes = "normal";
  const kept = new Map<string, string>();
  vi.stubGlobal("localStorage", {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => kept.set(key, value),
  });
});

/**
 * Runs a worker without the root saga. The promise settles when the generator ends, so a test can
 * await it, or hold it and act in between.
 */
const run = (worker: (payload: never) => Generator, payload?: object) => {
  const io = { dispatch: ui.dispatch as never, getState: () => Store.instance.getState() };
  return runSaga(io, worker as never, ...([{ payload }] as never)).toPromise();
};

it("tells that printer profiles were imported only when they are stored", async () => {
  const file = new File([JSON.stringify({ Recept: { ambulancia: { x: 1, y: 2 } } })], "print-profiles.json");
  ui.server.writes = { status: 500, error: { message: "disk is full" } };
  // Silences a single console.error call, the one expected from the refused write.
  vi.spyOn(console, "error").mockReturnValueOnce();
  await run(workSagaImportPrintSettings, { file });
  expect(ui.messages()).toEqual(["Chyba pri ukladaní konfigurácie"]);
  ui.server.writes = "normal";
  await run(workSagaImportPrintSettings, { file });
  expect(ui.messages()).toEqual(["... import bol úspešný."]);
});

it("keeps what is chosen while the earlier choices are renewed", async () => {
  const value = (code: string, displayName: string) => ({
    value: displayName,
    displayName,
    itemId: `vykon/${code}`,
  });
  const history = new ExpandHistory("vykon");
  await history.addValue(value("60", "Vyšetrenie") as never);
  // The import date makes the list a candidate for renewal; the second answer holds the new name
  // under list and bare code, "vykon" and then 60.
  ui.server.answers.set("GET customs/meta", { vykon: { importedOn: "2026-03-01" } });
  ui.server.answers.set("GET terminology/codesystem/entities", {
    vykon: { 60: { itemId: "vykon/60", displayName: "Komplexné vyšetrenie" } },
  });
  // Not awaited yet: the worker has collected "vykon/60" and waits for its first answer when 63 is
  // added. A worker that wrote back what it read at the start would lose 63.
  const renewing = run(workUpdateExpandHistory);
  await history.addValue(value("63", "Kontrola") as never);
  await renewing;
  expect((await history.getValues()).map((one) => one.value)).toEqual(["Komplexné vyšetrenie", "Kontrola"]);
});
