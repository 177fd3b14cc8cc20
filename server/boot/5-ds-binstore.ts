/**
 * Needs the data folders.
 * Provides `binstore`, the storage of the model `attachment`, with the one container that windows use.
 */
import type { ServerApp } from "../../lib/application.ts";
import { createFileStore, type FileStore } from "../../lib/rest/index.ts";

declare module "../../lib/application.ts" {
  interface Settings {
    binstore: FileStore;
  }
}

export default async function (app: ServerApp): Promise<void> {
  const store = createFileStore({ root: app.olvaPath("binstore-files"), maxFileSize: 2_621_440 });
  await store.createContainer("testContainer");
  app.set("binstore", store);
}
