/*
 * Runs a realtime channel on an HTTP server of its own, over the same app that answers the test's
 * REST calls. Each opened window joins a WebSocket to REST calls that carry its identity and
 * `spark`. The token comes from the shared `rest.headers`: a later `loginAs` changes it for the
 * REST calls of open windows too, but not for their sockets.
 */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { RealtimeChannel } from "../server/realtime.ts";
import type { TestAnswer, TestRestApp } from "./rest-app.ts";
import { connectWindow, type TestWindow } from "./window.ts";

/** A window that works in one identity: its REST calls carry its headers, its frames come over a WebSocket. */
export interface WorkingWindow extends TestWindow {
  get(path: string): Promise<TestAnswer>;
  post(path: string, body?: unknown): Promise<TestAnswer>;
  put(path: string, body?: unknown): Promise<TestAnswer>;
  patch(path: string, body?: unknown): Promise<TestAnswer>;
  delete(path: string): Promise<TestAnswer>;
}

/** Opens the realtime channel beside a test's REST server, which needs `withAccounts` and a login. */
export async function startWindows(rest: TestRestApp) {
  const channel = new RealtimeChannel(rest.app);
  // Bound, as whoever fetches the function from the app calls it without the channel.
  rest.app.set("hxToUI", channel.hxToUI.bind(channel));
  const server = createServer().listen(0, "127.0.0.1");
  await new Promise((resolve) => server.once("listening", resolve));
  channel.open(server);
  const url = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const opened: TestWindow[] = [];

  return {
    async open(identity: string): Promise<WorkingWindow> {
      const window = await connectWindow(url, rest.headers["authorization"]);
      // Noted before the login frame, so that `close` also ends a window whose opening fails after
      // this.
      opened.push(window);
      window.send("LOGIN_INFO", { ci: identity });
      await window.settled();
      const request = { headers: { identity, spark: window.spark } };
      return Object.assign(window, {
        get: (path: string) => rest.get(path, request),
        post: (path: string, body?: unknown) => rest.post(path, body, request),
        put: (path: string, body?: unknown) => rest.put(path, body, request),
        patch: (path: string, body?: unknown) => rest.patch(path, body, request),
        delete: (path: string) => rest.delete(path, request),
      });
    },
    async close(): Promise<void> {
      // The REST server stays open; whoever started it closes it.
      await Promise.all(opened.map((window) => window.close()));
      server.close();
    },
  };
}
