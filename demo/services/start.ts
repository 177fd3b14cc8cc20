import { spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync, readdirSync } from "node:fs";
import { join } from "node:path";
import type { Call, Deeds, Opened, Reply } from "./stand-in.ts";

/** The deeds of a stand-in as its parent calls them. */
type Called<D extends Deeds> = {
  [Name in keyof D]: (...args: Parameters<D[Name]>) => Promise<Awaited<ReturnType<D[Name]>>>;
};

export interface StandIn<D extends Deeds = Deeds> {
  /** Server settings that lead a data server to it. */
  settings: Opened["settings"];
  deeds: Called<D>;
  /** Ends it: as a power cut would. What it answered before, it knows when it is started again. */
  stop(): Promise<void>;
}

/** All stand-ins: each folder here with a program. */
export const standIns: readonly string[] = readdirSync(import.meta.dirname).filter((name) =>
  existsSync(join(import.meta.dirname, name, "index.ts")),
);

/** Starts a stand-in as a process of its own, for the practice in this data folder. It ends with this process. */
export async function startStandIn<D extends Deeds>(name: string, root: string): Promise<StandIn<D>> {
  const child = spawn(
    process.execPath,
    ["--import", import.meta.resolve("tsx"), join(import.meta.dirname, name, "index.ts"), root],
    { stdio: ["ignore", "inherit", "inherit", "ipc"] },
  );
  const closed = once(child, "close");
  const waiting = new Map<number, (reply: Reply) => void>();
  let last = 0;
  const settings = await new Promise<Opened["settings"]>((resolve, reject) => {
    child.on("message", (reply: Reply) => {
      if ("settings" in reply) return resolve(reply.settings);
      waiting.get(reply.id)?.(reply);
      waiting.delete(reply.id);
    });
    child.once("close", (code) => reject(new Error(`The stand-in '${name}' ended with ${code}`)));
  });

  const call = (name: string, args: unknown[]): Promise<unknown> =>
    new Promise((resolve, reject) => {
      last += 1;
      waiting.set(last, (reply) => {
        if ("error" in reply) reject(new Error(reply.error));
        else resolve("value" in reply ? reply.value : undefined);
      });
      child.send({ id: last, name, args } satisfies Call, (error) => error && reject(error));
    });
  const deeds = new Proxy({} as Called<D>, {
    get:
      (_, name) =>
      (...args: unknown[]) =>
        call(String(name), args),
  });
  return {
    settings,
    deeds,
    async stop() {
      child.kill("SIGKILL");
      await closed;
    },
  };
}
