import { json } from "node:stream/consumers";
import type { Logger } from "./logger.ts";
import { receive } from "./receive.ts";

/** Where the maker publishes the code lists and the leaflets of drugs. */
export interface DatKeyDocument {
  /** Keys of the archives in the peer-to-peer network. */
  datHash?: string | undefined;
  letakyDatHash?: string;
  useType?: string;
  rsyncUrl?: string;
  /** Ends in "/". */
  getUrl?: string | undefined;
}

/** Nothing when it can't be had. */
export async function fetchKeyDocument(
  url: string | undefined,
  log: Logger,
  prefix = "",
  patience?: number,
): Promise<DatKeyDocument | undefined> {
  log.info(`${prefix}automatic detection of DAT hashkey`);
  try {
    if (!url) throw new Error("keyDocumentUrl is not set");
    const found = await json(receive(url, patience) as never);
    if (typeof found !== "object" || found === null) throw new Error(`${url} is no key document`);
    return found;
  } catch (error) {
    log.error({ err: error }, `${prefix}detection of DAT hash key failed`);
    return undefined;
  }
}
