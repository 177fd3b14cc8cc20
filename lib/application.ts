import type { EventEmitter } from "node:events";
import type { Server } from "node:http";

/**
 * The services and settings that the boot publishes by name. Whoever publishes one declares its type
 * beside it: `declare module ".../lib/application.ts" { interface Settings { configHelper: ConfigHelper } }`.
 */
export interface Settings {
  host: string;
  port: number;
  url: string;
  olvaPublicPath: string;
  importMode: boolean;
  hoooked: boolean;
  dbgState: string | null;
}

/**
 * The stored models by name, each with the operations of its own. A model declares itself here:
 * `declare module ".../lib/application.ts" { interface Models { sequence: Model<Sequence> & SequenceOperations } }`.
 */
// biome-ignore lint/suspicious/noEmptyInterface: filled by the models' own files
export interface Models {}

/** The one object through which steps, models, plugins and services of the data server find each other. */
export interface ServerApp extends EventEmitter {
  get<K extends keyof Settings>(key: K): Settings[K];
  get(key: string): unknown;
  set<K extends keyof Settings>(key: K, value: Settings[K]): void;
  set(key: string, value: unknown): void;
  readonly models: Models;
  /** A path below a named data folder; without arguments the data root. */
  olvaPath(name?: string, ...more: string[]): string;
  /** Prints a start-up progress line, marked " [UI]" for a host that shows them. */
  forUI(text: string, ...more: unknown[]): void;
  /** Starts listening; returns at once. */
  start(): Server;
}
