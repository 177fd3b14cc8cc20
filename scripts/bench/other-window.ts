import { fork } from "node:child_process";
import { once } from "node:events";
import { Agent, get } from "node:http";
import { fileURLToPath } from "node:url";

/** A window that asks for something small again and again while the server is busy for somebody else. */

const PAUSE = 5;

export interface Waits {
  longestMs: number;
  requests: number;
}

/**
 * Runs the work, and says how long another window had to wait for its answers meanwhile.
 *
 * @param url a request that a free server answers at once
 */
export async function withOtherWindow<T>(url: string, work: () => Promise<T>): Promise<[T, Waits]> {
  // A process of its own: a busy server would stop the clock, too.
  const window = fork(fileURLToPath(import.meta.url), [url]);
  try {
    await once(window, "message");
    const result = await work();
    window.send("stop");
    const [waits] = (await once(window, "message")) as [Waits];
    return [result, waits];
  } finally {
    window.kill();
  }
}

async function watch(url: string): Promise<void> {
  const agent = new Agent({ keepAlive: true });
  const ask = async () => {
    const began = performance.now();
    const [answer] = await once(get(url, { agent }), "response");
    await answer.resume().toArray();
    if (answer.statusCode !== 200) throw new Error(`${url} answers ${answer.statusCode}`);
    return performance.now() - began;
  };
  // Beforehand, as a server that was just started is slow.
  for (let i = 0; i < 20; i++) await ask();
  let isOver = false;
  process.once("message", () => {
    isOver = true;
  });
  process.send?.("ready");
  const waits: Waits = { longestMs: 0, requests: 0 };
  while (!isOver) {
    waits.longestMs = Math.max(waits.longestMs, Math.round(await ask()));
    waits.requests += 1;
    await new Promise((resolve) => setTimeout(resolve, PAUSE));
  }
  process.send?.(waits);
}

const asked = process.argv[2];
if (process.argv[1] === fileURLToPath(import.meta.url) && asked) await watch(asked);
