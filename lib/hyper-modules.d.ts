/** What `archive-client.ts` uses of the peer-to-peer packages, which ship without types. */
declare module "hyperdht" {
  export default class DHT {
    constructor(options: {
      host?: string | undefined;
      bootstrap?: string[] | undefined;
      /** False when others can reach it; otherwise it finds out. */
      firewalled?: boolean;
    });
    destroy(): Promise<void>;
  }
}

declare module "hyperdht/testnet.js" {
  /** A network of its own on this computer. */
  export default function createTestnet(
    size: number,
    options?: { host?: string },
  ): Promise<{ bootstrap: { host: string; port: number }[]; destroy(): Promise<void> }>;
}

declare module "hyperswarm" {
  import type DHT from "hyperdht";
  export default class Hyperswarm {
    constructor(options: { dht: DHT });
    on(event: "connection", listener: (connection: unknown) => void): void;
    join(topic: Uint8Array): { flushed(): Promise<void> };
    destroy(): Promise<void>;
  }
}

declare module "corestore" {
  export default class Corestore {
    constructor(folder: string);
    replicate(connection: unknown): void;
  }
}

declare module "localdrive" {
  import type { Drive, Mirror } from "hyperdrive";
  export default class Localdrive implements Drive {
    constructor(folder: string, options?: { atomic?: boolean });
    mirror(target: Drive, options?: object): Mirror;
  }
}

declare module "hyperdrive" {
  import type { EventEmitter } from "node:events";
  import type Corestore from "corestore";

  export interface Drive {}

  /** Where the content of a file lies. */
  export interface Blob {
    blockOffset: number;
    blockLength: number;
    /** The blocks lie scattered, and only their list lies there. */
    blockMap?: boolean;
  }

  export interface Mirror extends AsyncIterable<{ op: "add" | "change" | "remove"; key: string }> {
    downloadedBytes: number;
    downloadedBlocks: number;
    done(): Promise<void>;
  }

  export default class Hyperdrive implements Drive {
    constructor(store: Corestore, key?: string);
    readonly key: Uint8Array;
    readonly discoveryKey: Uint8Array;
    readonly version: number;
    readonly core: EventEmitter & { length: number; peers: unknown[] };
    ready(): Promise<void>;
    close(): Promise<void>;
    update(options?: { wait?: boolean }): Promise<boolean>;
    checkout(version: number): Hyperdrive;
    entries(): AsyncIterable<{ key: string; value: { linkname: string | null; blob: Blob | null } }>;
    /** If the whole file is on this computer. */
    has(path: string): Promise<boolean>;
    getBlobs(): Promise<{ core: { clear(start: number, end: number): Promise<void> } }>;
    get(path: string): Promise<Uint8Array | null>;
    mirror(target: Drive, options?: { progress?: boolean; ignore?: (path: string) => boolean }): Mirror;
  }
}
