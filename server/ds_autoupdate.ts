/** Brings the design documents of all databases up to their models' definitions. */
import { createConnector } from "../lib/db/connector.ts";
import { storedModels } from "./databases.ts";
import { loadToolApp } from "./tool-app.ts";

/**
 * Groups the models by database, so that one shared by several models is handled once, with all of
 * them together. The databases are worked on at the same time, and the lines come back in the
 * order of `databases`, whichever ends first.
 */
async function updateAll(): Promise<string[]> {
  const models = storedModels(await loadToolApp());
  const connector = createConnector();
  const databases = [...new Set(models.map((model) => model.database))];
  return Promise.all(
    databases.map(async (database) => {
      console.log("updating", database);
      const own = models.filter((model) => model.database === database);
      if (await connector.isActual(own)) return `datasource ${database} is fine.`;
      await connector.autoupdate(own);
      const names = own.map((model) => model.name).join(",");
      return `Models [${names}] have been updated in datasource \`${database}\`.`;
    }),
  );
}

try {
  // The result lines come once every database is done; a single failure prints none of them and
  // ends with code 1.
  for (const line of await updateAll()) console.log(line);
  console.log("all done.");
  process.exit(0);
} catch (error) {
  console.error("some err", error);
  process.exit(1);
}
