/** The import of one laboratory's waiting files, as a process of its own. */
import { logFromChildProcess } from "../../lib/child-process-log.ts";
import { workInChild } from "./children.ts";
import { ProcessorDasta } from "./import/dasta.ts";
import type { HxLogin } from "./import/deliver.ts";
import { importFiles } from "./import/import-files.ts";
import type { LabServiceDef } from "./services.ts";

export interface ImportOrder {
  /** The folder of the service. */
  targetPath: string;
  def: LabServiceDef;
  hxLogin: HxLogin | null;
}

workInChild<ImportOrder>(async ({ targetPath, def, hxLogin }) => {
  await importFiles(new ProcessorDasta(logFromChildProcess), [targetPath], def, hxLogin);
  return 0;
});
