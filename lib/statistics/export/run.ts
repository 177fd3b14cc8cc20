/*
 * Drives one export from opening to closing. The writer opens first, so an output file that may
 * not be replaced stops the run before the source is touched; it closes last, once the reader has
 * delivered everything. An error on the way is logged, makes the writer discard its file, and
 * reaches the caller.
 */
import type { Notifier } from "../../notifier.ts";
import type { StatisticsLog } from "../log.ts";
import type { Reader, Writer } from "./types.ts";

/** Copies everything that the reader finds into the writer's file, and tells the window how far it is. */
export async function run(
  reader: Reader,
  writer: Writer,
  log: StatisticsLog,
  notifier?: Pick<Notifier, "print">,
): Promise<void> {
  const began = Date.now();
  writer.log = log;
  const tell = (done: number, total: number) => {
    // Without a total the bare count is shown, which also avoids a division by zero.
    const progress = total ? `${Math.floor((100 * done) / total)}%` : done;
    notifier?.print({ text: `vytváranie prehľadov (${progress})`, severity: 0 });
  };
  try {
    log.info("opening...");
    await writer.open();
    await reader.open();
    log.info("collecting data...");
    await reader.run(writer, tell);
    log.info("closing...");
    await reader.close();
    await writer.close();
  } catch (error) {
    log.error(error);
    writer.discard?.();
    throw error;
  } finally {
    log.info(`closed in ${((Date.now() - began) / 1000).toFixed(1)} s`);
  }
}
