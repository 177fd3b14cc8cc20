import { createLogger } from "../../lib/logger.ts";
import { RotatingFile } from "../../lib/rotating-file.ts";
import type { Exchange } from "./soap/transport.ts";

/** Passwords, and what opens an insurer's pages without one. */
const secret =
  /(<(?:[\w.-]+:)?(Password|PrihlasovaciToken|UrlOdkaz|SMSKod)\b[^>]*>)[\s\S]*?(<\/(?:[\w.-]+:)?\2\s*>)/g;

const masked = (body: string): string => body.replace(secret, "$1***$3");

export interface RequestLogSettings {
  disable?: boolean;
  period?: string;
  count?: number;
}

/** Keeps what was said to an insurer and what he answered: the only proof when a prescription is in dispute. */
export function openRequestLog(
  insurer: string,
  path: string,
  { disable = false, period = "1w", count = 4 }: RequestLogSettings = {},
): (exchange: Exchange) => void {
  if (disable) return () => {};
  const name = `${insurer}-req`;
  const file = new RotatingFile(path, { period, count });
  const log = createLogger(name);
  return (exchange) => {
    const [[kind, half]] = Object.entries(exchange) as [[string, { body: string }]];
    if (!half.body.includes("soap")) return;
    const record = { [kind]: { ...half, body: masked(half.body) } };
    log.debug(record);
    try {
      file.write(`${JSON.stringify({ level: "trace", time: new Date(), name, ...record })}\n`);
    } catch (error) {
      // A full disk must not keep a prescription from its insurer.
      log.error({ err: error }, "the log of requests can't be written");
    }
  };
}
