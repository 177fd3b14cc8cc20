/** A printer for tests: the print system with settings of its own, and a queue that ends here. */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { chmodSync, copyFileSync, existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { buffer } from "node:stream/consumers";
import { setTimeout as wait } from "node:timers/promises";

export interface TestPrinter {
  /** What programs need in their environment to find it. */
  env: { CUPS_SERVER: string };
  /** The PDF files that have come, in order. */
  printed: Buffer[];
  /** Says what the printer can do: without it a browser refuses to use it. */
  describe(name: string): void;
  stop(): Promise<void>;
}

/** The first name is that of the usual printer. */
export async function startPrinter(...names: string[]): Promise<TestPrinter> {
  const printed: Buffer[] = [];
  const device = createServer((socket) => {
    buffer(socket).then(
      (pdf) => printed.push(pdf),
      () => {},
    );
  }).listen(0, "127.0.0.1");
  await once(device, "listening");
  const { port } = device.address() as { port: number };

  const root = mkdtempSync(join(tmpdir(), "olva-cups-"));
  // What carries the pages to the printer runs as a user of its own.
  chmodSync(root, 0o755);
  const folders = {
    ServerRoot: "etc",
    CacheDir: "cache",
    StateDir: "state",
    RequestRoot: "spool",
    TempDir: "tmp",
  };
  for (const folder of Object.values(folders)) mkdirSync(join(root, folder));
  const files = { ErrorLog: "error.log", AccessLog: "access.log", PageLog: "page.log" };
  const paths = Object.entries({ ...folders, ...files }).map(([key, name]) => `${key} ${join(root, name)}`);
  writeFileSync(join(root, "files.conf"), [...paths, "SystemGroup root", ""].join("\n"));
  const socket = join(root, "socket");
  writeFileSync(
    join(root, "cupsd.conf"),
    `Listen ${socket}\nBrowsing Off\nWebInterface No\n<Location />\nOrder allow,deny\nAllow all\n</Location>\n`,
  );
  const queue = (name: string, index: number) =>
    `<${index ? "" : "Default"}Printer ${name}>\nDeviceURI socket://127.0.0.1:${port}\nState Idle\nAccepting Yes\n</${index ? "" : "Default"}Printer>\n`;
  writeFileSync(join(root, "etc/printers.conf"), names.map(queue).join(""));

  const daemon = spawn("cupsd", ["-f", "-c", join(root, "cupsd.conf"), "-s", join(root, "files.conf")], {
    stdio: "ignore",
    // Where only the administrator looks for programs.
    env: { ...process.env, PATH: `${process.env["PATH"]}:/usr/sbin` },
  });
  const ended = once(daemon, "close");
  while (!existsSync(socket)) {
    if (daemon.exitCode !== null) throw new Error(`cupsd ended with ${daemon.exitCode}`);
    await wait(50);
  }
  return {
    env: { CUPS_SERVER: socket },
    printed,
    describe(name) {
      const folder = join(root, "etc/ppd");
      mkdirSync(folder, { recursive: true });
      copyFileSync("/usr/share/ppd/cupsfilters/Generic-PDF_Printer-PDF.ppd", join(folder, `${name}.ppd`));
    },
    async stop() {
      daemon.kill();
      await ended;
      device.close();
      rmSync(root, { recursive: true, force: true });
    },
  };
}
