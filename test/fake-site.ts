import { execFileSync } from "node:child_process";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";

export interface FakeSite {
  url: string;
  /** What the site answers by path: null never answers, anything else is 404. */
  files: { [path: string]: string | Buffer | null | undefined };
  /** The paths asked for so far. */
  requests: string[];
  /** A gzip-compressed tar archive whose files lie below one top folder. */
  archive(top: string, files: { [path: string]: string }): Buffer;
  close(): Promise<void>;
}

/** A local stand-in for the services that publish archives and tables. */
export async function createFakeSite(): Promise<FakeSite> {
  const site: Pick<FakeSite, "files" | "requests"> = { files: {}, requests: [] };
  const server = createServer((req, res) => {
    const path = (req.url ?? "").split("?")[0] ?? "";
    site.requests.push(path);
    const file = site.files[path];
    if (file === null) return;
    res.writeHead(file === undefined ? 404 : 200).end(file);
  });
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  return Object.assign(site, {
    url: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    archive(top: string, files: { [path: string]: string }) {
      const folder = mkdtempSync(join(tmpdir(), "olva-archive-"));
      try {
        // Names that no folder could hold are made by renaming in the archive.
        const names = Object.keys(files);
        const renames = names.map((name, index) => `--transform=s|^${index}$|${top}/${name}|`);
        names.forEach((name, index) => {
          writeFileSync(join(folder, String(index)), files[name] ?? "");
        });
        return execFileSync("tar", [
          "-czPf",
          "-",
          "-C",
          folder,
          ...renames,
          ...names.map((_, index) => String(index)),
        ]);
      } finally {
        rmSync(folder, { recursive: true });
      }
    },
    async close() {
      server.closeAllConnections();
      await new Promise((resolve) => server.close(resolve));
    },
  });
}
