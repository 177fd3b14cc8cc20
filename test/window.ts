import { once } from "node:events";
import { WebSocket } from "ws";
import { realtimePath, type WindowFrame } from "../shared/types/frames.ts";

// biome-ignore lint/suspicious/noExplicitAny: tests look at whatever came
export type ReceivedFrame = { type: string; payload: any };

/** A window's end of the realtime channel. */
export interface TestWindow {
  /** The id of its connection: the header `spark` of its REST calls. */
  spark: string;
  /** All frames so far, in order. */
  frames: ReceivedFrame[];
  send(msg: string, payload?: unknown, identity?: string): void;
  /** The next frame of this type that was not yet asked for. */
  next(type: string): Promise<ReceivedFrame>;
  /** Ends when the server has handled all that this window sent. */
  settled(): Promise<void>;
  close(): Promise<void>;
  /** The code with which the connection ended, once it has. */
  ended: Promise<number>;
}

/** Connects as a window does; the server's refusal is the error. `url` is the server's address. */
export async function connectWindow(url: string, token?: string): Promise<TestWindow> {
  const query = token === undefined ? "" : `?token=${encodeURIComponent(token)}`;
  const socket = new WebSocket(`${url.replace(/^http/, "ws").replace(/\/$/, "")}/${realtimePath}${query}`);
  const ended = new Promise<number>((resolve) => socket.once("close", resolve));
  const frames: ReceivedFrame[] = [];
  const taken = new Set<ReceivedFrame>();
  let wake: (() => void)[] = [];
  const spark = await new Promise<string>((resolve, reject) => {
    socket.on("message", (data) => {
      const frame = JSON.parse(String(data));
      if (frame.spark) resolve(frame.spark);
      else if (frame.type) frames.push(frame);
      for (const one of wake.splice(0)) one();
    });
    socket.once("error", reject);
    socket.once("close", (code, reason) => reject(new Error(`${code} ${reason}`)));
  });
  const next = async (type: string): Promise<ReceivedFrame> => {
    const late = AbortSignal.timeout(60_000);
    for (;;) {
      const frame = frames.find((one) => one.type === type && !taken.has(one));
      if (frame) {
        taken.add(frame);
        return frame;
      }
      await new Promise<void>((resolve, reject) => {
        wake.push(resolve);
        late.addEventListener("abort", () => reject(new Error(`no frame ${type} came`)), { once: true });
      });
    }
  };
  return {
    spark,
    ended,
    frames,
    next,
    send(msg, payload, identity) {
      socket.send(JSON.stringify({ msg, payload, identity } satisfies Partial<WindowFrame>));
    },
    async settled() {
      socket.ping();
      await once(socket, "pong");
    },
    async close() {
      wake = [];
      if (socket.readyState === WebSocket.CLOSED) return;
      socket.close();
      await once(socket, "close");
    },
  };
}
