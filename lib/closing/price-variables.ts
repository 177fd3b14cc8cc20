import type { Company, MasterState } from "./types.ts";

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

const shown = (value: unknown): string => String(value).replace(".", ",");

/** A sentence for each payer whose variables differ from those with which the last month before was closed. */
export async function changedVariables({ company, closed, monthId }: MasterState): Promise<string[]> {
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
  return [...changes].map(([payer, changed]) => {
    const list = payer === "soc" ? "Sociálnu poisťovňu" : `ZP ${payer}`;
    return `Cenník pre ${list} má iné premenné ako pri uzavretí mesiaca ${month}: ${[...changed].join(", ")}. Ak majú platiť až po mesiaci ${monthId}, zadajte v Nastaveniach pôvodné, mesiac prepočítajte a uzavrite, a až potom zadajte nové.`;
  });
}
