/** The parts of the database library that ship without types; `pouch.ts` gives them ours. */
declare module "pouchdb-adapter-leveldb";
declare module "pouchdb-adapter-websql-core";
declare module "pouchdb-abstract-mapreduce";
declare module "leveldown";
declare module "websql/custom/index.js";
declare module "express-pouchdb";
