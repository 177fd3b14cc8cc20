import type { EzdravieClient } from "../../lib/ezdravie/client.ts";
import type { Logger } from "../../lib/logger.ts";
import type { Response } from "../../server/hxplugins/response.ts";
import type { PluginMessageData } from "../../server/hxplugins/types.ts";

/** A message about a patient. */
export interface Job {
  msg: string;
  data: PluginMessageData;
  /** His birth number. */
  rc: string;
  /** How the national system knows him. */
  patientId: string;
  /** Speaks for the doctor who sits at the window. */
  client: EzdravieClient;
  response: Response;
  log: Logger;
}

/** Shows what it finds. What it starts goes on at the same time; each part may fail by itself. */
export type Deed = (job: Job) => Promise<unknown>[];
