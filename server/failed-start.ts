/**
 * Says on the screen why the server did not start. As a program it shows the message: that may stay open for hours, and
 * the databases are locked as long as the server's own process lives.
 */
import { spawn } from "node:child_process";
import { existsSync } from "node:fs";
import { tmpdir } from "node:os";
import { pathToFileURL } from "node:url";
import { freeSpace } from "../lib/free-space.ts";
import { dialogs } from "../modules/shell/dialogs.ts";
import { ExitError, isDiskFull } from "./backup/exit-error.ts";

/** Bytes that a browser writes for one window. */
const NEEDED = 50 * 2 ** 20;

/** In the words of whoever has to help himself. */
export function reasonOf(error: unknown): string {
  const { message, cause, code, port } = error as NodeJS.ErrnoException & { port?: number };
  if (isDiskFull(error) || (cause && isDiskFull(cause))) return "na disku nie je miesto.";
  if (code === "EADDRINUSE") return `port ${port} už používa iný program.`;
  if (error instanceof SyntaxError || cause instanceof SyntaxError)
    return `nastavenia sa nedajú prečítať.\n${message}`;
  return error instanceof ExitError ? message : `nastala chyba.\n${message}`;
}

const hasScreen = (): boolean => {
  const { DISPLAY, WAYLAND_DISPLAY } = process.env;
  return process.platform !== "linux" || Boolean(DISPLAY || WAYLAND_DISPLAY);
};

/** The message outlives this process. */
export function tellFailure(error: unknown): void {
  if (!hasScreen()) return;
  const words = [...process.execArgv, import.meta.filename, `Server sa nespustil: ${reasonOf(error)}`];
  spawn(process.execPath, words, { detached: true, stdio: "ignore" }).unref();
}

if (process.argv[1] && import.meta.url === pathToFileURL(process.argv[1]).href) {
  // A window of our own writes into the temporary folder. Where its disk is full, this one lies in memory.
  if (freeSpace(tmpdir()) < NEEDED && existsSync("/dev/shm")) process.env["TMPDIR"] = "/dev/shm";
  await dialogs.message(process.argv[2] ?? "", "OLVA Server");
  process.exit();
}
