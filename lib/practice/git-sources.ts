import { createHash } from "node:crypto";
import { createReadStream, createWriteStream, existsSync, mkdtempSync, rmSync } from "node:fs";
import { mkdir, readFile, rename, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join, posix } from "node:path";
import { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import type { ReadableStream } from "node:stream/web";
import { OneAfterAnother } from "../one-after-another.ts";
import { untar } from "../untar.ts";

type Site = "github" | "gitlab" | "bitbucket";

/** Base addresses of the hosting services. */
export interface GitHosts {
  github?: string;
  githubApi?: string;
  gitlab?: string;
  bitbucket?: string;
  /** How long an answer may take, in milliseconds. */
  timeout?: number;
}

/** "[site:]owner/repo#[branch or tag][/folder in the repository]" */
export interface ParsedSource {
  site: Site;
  repo: string;
  branchOrTag: string;
  dir: string;
}

const defaultTimeout = 15_000;
// A price list of many megabytes over a slow line.
const archiveTimes = 8;
const syncFile = ".olvasync";

let archives: string | undefined;
/** Archives are kept for the run of the process, so that one serves all folders of a repository. */
function archiveFolder(): string {
  if (!archives) {
    const folder = mkdtempSync(join(tmpdir(), "olva-sources"));
    archives = folder;
    process.once("exit", () => rmSync(folder, { recursive: true, force: true }));
  }
  return archives;
}

const hasUpwardStep = (path: string): boolean => path.split(/[/\\]/).includes("..");

/** One folder of a repository and its copy on this computer. */
export class Source<Ref = unknown> {
  readonly parsed: ParsedSource;
  readonly target: string;
  ref: Ref | null = null;
  readonly #hosts: GitHosts;
  #remoteKey: Promise<string | null> | undefined;

  constructor(src: string, target: string, hosts: GitHosts = {}) {
    this.parsed = Source.parseSrc(src);
    this.target = target;
    this.#hosts = hosts;
  }

  static parseSrc(src: string, hostHint: Site = "github"): ParsedSource {
    const [, keyword, rest = ""] = /^(?:(github|gitlab|bitbucket):)?(.*)$/is.exec(src) ?? [];
    const [repo = "", ...afterHash] = rest.split("#");
    const branchInfo = afterHash.join("#");
    const [branchOrTag = "", ...dir] = (
      branchInfo.startsWith("/") ? `master${branchInfo}` : branchInfo
    ).split("/");
    const parsed: ParsedSource = {
      site: (keyword?.toLowerCase() as Site | undefined) ?? hostHint,
      repo,
      branchOrTag,
      dir: dir.join("/"),
    };
    if ([repo, branchOrTag, parsed.dir].some(hasUpwardStep)) throw new Error(`'${src}' holds a step ".."`);
    return parsed;
  }

  setRef(ref: Ref | null): void {
    this.ref = ref;
  }

  get localCacheFn(): string {
    return join(this.target, syncFile);
  }

  #host(name: Exclude<keyof GitHosts, "timeout">): string {
    const address = this.#hosts[name];
    if (!address) throw new Error(`No address is configured for '${name}'`);
    return address.replace(/\/$/, "");
  }

  /** False when the settings name no address from which it could be fetched. */
  get isReachable(): boolean {
    const { site } = this.parsed;
    return Boolean(this.#hosts[site] && (site !== "github" || this.#hosts.githubApi));
  }

  #timeout(times = 1): AbortSignal {
    return AbortSignal.timeout((this.#hosts.timeout ?? defaultTimeout) * times);
  }

  getTarUrl(): string {
    const { site, repo, branchOrTag } = this.parsed;
    if (site === "bitbucket") return `${this.#host(site)}/${repo}/get/${branchOrTag}.tar.gz`;
    if (site === "gitlab") return `${this.#host(site)}/${repo}/repository/archive.tar.gz?ref=${branchOrTag}`;
    return `${this.#host(site)}/${repo}/archive/${branchOrTag}.tar.gz`;
  }

  /** The archive of the commit that is current now: a later commit gets an archive of its own. */
  async getTarFile(): Promise<string> {
    const { site, repo, branchOrTag } = this.parsed;
    const commit = site === "github" ? `@${await this.remoteCacheKey()}` : "";
    return join(archiveFolder(), site, repo, `${branchOrTag}${commit}.tar.gz`);
  }

  /** What the copy must be compared with: the latest commit, or the address where nothing tells the commit. */
  remoteCacheKey(): Promise<string | null> {
    this.#remoteKey ??= this.#askRemoteKey().catch(() => null);
    return this.#remoteKey;
  }

  async #askRemoteKey(): Promise<string | null> {
    const { site, repo, branchOrTag } = this.parsed;
    if (site !== "github") return this.getTarUrl();
    const answer = await fetch(`${this.#host("githubApi")}/repos/${repo}/commits/${branchOrTag}`, {
      signal: this.#timeout(),
    });
    if (!answer.ok) return null;
    const { sha } = (await answer.json()) as { sha?: string };
    return sha || null;
  }

  async localCacheKey(): Promise<string | false> {
    return readFile(this.localCacheFn, "utf8").catch(() => false as const);
  }

  async needsDownload(): Promise<boolean | null> {
    const remote = await this.remoteCacheKey();
    return remote === null ? null : (await this.localCacheKey()) !== remote;
  }

  /** Replaces the copy. False on any failure: then the old copy, if any, stays and serves on. */
  async download(): Promise<boolean> {
    const fresh = `${this.target}.new`;
    try {
      const archive = await this.getTarFile();
      if (!existsSync(archive)) await this.#fetchArchive(archive);
      await rm(fresh, { recursive: true, force: true });
      await mkdir(fresh, { recursive: true });
      try {
        await this.#extract(archive, fresh);
      } catch (error) {
        // A damaged archive would fail for the rest of the run.
        await rm(archive, { force: true });
        throw error;
      }
      await writeFile(join(fresh, syncFile), (await this.remoteCacheKey()) ?? "");
      await rm(this.target, { recursive: true, force: true });
      await rename(fresh, this.target);
      return true;
    } catch {
      return false;
    }
  }

  async #fetchArchive(archive: string): Promise<void> {
    const answer = await fetch(this.getTarUrl(), { signal: this.#timeout(archiveTimes) });
    if (!answer.ok || !answer.body) throw new Error(`${this.getTarUrl()} answers ${answer.status}`);
    await mkdir(dirname(archive), { recursive: true });
    const partial = `${archive}.${process.pid}.part`;
    await pipeline(Readable.fromWeb(answer.body as ReadableStream), createWriteStream(partial));
    await rename(partial, archive);
  }

  /** Hosts name the archive's one top folder in their own ways, so it is left out whatever it is called. */
  async #extract(archive: string, folder: string): Promise<void> {
    const wanted = posix.normalize(`/${this.parsed.dir}`).slice(1);
    await untar(createReadStream(archive), folder, (entry) => {
      const inRepository = entry.path.replace(/^[^/]+\//, "");
      if (entry.type === "Directory" || !inRepository.startsWith(wanted)) return false;
      entry.path = inRepository.slice(wanted.length).replace(/^\//, "");
      return entry.path !== "";
    });
  }
}

/** By folder: what is at work on one comes to its end first. */
const turns = new OneAfterAnother();

/** Keeps copies of repository folders below one root folder. */
export class Downloader<Ref = unknown> {
  readonly target: string;
  readonly #sources = new Map<string, Source<Ref>>();
  readonly #hosts: GitHosts;

  constructor(target: string, hosts: GitHosts = {}) {
    this.target = target;
    this.#hosts = hosts;
  }

  folderize(text: string): string {
    return createHash("md5").update(text).digest("hex");
  }

  /** The source of this text; one that was added before keeps its first record. */
  addSource(src: string, ref: Ref | null = null): Source<Ref> {
    const known = this.#sources.get(src);
    if (known) return known;
    const source = new Source<Ref>(src, join(this.target, this.folderize(src)), this.#hosts);
    source.setRef(ref);
    this.#sources.set(src, source);
    return source;
  }

  async syncAll(): Promise<Source<Ref>[]> {
    for (const source of this.#sources.values())
      await turns.run(source.target, async () => {
        if (await source.needsDownload()) await source.download();
      });
    return [...this.#sources.values()];
  }
}
