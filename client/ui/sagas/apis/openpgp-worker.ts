/*
 * Runs each OpenPGP task posted to this worker and posts back its `text` or an `error`.
 */
import { type OpenPgpTask, runOpenPgp } from "../../../../shared/open-pgp.ts";

self.onmessage = async ({ data }: MessageEvent<OpenPgpTask>) => {
  try {
    self.postMessage({ text: await runOpenPgp(data) });
  } catch (error) {
    self.postMessage({ error: error instanceof Error ? error.message : String(error) });
  }
};
