import { existsSync, readdirSync } from "node:fs";
import { join } from "node:path";
import { isMap } from "../is-map.ts";
import { createLogger } from "../logger.ts";
import { readJson5 } from "../read-json5.ts";
import type { GitHosts } from "./git-sources.ts";
import { loadPriceBuilders } from "./price-lists.ts";
import { NoTableAddress, type RemoteConfigs } from "./remote-configs.ts";
import { type ChipGroup, chewSummaryConfig, type SummaryConfig } from "./summary-config.ts";
import type {
  ConfigEntry,
  LabTables,
  PriceListEntry,
  PzsAccount,
  PzsConfig,
  PzsOperations,
  SafeIdentity,
} from "./types.ts";

export interface PzsSources {
  /** The practice's own files, and the folder with the default ones. */
  folder: string;
  defaultsFolder: string;
  tables: RemoteConfigs;
  /** With this identity in the practice the laboratory tables are loaded. */
  labDefIdentity?: string;
  /** Where the copies of the price lists lie. */
  priceListFolder: string;
  hosts?: GitHosts;
}

export interface PzsData {
  accountMap: PzsAccount;
  config: PzsConfig;
  cfgSumar: ChipGroup[];
  cfgLabDef: LabTables | false;
}

type Entry = Partial<ConfigEntry>;

const log = createLogger("dbserver");

const readEntry = (path: string): Entry => readJson5(path) as Entry;

/** A letter, then digits. Behind the name of a copy people put a year, "v2", or a word as "zaloha2". */
const isCode = (text: string): boolean => /^(?!v\d\d?$)[a-z]{1,2}\d[a-z\d]*$/i.test(text);

/**
 * The files that count, by "<practice>" or "<practice>-<doctor>". People keep copies beside them: of an identity's files
 * the last one counts, which is the one that bears the codes alone.
 */
export function pzsFiles(folder: string): Map<string, string> {
  const names = readdirSync(folder, { withFileTypes: true })
    .filter((file) => file.isFile() && file.name.endsWith(".json") && !file.name.startsWith("_"))
    .map((file) => file.name)
    .sort();
  const files = new Map<string, string>();
  for (const name of names) {
    const codes = name.slice(0, -".json".length).split("-").slice(0, 2);
    const key = codes.join("-");
    const unread = codes.every(isCode) ? files.get(key) : join(folder, name);
    if (unread) log.warn("%s is not read: it is no file of a practice or doctor, or a copy", unread);
    if (unread !== join(folder, name)) files.set(key, join(folder, name));
  }
  return files;
}

/** People write it in groups. Batches and invoices name it as one number, and it is the name of a folder. */
function withPlainIco(entry: ConfigEntry): ConfigEntry {
  const written = String(entry.ico ?? "");
  const ico = written.replace(/\s/g, "");
  // Somebody may have noted a former one by hand, without quotes or as the only one.
  const former = new Set([entry.formerIcos ?? []].flat().map(String));
  if (ico !== written) former.add(written);
  return {
    ...entry,
    ...(ico !== written && { ico }),
    ...(former.size > 0 && { formerIcos: [...former] }),
  };
}

/** Reads the practices and the identities that work in them. */
export function readPzsFiles(
  folder: string,
  defaultsFolder: string,
): { accountMap: PzsAccount; entries: { [key: string]: ConfigEntry } } {
  const chosen = existsSync(folder) ? folder : defaultsFolder;
  const defaults = (name: string): Entry =>
    readEntry(join(existsSync(join(chosen, name)) ? chosen : defaultsFolder, name));
  const practiceDefaults = defaults("_.json");
  const identityDefaults = defaults("__.json");
  const files = [...pzsFiles(chosen)].map(([name, path]): [string, Entry] => [name, readEntry(path)]);
  const entries: { [key: string]: ConfigEntry } = {};
  const accountMap: PzsAccount = {};

  // A higher unit's name is the beginning of its practices' names, so it stands before them.
  for (const [code, file] of files) {
    if (code.includes("-")) continue;
    entries[code] = withPlainIco({ ...practiceDefaults, ...entries[code.slice(0, 6)], ...file, code });
  }

  for (const [name, file] of files) {
    if (!name.includes("-")) continue;
    const [pzs = "", doctor = ""] = name.split("-");
    const key = `${doctor}@${pzs}`;
    const practice = entries[pzs];
    if (!practice) throw new Error(`Missing configuration file for PZS. Required for configuration ${key},`);
    const entry: Entry = { ...identityDefaults, ...file };
    const accounts = { ...practice.accounts, ...entry.accounts };
    const { cennikyVlastne, ...settings } = entry.config ?? {};
    const config = { ...practice.config, ...settings };
    for (const [payer, changed] of Object.entries(cennikyVlastne ?? {})) {
      const own = { ...config.cenniky?.[payer], ...changed };
      // The practice has given up the list in which he had changed something.
      if (config.cenniky?.[payer] || own.src) config.cenniky = { ...config.cenniky, [payer]: own };
    }
    // People write it with quotes, too, as the values beside it.
    const care = Number(entry.care) || undefined;
    entries[key] = { ...entry, care, accounts, config, pzs, code: entry.code || doctor };
    for (const [username, roles] of Object.entries(accounts)) {
      // So a doctor takes back what the practice gives to all of its doctors.
      if (!roles?.length) continue;
      accountMap[username] ??= {};
      accountMap[username][key] = { roles };
    }
  }
  return { accountMap, entries };
}

