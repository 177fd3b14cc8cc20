/** What the values of the summary are as items, key by key, and the chips that are made of them. */
import { JSONToDekurz } from "../../../../lib/qzeditors/data/index.ts";
import { getOlvaSections } from "../../../../lib/qzeditors/olva-setup/index.ts";
import { cleanHtml } from "../../../../shared/clean-html.ts";
import type { PatientSummaryData, Reminder } from "../../../../shared/summary/types.ts";
import type { DateValue } from "../../../../shared/time-helper.ts";
import type { DekurzJSON } from "../../../../shared/types/record.ts";
import type { Chip, SummaryItem } from "./types.ts";
import { dateText, plain } from "./utils.ts";

type GroupItems = (items: readonly SummaryItem[], tag?: string, extra?: Partial<Chip>) => Chip[];
type Value<Key extends keyof PatientSummaryData> = NonNullable<PatientSummaryData[Key]>;
/** A value that is missing never gets here. */
// biome-ignore lint/suspicious/noExplicitAny: each takes the value of its own key
export type ChipTransform = (value: any, key: string) => Chip[];

const render = (content: DekurzJSON): string => cleanHtml(JSONToDekurz(content, getOlvaSections(), "view"));

/** Made without a class: nothing is behind it but a moment. */
const momentChip = (tag: string, label: string, title: string, time: DateValue): Chip[] => {
  const value = dateText(time, "DD.MM.YY HH:mm");
  return value ? [{ tag, label, title, value, items: [], actions: [] }] : [];
};

/** "80,5" is a number for templates; an empty value is none. */
const toNumber = (value: unknown): number | null => {
  const text = plain(value).replace(",", ".");
  return text && !Number.isNaN(Number(text)) ? Number(text) : null;
};

export function buildTransformations(group: GroupItems): { readonly [summaryKey: string]: ChipTransform } {
  /** Entry by entry: what an entry has beside its notes goes into its chips. */
  const notes =
    (tag = "single-chips"): ChipTransform =>
    (entries: (Reminder & { id?: string; title?: string })[]) =>
      entries.flatMap(({ poznamky, ...entry }) => {
        const { id, title } = entry;
        return group(
          poznamky.map((note) => ({ id, title, ...note })),
          tag,
          entry,
        );
      });

  /** Items that carry a part of a record show it. */
  const previews =
    (tag = "single-chips"): ChipTransform =>
    (items: (SummaryItem & { hrPreview?: DekurzJSON })[]) =>
      group(
        items.map(({ hrPreview, ...item }) => (hrPreview ? { ...item, html: render(hrPreview) } : item)),
        tag,
      );

  const certificates: ChipTransform = (list: Value<"t-drzanie-zbrane">, key) =>
    group(
      list.map(({ hrId, time, value, appendSection }) => ({
        id: time,
        d: time,
        value,
        hrId,
        data: { hrId, appendSection },
      })),
      key,
    );

  /** The value as it is, for kinds that have one chip. */
  const single: ChipTransform = (value: object, key) => group([{ data: value }], key);

  return {
    last: (time: string) => momentChip("last", "Posl.:", "Dátum posledného vyšetrenia", time),
    "print-zaznam-vysetrenia": ({ lastFromTime }: { lastFromTime?: string }, key) =>
      momentChip(key, "Záznam vyšetrenia:", "Dátum poslednej tlače vyšetrenia", lastFromTime ?? ""),
    events: (events: SummaryItem[]) => group(events),
    pn: (list: SummaryItem[], key) => group(list, key),
    td: (list: Value<"td">, key) =>
      group(
        list.flatMap(({ id, title, poznamky }) =>
          poznamky.map((note) => ({ ...note, id: String(id), title })),
        ),
        key,
      ),
    "single-chips": notes(),
    kolono: previews("kolono"),
    "oc-chr": previews("oc-chr"),
    ab: previews("ab"),
    anam: (sections: Value<"anam">, key) => {
      const codes = Object.keys(sections);
      if (codes.length === 0) return [];
      const label = codes.map((code) => code.toUpperCase()).join(", ");
      const allergies = sections["aa"]?.[0]?.value["text"]?.value;
      const html = render(sections as DekurzJSON);
      // Each may stand on a line of its own: in the chip "látky" and "arašidy" must not run into one.
      const value = plain(allergies).replace(/,?\s*\n\s*/g, ", ");
      return group([{ label, labelDlg: "Anamnézy", html, value }], key);
    },
    zfp: (list: Value<"zfp">, key) =>
      group(
        list.map(({ hrId, time, data }) => ({
          id: time,
          time,
          data,
          templateVars: Object.fromEntries(
            Object.entries(data).map(([field, value]) => [field, toNumber(value)]),
          ),
          hrId,
        })),
        key,
      ),
    "t-drzanie-zbrane": certificates,
    "t-sposobilost-vodica": certificates,
    ko: (list: Value<"ko">, key) => group(list, key),
    documents: single,
    "vv-totals": single,
    score: single,
    hypertenzia: notes("hypertenzia"),
    lipidemia: notes("lipidemia"),
    "poct-inr": notes("poct-inr"),
  };
}
