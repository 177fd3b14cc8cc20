import { execFileSync } from "node:child_process";

/** The system lets this process write no file beyond so many bytes: a longer write breaks off in the middle. Linux alone. */
export async function withFilesUpTo<T>(bytes: number, work: () => Promise<T>): Promise<T> {
  const limit = (to: string) => execFileSync("prlimit", ["--pid", String(process.pid), `--fsize=${to}:`]);
  limit(String(bytes));
  return work().finally(() => limit("unlimited"));
}
