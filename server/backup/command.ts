/*
 * Turns the words of a command line into one call of `runBackup` or `runRestore` and gives back
 * its exit code. Paths and numbers are checked and converted while yargs parses, so the handlers
 * get finished values. A handler leaves its code in a variable of `runCmd`, which is read once
 * parsing has ended. Errors of the parser and of the runs meet in one `catch`. `BackupCheck`
 * builds its words with the option names used here.
 */
import { resolve } from "node:path";
import yargs, { type Argv } from "yargs";
import { expandHome } from "../../lib/config-path.ts";
import { serverVersion } from "../../lib/package-info.ts";
import { type BackupOptions, type RestoreOptions, runBackup, runRestore } from "./run.ts";

/**
 * Also given when a run throws, not just for wrong words.
 */
const BAD_ARGUMENTS = 666;

/**
 * "~" has to be expanded first, since `resolve` would take it for a folder below the current one.
 */
const path = (text: string): string => resolve(expandHome(text));

const counts = {
  type: "number",
  default: 0,
  describe: "pozri popis schémy Grandfather-father-son (gfs)",
} as const;

/**
 * Takes digits only: "5" gives 5, while "-1" and "2.5" are refused. So is an option given twice,
 * which yargs hands over as a list, "1,2" as text.
 */
function number(name: string): (value: unknown) => number | undefined {
  return (value) => {
    // An option that wasn't given stays absent.
    if (value === undefined) return undefined;
    if (!/^\d+$/.test(String(value))) throw new Error(`${name}: očakáva sa číslo`);
    return Number(value);
  };
}

const backupArguments = (command: Argv) =>
  command
    .positional("source", {
      type: "string",
      demandOption: true,
      coerce: path,
      describe: "hlavný adresár, pod ktorým sú organizované dáta OlvaHX",
    })
    .positional("target", {
      type: "string",
      demandOption: true,
      coerce: path,
      describe: "adresár určený pre vytváranie záloh",
    })
    .options({
      compression: {
        alias: "c",
        requiresArg: true,
        coerce: number("compression"),
        describe: "ak použité vykoná sa kompresiu zálohy na určenú úroveň (odporúčané je 5)",
      },
      encryption: {
        alias: "e",
        type: "string",
        describe: "heslo, alebo cesta k privátnemu kľúču použitému na enkryptovanie zálohy",
      },
      "run-after": {
        alias: "r",
        type: "string",
        // An empty text is passed on as it is, because `resolve` would make the current folder of
        // it.
        coerce: (text?: string) => text && path(text),
        describe:
          "cesta k skriptu spustenému po ukončení zálohovania (ako parameter dostane cestu k poslednej zálohe)",
      },
      "maintain-only": {
        alias: "m",
        type: "boolean",
        default: false,
        describe: "nevytvorí novú zálohu, ale skotroluje stav úložiska záloh",
      },
      gfs: {
        type: "boolean",
        default: false,
        describe: "či udržiavať zálohy podľa schémy Grandfather-father-son",
      },
      days: { ...counts, coerce: number("days") },
      weeks: { ...counts, coerce: number("weeks") },
      months: { ...counts, coerce: number("months") },
      years: { ...counts, coerce: number("years") },
    });

const restoreArguments = (command: Argv) =>
  command
    .positional("source", {
      type: "string",
      demandOption: true,
      coerce: path,
      describe: "adresár obsahujúci zálohu",
    })
    .positional("target", {
      type: "string",
      coerce: (text?: string) => text && path(text),
      describe: "hlavný adresár kde sa majú vytvoriť dáta pre OlvaHX, nesmie existovať",
    });

/** Runs the command that the words name, and gives its exit code. */
export async function runCmd(words: string[] = process.argv.slice(2)): Promise<number> {
  // Stays undefined when no command has run, which is how help, version and unknown words are told
  // from a run that gave 0.
  let exitCode: number | undefined;
  const parser = yargs(words)
    .scriptName("olva-server")
    .usage("Usage: $0 <command> [options]")
    .example("$0 backup ~/.olva ~/olva-zaloha", "odzálohuje dáta z $HOME/.olva do adresára $HOME/olva-zaloha")
    .command("backup <source> <target>", "vykonaj zálohu OlvaHX dát", backupArguments, async (options) => {
      // The cast rests on the conversions and defaults above. yargs also offers names with a
      // hyphen in camel case, `run-after` as `runAfter`.
      exitCode = await runBackup(options as unknown as BackupOptions);
    })
    .command(
      "restore <source> [target]",
      "inicializuj OlvaHX zo zálohy",
      restoreArguments,
      async (options) => {
        exitCode = await runRestore(options as unknown as RestoreOptions);
      },
    )
    .option("verbose", { alias: "v", type: "boolean", default: false, describe: "vypisuj viac hlášok" })
    .version("version", "zobraz verziu", serverVersion)
    .help("help", "zobraz nápovedu")
    .exitProcess(false)
    .fail(false);
  try {
    // Waits for the handler as well, so `exitCode` is set by now and its errors land in the
    // `catch`.
    const { help, version } = await parser.parseAsync();
    // Without a known command the help is shown on standard output, and the code is still 0.
    if (exitCode === undefined && !help && !version) parser.showHelp("log");
  } catch (error) {
    // `fail(false)` makes yargs throw instead of printing its help, so this message is all that
    // people see.
    console.error((error as Error).message);
    return BAD_ARGUMENTS;
  }
  return exitCode ?? 0;
}
