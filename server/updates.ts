/** A local copy of the maker's update channel, from which workstations take what is new. */
import { createCipheriv, createHash, randomBytes } from "node:crypto";
import { once } from "node:events";
import { createReadStream, createWriteStream, existsSync } from "node:fs";
import { mkdir, readdir, readFile, rename, rm, unlink, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { pipeline } from "node:stream/promises";
import { createLogger } from "../lib/logger.ts";
import { receive } from "../lib/receive.ts";
import type { UpdateEntry, UpdateManifest } from "../shared/types/updates.ts";

/** What the update service is told of this installation. */
export interface InstallationInfo {
  /** Identifier of the installation. */
  i: string | undefined;
  /** The customer. */
  z: string | undefined;
  /** Version of the data server. */
  m: string;
  /** `hashOf` the host name. */
  h: number;
  /** The system, and its release. */
  p: string;
  r: string;
}

export interface FileDefinition {
  name: string;
  url?: string;
  md5?: string;
  disable?: boolean;
  /** Written to the file in place of a download. */
  data?: unknown;
  /** "for-hx", "for-ui", "os-win": their presence alone counts. */
  [assignment: `for-${string}` | `os-${string}`]: unknown;
}

/** What the service answers for a channel. */
export interface ChannelInfo {
  baseurl?: string;
  files: { [key: string]: FileDefinition };
}

interface ChannelFile extends FileDefinition {
  /** Program and system, such as "ui-win". */
  targets: string[];
}

/** Names that begin so belong to the engine and are no files of the channel. */
const own = "__";
export const manifestName = `${own}manifest.json`;

const log = createLogger("updater");

/** The string hash "times 33" with exclusive or, from the last character to the first. */
export function hashOf(text: string): number {
  let hash = 5381;
  for (let place = text.length - 1; place >= 0; place--) hash = Math.imul(hash, 33) ^ text.charCodeAt(place);
  return hash >>> 0;
}

/** As a request header: AES-256-GCM with a new vector of 12 bytes before and the tag of 16 bytes behind, in Base64url. */
function encrypt(text: string, key: string): string {
  const bytes = Uint8Array.from(Buffer.from(key, "base64url"));
  const vector = Uint8Array.from(randomBytes(12));
  const cipher = createCipheriv("aes-256-gcm", bytes, vector);
  const content = [cipher.update(text, "utf8"), cipher.final()];
  return Buffer.concat(
    [vector, ...content, cipher.getAuthTag()].map((part) => Uint8Array.from(part)),
  ).toString("base64url");
}

async function digestOf(path: string, algorithm: "md5" | "sha256"): Promise<string> {
  const hash = createHash(algorithm);
  await pipeline(createReadStream(path), hash);
  return hash.digest("hex");
}

function entryOf(name: string, sha256: string): UpdateEntry {
  const [, type, ver] = /^([^-]+)-([^-]+)-./.exec(name) ?? [];
  return type && ver ? { type, ver, sha256 } : { sha256 };
}

const isFileName = (name: unknown): name is string =>
  typeof name === "string" && name !== "" && !/^\.{1,2}$|[/\\\0]/.test(name) && !name.startsWith(own);

/** The files of the given programs and systems, by name. */
function filesOf(info: ChannelInfo, systems: { [program: string]: string[] }): Map<string, ChannelFile> {
  const files = new Map<string, ChannelFile>();
  for (const [program, platforms] of Object.entries(systems)) {
    for (const definition of Object.values(info.files)) {
      if (definition.disable || !(`for-${program}` in definition)) continue;
      const targets = platforms.filter((one) => `os-${one}` in definition).map((one) => `${program}-${one}`);
      if (targets.length === 0) continue;
      const { name } = definition;
      if (!isFileName(name)) {
        log.warn("a file of the channel can't be named '%s'", name);
        continue;
      }
      const url = "data" in definition ? undefined : new URL(String(definition.url), info.baseurl).href;
      const earlier = files.get(name)?.targets ?? [];
      files.set(name, { ...definition, ...(url && { url }), targets: [...earlier, ...targets] });
    }
  }
  return files;
}

export class QzUpdater {
  static #only: QzUpdater | undefined;

  readonly #channel: string;
  readonly #server: string;
  readonly #folder: string;
  #info: string | undefined;

  private constructor(channel: string, server: string, folder: string) {
    this.#channel = channel;
    this.#server = server;
    this.#folder = folder;
  }

  /** One for each process: that of the first call. */
  static for(channel: string, server: string, folder: string): QzUpdater {
    QzUpdater.#only ??= new QzUpdater(channel, server, folder);
    return QzUpdater.#only;
  }

  /** @param key 32 bytes in Base64url, which the service shares */
  setInfo(info: InstallationInfo | undefined, key: string): void {
    if (info) this.#info = encrypt(JSON.stringify(info), key);
  }

  /**
   * Compares the local copy with the channel, and with `doSync` makes it the same. Says whether the channel has a file
   * that is new or differs. Workstations find whole files all the time: the old ones until the new ones are there.
   */
  async updateChannel(hxSystems: string[], uiSystems: string[], doSync: boolean): Promise<boolean> {
    await mkdir(this.#folder, { recursive: true });
    // Nobody shall read what a half-made copy would not keep.
    if (doSync) await rm(join(this.#folder, manifestName), { force: true });
    const files = filesOf(await this.#ask(), { hx: hxSystems, ui: uiSystems });
    const changes = new Map(files);
    const removals: string[] = [];
    for (const name of await readdir(this.#folder)) {
      if (name.startsWith(own)) continue;
      const file = files.get(name);
      if (!file) removals.push(name);
      else if (file.md5 && (await this.#digest(name, "md5")) === file.md5.toLowerCase()) changes.delete(name);
    }
    if (doSync) {
      for (const file of changes.values()) await this.#fetch(file);
      for (const name of removals) await unlink(join(this.#folder, name));
      await this.#writeManifest(files);
    }
    return changes.size > 0;
  }

  /** False when there is none, null when it can't be read. */
  async readUpdateInfo(): Promise<UpdateManifest | false | null> {
    const path = join(this.#folder, manifestName);
    if (!existsSync(path)) return false;
    try {
      return JSON.parse(await readFile(path, "utf8"));
    } catch (error) {
      log.error({ err: error }, "%s", path);
      return null;
    }
  }

  async #ask(): Promise<ChannelInfo> {
    const base = this.#server.replace(/\/*$/, "/");
    const url = new URL(`api/versions/${encodeURIComponent(this.#channel)}`, base);
    const headers = { accept: "application/json", ...(this.#info && { "x-olva-info": this.#info }) };
    const answer = await fetch(url, { headers });
    if (!answer.ok) throw new Error(`${url.href} answers ${answer.status}`);
    return answer.json() as Promise<ChannelInfo>;
  }

  #digest(name: string, algorithm: "md5" | "sha256"): Promise<string> {
    return digestOf(join(this.#folder, name), algorithm);
  }

  /** A download takes the place of the old file when it is whole. */
  async #fetch({ name, url, md5, ...more }: ChannelFile): Promise<void> {
    const path = join(this.#folder, name);
    const half = `${own}${name}`;
    const isData = "data" in more;
    // Nobody can tell whether another one would be newer.
    if (!isData && !md5 && existsSync(path)) return;
    try {
      if (isData) await writeFile(join(this.#folder, half), JSON.stringify(more.data));
      else {
        // Opened before anything comes: a connection that breaks at once would let it be made after its removal.
        const file = createWriteStream(join(this.#folder, half));
        await once(file, "open");
        await pipeline(receive(url!), file);
        if (md5 && (await this.#digest(half, "md5")) !== md5.toLowerCase())
          throw new Error(`${url} is not the file that the channel lists`);
      }
      await rename(join(this.#folder, half), path);
    } catch (error) {
      await rm(join(this.#folder, half), { force: true });
      throw error;
    }
  }

  async #writeManifest(files: Map<string, ChannelFile>): Promise<void> {
    const manifest: UpdateManifest = {};
    for (const [name, { targets }] of files) {
      const entry = entryOf(name, await this.#digest(name, "sha256"));
      for (const target of targets) {
        manifest[target] ??= {};
        manifest[target][name] = entry;
      }
    }
    const half = join(this.#folder, `${own}${manifestName}`);
    await writeFile(half, JSON.stringify(manifest));
    await rename(half, join(this.#folder, manifestName));
  }
}
