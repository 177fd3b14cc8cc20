/*
 * Turns the price lists configured for one identity into price evaluators, keyed by payer. All
 * sources are registered with one downloader first, then synchronised together, and only
 * afterwards is each copy read from its folder and given to a builder. Trouble with a single list
 * becomes a note beside the builders, so the other payers still get theirs.
 */
import { existsSync } from "node:fs";
import { readdir, readFile } from "node:fs/promises";
import { extname, join } from "node:path";
import { PriceBuilder, type PriceRules } from "../../shared/price-builder.ts";
import { Downloader, type GitHosts, type Source } from "./git-sources.ts";
import type { PriceListEntry, PzsConfig } from "./types.ts";

export interface PriceListNote {
  zp: string;
  msg: unknown;
}

export type PriceBuilders = { [payer: string]: PriceBuilder } & {
  _hasError: boolean;
  _info: PriceListNote[];
};

const missing = "chýbajúci cenník";

/** Why there is no copy of a list, neither of today nor of an earlier start. */
const reasonOf = ({ isReachable, parsed }: Source): string =>
  isReachable
    ? `${missing}, nepodarilo sa ho stiahnuť`
    : `${missing}, nastavenie gitHosts nemá adresu služby ${parsed.site}`;

/**
 * Takes the first JSON file in the order in which the folder is listed. Without one it gives
 * undefined; malformed JSON throws, and the caller turns that into a note.
 */
async function readPriceList(folder: string): Promise<PriceRules | undefined> {
  const files = await readdir(folder, { withFileTypes: true });
  const first = files.find((file) => file.isFile() && extname(file.name).toLowerCase() === ".json");
  return first && JSON.parse(await readFile(join(folder, first.name), "utf8"));
}

/** The price evaluators of one identity by payer; what could not be loaded is noted in the result. */
export async function loadPriceBuilders(
  zps: { [payer: string]: PriceListEntry },
  pzsConfig: PzsConfig,
  targetPath: string,
  hosts?: GitHosts,
): Promise<PriceBuilders> {
  const notes: PriceListNote[] = [];
  const builders: { [payer: string]: PriceBuilder } = {};
  const downloader = new Downloader(targetPath, hosts);
  const wanted: { payer: string; entry: PriceListEntry; source: Source }[] = [];
  for (const [payer, entry] of Object.entries(zps)) {
    // A payer left out on purpose gets neither a builder nor a note, so it doesn't raise
    // `_hasError`.
    if (entry.nosync) continue;
    try {
      if (entry.src) wanted.push({ payer, entry, source: downloader.addSource(entry.src) });
      else notes.push({ zp: payer, msg: missing });
    } catch (error) {
      notes.push({ zp: payer, msg: error });
    }
  }
  await downloader.syncAll();
  for (const { payer, entry, source } of wanted) {
    // The folder on disk decides, not the outcome of the sync, so an earlier copy still serves.
    if (!existsSync(source.target)) {
      notes.push({ zp: payer, msg: reasonOf(source) });
      continue;
    }
    try {
      const data = await readPriceList(source.target);
      if (data === undefined) {
        notes.push({ zp: payer, msg: missing });
        continue;
      }
      const builder = new PriceBuilder(data, pzsConfig);
      builder.replaceParams(entry.params as { [name: string]: number } | undefined);
      builders[payer] = builder;
    } catch (error) {
      notes.push({ zp: payer, msg: error });
    }
  }
  // The index signature promises a PriceBuilder under every name, which these two break, hence the
  // double cast.
  return Object.assign(builders, { _hasError: notes.length > 0, _info: notes }) as unknown as PriceBuilders;
}
