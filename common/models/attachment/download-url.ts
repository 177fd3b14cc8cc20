/*
 * Builds addresses by which files of the data folder can be fetched, and checks them when they
 * come back. `buildDownloadUrl` signs the path together with the `unlink` flag; `findDownload`
 * signs what it was given anew and gives a path only if both signatures agree. They share `key`,
 * so both have to run in the same process.
 */
import { createHmac, randomBytes, timingSafeEqual } from "node:crypto";
import type { IncomingMessage } from "node:http";
import { isAbsolute, relative, resolve, sep } from "node:path";
import type { ServerApp } from "../../../lib/application.ts";
import { RestError } from "../../../lib/rest/index.ts";
import { hostURL } from "../../../lib/utils.ts";

/** Addresses are good until the next start. */
const key = randomBytes(32).toString("hex");

/**
 * An array in JSON keeps the two values apart, and neither can be changed without the other.
 */
const sign = (path: string, unlink: boolean): string =>
  createHmac("sha256", key)
    .update(JSON.stringify([path, unlink]))
    .digest("base64url");

const asBytes = (text: string): Uint8Array => new TextEncoder().encode(text);

const isBelow = (folder: string, file: string): boolean => {
  // Empty for the folder itself, and absolute for another drive on Windows. A name like `..a` is
  // still below.
  const path = relative(folder, file);
  return path !== "" && path !== ".." && !path.startsWith(`..${sep}`) && !isAbsolute(path);
};

/** `tmp` may lie elsewhere, and the server makes its downloads there. */
const isServed = (app: ServerApp, file: string): boolean =>
  isBelow(app.olvaPath(), file) || isBelow(app.olvaPath("tmp"), file);

export function buildDownloadUrl(
  app: ServerApp,
  file: string,
  req: IncomingMessage,
  unlink: boolean,
): string {
  const root = app.olvaPath();
  const absolute = resolve(root, file);
  if (!isServed(app, absolute)) throw new Error(`${file} lies outside the data folder`);
  const path = relative(root, absolute).split(sep).join("/");
  const query = new URLSearchParams({
    path,
    unlink: String(unlink),
    sig: sign(path, unlink),
  });
  return `${hostURL(req, { app })}/api/attachments/downloadFile?${query}`;
}

/** The file behind an address that this server built; any other address is refused. */
export function findDownload(app: ServerApp, path: string, unlink: boolean, sig = ""): string {
  const [given, right] = [asBytes(sig), asBytes(sign(path, unlink))];
  // `timingSafeEqual` throws on unequal lengths, so these are compared first.
  if (given.length !== right.length || !timingSafeEqual(given, right)) {
    throw new RestError(403, "Access Denied", "AccessDenied");
  }
  return resolve(app.olvaPath(), path);
}
