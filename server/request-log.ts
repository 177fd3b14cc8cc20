import { mkdirSync } from "node:fs";
import type { Server, ServerResponse } from "node:http";
import { createStream } from "rotating-file-stream";
import { createLogger } from "../lib/logger.ts";
import { maskUrl } from "../lib/mask-url.ts";

/** The length as it was sent: headers that are given with the status are known to the sent head alone. */
const contentLength = (res: ServerResponse): string =>
  /^content-length: (\d+)/im.exec((res as { _header?: string })._header ?? "")?.[1] ?? "-";

/** Writes one line for every request into "access.log": 20 MB a file, 60 MB in all. */
export function addRequestLog(server: Server, folder: string): void {
  mkdirSync(folder, { recursive: true });
  const stream = createStream("access.log", { path: folder, size: "20M", rotate: 2 });
  stream.on("error", (error) => createLogger("server").error(error, "the request log can't be written"));
  server.prependListener("request", (req, res) => {
    const began = performance.now();
    const { remoteAddress } = req.socket;
    // As it was asked for: whoever answers may shorten it.
    const { url = "-" } = req;
    res.once("close", () => {
      const status = res.headersSent ? res.statusCode : "-";
      const length = contentLength(res);
      const took = (performance.now() - began).toFixed(3);
      const when = new Date().toISOString();
      stream.write(
        `${when} ${remoteAddress ?? "-"} ${status} ${length} ${took} ${req.method} ${maskUrl(url)}\n`,
      );
    });
  });
}
