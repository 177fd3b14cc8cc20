import type { IncomingMessage } from "node:http";
import { isIP } from "node:net";
import { networkInterfaces } from "node:os";

const REFRESH = 10_000;
let known = { addresses: new Set<string>(), at: Number.NEGATIVE_INFINITY };

/** Is it an address of this computer, in whatever form? */
export function isOwnAddress(address: string | undefined): boolean {
  const plain = (address ?? "")
    .toLowerCase()
    .replace(/^\[|\]$/g, "")
    .replace(/%.*$/, "")
    .replace(/^::ffff:(?=\d+\.)/, "");
  if (plain === "::1" || (isIP(plain) === 4 && plain.startsWith("127."))) return true;
  // A laptop changes its addresses between two patients.
  if (performance.now() - known.at > REFRESH) {
    const all = Object.values(networkInterfaces()).flatMap((list) => list ?? []);
    known = { addresses: new Set(all.map((one) => one.address.toLowerCase())), at: performance.now() };
  }
  return isIP(plain) !== 0 && known.addresses.has(plain);
}

/** What a proxy adds to the requests that it hands on. */
const isHeaderOfProxy = (name: string): boolean => /^(forwarded|via|x-forwarded-.+|x-real-ip)$/.test(name);

/**
 * A proxy on this computer, which would open everything to those behind it. Some name nobody, but speak HTTP/1.0, as
 * nginx does unless told otherwise; our own programs speak 1.1.
 */
const speaksForOthers = ({ httpVersion, headers }: IncomingMessage): boolean =>
  httpVersion === "1.0" || Object.keys(headers).some(isHeaderOfProxy);

/**
 * A program of this computer, or the server's own administration pages. Web pages of others reach this port
 * too, through the browser of this computer and even under a name of their own that leads here.
 */
export function isOwnCaller(req: IncomingMessage): boolean {
  const { host, origin } = req.headers;
  if (speaksForOthers(req)) return false;
  if (!isOwnAddress(req.socket.remoteAddress)) return false;
  if (host !== undefined && !isOwnHost(host)) return false;
  if (origin !== undefined && origin !== `http://${host}`) return false;
  const site = req.headers["sec-fetch-site"];
  return site === undefined || site === "same-origin" || site === "none";
}

export function isOwnHost(host: string): boolean {
  const name = host.replace(/:\d+$/, "").toLowerCase();
  return name === "localhost" || isOwnAddress(name);
}
