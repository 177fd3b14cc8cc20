/** The database server as a process of its own; started by the boot step `dbserver-forked`. */
import { createServer } from "node:net";
import yargs from "yargs";
import { openStorage, serveStorage } from "../../lib/db/server.ts";
import { createLogger } from "../../lib/logger.ts";
import type { ForkMessage } from "../boot/dbserver-forked.ts";

const log = createLogger("dbserver");
const tell = (message: ForkMessage) => process.send?.(message);

const options = yargs(process.argv.slice(2))
  .env("OLVA_DBSERVER")
  .options({
    "db-path": {
      alias: "r",
      type: "string",
      demandOption: "Please provide path to DB files",
      describe: "folder of the database files",
    },
    port: { alias: "p", type: "number", default: 5984, describe: "port to listen on" },
    mode: { type: "string", default: "fullCouchDB", describe: "or minimumForPouchDB, for replication alone" },
    fauxton: { type: "boolean", default: false, describe: "serve the administration pages" },
    adapter: { type: "string", describe: "sqlite, or anything else for LevelDB" },
    dropDb: { type: "boolean", describe: "remove the patients and their index first" },
  })
  .alias("help", "h")
  .version(false)
  .parseSync();

/** Succeeds when a listener can be opened on the port. */
function testPort(port: number): Promise<void> {
  return new Promise((resolve, reject) => {
    const listener = createServer();
    listener.once("error", reject);
    listener.listen(port, () => listener.close(() => resolve()));
  });
}

/** Ends the process once its parent has heard why. */
function fail(reason: string): void {
  if (!process.send) process.exit(1);
  process.send({ type: "fail", reason } satisfies ForkMessage, () => process.exit(1));
}

async function main(): Promise<void> {
  const { port, mode, fauxton, adapter, dropDb: drop, "db-path": folder } = options;
  tell({ type: "info", params: options });
  try {
    await testPort(port);
  } catch {
    fail(`port "${port}" is already taken`);
    return;
  }
  log.info("cesta k databáze: %s", folder);
  const Storage = await openStorage({ folder, adapter, drop });
  await serveStorage(Storage, { folder, port, mode, fauxton });
  const pouchDbUrl = `http://localhost:${port}`;
  tell({ type: "connected", pouchDbUrl });
  log.info("database server at %s", pouchDbUrl);
  if (fauxton) log.info("administration at %s/_utils/", pouchDbUrl);
}

// One bad request must not take the data from every workstation.
const report = (error: unknown) => log.error({ err: error }, "uncaught error");
process.on("unhandledRejection", report);
process.on("uncaughtException", report);
// The data server was killed: its next start needs the port and the files.
if (process.send) process.on("disconnect", () => process.exit(0));

main().catch((error) => {
  log.fatal({ err: error }, "the database server can't start");
  fail(error.message);
});
