/*
 * Holds the REST methods of the attachment model. Upload, download and removal work on a container
 * of the `binstore` file store, while `downloadFile` takes a signed path and leaves its check to
 * `findDownload`. Files are sent by returning a `FileAnswer`, which also decides whether the
 * browser shows or saves them.
 */
import { rm } from "node:fs/promises";
import { extname } from "node:path";
import {
  arg,
  badRequest,
  FileAnswer,
  type FileStore,
  method,
  type StoredFile,
  type UploadedFile,
} from "../../../lib/rest/index.ts";
import { findDownload } from "./download-url.ts";

const MAX_FILE_SIZE = 2_621_440;

/** Pictures are shown in place. An uploaded page would run its code as one of ours. */
const shownInPlace = new Set([".gif", ".jpeg", ".jpg", ".png"]);

type StoredParts = { [part: string]: StoredFile[] };

/** All files of the form, or none. */
async function storeAll(store: FileStore, container: string, uploads: UploadedFile[]): Promise<StoredParts> {
  const stored: StoredParts = {};
  try {
    for (const upload of uploads) {
      const file = await store.save(container, upload);
      // A part may hold several files: two uploads in `file` give `{ file: [first, second] }`, in
      // the order of the form.
      stored[upload.field] = [...(stored[upload.field] ?? []), file];
    }
    return stored;
  } catch (error) {
    // Takes back what was saved before the failure. Errors of the removal are dropped, so the
    // caller gets the one that caused it.
    for (const { name } of Object.values(stored).flat()) await store.remove(container, name).catch(() => {});
    throw error;
  }
}

export const upload = method({
  route: "POST /:container/upload",
  uploadLimit: MAX_FILE_SIZE,
  accepts: { container: arg.string(), uploads: arg.files(), fields: arg.body().default({}) },
  handler: async ({ container, uploads, fields }, { app }) => {
    if (uploads.length === 0) throw badRequest("the form holds no file");
    return { result: { files: await storeAll(app.get("binstore"), container, uploads), fields } };
  },
});

export const download = method({
  route: "GET /:container/download/:name",
  accepts: { container: arg.string(), name: arg.string() },
  handler: async ({ container, name }, { app }) => {
    const path = await app.get("binstore").find(container, name);
    // The ending is compared in lower case: `A.PNG` is shown, `page.html` is downloaded.
    return new FileAnswer(path, { download: !shownInPlace.has(extname(name).toLowerCase()) });
  },
});

export const removeFile = method({
  route: "DELETE /:container/files/:name",
  accepts: { container: arg.string(), name: arg.string() },
  handler: ({ container, name }, { app }) => app.get("binstore").remove(container, name),
});

/** Desktop and browser fetch it without a login: the signature says that the server offered this very file. */
export const downloadFile = method({
  route: "GET /downloadFile",
  access: "$everyone",
  ignoresIdentity: true,
  accepts: { path: arg.string(), unlink: arg.boolean().default(false), sig: arg.string().optional() },
  handler: ({ path, unlink, sig }, { app }) => {
    const file = findDownload(app, path, unlink, sig);
    // With `unlink` the file goes once it is sent. `force` keeps a second removal from failing
    // when two downloads overlap.
    return new FileAnswer(file, { download: true, ...(unlink && { sent: () => rm(file, { force: true }) }) });
  },
});
