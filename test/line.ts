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
  close(): void;
}

export async function openLine(to: string): Promise<Line> {
  const { hostname, port, protocol } = new URL(to);
  const open = new Set<Socket>();
  let isCut = false;
  let delay = 0;
  const server = createServer((near) => {
    const far = connect(Number(port), hostname);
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
    close: () => {
      cut();
      server.close();
    },
  };
}
