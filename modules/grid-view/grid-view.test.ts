/*
 * Sends three loads through the real handler and a forked reader, and compares what goes back to
 * the page. `messages.send` is replaced, so the answers land in `said` instead of a window. The
 * replacement and `gridView()` have to come before the first load, because the latter registers
 * the handler.
 */
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it, vi } from "vitest";
import { messages } from "../shell/messages.ts";
import type { DesktopWindow } from "../shell/window.ts";
import gridView from "./index.ts";

const folder = mkdtempSync(join(tmpdir(), "olva-grid-"));
const said: unknown[][] = [];
beforeAll(() => {
  vi.spyOn(messages, "send").mockImplementation((...words) => void said.push(words));
  // The reader starts as the host itself does.
  process.execArgv = ["--import", "tsx"];
  gridView();
});
afterAll(() => rmSync(folder, { recursive: true }));

const load = (file: string, sheet?: string) =>
  messages.take({ name: "print" } as DesktopWindow, "grid-view-load", { file, ...(sheet && { sheet }) });

it("gives the page that asked each table, or the reason why there is none", async () => {
  const file = join(folder, "pacienti.csv");
  writeFileSync(file, "RČ;Meno\n0102031234;Eva");
  await Promise.all([load(file), load(join(folder, "nikde.xlsx")), load(file, "iný")]);
  const answers = said.map(([window, channel, answer]) => {
    expect([window, channel]).toEqual(["print", "re:grid-view-load"]);
    return answer;
  });
  const table = {
    currentSheet: "Hárok1",
    data: { data: [{ RČ: "0102031234", Meno: "Eva" }] },
    sheets: [{ filepath: file, rowCount: 1 }],
  };
  const missing = { err: `File does not exist: '${join(folder, "nikde.xlsx")}'` };
  // The three loads run at once, so their answers are sorted by their JSON text before comparing,
  // which puts the error last. The sheet "iný" isn't in the file, and yields the same table as no
  // sheet.
  expect(answers.sort((a, b) => JSON.stringify(a).localeCompare(JSON.stringify(b)))).toMatchObject([
    table,
    table,
    missing,
  ]);
});
