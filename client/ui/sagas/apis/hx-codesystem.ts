import { orErr } from "./api-helpers.ts";
import { apiS } from "./endpoint.ts";

export interface CodeSystemItems {
  [codeSystem: string]: { [code: string]: unknown };
}

export const hxFetchCodeSystemDetail = (codeSystem: string, entity: string) =>
  orErr(() => apiS.get<object>(["terminology", "codesystem", codeSystem, "entity", entity]));

/** `entities` are texts made of a code system, "/" and a code. */
export const fetchCodeSystemItems = (entities: readonly string[]): Promise<CodeSystemItems> =>
  apiS.get(["terminology", "codesystem", "entities"], { entity: entities });

export const hxFetchCodeSystemItems = (entities: readonly string[]) =>
  orErr(() => fetchCodeSystemItems(entities));

/** When each code list was imported. */
export const fetchBundlesMeta = (): Promise<{ [codeSystem: string]: { importedOn?: string } }> =>
  apiS.get(["customs", "meta"]);
