/*
 * Occupies a port, writes a configuration that names it into a fresh home folder, and starts
 * `start.ts` there as a child process. What the child says on stderr must name the setting that
 * belongs to the taken port. Both cases begin with two free ports and lay the taken one over one
 * of them, so a single port collides.
 */
import { spawn } from "node:child_process";
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { text } from "node:stream/consumers";
import { expect, it } from "vitest";
import { listen, portOf } from "../lib/db/server.ts";
import { freePort, serverFlags, startLimit } from "../test/server.ts";

it.each([
  ["the databases", (port: number) => ({ pouchdb: { port } }), 'the setting "pouchdb: { port: … }"'],
  ["the server", (port: number) => ({ port }), 'the setting "port"'],
])(
  "says which setting names the port of %s, when Olva or another program has it",
  async (_whose, settings, advice) => {
    const home = mkdtempSync(join(tmpdir(), "olva-start-"));
    const other = await listen((_request, response) => response.end(), 0);
    const port = portOf(other);
    mkdirSync(join(home, ".olva"));
    const others = { port: await freePort(), pouchdb: { port: await freePort() } };
    const configuration = {
      ...others,
      ...settings(port),
      qz: { olvaPathMap: { root: home }, diskReserve: false },
    };
    writeFileSync(join(home, ".olva/olva-hx.config"), JSON.stringify(configuration));
    // Left in, they could lead the child to another configuration or change its advice: under
    // NODE_ENV "production" it names SERVER_PORT instead of "port".
    const {
      NODE_ENV: _,
      OLVA_DB_REMOTE: _remote,
      OLVA_CONFIG_OVERRIDE: _override,
      ...inherited
    } = process.env;
    const env = { ...inherited, HOME: home, programdata: home, HXPLUGINS: "" };
    const start = spawn(process.execPath, [...serverFlags, join(import.meta.dirname, "start.ts")], { env });
    // `text` settles when stderr closes, so this waits for the child to end, too.
    expect(await text(start.stderr)).toContain(
      `Port ${port} is taken. Olva may be running already. If it isn't, name another port in ${advice}.`,
    );
    other.close();
    rmSync(home, { recursive: true });
  },
  startLimit,
);