/** "koef=1,25;body=0,035" as a map of numbers. */
export function parsePriceParams(text: string): { [name: string]: number } {
  const params: { [name: string]: number } = {};
  for (const part of text.split(";")) {
    const [name = "", value] = part.split("=");
    if (value) params[name] = value.trim() ? Number(value.replace(",", ".")) : Number.NaN;
  }
  return params;
}

const NUMBER = /^[+-]?(\d+([.,]\d+)?|[.,]\d+)$/;

/**
 * Price variables as they are stored: the blanks that people write would belong to the names. What can't be read would be
 * left out, or take all performances off the invoice.
 */
export function tidyPriceParams(text: string): { text: string; unreadable: string[] } {
  const parts = text.split(";").map((part) => part.trim());
  const isReadable = (part: string): boolean => {
    const [name = "", ...value] = part.split("=").map((side) => side.trim());
    return !part || (Boolean(name) && value.length === 1 && (!value[0] || NUMBER.test(value[0])));
  };
  return {
    text: parts.map((part) => part.replace(/\s*=\s*/g, "=")).join(";"),
    unreadable: parts.filter((part) => !isReadable(part)),
  };
}

const without = <T extends object>(record: T | undefined, ...keys: string[]): Partial<T> =>
  Object.fromEntries(Object.entries(record ?? {}).filter(([key]) => !keys.includes(key))) as Partial<T>;

function operations(
  entries: { [key: string]: ConfigEntry },
  config: () => PzsConfig,
  { cfgSumar, cfgLabDef }: Pick<PzsData, "cfgSumar" | "cfgLabDef">,
  sources: PzsSources,
): PzsOperations {
  const summaries = new Map<string | undefined, SummaryConfig>();
  const summaryOf = (specialization: string | undefined): SummaryConfig => {
    const known = summaries.get(specialization) ?? chewSummaryConfig(cfgSumar, specialization);
    summaries.set(specialization, known);
    return known;
  };
  const entryOf = (key: string | undefined) =>
    key !== undefined && Object.hasOwn(entries, key) ? entries[key] : undefined;

  return {
    getSafeIdentity(key) {
      const entry = entryOf(key);
      if (!isMap(entry?.config)) log.info("missing identity config, initializing as empty");
      const settings = isMap(entry?.config) ? entry.config : {};
      const safeSettings = Object.entries(settings).map(([name, value]) => [
        name,
        isMap(value) ? without(value, "password") : value,
      ]);
      return {
        ...without(entry, "accounts", "admins"),
        ...(entry && { key }),
        pzs: without(entryOf(entry?.pzs), "accounts", "config", "admins"),
        config: {
          ...Object.fromEntries(safeSettings),
          cfgLabDef,
          cfgSumar: summaryOf(entry?.specialization),
        },
      } as SafeIdentity;
    },

    async getPriceBuilders(identityKey) {
      const lists = Object.entries(entryOf(identityKey)?.config?.cenniky ?? {}).map(
        ([payer, entry]): [string, PriceListEntry] => [
          payer,
          typeof entry.params === "string" && entry.params
            ? { ...entry, params: parsePriceParams(entry.params) }
            : entry,
        ],
      );
      return loadPriceBuilders(Object.fromEntries(lists), config(), sources.priceListFolder, sources.hosts);
    },
  };
}

/** Loads what the practice is: once at every start. */
export async function loadPzsData(sources: PzsSources): Promise<PzsData> {
  const { accountMap, entries } = readPzsFiles(sources.folder, sources.defaultsFolder);

  let cfgSumar: ChipGroup[] = [];
  try {
    cfgSumar = (await sources.tables.loadCfgSumar()).data;
  } catch (error) {
    // A practice may do without its own groups of the summary.
    const level = error instanceof NoTableAddress ? "info" : "error";
    log[level]("loadCfgSumar: %s", (error as Error).message);
  }

  let cfgLabDef: LabTables | false = false;
  if (sources.labDefIdentity && Object.hasOwn(entries, sources.labDefIdentity)) {
    try {
      const def = await sources.tables.loadCfgLabDef(undefined, true);
      const medirex = await sources.tables.loadCfgLabMap(undefined, true);
      cfgLabDef = { def: def.data, map: { medirex: medirex.data } };
    } catch (error) {
      log.error("loadCfgLabDef: %s", (error as Error).message);
    }
  }

  const config = entries as PzsConfig;
  for (const [name, value] of Object.entries(
    operations(entries, () => config, { cfgSumar, cfgLabDef }, sources),
  ))
    Object.defineProperty(config, name, { value, enumerable: false });
  return { accountMap, config, cfgSumar, cfgLabDef };
}
