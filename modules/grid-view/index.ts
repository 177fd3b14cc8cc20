/** Reads spreadsheets of this computer for the grid viewer. A large one takes seconds, in which no window may wait. */
import { type ChildProcess, fork } from "node:child_process";
import { join } from "node:path";
import type { PageMessages } from "../../shared/types/desktop.ts";
import { log } from "../shell/log.ts";
import { messages } from "../shell/messages.ts";

type Answer = PageMessages["re:grid-view-load"];
export interface ReadRequest {
  id: number;
  file: string;
  sheet?: string | undefined;
}
export interface ReadAnswer {
  id: number;
  answer: Answer;
}

/**
 * One child serves all requests. It is undefined before the first read and again once the child
 * has gone; the next read then starts another.
 */
let reader: ChildProcess | undefined;
const waiting = new Map<number, (answer: Answer) => void>();

function startReader(): ChildProcess {
  const child = fork(join(import.meta.dirname, "reader.ts"));
  child.on("message", ({ id, answer }: ReadAnswer) => {
    waiting.get(id)?.(answer);
    waiting.delete(id);
  });
  // An error and the exit may both come from one child: the second finds `reader` changed and does
  // nothing. So a late exit can't fail requests that already wait for the successor.
  const gone = (why: unknown) => {
    if (reader !== child) return;
    reader = undefined;
    for (const answer of waiting.values()) answer({ err: `Súbor sa nepodarilo prečítať (${why}).` });
    waiting.clear();
  };
  // Each message to one that could not start is another error.
  child.on("error", gone);
  child.once("exit", (code, signal) => gone(signal ?? code));
  // Neither the child nor its channel may keep the host running when nothing else does.
  child.unref();
  child.channel?.unref();
  return child;
}

let last = 0;
/**
 * Never rejects: a failure arrives as `err`. The resolver is stored after sending, yet in the same
 * turn, so no answer can come before it.
 */
function read(file: string, sheet: string | undefined): Promise<Answer> {
  reader ??= startReader();
  const id = ++last;
  reader.send({ id, file, sheet } satisfies ReadRequest);
  return new Promise((resolve) => waiting.set(id, resolve));
}

export default function gridView(): void {
  messages.on("grid-view-load", async ({ file, sheet }, from) => {
    const answer = await read(file, sheet);
    if ("err" in answer) log.error("%s", answer.err);
    messages.send(from.name, "re:grid-view-load", answer);
  });
}
