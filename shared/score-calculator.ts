import { formatDay } from "./date-math.ts";
import { htmlToText } from "./html-text.ts";
import { validResults } from "./lab-results.ts";
import { getHistorySections } from "./patient-context.ts";
import { asText, isOn } from "./scalar.ts";
import { type ChartNode, type MatchStrategy, type Score, scoreSr } from "./score-sr.ts";
import { hasText } from "./summary/records.ts";
import type { Hr, SectionEntry, StoredField } from "./types/record.ts";

export interface ScoreEntry {
  date: string | undefined;
  section: SectionEntry;
}

export interface ScoreResult {
  /** Per cent, or why the chart gave none. */
  score: number | string;
  color: number;
  date: string | null | undefined;
}

/** What laboratories call total cholesterol. With the same words they name its parts: "S-CHOL-HDL". */
const CHOLESTEROL = ["S-CHOL", "S-Cholesterol", "Cholesterol v sére", "Cholest-celk"];
const PARTS = /[HL]DL/i;

const isCholesterol = (section: SectionEntry): boolean => {
  const name = asText(section.value?.["id"]?.value);
  return CHOLESTEROL.some((known) => name.includes(known)) && !PARTS.test(name);
};

/** What the score is worked out from, newest first. */
export function collectInput(
  hrs: { [hrId: string]: Hr } | readonly Hr[] | null | undefined,
  _variables?: unknown,
): ScoreEntry[] {
  const history = getHistorySections(hrs, null, ["h-score", "ab", "zfp", "lv"]);
  // An empty section takes no smoking back that an earlier one tells of.
  const knowsHabits = history.some(({ s }) => s.props?.type === "ab" && hasText(s));
  const cholesterols = history.filter(({ s }) => s.props?.type === "lv" && isCholesterol(s));
  const reported = validResults([...new Set(cholesterols.map(({ hr }) => hr))]).filter(({ section }) =>
    isCholesterol(section.data),
  );
  // Under another surname it may be somebody else's, or the patient's own under her former one.
  const ownDays = new Set(reported.flatMap(({ stranger, date }) => (stranger ? [] : [formatDay(date)])));
  const counting = reported.filter(({ stranger, date }) => !stranger || !ownDays.has(formatDay(date)));
  const valid = new Set(counting.map(({ section }) => section.data));
  return history
    .filter(({ s }) => s.props?.type !== "lv" || valid.has(s))
    .filter(({ s }) => s.props?.type !== "ab" || !knowsHabits || hasText(s))
    .map(({ s, hr }) => ({ date: hr.time, section: s }));
}

/** Nothing for an empty field, also for 0, which no living patient has. Another text gives no number. */
function measured(field: StoredField | undefined): number | undefined {
  const number = Number(htmlToText(field?.value).trim().replace(",", "."));
  return number === 0 ? undefined : number;
}

type Variables = { [name: string]: string | number | boolean | undefined };

const readers: { [sectionType: string]: (section: SectionEntry) => Variables } = {
  zfp: ({ value }) => ({ syst: measured(value?.["sys"]) }),
  lv: ({ value }) => ({ cholest: measured(value?.["value"]) }),
  // Whoever was asked about habits and named no smoking does not smoke.
  ab: ({ value }) => ({ smoker: isOn(value?.["fajciar"]?.props?.["propValue"]) }),
};

function findKey(keys: string[], value: Variables[string], strategy: MatchStrategy | undefined) {
  if (!strategy) return String(value);
  const number = Number(value);
  if (value === "" || Number.isNaN(number)) return undefined;
  const rising = keys.toSorted((a, b) => Number(a) - Number(b));
  const found = strategy.includes("<=")
    ? rising.find((key) => number <= Number(key))
    : rising.findLast((key) => number >= Number(key));
  if (found !== undefined) return found;
  return { "<=*": rising.at(-1), "*>=": rising[0], "<=": undefined, ">=": undefined }[strategy];
}

export interface ChartState {
  data: Variables;
  /** The keys taken so far. */
  path: string[];
  done: boolean;
  result?: Score;
  error?: string;
  /** The variable for want of which the evaluation stopped. */
  missing?: string;
}

/** Walks a chart from its root to the cell that the data names. */
export class Chart {
  readonly #root: ChartNode;

  constructor(root: ChartNode) {
    this.#root = root;
  }

  eval(data: Variables): ChartState {
    const path: string[] = [];
    let node = this.#root;
    while (node.next) {
      const variable = node.priority?.[0] ?? "";
      const value = data[variable];
      if (value === undefined || value === null) return { data, path, done: false, missing: variable };
      const children = node.next[variable] ?? {};
      const key = findKey(Object.keys(children), value, this.#root.matchStategy?.[variable]);
      if (key === undefined) {
        return { data, path, done: true, error: `2:search for value failed (${variable})` };
      }
      const child = Object.hasOwn(children, key) ? children[key] : undefined;
      if (!child) return { data, path, done: true, error: `3:match of value failed (${variable}=${key})` };
      path.push(key);
      node = child;
    }
    return { data, path, done: true, result: node.value };
  }
}

const chart = new Chart(scoreSr);

/** The ten-year risk from the newest value of each measure; false when one is missing. */
export function calcSCORE(
  age: number,
  gender: string | null | undefined,
  entries: readonly ScoreEntry[],
): ScoreResult | false {
  const found: Variables = {};
  for (const { date, section } of entries) {
    for (const [name, value] of Object.entries(readers[section.props?.type]?.(section) ?? {})) {
      found[name] ??= value;
    }
    const { cholest, syst, smoker } = found;
    if (cholest === undefined || syst === undefined || smoker === undefined) continue;
    const known = Number.isNaN(age) ? undefined : age;
    const { done, error, result } = chart.eval({ age: known, sex: gender?.[0], smoker, syst, cholest });
    if (done && error) return { score: error, color: 0, date: null };
    return result ? { score: result.SCORE, color: result.color, date } : false;
  }
  return false;
}
