import { createReadStream } from "node:fs";
import { stat } from "node:fs/promises";
import type { ServerResponse } from "node:http";
import { basename, extname } from "node:path";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import { RestError } from "./errors.ts";

const types: { [extension: string]: string } = {
  ".csv": "text/csv; charset=utf-8",
  ".gif": "image/gif",
  ".html": "text/html; charset=utf-8",
  ".ics": "text/calendar; charset=utf-8",
  ".jpeg": "image/jpeg",
  ".jpg": "image/jpeg",
  ".json": "application/json; charset=utf-8",
  ".pdf": "application/pdf",
  ".png": "image/png",
  ".txt": "text/plain; charset=utf-8",
  ".xlsx": "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet",
  ".zip": "application/zip",
};

export interface FileAnswerOptions {
  /** Media type; without it the one of the name's ending. */
  type?: string;
  /** Sent as a download under this name; true for the file's own. */
  download?: string | boolean;
  /** Runs once the whole file was sent, not when the caller went away before. */
  sent?(): unknown;
}

/** A file as the answer of a remote method: return `new FileAnswer(path, ...)`. */
export class FileAnswer {
  readonly content: string | Buffer | Readable;
  readonly options: FileAnswerOptions;
  /** `content` is a path, the bytes or a stream. */
  constructor(content: string | Buffer | Readable, options: FileAnswerOptions = {}) {
    this.content = content;
    this.options = options;
  }
}

/** A download name for all browsers: plain letters first, the real one percent-encoded. */
export function disposition(name: string): string {
  const plain = name.replace(/[^\x20-\x7e]|["\\%]/g, "_");
  const encoded = encodeURIComponent(name).replace(/['()*]/g, (c) => `%${c.charCodeAt(0).toString(16)}`);
  return `attachment; filename="${plain}"; filename*=UTF-8''${encoded}`;
}

async function sizeOf(path: string): Promise<number> {
  const found = await stat(path).catch(() => undefined);
  if (!found?.isFile()) throw new RestError(404, `There is no file ${basename(path)}`, "NotFoundError");
  return found.size;
}

export async function sendFile(res: ServerResponse, answer: FileAnswer): Promise<void> {
  const { content, options } = answer;
  const path = typeof content === "string" ? content : undefined;
  const size =
    path !== undefined ? await sizeOf(path) : Buffer.isBuffer(content) ? content.length : undefined;
  const name = typeof options.download === "string" ? options.download : path && basename(path);
  const type = options.type ?? types[extname(name ?? "").toLowerCase()] ?? "application/octet-stream";
  res.setHeader("content-type", type);
  res.setHeader("x-content-type-options", "nosniff");
  if (options.download && name) res.setHeader("content-disposition", disposition(name));
  if (size !== undefined) res.setHeader("content-length", size);
  const source =
    path !== undefined
      ? createReadStream(path)
      : Buffer.isBuffer(content)
        ? Readable.from([content])
        : content;
  await pipeline(source as Readable, res);
  await options.sent?.();
}
