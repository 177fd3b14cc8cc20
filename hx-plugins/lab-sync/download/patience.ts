import { statSync } from "node:fs";
import type { LabServer } from "./walk.ts";

/** Milliseconds in which something has to come. */
export const PATIENCE = 300_000;

/** Ours, or that of the FTP client: the server may answer a greeting, and be as silent with the next file. */
export const isSilence = (error: unknown): boolean =>
  error instanceof Error && /^(nothing received|Timeout) /.test(error.message);

/** Fails when neither the work ends nor the file that it writes grows for so long. */
export async function unlessSilent<T>(work: Promise<T>, file: string, patience: number): Promise<T> {
  const began = Date.now();
  let timer: NodeJS.Timeout | undefined;
  const silence = new Promise<never>((_resolve, reject) => {
    timer = setInterval(() => {
      const heard = Math.max(began, statSync(file, { throwIfNoEntry: false })?.mtimeMs ?? 0);
      if (Date.now() - heard > patience) reject(new Error(`nothing received for ${patience / 1000} s`));
    }, patience / 10);
  });
  return Promise.race([work, silence]).finally(() => clearInterval(timer));
}

/** One silent server would keep all laboratories from being asked again. */
export const withPatience = (server: LabServer, file: string, patience: number): LabServer => ({
  ...server,
  list: (folder) => unlessSilent(server.list(folder), file, patience),
  get: (path, target, isLink) => unlessSilent(server.get(path, target, isLink), file, patience),
  remove: (path) => unlessSilent(server.remove(path), file, patience),
  greet: () => unlessSilent(server.greet(), file, patience),
});
