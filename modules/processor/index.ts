/**
 * Puts what a monthly closing has made into a folder of the user's choice: the batches for the insurers' portals, and
 * invoices and documents as PDF files. `done` hears the chosen folder once all lies there.
 */
import { homedir } from "node:os";
import { dialogs } from "../shell/dialogs.ts";

export default async function processBundle(
  url: string,
  defaultPath: string | null | undefined,
  done: (error: null, folder: string) => void,
): Promise<void> {
  const folder = await dialogs.folder("Vyberte adresár kam sa uložia výsledky", defaultPath || homedir());
  if (!folder) return;
  // What it needs takes long to load, and is needed once a month.
  const { Processor } = await import("./processor.ts");
  const processor = new Processor(folder);
  try {
    await processor.prepareData(await processor.downloadData(url));
    await processor.process();
  } catch (error) {
    await processor.cleanup();
    await dialogs.message(`Výsledky uzávierky sa nepodarilo uložiť.\n\n${(error as Error).message}`);
    return;
  }
  await processor.cleanup();
  done(null, folder);
}
