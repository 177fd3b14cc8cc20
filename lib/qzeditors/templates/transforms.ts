/** What the expressions of templates can do beyond those of price lists: pick and shape the patient's past sections. */
import { dekurzToText, type LabConfig } from "../../../shared/dekurz-to-text.ts";
import { type ExpressionLanguage, nested, outermost } from "../../../shared/expression.ts";
import { HrHelper, SectionHelper } from "../../../shared/hr-helper.ts";
import { contextSection, sharedRuleTransforms } from "../../../shared/patient-context.ts";
import { asText } from "../../../shared/scalar.ts";
import type { DekurzJSON, Hr, SectionEntry } from "../../../shared/types/record.ts";
import type { HistoryEntry, Sessions, TemplateContext } from "./context.ts";
import { selectHistory } from "./history.ts";
import { readPath } from "./read-path.ts";

const day = 24 * 60 * 60 * 1000;

interface PastRecord extends Hr {
  /** Whether no other past record is newer. */
  isLast: boolean;
  /** Days since then, with their fraction. */
  period: number;
}

/** Sorted once for all expressions that ask for the same records. */
const known = new WeakMap<Sessions, PastRecord[]>();

/** Newest first, without the record that is being written. Copies: what is written into the store's is saved. */
function pastRecords(sessions: Sessions, sessionId: string | null): PastRecord[] {
  let past = known.get(sessions);
  if (!past) {
    const now = Date.now();
    past = Object.values(sessions)
      .filter(({ id }) => id !== sessionId)
      .map((record) => ({ record, time: Date.parse(record.time ?? "") }))
      .sort((a, b) => (b.time || 0) - (a.time || 0))
      .map(({ record, time }, at) => ({ ...record, isLast: at === 0, period: (now - time) / day }));
    known.set(sessions, past);
  }
  return past;
}

function historyEntry(records: unknown, d: PastRecord, s: SectionEntry): HistoryEntry {
  let sekcia: HistoryEntry["sekcia"] | undefined;
  return {
    d,
    s,
    // Few expressions ask for them, and some search all other records.
    get sekcia() {
      sekcia ??= contextSection(records as Hr[], d, s);
      return sekcia;
    },
  };
}

function compare(a: unknown, b: unknown): number {
  if (typeof a === "string" && typeof b === "string") return a < b ? -1 : Number(a > b);
  return Number(a) - Number(b) || 0;
}

const withoutLoneBreak = (html: string): string => (/^\s*<br\s*\/?>\s*$/i.test(html) ? "" : html);

type Shaping = (this: TemplateContext, value: never, ...args: never[]) => unknown;

const shapings = (labConfig: () => LabConfig | false): { [name: string]: Shaping } => ({
  sort(list: unknown[], field?: string, order: "asc" | "desc" = "desc") {
    if (!field) return list;
    const direction = order === "asc" ? 1 : -1;
    const keyed = list.map((item) => ({ item, key: readPath(item, field) }));
    const isMissing = ({ key }: { key: unknown }) => key === undefined || key === null;
    return [
      ...keyed.filter((one) => !isMissing(one)).sort((a, b) => direction * compare(a.key, b.key)),
      ...keyed.filter(isMissing),
    ].map(({ item }) => item);
  },
  length: (list: unknown[]) => list.length,
  text(entries: HistoryEntry[], options?: unknown) {
    const content: DekurzJSON = {};
    for (const section of selectHistory(entries, this.sessions)) {
      const { type } = section.props;
      content[type] = [...(content[type] ?? []), section];
    }
    return dekurzToText(content, options, labConfig());
  },
  value: (section: SectionEntry, field: string) => withoutLoneBreak(asText(section.value?.[field]?.value)),
  startsWith: (text: string, prefix: string) => text.startsWith(prefix),
});

/** Also within `where`, a transform knows the patient. */
const patientOf = (context: object): TemplateContext => outermost(context) as TemplateContext;

/** `labConfig` gives the practice's laboratory definition. */
export function addTemplateTransforms(
  language: ExpressionLanguage,
  labConfig: () => LabConfig | false,
): void {
  const shape = shapings(labConfig);
  sharedRuleTransforms(language);
  // Comparisons have this precedence.
  language.addBinaryOp("_=", 20, (a: string, b: string) => a.toLowerCase() === b.toLowerCase());
  language.addTransforms({
    getSections(this: TemplateContext, sessions: Sessions, ...codes: string[]): HistoryEntry[] {
      const { p, sessionId } = patientOf(this);
      return pastRecords(sessions, sessionId).flatMap((record) =>
        codes.flatMap((code) => (record.data?.[code] ?? []).map((s) => historyEntry(p?.hrs, record, s))),
      );
    },

    async where(this: TemplateContext, entries: HistoryEntry[], condition: string): Promise<HistoryEntry[]> {
      const passed: HistoryEntry[] = [];
      let failure: unknown;
      for (const [i, entry] of entries.entries()) {
        const { d, s } = entry;
        const variables = {
          d,
          s,
          i,
          get sekcia() {
            return entry.sekcia;
          },
        };
        try {
          if (await language.evaluate(condition, nested(this, variables))) passed.push(entry);
        } catch (error) {
          failure ??= error;
        }
      }
      // One line for all of them: a patient has thousands of sections.
      if (failure) console.error(`expression failed for some sections: ${condition}`, failure);
      return passed;
    },

    trans(this: TemplateContext, value: unknown, name: string, ...args: unknown[]): unknown {
      const shaping = Object.hasOwn(shape, name) ? shape[name] : undefined;
      return shaping ? shaping.call(patientOf(this), value as never, ...(args as never[])) : value;
    },

    /** In `where`, the diagnosis of a prescription is `d|pred(s, 'vd')`. */
    pred(record: Hr, section: SectionEntry, code: string): SectionEntry | undefined {
      const found = new HrHelper(record).findBefore(code, new SectionHelper(section.props.type, section));
      return found ? found.data : undefined;
    },
  });
}
