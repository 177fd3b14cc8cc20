/**
 * Needs the databases.
 * Provides a look at the code lists for whoever watches the process: every change of one is a line of the output.
 */
import type { ServerApp } from "../../lib/application.ts";
import { openDatabase } from "../../lib/db/client.ts";
import { createLogger } from "../../lib/logger.ts";
import type { Model } from "../../lib/rest/index.ts";

export default async function (app: ServerApp): Promise<void> {
  const { DoCodesystem: model } = app.models as { DoCodesystem?: Model<object> };
  const { database, tag } = model?.definition ?? {};
  if (!database) return;
  const log = createLogger("realtime");
  try {
    const feed = openDatabase(database).changes({ since: "now", live: true, include_docs: true });
    feed.on("change", (change) => {
      if (change.doc?.loopbackModel === tag) console.log(JSON.stringify(change));
    });
    feed.catch((error) => log.debug({ err: error }, "changes of code lists"));
  } catch (error) {
    log.debug({ err: error }, "changes of code lists");
  }
}
