/** What is prescribed: drugs, medical aids and dietetic foods. */
import { installation } from "../../../../shared/installation.ts";
import { beginning, codeList } from "./code-lists.ts";
import { detail } from "./detail.ts";
import type { MapResult, ResultAction } from "./kind.ts";

/** A price that a code list doesn't name sorts last. */
const sortingOptions = {
  doplatok: {
    path: "payloadSlim.props.dpl",
    // Null has to be caught before the conversion: `Number(null)` is 0, which would rank an
    // unknown price with the items that cost nothing. `Number(undefined)` is NaN, which has no
    // place in an order at all.
    convert: (value: unknown) => (value === undefined || value === null ? 999999 : Number(value)),
  },
};

/** When the patient last got the item. */
const mapResult: MapResult = (item, _patient, _records, _summary, balance) => {
  // The key joins class and code: a "liek" with the code 12345 is looked up as "liek/12345". An
  // item without an entry is returned as it came; otherwise a copy gets `last` beside its other
  // display properties, and the original result stays unchanged.
  const last = balance[`${item.classId}/${item.displayCode1}`];
  return last ? { ...item, displayProps: { ...item.displayProps, last } } : item;
};

/**
 * `kind` is passed on as the parameter `p`, and each of the three lists below gives its own.
 */
const drugPortal = (kind: string): ResultAction => ({
  id: "drug-portal",
  label: "Databáza liekov",
  icon: "link",
  callback: (_store, _index, item) => {
    const id = String(item.payloadSlim?.ids?.["id"] ?? "");
    // `URLSearchParams` encodes the id, so its characters can't break the address. The id 123 with
    // the kind "1" gives "/hladaj?q=123&w=1&p=1".
    const query = new URLSearchParams({ q: id, w: "1", p: kind });
    // The path starts with a slash, so it is resolved from the root of the configured address.
    window.open(new URL(`/hladaj?${query}`, installation.drugPortalUrl), "_blank", "noopener");
  },
  // The callback relies on this test: `new URL` throws when a bare path gets no usable base.
  available: (_, item) => Boolean(installation.drugPortalUrl && item.payloadSlim?.ids?.["id"]),
});

export const liek = codeList(
  "liek",
  "lieky",
  { icon: "settings_input_svideo", actions: [detail, drugPortal("1")], mapResult },
  {
    hintsHelp: {
      "500*": "začiatok slova",
      "atc=": "ATC skupina",
      "ul=": "účinná látka",
      "gn=1": "len generiká",
      "indi=": "indikačné obmedzenie",
      "amb=1": "podávané v ambulancii",
      "uhr=": "spôsob úhrady",
      "ol=": "obmedzenie na lekára",
      "kat=": "kategorizácia",
      "dole=doplatok": "zoradiť od najvyššieho doplatku",
      "hore=doplatok": "zoradiť od najnižšieho doplatku",
      "spoj=alebo": "stačí jedno zo slov",
      ...beginning,
    },
    sortingOptions,
  },
);
export const pomocka = codeList(
  "pomocka",
  "pomôcka",
  { icon: "accessibility", actions: [detail, drugPortal("4")], mapResult },
  { hintsHelp: { "v=": "výrobca", ...beginning }, sortingOptions },
);
/**
 * No fourth argument here: unlike the two lists above, this one passes neither hints nor sorting
 * options of its own.
 */
export const potravina = codeList("potravina", "potravina", {
  icon: "local_dining",
  actions: [detail, drugPortal("2")],
  mapResult,
});
