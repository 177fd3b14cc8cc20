export type { Accounts, Caller } from "./access.ts";
export { type Arg, arg, type UploadedFile } from "./args.ts";
export { defineModel, method } from "./define.ts";
export { badRequest, invalid, notFound, RestError } from "./errors.ts";
export { FileAnswer } from "./file-answer.ts";
export { createFileStore, type FileStore, type StoredFile } from "./file-store.ts";
export { createRestApp, type RestApp, type RestAppOptions } from "./rest-app.ts";
export type * from "./types.ts";
