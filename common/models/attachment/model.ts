import type { IncomingMessage } from "node:http";
import { answerTo } from "../../../lib/callback.ts";
import type { Callback } from "../../../lib/db/client.ts";
import { defineModel, type Model } from "../../../lib/rest/index.ts";
import { type BundleFiles, makeUzavierkaBundle, replaceInFolder, zipFolder } from "./bundle.ts";
import { buildDownloadUrl } from "./download-url.ts";
import * as methods from "./methods.ts";

export interface AttachmentOperations {
  /** Where a window fetches a file of the data folder without a login; with `unlink` it is deleted once sent. */
  buildDownloadUrl(file: string, req: IncomingMessage, unlink?: boolean): string;
  /** Writes the files of a closing with its report pages and job list. */
  makeUzavierkaBundle(
    bundleName: string,
    folder: string,
    content: BundleFiles,
    cb?: Callback<{ bundlePath: string }>,
  ): Promise<{ bundlePath: string } | undefined>;
  /** Replaces each match of each key, a regular expression, by its value as it stands, in all files below the folder. */
  replaceInFolder(folder: string, map: { [expression: string]: string }, cb?: Callback): Promise<void>;
  /** Packs what is in the folder; the address serves one download. */
  zipFolder(
    folder: string,
    name: string,
    req: IncomingMessage,
    cb?: Callback<{ fn: string; url: string }>,
  ): Promise<{ fn: string; url: string } | undefined>;
}

declare module "../../../lib/application.ts" {
  interface Models {
    attachment: Model<object> & AttachmentOperations;
  }
}

/** Files that belong to records, and those that the server makes for its windows to fetch. */
export const attachment = defineModel<object, AttachmentOperations>({
  name: "attachment",
  plural: "attachments",
  tag: "attachment",
  methods,
  operations: ({ app }) => ({
    buildDownloadUrl: (file, req, unlink = false) => buildDownloadUrl(app, file, req, unlink),
    makeUzavierkaBundle: (_bundleName, folder, content, cb) =>
      answerTo(cb, makeUzavierkaBundle(app, folder, content)),
    replaceInFolder: (folder, map, cb) => answerTo(cb, replaceInFolder(folder, map)),
    zipFolder: (folder, name, req, cb) =>
      answerTo(
        cb,
        zipFolder(app, folder, name).then((fn) => ({ fn, url: buildDownloadUrl(app, fn, req, true) })),
      ),
  }),
});
