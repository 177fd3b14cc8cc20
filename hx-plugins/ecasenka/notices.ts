import { WebSocket } from "ws";
import type { Logger } from "../../lib/logger.ts";

export interface NoticeOptions {
  /** Milliseconds between a broken line and the next try. */
  reconnectAfter: number;
  /** Milliseconds within which a line has to show that it lives. */
  testEvery: number;
}

/**
 * Hears from the service that something has changed. `onChange` is also called at every connection: what was said
 * while the line was down is lost.
 */
export function hearNotices(
  address: URL,
  log: Logger,
  { reconnectAfter, testEvery }: NoticeOptions,
  onChange: () => void,
): void {
  const socket = new WebSocket(address, { handshakeTimeout: testEvery });
  let isAlive = true;
  // A pulled cable closes nothing.
  const test = setInterval(() => {
    if (!isAlive) socket.terminate();
    isAlive = false;
    if (socket.readyState === WebSocket.OPEN) socket.ping();
  }, testEvery);
  socket.on("open", () => {
    log.info("eCasenka connected");
    onChange();
  });
  socket.on("pong", () => {
    isAlive = true;
  });
  socket.on("message", (data) => {
    isAlive = true;
    log.debug(`notice: ${String(data).slice(0, 200)}`);
    onChange();
  });
  socket.on("error", (error) => log.error({ err: error }, "eCasenka WS error"));
  socket.on("close", () => {
    clearInterval(test);
    log.info("eCasenka disconnected");
    setTimeout(hearNotices, reconnectAfter, address, log, { reconnectAfter, testEvery }, onChange);
  });
}
