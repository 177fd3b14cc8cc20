/** Code lists of the data server that need nothing of their own. */
import { hotkeyMap } from "../../configs/hotkey-map.ts";
import { fromResult } from "./common.ts";
import { detail } from "./detail.ts";
import type { ResultClass, SearchKind, SearchTag } from "./kind.ts";

/**
 * Builds search kinds from one factory, which fills in defaults from the tag and lets each list
 * override them. The tag serves as engine, source id and result class unless options say
 * otherwise. Overrides are spread last and shallowly, so a given hintsHelp or actions replaces the
 * default whole instead of being merged with it.
 */
export const beginning = { "*": "začiatok kódu, napríklad 500*" };
const listAll = { "*": "celý zoznam" };

/** Scope, source and class of the results mostly bear one name. */
export const codeList = (
  tag: string,
  label: string,
  result: Partial<ResultClass> & { icon: string },
  { classId = tag, ...scope }: Partial<SearchTag> & { classId?: string } = {},
): SearchKind => ({
  tag,
  scope: { engine: tag, sourceId: classId, label, hintsHelp: {}, ...scope },
  results: { [classId]: { actions: [detail], ...result } },
});

/**
 * Only the source id and the key in results become "psc"; the tag and the engine stay "mesto".
 */
export const mesto = codeList("mesto", "mestá", { icon: "home" }, { classId: "psc" });
/**
 * Giving actions drops the default list, so detail has to be repeated here to remain offered.
 */
export const diagnoza = codeList("diagnoza", "diagnózy", {
  icon: "local_hospital",
  actions: [
    detail,
    {
      id: "delete_history",
      label: "Zmazať z histórie",
      icon: "delete",
      keyShortcut: hotkeyMap.delete,
      callback: fromResult("delete_history"),
      // An item with a missing or falsy expandHistory doesn't get the delete action.
      available: (_, item) => Boolean(item["expandHistory"]),
    },
  ],
});
export const vykon = codeList("vykon", "výkony", { icon: "done_all" });
export const lekar = codeList(
  "lekar",
  "lekári",
  { icon: "person" },
  {
    hintsHelp: {
      "mesto=": "mesto ambulancie",
      "odbor=": "odbornosť lekára",
      "psc=": "smerovacie číslo",
      "pzs=": "kód poskytovateľa",
      ...beginning,
    },
  },
);
export const ockovanie = codeList(
  "ockovanie",
  "očkovanie",
  { icon: "settings_input_svideo" },
  { hintsHelp: listAll },
);
export const cinnost = codeList("cinnost", "činnosť", { icon: "toc" }, { hintsHelp: listAll });
export const odbornost = codeList("odbornost", "odbornosť", { icon: "toc" }, { hintsHelp: listAll });
export const zameranie = codeList("zameranie", "zameranie", { icon: "toc" }, { hintsHelp: listAll });
export const atc = codeList("atc", "ATC", { icon: "toc" });
/**
 * Engine and class must both be given, because classId doesn't affect the engine, which would
 * otherwise be "lab".
 */
export const lab = codeList(
  "lab",
  "laboratórne výsledky",
  { icon: "format_color_fill" },
  { engine: "labvys", classId: "labvys" },
);
export const pzs = codeList("pzs", "PZS", { icon: "home" });
/**
 * The empty array overrides the default, so these results have no actions, not even detail.
 */
export const stat = codeList("stat", "štát", { icon: "home", actions: [] }, { engine: "_hx" });
