/** The chip table: how the chips of each tag are made. */
import { ChipAb } from "./chips/ab.ts";
import { ChipAnamnezy } from "./chips/anamnezy.ts";
import { ChipAppo } from "./chips/appo.ts";
import { ChipBlv } from "./chips/blv.ts";
import { ChipDocuments } from "./chips/documents.ts";
import { ChipFob } from "./chips/fob.ts";
import { ChipHr } from "./chips/hr.ts";
import { ChipHypertenzia } from "./chips/hypertenzia.ts";
import { ChipKo } from "./chips/ko.ts";
import { ChipLast } from "./chips/last.ts";
import { ChipLipidemia } from "./chips/lipidemia.ts";
import { ChipOc } from "./chips/oc.ts";
import { ChipP } from "./chips/p.ts";
import { ChipPn } from "./chips/pn.ts";
import { ChipPoctInt } from "./chips/poct-int.ts";
import { ChipPp } from "./chips/pp.ts";
import { ChipPrint } from "./chips/print.ts";
import { ChipScore } from "./chips/score.ts";
import { ChipSimple } from "./chips/simple.ts";
import { ChipTd } from "./chips/td.ts";
import { ChipVvTotals } from "./chips/vv-totals.ts";
import { ChipZfp } from "./chips/zfp.ts";
import { type StaticOptions, SummaryChip } from "./summary-chip.ts";
import type { ChipOptions } from "./types.ts";
import { csChipActions } from "./utils.ts";

/**
 * A row of the table: the class that makes the chips of a tag, and what sets this tag apart from
 * others with the same class.
 */
interface Definition {
  /**
   * Options are the only argument a class may need. ChipP therefore passes the second argument of
   * ChipAlert itself.
   */
  ctor: new (opts?: ChipOptions) => SummaryChip;
  /**
   * SummaryChip.buildChip copies label and icon only where they are defined, so a row that leaves
   * one out keeps what the chip has. A subclass may still replace the label afterwards, as ChipBlv
   * does.
   */
  opts?: ChipOptions;
  /**
   * Not a constructor argument: an instance starts with an empty object, and these have to be
   * assigned to it. linkVzor selects the templates for the chip's menu, and a name without
   * templates adds none; addActions come after them.
   */
  staticOpts?: StaticOptions;
}

/**
 * RecordChip looks for this same openInHistory in addActions and then leaves out its own link, so
 * kolono doesn't offer the history twice.
 */
const { openInHistory, hrPreview } = csChipActions;
/**
 * Month and year are enough for these rows: 5 March 2024 becomes 03/2024. ChipOc and ChipSimple
 * read it from their opts.
 */
const dateFormat = "MM/YYYY";

/**
 * Keys are chip tags, and other code relies on them: event-messages.ts compares with "event:b-lv",
 * and the practice's groups and excluded keys name tags, so a renamed one would slip out of its
 * group. "none" matches what getChipId gives an item with neither tag nor id. One class can serve
 * several tags, as ChipSimple does with different options.
 */
export const definitions: { readonly [tag: string]: Definition } = {
  none: { ctor: SummaryChip, opts: { label: "?" } },
  last: { ctor: ChipLast, opts: { label: "Posl." } },
  "print-zaznam-vysetrenia": { ctor: ChipPrint },
  "event:oc-*": { ctor: ChipOc, opts: { icon: "", label: "OČ-*", dateFormat } },
  "vv-totals": { ctor: ChipVvTotals, opts: { icon: "", label: "VV body" } },
  "event:FOB": { ctor: ChipFob, opts: { label: "FOB" }, staticOpts: { linkVzor: "sumar-fob" } },
  "event:TAT": { ctor: ChipHr, opts: { label: "TAT" }, staticOpts: { linkVzor: "sumar-tat" } },
  "event:PP": { ctor: ChipPp, opts: { label: "PP" }, staticOpts: { linkVzor: "sumar-pp" } },
  "event:P": { ctor: ChipP, opts: { label: "P" } },
  "event:OBJ": { ctor: ChipAppo, opts: { label: "OBJ" } },
  "event:b-lv": { ctor: ChipBlv, opts: { icon: "format_color_fill" } },
  pn: { ctor: ChipPn, opts: { label: "PN" }, staticOpts: { linkVzor: "sumar-pn" } },
  td: { ctor: ChipTd, opts: { label: "TD" } },
  "single-chips": { ctor: ChipSimple },
  kolono: {
    ctor: ChipSimple,
    opts: { icon: "", label: "KOLONO" },
    staticOpts: { addActions: [hrPreview, openInHistory] },
  },
  "oc-chr": {
    ctor: ChipSimple,
    opts: { icon: "", label: "OČ-CHR", dateFormat },
    staticOpts: { linkVzor: "sumar-chr", addActions: [openInHistory] },
  },
  ab: { ctor: ChipAb, opts: { label: "Abúzy" }, staticOpts: { addActions: [openInHistory] } },
  anam: { ctor: ChipAnamnezy, opts: { icon: "zoom_in" } },
  zfp: { ctor: ChipZfp, staticOpts: { linkVzor: "sumar-zfp" } },
  "t-drzanie-zbrane": {
    ctor: ChipSimple,
    opts: { icon: "", label: "ZBRAŇ", dateFormat },
    staticOpts: { linkVzor: "sumar-zbran" },
  },
  "t-sposobilost-vodica": {
    ctor: ChipSimple,
    opts: { icon: "", label: "VODIČ", dateFormat },
    staticOpts: { linkVzor: "sumar-vodic" },
  },
  ko: { ctor: ChipKo, opts: { icon: "contacts" }, staticOpts: { linkVzor: "sumar-kontakt" } },
  documents: { ctor: ChipDocuments, opts: { icon: "attach_file" } },
  score: { ctor: ChipScore, opts: { icon: "" }, staticOpts: { linkVzor: "sumar-kvskore" } },
  hypertenzia: { ctor: ChipHypertenzia, opts: { icon: "" }, staticOpts: { linkVzor: "sumar-hyper" } },
  lipidemia: { ctor: ChipLipidemia, opts: { icon: "" }, staticOpts: { linkVzor: "sumar-lipid" } },
  "poct-inr": { ctor: ChipPoctInt, opts: { icon: "" }, staticOpts: { linkVzor: "sumar-inr" } },
};
