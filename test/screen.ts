/** A screen of its own for real windows, with a window manager and a clipboard. */
import { type ChildProcess, execFileSync, spawn } from "node:child_process";
import { once } from "node:events";
import type { Readable } from "node:stream";

export interface Screen {
  /** What programs need in their environment to open windows there. */
  env: { DISPLAY: string };
  /** Runs a program on it, and gives what it writes: `run("xdotool", "key", "Return")`. */
  run(program: string, ...options: string[]): string;
  stop(): Promise<void>;
}

async function end(child: ChildProcess): Promise<void> {
  if (child.exitCode !== null || child.signalCode !== null) return;
  child.kill();
  await once(child, "exit");
}

export async function startScreen(size = "1280x800"): Promise<Screen> {
  // It takes the first free number and tells it.
  const server = spawn("Xvfb", ["-displayfd", "3", "-screen", "0", `${size}x24`, "-nolisten", "tcp"], {
    stdio: ["ignore", "ignore", "ignore", "pipe"],
  });
  const [number] = await once((server.stdio[3] as Readable).setEncoding("utf8"), "data");
  const env = { DISPLAY: `:${String(number).trim()}` };
  const manager = spawn("openbox", { env: { ...process.env, ...env }, stdio: "ignore" });
  return {
    env,
    run: (program, ...options) =>
      execFileSync(program, options, { env: { ...process.env, ...env }, encoding: "utf8" }),
    async stop() {
      await end(manager);
      await end(server);
    },
  };
}
