import { fork } from "node:child_process";
import { once } from "node:events";
import { mkdtempSync, rmSync } from "node:fs";
import { cp } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { ToolMessage } from "../../server/backup/run.ts";
import { settingsVariable } from "../../server/backup/settings.ts";
import { serverFlags, startServer } from "../../test/server.ts";
import { installPractice } from "./install.ts";
import { withOtherWindow } from "./other-window.ts";
import { practice } from "./practice.ts";
import { seconds, untilQuiet } from "./tools.ts";

interface Row {
  backup: number;
  "bare copy"?: number;
}

/** A backup of a large practice while its server works, beside a bare copy of the same folder. */
export async function benchBackup({ patients = 30_000, records = 200_000 } = {}): Promise<{
  [figure: string]: Row;
}> {
  const home = mkdtempSync(join(tmpdir(), "olva-bench-"));
  const root = join(home, "data");
  await installPractice(root, practice({ patients, records }));
  const server = await startServer({ root });
  try {
    await untilQuiet(server.process.pid);
    const url = `${server.url}/api/hello`;
    const [bare, bareWaits] = await withOtherWindow(url, () =>
      seconds(() => cp(join(root, "pouchdb"), join(home, "bare"), { recursive: true })),
    );

    const settings = { qz: { olvaPathMap: { root } }, pouchdb: { port: Number(new URL(server.dbUrl).port) } };
    let copied = 0;
    const run = async () => {
      const began = performance.now();
      const tool = fork(
        join(import.meta.dirname, "../../server/forks/backup.ts"),
        ["backup", root, join(home, "backups")],
        {
          execArgv: [...serverFlags],
          env: { ...process.env, [settingsVariable]: JSON.stringify(settings) },
          silent: true,
        },
      );
      tool.on("message", ({ type }: ToolMessage) => {
        if (type === "safe") copied = (performance.now() - began) / 1000;
      });
      const [code] = await once(tool, "exit");
      if (code !== 0) throw new Error(`The backup ended with ${code}`);
    };
    const [whole, waits] = await withOtherWindow(url, () => seconds(run));
    const rounded = (figure: number) => Number(figure.toFixed(1));
    return {
      "until the data are copied (s)": { backup: rounded(copied), "bare copy": rounded(bare) },
      "until all is exported and trimmed (s)": { backup: rounded(whole) },
      "longest wait of another window (ms)": {
        backup: waits.longestMs,
        "bare copy": bareWaits.longestMs,
      },
    };
  } finally {
    await server.stop();
    rmSync(home, { recursive: true, force: true });
  }
}
