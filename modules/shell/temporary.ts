import { mkdtemp, readdir, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";

function isRunning(pid: number): boolean {
  try {
    return process.kill(pid, 0);
  } catch (error) {
    // That of another user may not be asked.
    return (error as NodeJS.ErrnoException).code !== "ESRCH";
  }
}

/**
 * A new folder, which its maker removes. Patients' data may lie in it, so what a program left behind that was killed
 * goes with the next folder of that kind.
 */
export async function temporaryFolder(kind: string): Promise<string> {
  for (const name of await readdir(tmpdir())) {
    const pid = name.startsWith(`${kind}-`) && Number.parseInt(name.slice(kind.length + 1), 10);
    if (pid && !isRunning(pid))
      await rm(join(tmpdir(), name), { recursive: true, force: true }).catch(() => {});
  }
  return mkdtemp(join(tmpdir(), `${kind}-${process.pid}-`));
}
