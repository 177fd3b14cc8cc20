/** Which of the patient's past sections a template brings into the record, and in what order. */
import { HrHelper, SectionHelper } from "../../../shared/hr-helper.ts";
import { withValidResults } from "../../../shared/lab-results.ts";
import { asText } from "../../../shared/scalar.ts";
import type { Hr, SectionEntry } from "../../../shared/types/record.ts";
import { findLvsForBlv, findParentBlv, LAB_BLOCK, LAB_VALUE } from "../data/lab-blocks.ts";
import type { HistoryEntry, Sessions } from "./context.ts";

const PRESCRIPTIONS = ["r", "r-ml", "r-p", "pp"];

/** What the section is about: two of the same kind and identity are the same drug, diagnosis, procedure. */
const identityOf = (section: SectionEntry): string =>
  asText(section.value?.["id"]?.props?.["id"]) ||
  (/^\[(.*?)\]/.exec(asText(section.value?.["id"]?.value).trim())?.[1] ?? "");

/** A prescription stands behind the diagnosis for which it was written. */
function addPrescription(selected: SectionEntry[], record: Hr, section: SectionEntry): void {
  const before = new HrHelper(record).findBefore("vd", new SectionHelper(section.props.type, section));
  const diagnosis = before ? before.data : undefined;
  if (!diagnosis || selected.includes(diagnosis)) {
    selected.push(section);
    return;
  }
  const identity = identityOf(diagnosis);
  const same = selected.findIndex(
    (other) => identity && other.props.type === "vd" && identityOf(other) === identity,
  );
  if (same < 0) selected.push(diagnosis, section);
  else selected.splice(same + 1, 0, section);
}

const isLaboratory = (section: SectionEntry): boolean => [LAB_BLOCK, LAB_VALUE].includes(section.props.type);

/** Each drug, diagnosis or procedure once, as it was written last. `entries` begin with the newest record. */
export function selectHistory(entries: readonly HistoryEntry[], sessions: Sessions): SectionEntry[] {
  const selected: SectionEntry[] = [];
  const met = new Set<string>();
  const isOnlyBlock = entries.filter(({ s }) => s.props.type === LAB_BLOCK).length === 1;
  // The correction may be none of the entries: a template that asks for what is too high leaves it out.
  const valid = entries.some(({ s }) => isLaboratory(s)) ? withValidResults(sessions) : sessions;
  for (const { d, s } of entries) {
    const { type } = s.props;
    const content = valid[asText(d.id)]?.data ?? {};
    if (isLaboratory(s) && !content[type]?.includes(s)) continue;
    const identity = identityOf(s);
    const key = `${type}/${identity}`;
    if (identity && met.has(key)) continue;
    met.add(key);
    if (PRESCRIPTIONS.includes(type)) {
      addPrescription(selected, d, s);
    } else if (type === LAB_BLOCK) {
      const related = isOnlyBlock && valid;
      selected.push(...findLvsForBlv(s, content, asText(d.id), { related, includeBlocks: true }));
    } else if (type === LAB_VALUE) {
      selected.push({ ...s, _parentBlv: findParentBlv(s, content) } as SectionEntry);
    } else {
      selected.push(s);
    }
  }
  return selected;
}
