import type { HrHelper, SectionHelper } from "../../../shared/hr-helper.ts";
import { RISK } from "../../../shared/hrval/hrval-h-score.ts";
import { codeOf, isClaimed, sectionsOf } from "../../../shared/hrval/sections.ts";
import { asText } from "../../../shared/scalar.ts";

/** A performance that is claimed, with its diagnosis and what was used up in it. */
export interface Block {
  vd: SectionHelper;
  vv: SectionHelper;
  /** Given drugs ("pl") and cardiovascular scores ("h-score"). */
  polozky: SectionHelper[];
}

/** The insurer that takes the cardiovascular score with a performance. */
const zpVszp = "25";

export const diagnosesOf = (reader: HrHelper): SectionHelper[] =>
  (reader.getSectionsByType("vd") || []).filter((vd) => codeOf(vd).trim());

/** The score is written before the performance that it is paid with, and others come between the two. */
function scoresOf(reader: HrHelper, vv: SectionHelper, end: number | null): SectionHelper[] {
  const paid = sectionsOf(reader, "vv").find((other) => codeOf(other) === RISK);
  if (!paid) return reader.getSectionsBetweenOrder("h-score", vv.order, end);
  return vv.order === paid.order ? sectionsOf(reader, "h-score") : [];
}

/** A single diagnosis holds for the whole record; of several, each for the performances behind it. */
export function blocksOf(reader: HrHelper, billTo: unknown): Block[] {
  const diagnoses = diagnosesOf(reader);
  const isWhole = diagnoses.length === 1;
  const takesScores = asText(billTo) === zpVszp;
  return diagnoses.flatMap((vd, index) => {
    const nextVd = diagnoses[index + 1]?.order ?? null;
    const performances = reader.getSectionsBetweenOrder("vv", isWhole ? null : vd.order, nextVd);
    return performances.filter(isClaimed).map((vv) => {
      const next = performances.filter(({ order }) => order > vv.order).map(({ order }) => order);
      const end = next.length > 0 ? Math.min(...next) : nextVd;
      const drugs = reader.getSectionsBetweenOrder("pl", vv.order, end);
      return { vd, vv, polozky: takesScores ? [...drugs, ...scoresOf(reader, vv, end)] : drugs };
    });
  });
}

/**
 * What is lost although the record has diagnoses: performances before the first of several, or when none has a code, and
 * drugs before any performance.
 */
export function unclaimedOf(reader: HrHelper, billTo: unknown): SectionHelper[] {
  if (sectionsOf(reader, "vd").length === 0) return [];
  const blocks = blocksOf(reader, billTo);
  const claimed = new Set(blocks.flatMap(({ vv, polozky }) => [vv, ...polozky].map(({ order }) => order)));
  const performances = sectionsOf(reader, "vv").filter(isClaimed);
  const drugs = sectionsOf(reader, "pl").filter(codeOf);
  return [...performances, ...drugs].filter(({ order }) => !claimed.has(order));
}
