import { mkdir, readdir, readFile, rm } from "node:fs/promises";
import { basename, extname, join } from "node:path";
import type { PostProcScript } from "../../shared/types/closing-bundle.ts";
import type { ListedMonth, SequenceRegister } from "../../shared/types/months.ts";
import { replaceFile } from "../flush.ts";
import { createLogger } from "../logger.ts";
import { ClosedMonths } from "./closed-months.ts";
import { type Fact, FactStore } from "./facts.ts";
import { KnownPatients } from "./patients.ts";
import type { PriceVariables } from "./price-variables.ts";
import type { BuildOptions } from "./request.ts";
import type { Company, FileIndexEntry, MasterState } from "./types.ts";

/** What a later run has to know of the build. */
export interface BuildNote {
  /** Digest of the records that were claimed. */
  records?: string;
  /** What could not be read: with it the month can be looked at, but not closed. */
  dropped: string[];
  /** What the user had filled in; older builds don't say. */
  options?: BuildOptions;
  /** With which it was priced; older builds don't say. */
  variables?: PriceVariables;
  /** The totals of the invoices. The other facts are many, and only looked at when something is to be found out. */
  money: Fact[];
}

const registerFile = "_sequences.json";

const log = createLogger("uzavierka");

/** Contexts name their files by month ("stats-2026/03.json"); on the disk they lie side by side. */
export const diskName = (fn: string): string => fn.replaceAll("/", "-");

async function readJson<T>(path: string): Promise<T | undefined> {
  try {
    return JSON.parse(await readFile(path, "utf8"));
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return undefined;
    throw new Error(`${path}: ${(error as Error).message}`, { cause: error });
  }
}

/** Somebody may have put a copy beside the folder, and what it holds is claimed by nobody. */
const isIco = (name: string): boolean => /^\d{1,8}$/.test(name.replace(/\s/g, ""));

/** Not what is in them: a closing that ends removes some of it meanwhile, and no month at all would be found. */
async function namesIn(folder: string): Promise<string[]> {
  try {
    return await readdir(folder);
  } catch (error) {
    // People leave files beside the folders.
    if (["ENOENT", "ENOTDIR"].includes((error as NodeJS.ErrnoException).code ?? "")) return [];
    throw error;
  }
}

/** The closings of one company: a folder for each month, whose register says how far it has come. */
export class UzavierkyIndex {
  readonly company: Company;
  readonly pathRoot: string;

  /** `ico`: another one than the company has now. */
  constructor(company: Company, ico = company.ico) {
    this.company = company;
    this.pathRoot = company.app.olvaPath("uzavierka", ico);
  }

  /** All closings of the server, also of other companies and of IČOs that nobody has any more. */
  async everywhere(): Promise<UzavierkyIndex[]> {
    const names = await namesIn(this.company.app.olvaPath("uzavierka"));
    return names.filter(isIco).map((ico) => this.under(ico));
  }

  /** The closings under another IČO. */
  under(ico: string): UzavierkyIndex {
    return new UzavierkyIndex(this.company, ico);
  }

  pathMonth(monthId: string): string {
    return join(this.pathRoot, monthId.replace("/", ""));
  }

  emptySequenceIndex(): SequenceRegister {
    return { start: null, list: [] };
  }

  async existSequenceIndex(monthId: string): Promise<boolean> {
    return (await this.readSequenceIndex(monthId)) !== false;
  }

  async readSequenceIndex(monthId: string): Promise<SequenceRegister | false> {
    return (await readJson<SequenceRegister>(join(this.pathMonth(monthId), registerFile))) ?? false;
  }

  async writeSequenceIndex(monthId: string, register: SequenceRegister): Promise<void> {
    const folder = this.pathMonth(monthId);
    await mkdir(folder, { recursive: true });
    await replaceFile(join(folder, registerFile), `${JSON.stringify(register, null, "\t")}\n`);
  }

  async removeSequenceIndex(monthId: string): Promise<void> {
    await rm(join(this.pathMonth(monthId), registerFile), { force: true });
  }

  /** Whether every invoice has its number for good. */
  async isFinalized(monthId: string | undefined): Promise<boolean> {
    const register = monthId && (await this.readSequenceIndex(monthId));
    return Boolean(register && register.list.length > 0 && register.list.every(({ _final }) => _final));
  }

  /** The doctors who are paid for those whom they hold. */
  async capitatedIn(monthId: string): Promise<string[]> {
    const path = join(this.pathMonth(monthId), diskName(`stats-kap-${monthId}.json`));
    // By insurer and doctor: "25/A90001020@P90001020101".
    return Object.keys((await readJson<object>(path)) ?? {}).map((key) => key.slice(key.indexOf("/") + 1));
  }

  async listMonths(): Promise<{ [monthId: string]: ListedMonth }> {
    const months: { [monthId: string]: ListedMonth } = {};
    for (const name of await namesIn(this.pathRoot)) {
      if (!Number(name)) continue;
      try {
        const seqIdx = await readJson<SequenceRegister>(join(this.pathRoot, name, registerFile));
        if (!seqIdx) continue;
        const isFinalized = seqIdx.list.every(({ _final }) => _final);
        months[`${name.slice(0, 4)}/${name.slice(-2)}`] = { isFinalized, seqIdx };
      } catch (error) {
        log.error({ err: error }, "a month can't be listed");
      }
    }
    return months;
  }

  async getMasterState(monthId: string, bundleName: string): Promise<MasterState> {
    return {
      company: this.company,
      bundleName,
      monthId,
      sequenceRegister: (await this.readSequenceIndex(monthId)) || this.emptySequenceIndex(),
      facts: new FactStore(),
      filesIndex: [],
      patients: new KnownPatients(this.company),
      closed: new ClosedMonths(this),
      dropped: [],
    };
  }

  /** The paths of an insurer's batch files. */
  async listFilesForZp(monthId: string, zp: string): Promise<string[] | undefined> {
    const index = await this.readFilesIndex(monthId);
    if (!Array.isArray(index)) return undefined;
    return index
      .filter(({ type, fn }) => type === "davka" && basename(fn, extname(fn)).endsWith(`-${zp}`))
      .map(({ fn }) => join(this.pathMonth(monthId), diskName(fn)));
  }

  readFilesIndex(monthId: string): Promise<FileIndexEntry[] | undefined> {
    return this.#read(monthId, "_index.json");
  }

  readPostProc(monthId: string): Promise<PostProcScript | undefined> {
    return this.#read(monthId, "_post-proc.json");
  }

  readBuildNote(monthId: string): Promise<BuildNote | undefined> {
    return this.#read(monthId, "_build.json");
  }

  async writeBuildNote(monthId: string, note: BuildNote): Promise<void> {
    await replaceFile(join(this.pathMonth(monthId), "_build.json"), JSON.stringify(note, null, 2));
  }

  #read<T>(monthId: string, name: string): Promise<T | undefined> {
    return readJson(join(this.pathMonth(monthId), name));
  }
}
