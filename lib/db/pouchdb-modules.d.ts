/** The parts of the database library that ship without types; `pouch.ts` gives them ours. */
declare module "pouchdb-adapter-leveldb";
declare module "pouchdb-adapter-websql-core";
declare module "pouchdb-abstract-mapreduce";
declare module "leveldown";
declare module "websql/custom/index.js";
declare module "express-pouchdb";

declare module "pouchdb-collate" {
  /** The order of keys in views. */
  export function collate(a: unknown, b: unknown): number;
  /** The key as the index holds it: undefined becomes null, dates become texts. */
  export function normalizeKey(key: unknown): unknown;
  /** A text that sorts as the key does. */
  export function toIndexableString(key: unknown): string;
}

declare module "pouchdb-merge" {
  export function revExists(tree: unknown, rev: string): boolean;
}
