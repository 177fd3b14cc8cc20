/** The print list in the search line, scope "tlac". */
import { currentDataForPrint, currentPrintKeys } from "../../commands/current-data-for-print.ts";
import { blurEditors } from "../../commands/ui-helpers.ts";
import { Store } from "../../features/store-adaptor.ts";
import { environment } from "../../libs/environment.ts";
import { textSearch } from "../../libs/texts.ts";
import { type SearchEngineQuery, type SearchResult, selSearchIsOpen } from "../../reducers/search.ts";
import type { PrintDefinition, PrintSearchItem } from "../definition.ts";
import { executePrint } from "./execute.ts";
import { settingsOf } from "./settings.ts";
import { loadStamp } from "./stamp.ts";

/** Asks for what can't be printed now, too. */
const EVERYTHING = "*";

/** Part of the list comes before its pages do. */
function isBuilt({ hasNoPage, executeReport, payloadSlim }: PrintDefinition): boolean {
  return Boolean(executeReport) || (hasNoPage ?? environment.reportPages.includes(payloadSlim?.src ?? ""));
}

function toItem(
  definition: PrintDefinition,
  reason: string | false,
  moment: Pick<PrintSearchItem, "_data" | "_keys">,
): PrintSearchItem {
  const { title, code, payloadSlim = {}, enableExport, autoPrint, enableProfile, role } = definition;
  const item: PrintSearchItem = {
    classId: "print",
    displayName: title,
    payloadSlim,
    ...(code ? { displayCode: code } : {}),
  };
  if (reason) return { ...item, displaySubtitle: reason, disabled: true };
  return {
    ...item,
    ...moment,
    ...settingsOf(definition),
    actionFn: definition.executeReport ?? executePrint,
    ...(enableExport ? { exportFn: (item, openSettings) => executePrint(item, openSettings, true) } : {}),
    autoPrint,
    enablePrinterProfile: enableProfile,
    role,
  };
}

export function searchPrints(
  list: readonly PrintDefinition[],
  { words: typed }: Pick<SearchEngineQuery, "words">,
): SearchResult {
  const words = [...typed];
  const at = words.indexOf(EVERYTHING);
  const wantsEverything = at >= 0;
  if (wantsEverything) words.splice(at, 1);

  // The search line has nothing to hand over; a letter typed while it has lost the focus would be lost.
  if (!selSearchIsOpen(Store.instance.getState())) blurEditors();
  const keys = currentPrintKeys();
  const data = currentDataForPrint(keys);
  void loadStamp(data.u?.identity?.stamp).catch(() => {});
  const items = list.flatMap((definition) => {
    const reason = isBuilt(definition) ? (definition.isDisabled?.(data) ?? false) : true;
    if (reason === true || (reason && !wantsEverything)) return [];
    if (words.length && !textSearch(definition.title, words)) return [];
    return toItem(definition, reason, { _data: data, _keys: keys });
  });
  // Enter prints the first one: of a name that was typed whole, "na" stands in other names, too.
  const wordsIn = ({ displayName }: PrintSearchItem): number =>
    words.filter((word) => textSearch(displayName, [word])).length;
  const isWhole = ({ displayName }: PrintSearchItem): boolean => textSearch(words.join(" "), [displayName]);
  items.sort((a, b) => wordsIn(b) - wordsIn(a) || Number(isWhole(b)) - Number(isWhole(a)));
  return {
    sources: [{ all: true, src: "print" }],
    items: [...items.filter(({ disabled }) => !disabled), ...items.filter(({ disabled }) => disabled)],
  };
}
