/*
 * Maps each context id to the class that builds it and to the contexts it needs first, and carries
 * out that build for one month. buildContext calls itself for the dependencies, hands the finished
 * ones to the constructor and then leads the new context through its phases. It throws on an id
 * that is not in the table, which resolveContextId tells beforehand by returning undefined.
 */
import { care } from "../../shared/cs.ts";
import { createLogger } from "../logger.ts";
import type { ConfigHelper } from "../practice/config-helper.ts";
import type { Instance, Model } from "../rest/index.ts";
import { humanDuration } from "../utils.ts";
import type { MonthContextBase } from "./contexts/base.ts";
import { DavkaKapStav } from "./contexts/capitation.ts";
import { DavkaTd } from "./contexts/dispensarisation.ts";
import { DavkaVV } from "./contexts/performances.ts";
import { DavkaSocPoistovna } from "./contexts/social-insurance.ts";
import { DavkaStats } from "./contexts/stats.ts";
import type { ClosingOptions, Company, MasterState, Month } from "./types.ts";

interface ContextHandler {
  Context: new (...args: ConstructorParameters<typeof MonthContextBase>) => MonthContextBase;
  /** What it needs built before. */
  dependsOn?(company: Company): string[];
}

/**
 * The order here is the order of building. Each id must be a key of contextHandlers, and as none
 * of these three has dependencies of its own, the recursion ends after one level.
 */
const mainDependsOn = ({ configHelper, ico }: Company): string[] => [
  ...(configHelper.faNeedsKap() ? ["kap"] : []),
  ...(configHelper.faNeedsSocPoist(ico) ? ["soc-poist"] : []),
  ...(configHelper.hasSpecialistaLekar() ? ["799a"] : []),
];

export const contextHandlers: { [contextId: string]: ContextHandler } = {
  stats: { Context: DavkaStats },
  "soc-poist": { Context: DavkaSocPoistovna },
  kap: { Context: DavkaKapStav },
  "799a": { Context: DavkaTd },
  "751a": { Context: DavkaVV, dependsOn: mainDependsOn },
  "753a": { Context: DavkaVV, dependsOn: mainDependsOn },
};

const log = createLogger("uzavierka");

/** "auto" is the context of the practice's own batches. Nothing for an unknown one. */
export function resolveContextId(contextId: string, config: ConfigHelper): string | undefined {
  const resolved = contextId !== "auto" ? contextId : config.getCare() === care.specialista ? "753a" : "751a";
  // Only own keys count: a plain lookup would also find inherited names such as "toString".
  return Object.hasOwn(contextHandlers, resolved) ? resolved : undefined;
}

/**
 * A repeated build finds the record of the earlier one and leaves its dates and summary alone;
 * only a new record starts with null dates and an empty summary.
 */
async function ensureMonth(model: Model<Month>, month: string, context: string): Promise<Instance<Month>> {
  const found = await model.findOne({ where: { ref: { month, context } } });
  return found ?? model.create({ month, context, dateDavkaProper: null, dateDavkaAmend: null, summary: [] });
}

/** Builds a context, and before it those on which it depends. */
export async function buildContext(
  contextId: string,
  masterState: MasterState,
  options: ClosingOptions,
): Promise<MonthContextBase> {
  const handler = contextHandlers[contextId];
  if (!handler) throw new Error(`unknown monthCtx '${contextId}'`);
  const { company } = masterState;
  const { month } = company.app.models;
  const began = Date.now();
  const document = await ensureMonth(month, masterState.monthId, contextId);
  const collected = new Map<string, MonthContextBase>();
  // One after another, each with its files already added, before the dependent context is even
  // constructed. All work on the same master state and options.
  for (const id of handler.dependsOn?.(company) ?? [])
    collected.set(id, await buildContext(id, masterState, options));

  const context = new handler.Context(contextId, masterState, options, collected);
  // Each phase is awaited before the next begins, and files are asked for only after close.
  await context.prepare();
  await context.make();
  await context.close();
  context.addFiles(await context.toFiles());
  const header = context.getHeaderFromOpts();
  if (header) await month.updateAttributes(document.id, { header });
  // The time includes that of the dependencies, since the clock starts before them.
  log.debug("%s of %s took %s", contextId, masterState.monthId, humanDuration(Date.now() - began));
  return context;
}
