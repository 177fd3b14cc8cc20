import { spawn } from "node:child_process";
import { existsSync } from "node:fs";
import { basename, dirname, join } from "node:path";
import { text } from "node:stream/consumers";

const name = "omron_790IT.exe";
export const usualPlaces = [
  join(import.meta.dirname, "../..", name),
  join("c:\\Program Files (x86)\\OlvaHX", name),
] as const;

export const findReader = (places: readonly string[]): string | undefined => places.find(existsSync);

/** Also what it started itself: a program that keeps the meter's cable would make the next reading fail. */
function end(pid: number | undefined): void {
  if (process.platform === "win32") spawn("taskkill", ["/f", "/t", "/im", name], { stdio: "ignore" });
  else if (pid) {
    try {
      process.kill(-pid, "SIGKILL");
    } catch {
      // It has ended by itself.
    }
  }
}

/** What the program prints. Fails with its complaints, or when it takes longer than the milliseconds of `patience`. */
export async function runReader(path: string, patience: number): Promise<string> {
  const isWindows = process.platform === "win32";
  const child = spawn(isWindows ? name : `./${basename(path)}`, {
    cwd: dirname(path),
    shell: true,
    stdio: ["ignore", "pipe", "pipe"],
    // A process group of its own, which can be ended as a whole.
    detached: !isWindows,
    windowsHide: true,
  });
  let isLate = false;
  const timer = setTimeout(() => {
    isLate = true;
    child.kill("SIGKILL");
    end(child.pid);
  }, patience);
  try {
    const ended = new Promise<number | null>((resolve, reject) => {
      child.once("error", reject);
      child.once("close", resolve);
    });
    const [code, output, complaints] = await Promise.all([ended, text(child.stdout), text(child.stderr)]);
    if (isLate) throw new Error(`no answer within ${patience} ms; ${complaints}`);
    if (code !== 0) throw new Error(`ended with ${code}; ${complaints}`);
    return output;
  } catch (error) {
    end(child.pid);
    throw error;
  } finally {
    clearTimeout(timer);
  }
}
