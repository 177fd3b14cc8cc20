/** The page's side of its one rendering worker. */
import type { RenderReply } from "../workers/render-task.ts";

export type ResponseListener = (reply: RenderReply) => void;

const listeners = new Map<string, ResponseListener>();

function tellListeners(reply: RenderReply): void {
  for (const listener of [...listeners.values()]) listener(reply);
}

function startWorker(): Worker | undefined {
  if (typeof Worker === "undefined") return undefined; // tests and other places without a page
  const started = new Worker(new URL("../workers/json-to-dekurz.ts", import.meta.url), { type: "module" });
  started.addEventListener("message", (event: MessageEvent<RenderReply>) => tellListeners(event.data));
  return started;
}

let worker = startWorker();
dispatchTask("init", {});

/** For whoever finds out that it has died. What it was still to do is lost. */
export function restartWorker(): void {
  worker?.terminate();
  worker = startWorker();
}

export function dispatchTask(type: string, data: object): void {
  worker?.postMessage(JSON.stringify({ _type: type, ...data }));
}

/** The key only names the listener: each one hears every reply. Gives back how to remove it. */
export function addResponseListener(key: string, listener: ResponseListener): () => void {
  listeners.set(key, listener);
  return () => {
    listeners.delete(key);
  };
}

/** As if the worker had replied, at once. */
export function emulateTaskResponse(type: string, data: Omit<RenderReply, "_type">): void {
  tellListeners({ _type: type, ...data });
}
