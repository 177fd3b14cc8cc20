import { once } from "node:events";
import type { AddressInfo } from "node:net";
import { connect, createServer, type Socket } from "node:net";
import { setTimeout as wait } from "node:timers/promises";

/** The network between the windows and a server, which can fail. */
export interface Line {
  url: string;
  /** All connections break, and no new one comes through. */
  cut(): void;
  mend(): void;
  /** Milliseconds that everything takes on its way from now on, in either direction. */
  slow(delay: number): void;
  /**
   * From now on the answer of each POST gets lost once, and its connection breaks, if that has answered before: then
   * a browser sends it again by itself. Gives the first lines of those whose answers were lost.
   */
  losePosts(): readonly string[];
  close(): void;
}

export async function openLine(to: string): Promise<Line> {
  const { hostname, port, protocol } = new URL(to);
  const open = new Set<Socket>();
  let isCut = false;
  let delay = 0;
  let losesPosts = false;
  const lost = new Set<string>();
  const lostLines: string[] = [];
  const server = createServer((near) => {
    const far = connect(Number(port), hostname);
    let hasAnswered = false;
    let isLosing = false;
    near.on("data", (part) => {
      const head = part.toString("latin1").split("\r\n\r\n", 1)[0] as string;
      if (!losesPosts || !hasAnswered || !head.startsWith("POST ") || lost.has(head)) return;
      lost.add(head);
      lostLines.push(head.split("\r\n", 1)[0] as string);
      isLosing = true;
    });
    far.on("data", () => {
      hasAnswered = true;
      if (isLosing) near.destroy();
    });
    for (const [socket, other] of [
      [near, far],
      [far, near],
    ] as const) {
      let sent = Promise.resolve();
      const onTheWay = (arrive: () => void): void => {
        const due = Date.now() + delay;
        sent = sent.then(() => (delay > 0 ? wait(due - Date.now()) : undefined)).then(arrive);
      };
      open.add(socket);
      socket.on("error", () => {});
      socket.on("close", () => {
        open.delete(socket);
        onTheWay(() => other.destroy());
      });
      socket.on("data", (part) => onTheWay(() => other.write(new Uint8Array(part))));
      socket.on("end", () => onTheWay(() => other.end()));
    }
    if (isCut) near.destroy();
  });
  server.listen(0, "127.0.0.1");
  await once(server, "listening");
  const cut = (): void => {
    isCut = true;
    for (const socket of open) socket.destroy();
  };
  return {
    url: `${protocol}//127.0.0.1:${(server.address() as AddressInfo).port}`,
    cut,
    mend: () => {
      isCut = false;
    },
    slow: (milliseconds) => {
      delay = milliseconds;
    },
    losePosts: () => {
      losesPosts = true;
      return lostLines;
    },
    close: () => {
      cut();
      server.close();
    },
  };
}
