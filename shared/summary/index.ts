import { ab } from "./ab.ts";
import { anam } from "./anam.ts";
import { documents } from "./documents.ts";
import { hypertenzia } from "./hypertenzia.ts";
import { ko } from "./ko.ts";
import { kolono } from "./kolono.ts";
import { lipidemia } from "./lipidemia.ts";
import { ocChr } from "./oc-chr.ts";
import { pn } from "./pn.ts";
import { poctInr } from "./poct-inr.ts";
import { score } from "./score.ts";
import { tDrzanieZbrane } from "./t-drzanie-zbrane.ts";
import { tSposobilostVodica } from "./t-sposobilost-vodica.ts";
import { td } from "./td.ts";
import type { SummaryTransform } from "./types.ts";
import { vvTotals } from "./vv-totals.ts";
import { zfp } from "./zfp.ts";

/** In the order in which they run: the last ones read the finished `td`. */
export const summaryTransforms: { readonly [key: string]: SummaryTransform } = {
  kolono,
  "oc-chr": ocChr,
  pn,
  td,
  anam,
  ab,
  zfp,
  "t-drzanie-zbrane": tDrzanieZbrane,
  "t-sposobilost-vodica": tSposobilostVodica,
  ko,
  documents,
  "vv-totals": vvTotals,
  "poct-inr": poctInr,
  hypertenzia,
  lipidemia,
  score,
};

export type * from "./types.ts";
