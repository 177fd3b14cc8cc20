/**
 * The record database as an SQLite file for queries, `ambdata.sqlite`. Also a program:
 * `node --import tsx lib/statistics/olva2sqlite.ts --type pouchdb --source <folder> --output <file>`
 */
import { realpathSync } from "node:fs";
import { fileURLToPath } from "node:url";
import yargs from "yargs";
import { DbSqlite } from "./export/db-sqlite.ts";
import { DbSqliteDynamic } from "./export/db-sqlite-dynamic.ts";
import { ReaderMigrationJson } from "./export/reader-migration-json.ts";
import { ReaderNativeBackup } from "./export/reader-native-backup.ts";
import { ReaderPouchDb } from "./export/reader-pouch-db.ts";
import { run } from "./export/run.ts";
import { Log } from "./log.ts";

export { DbSqlite, DbSqliteDynamic, Log, ReaderPouchDb, run };

/**
 * The keys are the values that --type accepts. Each class is constructed with the source and the
 * log.
 */
const readers = { backup: ReaderNativeBackup, pouchdb: ReaderPouchDb, migration: ReaderMigrationJson };
/**
 * The keys are the values that --writer accepts. Each class is constructed with the output file
 * and the force flag.
 */
const writers = { managed: DbSqlite, dynamic: DbSqliteDynamic };
/**
 * Object.keys gives plain strings; the cast keeps the literal names, so that the parsed type can
 * index `readers`.
 */
const namesOf = <T extends object>(choices: T) => Object.keys(choices) as (keyof T)[];

/**
 * When an option is missing or not among the choices, yargs prints the usage and ends the process
 * before anything is constructed.
 */
async function runCommandLine(): Promise<void> {
  const { type, source, writer, output, force } = yargs(process.argv.slice(2))
    .usage("Usage: $0 -t [source type] -s [source file] -o [database file to create]")
    .options({
      type: { alias: "t", describe: "type of source folder", choices: namesOf(readers), demandOption: true },
      source: { alias: "s", type: "string", describe: "path to data source", demandOption: true },
      writer: { alias: "w", describe: "writer type", choices: namesOf(writers), default: "managed" as const },
      output: { alias: "o", type: "string", describe: "output file name", demandOption: true },
      force: {
        alias: "f",
        type: "boolean",
        describe: "force override of output file if exists",
        default: false,
      },
    })
    .version(false)
    .parseSync();
  const log = new Log();
  await run(new readers[type](source, log), new writers[writer as keyof typeof writers](output, force), log);
}

const program = process.argv[1];
// True only when this module was started as the program, so importing it runs nothing. The started
// path may be a symbolic link while import.meta.url names the real file, hence realpathSync. A
// failed run ends with status 1.
if (program && realpathSync(program) === fileURLToPath(import.meta.url))
  await runCommandLine().catch(() => process.exit(1));
