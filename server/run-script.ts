import { spawn } from "node:child_process";
import { text } from "node:stream/consumers";

/** Runs a practice's own program or script to its end and gives what it wrote. Any exit code but 0 is a failure. */
export async function runScript(path: string, args: string[]): Promise<string> {
  const isBatch = process.platform === "win32" && /\.(cmd|bat)$/i.test(path);
  // Windows starts batch files only through its shell, which takes the outer pair of quotes away.
  const line = `"${[path, ...args].map((word) => `"${word}"`).join(" ")}"`;
  const [program, words] = isBatch ? ["cmd.exe", ["/d", "/s", "/c", line]] : [path, args];
  const child = spawn(program, words, {
    windowsVerbatimArguments: isBatch,
    windowsHide: true,
    stdio: ["ignore", "pipe", "pipe"],
  });
  const closed = new Promise<number | string | null>((resolve, reject) => {
    child.once("error", reject);
    child.once("close", (code, signal) => resolve(code ?? signal));
  });
  const [code, said, complaint] = await Promise.all([closed, text(child.stdout), text(child.stderr)]);
  if (code !== 0) throw new Error(`${path}: ${code}\n${said}${complaint}`);
  return said + complaint;
}
