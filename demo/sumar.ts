import type { ChipGroup } from "../lib/practice/summary-config.ts";
import { specializationCodes } from "../shared/cs.ts";

const { detsky, vseobecny } = specializationCodes;
const onlyFor =
  (...spec: string[]) =>
  (code: string) => ({ code, spec });
const notFor =
  (...spec: string[]) =>
  (code: string) => ({ code, spec, exclude: true });

const always = (code: string) => ({ code });
const adults = notFor(detsky);
/** What general practitioners claim. */
const general = onlyFor(vseobecny);

/** The groups in which the practice's doctors see the chips of the summary. */
export const summaryGroups: ChipGroup[] = [
  { code: "!", title: "Na vybavenie", chips: ["event:b-lv", "event:P", "pn", "event:OBJ"].map(always) },
  { code: "A", title: "Anamnéza a diagnózy", chips: [...["anam", "td"].map(always), adults("ab")] },
  { code: "M", title: "Merania a riziko", chips: [always("zfp"), adults("score")] },
  {
    code: "P",
    title: "Prevencia",
    chips: [
      ...["oc-chr", "event:oc-*"].map(always),
      // The check that is due is that of adults: children would seem overdue for ever.
      ...["event:PP", "event:TAT", "event:FOB", "kolono"].map(adults),
    ],
  },
  { code: "S", title: "Sledovanie", chips: ["hypertenzia", "lipidemia", "poct-inr"].map(general) },
  {
    code: "K",
    title: "Kontakty, posudky a dokumenty",
    chips: [...["ko", "documents"].map(always), ...["t-drzanie-zbrane", "t-sposobilost-vodica"].map(adults)],
  },
  {
    code: "N",
    title: "Návštevy",
    chips: ["last", "print-zaznam-vysetrenia", "vv-totals"].map(always),
  },
];
