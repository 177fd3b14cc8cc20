/** The practice's overviews: three workbooks over the exported records. */
import { dirname, join } from "node:path";
import type { ServerApp } from "../application.ts";
import type { Notifier } from "../notifier.ts";
import { Generator } from "./generator.ts";
import { Log, type StatisticsLog } from "./log.ts";

interface Output {
  /** The main workbook has the name that the caller gives. */
  file?: string;
  template?: string;
  reports: string[];
}

/** The main workbook comes last: once it is there, the others are, too, and nothing is built again that day. */
const outputs: Output[] = [
  {
    file: "financie.xlsx",
    template: join(import.meta.dirname, "reporting.xlsx"),
    reports: ["vykony", "lieky"],
  },
  { file: "hygiena.xlsx", reports: ["sumar-respiracne", "sumar-ockovanie"] },
  {
    reports: [
      "chybne-rc",
      "duplicitny-pacient",
      "lv",
      "preventivky",
      "fob",
      "hypertonici",
      "poct inr",
      "lipidemia",
      "tetanus",
      "user-performance",
      "pomocky",
      "recovery",
    ],
  },
];

/**
 * Builds the workbooks in the folder of the main one.
 *
 * @param olvaPath where the data folders lie; without it no records for the national system are listed
 * @param _notifier for modules of a practice that tell how far they are
 */
export async function run(
  sqlitePath: string,
  mainWorkbook: string,
  log: StatisticsLog = new Log(),
  olvaPath?: ServerApp["olvaPath"],
  _notifier?: Pick<Notifier, "print">,
): Promise<void> {
  log.info("reporting STARTING...");
  const generator = new Generator(sqlitePath, log, olvaPath);
  try {
    for (const { file, template, reports } of outputs) {
      const path = file ? join(dirname(mainWorkbook), file) : mainWorkbook;
      log.info(`generating ${path}`);
      await generator.startOutput(path, template);
      for (const report of reports) await generator.add(report);
      await generator.close();
    }
  } finally {
    generator.end();
  }
  log.info("reporting FINISHED.");
}
