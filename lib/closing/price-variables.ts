import { isDeepStrictEqual } from "node:util";
import type { PriceRules } from "../../shared/price-builder.ts";
import { createLogger } from "../logger.ts";
import { parsePriceParams, tidyPriceParams } from "../practice/pzs-data.ts";
import { ClosedMonths } from "./closed-months.ts";
import { UzavierkyIndex } from "./month-index.ts";
import type { Company, MasterState } from "./types.ts";

const log = createLogger("uzavierka");

/** The variables of the price lists have no date: the new ones of January also price a December that is closed later. */

/** By doctor identity and payer. */
export type PriceVariables = { [identity: string]: { [payer: string]: { [name: string]: unknown } } };

/** Those in force: the practice's own over those of the published lists. */
export async function variablesOf({ pzsConfig, configHelper }: Company): Promise<PriceVariables> {
  const variables: PriceVariables = {};
  for (const identity of Object.keys(pzsConfig).filter((key) => key.includes("@"))) {
    const { _hasError, _info, ...builders } = { ...(await configHelper.getPriceBuilders(identity)) };
    variables[identity] = Object.fromEntries(
      Object.entries(builders).map(([payer, { data }]) => [
        payer,
        Object.fromEntries(Object.entries(data.params ?? {}).map(([name, { value }]) => [name, value])),
      ]),
    );
  }
  return variables;
}

/**
 * Months that an older version has closed don't say with what: until the settings change, it is what they hold. Otherwise
 * the first new prices behind an update would be told to nobody.
 */
export async function noteVariables(company: Company): Promise<void> {
  const index = new UzavierkyIndex(company);
  try {
    const month = (await new ClosedMonths(index).months()).at(-1);
    const note = month && (await index.readBuildNote(month));
    if (note && !note.variables)
      await index.writeBuildNote(month, { ...note, variables: await variablesOf(company) });
  } catch (error) {
    log.error({ err: error }, "nobody knows with what the last month was priced");
  }
}

const shown = (value: unknown): string => String(value).replace(".", ",");

export interface Finding {
  message: string;
  comment: string;
}

const payerName = (payer: string): string => (payer === "soc" ? "Sociálna poisťovňa" : `ZP ${payer}`);

/** What the formulas of a list speak of. A line's end is no letter of the next word. */
const wordsOf = ({ pacient, vykon, kontrola }: PriceRules): Set<string> =>
  new Set(
    JSON.stringify([pacient, vykon, kontrola])
      .replace(/\\[a-z]/g, " ")
      .match(/[\p{L}\p{N}_$]+/gu),
  );

/** Whether the price list gets what was meant. Settings that were saved long ago are as they were typed then. */
function isUsed(part: string, words: Set<string>): boolean {
  const { text, unreadable } = tidyPriceParams(part);
  const params = parsePriceParams(text);
  return (
    unreadable.length === 0 &&
    isDeepStrictEqual(parsePriceParams(part), params) &&
    Object.keys(params).every((name) => words.has(name))
  );
}

/** Stored variables without which the lists calculate, each once. Doctors may have several lists of one payer. */
export async function unusedVariables({ pzsConfig, configHelper }: Company): Promise<Finding[]> {
  const unused = new Map<string, Finding>();
  const used = new Set<string>();
  for (const [identity, { config }] of Object.entries(pzsConfig)) {
    if (!identity.includes("@")) continue;
    const builders = await configHelper.getPriceBuilders(identity);
    for (const [payer, { params }] of Object.entries(config?.cenniky ?? {})) {
      const list = builders?.[payer]?.data;
      if (!list || typeof params !== "string") continue;
      const words = wordsOf(list);
      for (const part of params.split(";")) {
        const key = `${payer} ${part}`;
        if (isUsed(part, words)) used.add(key);
        const message = `premenná cenníka "${part.trim()}" sa nepoužila. Opravte ju v Nastaveniach, napr. cenaBodu=0,05.`;
        unused.set(key, { message, comment: payerName(payer) });
      }
    }
  }
  return [...unused].flatMap(([key, finding]) => (used.has(key) ? [] : finding));
}

/** One finding for each payer whose variables differ from those with which the last month before was closed. */
export async function changedVariables({ company, closed, monthId }: MasterState): Promise<Finding[]> {
  const { month, variables: before } = (await closed.variablesBefore(monthId)) ?? {};
  if (!month || !before) return [];
  const changes = new Map<string, Set<string>>();
  for (const [identity, payers] of Object.entries(await variablesOf(company))) {
    for (const [payer, values] of Object.entries(payers)) {
      const old = before[identity]?.[payer] ?? {};
      for (const [name, value] of Object.entries(values)) {
        if (!Object.hasOwn(old, name) || shown(old[name]) === shown(value)) continue;
        const known = changes.get(payer) ?? new Set();
        changes.set(payer, known.add(`${name} ${shown(old[name])} → ${shown(value)}`));
      }
    }
  }
  return [...changes].map(([payer, changed]) => ({
    message: `nové ceny: ${[...changed].join(", ")}. Ak platia až neskôr, vráťte staré, uzavrite, zadajte nové.`,
    comment: `${payerName(payer)}, oproti mesiacu ${month}`,
  }));
}
