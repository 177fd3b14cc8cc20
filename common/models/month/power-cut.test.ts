/*
 * Closes March 2026 in a forked process that can be killed at a chosen step, then closes the same
 * folder again and counts what is stored. One folder with two visits is prepared once and copied
 * for each run, so that no run sees what another has left. The uncut run comes first, because its
 * number of steps decides where the later ones are cut.
 */
import { type ChildProcess, fork } from "node:child_process";
import { once } from "node:events";
import { cp, mkdir, mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, it } from "vitest";
import type { SequenceEntry } from "../../../lib/closing/types.ts";
import { section, vd, vv } from "../../../test/builders.ts";
import { person, visit } from "../../../test/claims.ts";
import { startClosing } from "../../../test/closing.ts";

const program = join(import.meta.dirname, "../../../test/closing-process.ts");
const tsx = import.meta.resolve("tsx");

let root: string;
beforeAll(async () => {
  root = await mkdtemp(join(tmpdir(), "olva-power-cut-"));
  await mkdir(join(root, "before"));
  const rest = await startClosing({ folder: join(root, "before") });
  const novak = person("Novák", "Ján");
  const breza = person("Breza", "Emil", { code: "8005051238", billTo: "24" });
  const certificate = [section("pn", { id: "A1" }), vv("71.DPN", { propType: "soc", propBody: 130 })];
  await rest.store([
    visit("2. 8:00", novak, [vd("I10"), vv("5702", {}, 1), ...certificate]),
    visit("3. 8:00", breza, [vd("I10"), vv("5702", {}, 1)]),
  ]);
  // Closed before a test copies the folder, so that no copy is taken from a running app.
  await rest.close();
});
afterAll(() => rm(root, { recursive: true, force: true }));

/** Closes the month in a process of its own; `cut` is the step before which the power fails. */
async function close(folder: string, cut = 0): Promise<{ steps?: number; signal: string | null }> {
  // `--import` loads tsx ahead of the program, so that Node can run a TypeScript file.
  const child: ChildProcess = fork(program, [folder, String(cut)], {
    execArgv: ["--import", tsx],
    silent: true,
  });
  let steps: number | undefined;
  child.on("message", (answer: { steps: number }) => {
    steps = answer.steps;
  });
  const [, signal] = await once(child, "exit");
  // `signal` is null when the process ended by itself; `steps` is left out if it sent no answer.
  return { ...(steps !== undefined && { steps }), signal };
}

async function look(folder: string) {
  const rest = await startClosing({ folder });
  try {
    const { "2026/03": month } = (await rest.get("/months/list")).body;
    const invoices = await rest.models.doklad.find();
    const list: SequenceEntry[] = month.seqIdx.list;
    // Two invoices sharing a number bring `numbers` below 3. An invoice left behind by the cut run
    // shows in `stray`: 4 stored against 3 in the sequence give 1.
    return {
      isFinalized: month.isFinalized,
      numbers: new Set(list.map(({ result }) => result)).size,
      // The placeholders of the stored invoices are those that were numbered.
      invoices: invoices.filter(({ header }) => list.some(({ val }) => val === header.cisloFa)).length,
      stray: invoices.length - list.length,
    };
  } finally {
    await rest.close();
  }
}

it("after a power cut at any step the next closing gives each invoice one number of its own", async () => {
  const copy = async (name: string) => {
    await cp(join(root, "before"), join(root, name), { recursive: true });
    return join(root, name);
  };
  const closed = { isFinalized: true, numbers: 3, invoices: 3, stray: 0 };
  const whole = await copy("whole");
  const { steps = 0 } = await close(whole);
  // A missing answer counts as 0 steps and fails here, before the shares below are taken of it.
  expect(steps).toBeGreaterThan(30);
  expect(await look(whole)).toEqual(closed);

  // While the folder is filled, twice while the invoices are numbered, and when the month is closed already.
  for (const share of [0.3, 0.5, 0.62, 0.9]) {
    const folder = await copy(`cut-${share}`);
    // With 50 steps the cuts would come before steps 15, 25, 31 and 45. The signal proves that the
    // run was really cut, else the second closing would have nothing to mend.
    expect((await close(folder, Math.round(steps * share))).signal).toBe("SIGKILL");
    await close(folder);
    expect([share, await look(folder)]).toEqual([share, closed]);
  }
});
