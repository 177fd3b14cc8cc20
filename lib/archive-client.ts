/**
 * The peer-to-peer network in which the maker publishes folders. Each has a key, and whoever has a part of it hands it
 * on. What arrives is checked against the key.
 */
import { once } from "node:events";
import { mkdir, readdir, rm } from "node:fs/promises";
import { join } from "node:path";
import type Hyperdrive from "hyperdrive";
import type { Blob, Drive } from "hyperdrive";

/** Where the network is entered, if not by its public nodes. */
export interface ArchiveNetwork {
  bootstrap?: string[];
  /** The address of this computer by which others reach it. */
  host?: string;
}

export interface CopyListener {
  /** Files are about to change. */
  changing(): Promise<void>;
  progress(blocks: { downloaded: number; all: number; peers: number }): void;
  /** The folder holds the whole publication. */
  complete(bytes: number): Promise<void>;
}

/** The network's own files. Names that begin with "_" are those of whoever uses the folder; neither is published. */
const bookkeeping = ".archive";
const isOwn = (name: string): boolean => name === bookkeeping || name.startsWith("_");

/** How a copy fails that was damaged, or moved here with the practice's data. It can be had anew. */
const unusable = new Set(["EIO", "DEVICE_FILE"]);

const PROGRESS_EVERY = 5000;

async function emptyFolder(folder: string): Promise<void> {
  for (const name of await readdir(folder))
    if (!name.startsWith("_")) await rm(join(folder, name), { recursive: true });
}

export class ArchiveClient {
  readonly #drive: Hyperdrive;
  readonly #folder: Drive;

  private constructor(drive: Hyperdrive, folder: Drive) {
    this.#drive = drive;
    this.#folder = folder;
  }

  /** Joins the network for as long as the server runs. A folder that holds another archive is emptied. */
  static async open(
    key: string | undefined,
    folder: string,
    { host, bootstrap }: ArchiveNetwork = {},
  ): Promise<ArchiveClient> {
    if (!key || !/^([\da-f]{64}|[a-z\d]{52})$/i.test(key))
      throw new Error(`'${key}' is no key of an archive`);
    const own = join(folder, bookkeeping);
    await mkdir(own, { recursive: true });
    if ((await readdir(own)).some((name) => name !== key)) await emptyFolder(folder);

    // Most servers never need them, and they take long to load.
    const [
      { default: Corestore },
      { default: Drive },
      { default: Localdrive },
      { default: Swarm },
      { default: DHT },
    ] = await Promise.all([
      import("corestore"),
      import("hyperdrive"),
      import("localdrive"),
      import("hyperswarm"),
      import("hyperdht"),
    ]);
    const open = async () => {
      const store = new Corestore(join(own, key));
      const drive = new Drive(store, key);
      await drive.ready();
      return { store, drive };
    };
    const { store, drive } = await open().catch(async (error) => {
      if (!unusable.has(error.code)) throw error;
      await rm(join(own, key), { recursive: true });
      return open();
    });
    const swarm = new Swarm({ dht: new DHT({ host, bootstrap }) });
    swarm.on("connection", (connection) => store.replicate(connection));
    swarm.join(drive.discoveryKey);
    return new ArchiveClient(drive, new Localdrive(folder, { atomic: true }));
  }

  /** One file; only what is read is fetched. Waits until somebody has it. */
  async read(path: string): Promise<Uint8Array> {
    await this.#meet();
    const content = await this.#drive.get(path);
    if (!content) throw new Error(`the archive has no ${path}`);
    return content;
  }

  /** Makes the folder the same as the archive, now and whenever something is published. Ends with a failure alone. */
  async copy(listener: CopyListener): Promise<never> {
    await this.#meet();
    const { core } = this.#drive;
    for (let copied = 0; ; ) {
      const { length } = core;
      if (length === copied) await once(core, "append");
      else {
        await this.#copyNow(listener);
        copied = length;
      }
    }
  }

  /** What lies here may be old: only somebody else knows what is new. */
  async #meet(): Promise<void> {
    const { core } = this.#drive;
    if (core.peers.length === 0) await once(core, "peer-add");
    await this.#drive.update({ wait: true });
    if (core.length === 0) await once(core, "append");
  }

  async #copyNow({ changing, progress, complete }: CopyListener): Promise<void> {
    const drive = this.#drive.checkout(this.#drive.version);
    const refused = new Set<string>();
    const blobs: Blob[] = [];
    let all = 0;
    for await (const { key, value } of drive.entries()) {
      // Either could lead out of the folder: a link what follows, and "\" on Windows the file itself.
      if (value.linkname || key.includes("\\")) refused.add(key);
      else if (value.blob) {
        blobs.push(value.blob);
        if (!(await drive.has(key))) all += value.blob.blockLength;
      }
    }
    // The copy of nothing would be an empty folder.
    if (blobs.length === 0) return drive.close();

    const ignore = (path: string) => refused.has(path) || isOwn(path.split("/")[1] ?? "");
    const mirror = drive.mirror(this.#folder, { progress: true, ignore });
    const tell = () =>
      progress({ downloaded: mirror.downloadedBlocks, all, peers: this.#drive.core.peers.length });
    const timer = setInterval(tell, PROGRESS_EVERY).unref();
    try {
      let isChanging = false;
      for await (const _ of mirror) {
        if (!isChanging) await changing();
        isChanging = true;
      }
    } finally {
      clearInterval(timer);
      await drive.close();
    }
    await complete(mirror.downloadedBytes);
    if (!blobs.some(({ blockMap }) => blockMap)) await this.#forgetAllBut(blobs);
  }

  /** Former publications would fill the disk in the course of years. */
  async #forgetAllBut(blobs: Blob[]): Promise<void> {
    const { core } = await this.#drive.getBlobs();
    let end = 0;
    for (const { blockOffset, blockLength } of blobs.sort((a, b) => a.blockOffset - b.blockOffset)) {
      await core.clear(end, blockOffset);
      end = Math.max(end, blockOffset + blockLength);
    }
  }
}
