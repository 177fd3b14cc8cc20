import type { OpenPgpTask } from "../../../../shared/open-pgp.ts";
import { apiS } from "./endpoint.ts";

/** The text in which patient and template data move between installations. */
export interface ExchangeBundle {
  /** "pacient" or "vzor". */
  type: string;
  /** The sender's free note. */
  msg: string;
  data: unknown;
}

/** What the export dialog packs. */
export interface ExportModel {
  title: string;
  contentType: "pacient" | "vzor";
  exportedJSON: unknown;
}

function toBase64(text: string): string {
  const bytes = new TextEncoder().encode(text);
  let binary = "";
  for (let start = 0; start < bytes.length; start += 8192) {
    binary += String.fromCharCode(...bytes.subarray(start, start + 8192));
  }
  return btoa(binary);
}

const fromBase64 = (text: string): string =>
  new TextDecoder("utf-8", { fatal: true }).decode(
    Uint8Array.from(atob(text.replace(/\s/g, "")), (char) => char.charCodeAt(0)),
  );

/**
 * Encryption is large and rare: it is loaded when it is first needed, and works off the page's thread. Over plain http
 * browsers withhold what it needs, and the data server does the same.
 */
async function openPgp(task: OpenPgpTask): Promise<string> {
  if (!crypto.subtle) return apiS.post<string>(["customs", "open-pgp"], task);
  if (typeof Worker === "undefined") {
    const { runOpenPgp } = await import("../../../../shared/open-pgp.ts");
    return runOpenPgp(task);
  }
  const worker = new Worker(new URL("./openpgp-worker.ts", import.meta.url), { type: "module" });
  try {
    return await new Promise<string>((resolve, reject) => {
      worker.onmessage = ({ data }: MessageEvent<{ text?: string; error?: string }>) =>
        data.error === undefined ? resolve(data.text ?? "") : reject(new Error(data.error));
      worker.onerror = (event) => reject(new Error(event.message));
      worker.postMessage(task);
    });
  } finally {
    worker.terminate();
  }
}

export async function packExchangeBundle(
  type: string,
  msg: string,
  data: unknown,
  password?: string | null,
): Promise<string> {
  const text = JSON.stringify({ type, msg, data });
  return password ? openPgp({ encrypt: text, password }) : toBase64(text);
}

/** Fails on a wrong password and on a damaged text; the caller has a message for it. */
export async function unpackExchangeBundle(text: string, password?: string | null): Promise<ExchangeBundle> {
  return JSON.parse(password ? await openPgp({ decrypt: text, password }) : fromBase64(text));
}
