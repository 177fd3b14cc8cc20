import { once } from "node:events";
import { join } from "node:path";
import type { Readable, Writable } from "node:stream";
import { text } from "node:stream/consumers";
import type { OpenPgpTask } from "../../shared/open-pgp.ts";
import { forkProgram } from "../fork-program.ts";
import { OneAfterAnother } from "../one-after-another.ts";

const turns = new OneAfterAnother();

/**
 * In a process of its own: for a patient of many years it takes half a second, in which nobody else would get an
 * answer. Null when the password is wrong or the text damaged. Neither of them is ever written anywhere.
 */
export const runOpenPgpBeside = (task: OpenPgpTask): Promise<string | null> =>
  turns.run("", async () => {
    const child = forkProgram(join(import.meta.dirname, "child.ts"), [], {
      stdio: ["pipe", "pipe", "ignore", "ipc"],
    });
    const input = child.stdin as Writable;
    // One that could not start takes nothing.
    input.on("error", () => {});
    input.end(JSON.stringify(task));
    const [answer, [code]] = await Promise.all([text(child.stdout as Readable), once(child, "close")]);
    if (code !== 0) throw new Error(`the encryption ended with code ${code}`);
    return JSON.parse(answer);
  });
