/**
 * Visits that could not be written to the national e-health system. Each waits as a file, in a folder of its doctor,
 * until somebody has them sent again.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, renameSync, rmSync, writeFileSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { asText } from "../../shared/scalar.ts";
import type { Hr } from "../../shared/types/record.ts";
import { OneAfterAnother } from "../one-after-another.ts";
import type { ConfigEntry, SafeIdentity } from "../practice/types.ts";
import type { XmlTree } from "../xml.ts";

/** The doctor as the national system knows him: no more of his settings is written down. */
export interface KeptIdentity {
  eZdravie?: ConfigEntry["eZdravie"];
  pzs: Pick<ConfigEntry, "eZdravie">;
}

/** The error's text, or an answer that confirmed nothing; null when there was none. */
export type Failure = string | XmlTree | null;

export interface EzRecoveryRecord {
  idPrPzs: string;
  /** Null when nobody could say what the registry calls the patient: he is looked up by `rc` before the next try. */
  ezIdPatient: string | null;
  rc?: string;
  action: "zapisVysetrenie";
  created: string;
  /** The last try since then, and how many of them failed. */
  retry: string | null;
  repeated: number;
  msg: Failure;
  /** Each failure that differed from the one before. */
  log: { retry: string | null; msg: Failure }[];
  identity: KeptIdentity;
  session: Hr & { id: string };
  /** When the visit was changed while it waited. */
  resave?: string;
}

/** Why a visit waits when nobody could say whether its patient is registered. */
export const unverified = "pacienta sa nepodarilo overiť v NCZI";

/** By whose card, and in whose folder. */
export const professionalOf = (identity: SafeIdentity | undefined): string =>
  asText(identity?.eZdravie?.zdravotnyPracovnik || identity?.code);

function kept({ eZdravie, pzs }: SafeIdentity): KeptIdentity {
  const { zdravotnyPracovnik, specializacia, specializaciaText, citlivostVysetrenia } = eZdravie ?? {};
  const own = { zdravotnyPracovnik, specializacia, specializaciaText, citlivostVysetrenia };
  return JSON.parse(
    JSON.stringify({ eZdravie: own, pzs: { eZdravie: { odbornyUvar: pzs.eZdravie?.odbornyUvar } } }),
  );
}

/** Ids come from windows: one that leads elsewhere names no file. */
const isFileName = (name: unknown): name is string => typeof name === "string" && /^\w[\w.@-]*$/.test(name);

const ENDING = ".json";

/** Nothing for a damaged file, of which each run tells. */
function read(file: string): EzRecoveryRecord | undefined {
  try {
    return JSON.parse(readFileSync(file, "utf8"));
  } catch {
    return undefined;
  }
}

/** Two writes of one visit (by its id) may not overtake each other, or the older content would stay. */
export const writes = new OneAfterAnother();

/** Files are read, compared and written in one go, so that no change gets in between. */
export class WaitingVisits {
  readonly #folder: string;

  constructor(folder: string) {
    this.#folder = folder;
    mkdirSync(folder, { recursive: true, mode: 0o700 });
  }

  professionals(): string[] {
    return readdirSync(this.#folder, { withFileTypes: true })
      .filter((entry) => entry.isDirectory())
      .map(({ name }) => name);
  }

  /** By name alone: after a week without the national system there are a thousand. Expired ones end otherwise. */
  filesOf(professional: string): string[] {
    const folder = join(this.#folder, professional);
    if (!isFileName(professional) || !existsSync(folder)) return [];
    return readdirSync(folder)
      .filter((name) => name.endsWith(ENDING))
      .map((name) => join(folder, name));
  }

  #allFiles(): string[] {
    return this.professionals().flatMap((professional) => this.filesOf(professional));
  }

  /**
   * Those of all doctors, one after the other: the server answers others in between. What has gone by then or is damaged
   * is left out.
   */
  async *records(): AsyncGenerator<{ file: string; record: EzRecoveryRecord }> {
    for (const file of this.#allFiles()) {
      try {
        const record = JSON.parse(await readFile(file, "utf8"));
        if (record?.session) yield { file, record };
      } catch {}
    }
  }

  /** Wherever it is: another doctor may have closed the visit the last time. */
  #filesAbout(visitId: unknown): string[] {
    if (!isFileName(visitId)) return [];
    return this.professionals()
      .map((professional) => join(this.#folder, professional, visitId + ENDING))
      .filter((file) => existsSync(file));
  }

  /** In the place of what waited for the same visit. */
  keep(
    identity: SafeIdentity | undefined,
    session: EzRecoveryRecord["session"],
    patient: Pick<EzRecoveryRecord, "ezIdPatient" | "rc">,
    msg: Failure,
  ): void {
    const idPrPzs = professionalOf(identity);
    if (!identity || !isFileName(idPrPzs) || !isFileName(session.id))
      throw new Error(`No file can be named after "${idPrPzs}" and "${session.id}"`);
    const file = join(this.#folder, idPrPzs, session.id + ENDING);
    this.write(file, {
      idPrPzs,
      ...patient,
      action: "zapisVysetrenie",
      created: new Date().toISOString(),
      retry: null,
      repeated: 0,
      msg,
      log: [{ retry: null, msg }],
      identity: kept(identity),
      session,
    });
    this.forget(session.id, file);
  }

  /** What waits for a visit is out of date, but for this file. */
  forget(visitId: string, current?: string): void {
    for (const file of this.#filesAbout(visitId)) if (file !== current) rmSync(file);
  }

  /** A waiting visit gets new content; the moment by which it is numbered stays. */
  change(session: EzRecoveryRecord["session"]): void {
    for (const file of this.#filesAbout(session.id)) {
      const record = read(file);
      if (!record) continue;
      const ts = record.session.ts ?? record.session.time;
      const content = { ...session, ...(ts && { ts }) };
      this.write(file, { ...record, session: content, resave: new Date().toISOString() });
    }
  }

  /** A patient's visits were meant for another birth number, perhaps a stranger's. */
  correct(patientId: string, rc: string): void {
    for (const file of this.#allFiles()) {
      const record = read(file);
      if (record?.session.patientId === patientId) this.write(file, { ...record, ezIdPatient: null, rc });
    }
  }

  /** Whole or not at all, also when the power goes. */
  write(file: string, record: EzRecoveryRecord): void {
    mkdirSync(dirname(file), { recursive: true, mode: 0o700 });
    const fresh = join(this.#folder, `${basename(file)}.new`);
    writeFileSync(fresh, JSON.stringify(record), { mode: 0o600, flush: true });
    renameSync(fresh, file);
  }
}
