/** Laboratory values stand behind the block ("b-lv") that they were reported in. */
import { HrHelper, SectionHelper } from "../../../shared/hr-helper.ts";
import type { DekurzJSON, Hr, SectionEntry } from "../../../shared/types/record.ts";

export const LAB_BLOCK = "b-lv";
export const LAB_VALUE = "lv";
/** Results of one blood sample arrive over some days. */
const relatedWithin = 3 * 24 * 60 * 60 * 1000;

/** A laboratory value that knows its block. */
export type BlockValue = SectionEntry & { _parentBlv?: SectionEntry };

const referenceOf = (block: SectionEntry): unknown => block.value?.["ref"]?.value || undefined;

interface Block {
  block: SectionEntry;
  content: DekurzJSON;
}

function findRelated(records: { [key: string]: Hr }, block: SectionEntry, storeKey: string): Block[] {
  const own = records[storeKey];
  if (!own) return [];
  const time = Date.parse(own.time ?? "");
  const reference = referenceOf(block);
  return Object.entries(records).flatMap(([key, { time: otherTime, data: content = {} }]) => {
    const isNear = Math.abs(Date.parse(otherTime ?? "") - time) < relatedWithin;
    return (content[LAB_BLOCK] ?? [])
      .filter((other) => key !== storeKey || String(other.id) !== String(block.id))
      .filter((other) => isNear || (reference !== undefined && referenceOf(other) === reference))
      .map((other) => ({ block: other, content }));
  });
}

function valuesOf({ block, content }: Block): BlockValue[] {
  const ordered = new HrHelper({ data: content }).getSectionsByOrder();
  const first = ordered.findIndex(({ data }) => data.props.type === LAB_BLOCK && data.id === block.id) + 1;
  if (first === 0) return [];
  const next = ordered.findIndex(({ sectionType }, at) => at >= first && sectionType !== LAB_VALUE);
  return ordered
    .slice(first, next < 0 ? undefined : next)
    .map(({ data }) => ({ ...data, _parentBlv: block }));
}

export interface BlockSearch {
  /** The patient's records by store key: also his other blocks that carry the same reference or are of these days. */
  related?: { [storeKey: string]: Hr } | false;
  includeBlocks?: boolean;
}

/** The laboratory values that follow a block directly. */
export function findLvsForBlv(
  block: SectionEntry,
  content: DekurzJSON,
  storeKey: string,
  { related = false, includeBlocks = false }: BlockSearch = {},
): BlockValue[] {
  const blocks = [{ block, content }, ...(related ? findRelated(related, block, storeKey) : [])];
  return blocks.flatMap((one) => [...(includeBlocks ? [one.block] : []), ...valuesOf(one)]);
}

/** The block that a laboratory value belongs to. */
export function findParentBlv(section: SectionEntry, content: DekurzJSON): SectionEntry | false {
  const found = new HrHelper({ data: content }).findBefore(
    LAB_BLOCK,
    new SectionHelper(section.props.type, section),
  );
  return found ? found.data : false;
}
