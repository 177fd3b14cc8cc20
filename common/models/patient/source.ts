import type { ServerApp } from "../../../lib/application.ts";

/** What the patients need of their search source. */
interface PatientSource {
  rebuildAllIndexesOn(ids: string[]): Promise<unknown>;
}

/** Makes the patients found, or no longer found, by what they are now. */
export async function rebuildSearchIndex(app: ServerApp, ids: string[]): Promise<void> {
  const sources = app.get("qzSources") as { getSourceCtlBySourceId(id: string): PatientSource };
  await sources.getSourceCtlBySourceId("pacient").rebuildAllIndexesOn(ids);
}
