/** Turns the search line into one query for each of its scopes. */
import { type ParsedSearchQuery, parseSearchQuery, type SearchHint } from "../../../shared/clever-data.ts";
import {
  detectPatientCode,
  normalizePhoneNumber,
  reRcSureSequence,
  rxPossibleRC,
  verifyRC,
} from "../../../shared/clever-utils.ts";
import {
  defaultTags,
  getSearchContextForCalendar,
  tagsRegister,
  validSourceTags,
} from "../commands/search/index.ts";
import type { SearchEngineQuery, SearchHints, SearchResult } from "../reducers/search.ts";

/** The sources that this window searches by itself. */
export type LocalSearch = (query: SearchEngineQuery) => SearchResult | Promise<SearchResult>;
export type LocalSource = "zz" | "tlac" | "vzor" | "maska";
export type LocalSources = { readonly [source in LocalSource]: LocalSearch };

type Parsed = Readonly<Omit<ParsedSearchQuery, "tags">>;
/**
 * An engine returns undefined when its scope has too little to search by, and `buildEngineQueries`
 * then leaves that scope out.
 */
type Engine = (tag: string, parsed: Parsed, sources: LocalSources) => SearchEngineQuery | undefined;

const sourceOf = (tag: string): string => tagsRegister[tag]?.sourceId ?? tag;
const isSet = (hints: SearchHints): boolean => Object.keys(hints).length > 0;

/** `@diagnoza J45 kod="J45*"` */
function toQueryText({ tags, words, hints }: SearchEngineQuery): string {
  const typed = Object.entries(hints).map(([name, { op, val }]) => `${op ?? ""}${name}="${val ?? ""}"`);
  return [...tags.map((tag) => `@${sourceOf(tag)}`), ...words, ...typed].join(" ");
}

// Code lists

/** Which typed word may be a code. */
const codeTests = {
  digitSlashHyphen: (word: string) => /[\d/-]/.test(word),
  // A single sign may be a lower-case letter, a digit, a slash or a hyphen; a capital letter alone
  // is refused. Longer words need a digit or a slash.
  shortCode: (word: string) => (word.length === 1 ? /[a-z\d/-]/.test(word) : /[\d/]/.test(word)),
  digitSlashPoint: (word: string) => /[\d/.]/.test(word),
  // A number typed with its own star, such as "500*", stays an ordinary word.
  numberNoStar: (word: string) => /[\d/]/.test(word) && !word.endsWith("*"),
  diagnosis: (word: string) => (word.length === 1 ? /[a-z\d/-]/.test(word) : /[\d/.]/.test(word)),
  any: () => true,
};

interface CodeListRules {
  /** The hint that a code becomes. */
  hint?: string;
  isCode: (word: string) => boolean;
  /** Which words are sent; otherwise all but the short ones. */
  wordsOf?: (typed: readonly string[]) => string[];
  /**
   * Measured on the first word that `isCode` accepts. If that one is too short, no hint is made
   * and later words are not tried.
   */
  minCodeLength: number;
  /** A shorter code is taken for the beginning of one. */
  fullCodeLength?: number;
  /** The order unless the line names another one. */
  sortBy?: string;
  /** The scope alone lists everything. */
  listsAll?: boolean;
}
const minWordLength = 3;
const longWords = (typed: readonly string[]): string[] =>
  typed.filter((word) => word.length >= minWordLength);

/** "5mg", which the list of drugs writes in two words. Four digits and a letter are a code. */
const strength = /^(\d+(?:[.,]\d+)?)((?:mg|ml|mcg|[uµμ]g|iu|mmol|%|(?<!\d{4})[gj])(?:\/.+)?)$/i;

/** A drug is also known by a number of one or two signs beside its name. */
function drugWords(typed: readonly string[]): string[] {
  // Any long word counts as a name, even a number: "5 400" keeps both words, while "5" alone
  // leaves nothing.
  const hasName = longWords(typed).length > 0;
  return typed.flatMap((word) => {
    // "20MG/ml" splits into "20" and "MG/ml". For a word that is no strength `exec` gives null,
    // and the empty array leaves both parts undefined.
    const [, number, unit] = strength.exec(word) ?? [];
    if (number && unit) return [number, unit];
    return word.length >= minWordLength || (hasName && /^\d+$/.test(word)) ? word : [];
  });
}

const { digitSlashHyphen, shortCode, digitSlashPoint, numberNoStar, diagnosis, any } = codeTests;
/**
 * Without `fullCodeLength` no star is added, so even a one-digit code is looked for exactly as
 * typed.
 */
const shortList: CodeListRules = { isCode: numberNoStar, minCodeLength: 1, listsAll: true };
/**
 * Two signs are sent as a beginning, "70" as "70*", and three as the whole code, "703".
 */
const otherList: CodeListRules = { isCode: digitSlashHyphen, minCodeLength: 2, fullCodeLength: 3 };

const codeLists: { readonly [engine: string]: CodeListRules } = {
  lekar: { isCode: shortCode, minCodeLength: 2, fullCodeLength: 3 },
  pzs: { isCode: shortCode, minCodeLength: 2, fullCodeLength: 12 },
  vykon: { isCode: digitSlashPoint, minCodeLength: 1, fullCodeLength: 6 },
  liek: {
    // Without the second test "warfarin 5mg" would also ask for `kod="5mg*"`, as "5mg" has a digit
    // and enough signs.
    isCode: (word) => numberNoStar(word) && !strength.test(word),
    wordsOf: drugWords,
    minCodeLength: 2,
    fullCodeLength: 6,
    sortBy: "doplatok",
  },
  ockovanie: { isCode: any, minCodeLength: 1, listsAll: true },
  cinnost: shortList,
  odbornost: shortList,
  zameranie: shortList,
  atc: { isCode: numberNoStar, minCodeLength: 2, fullCodeLength: 7 },
  potravina: { isCode: numberNoStar, minCodeLength: 2, fullCodeLength: 5 },
  pomocka: { isCode: digitSlashHyphen, minCodeLength: 2, fullCodeLength: 6, sortBy: "doplatok" },
  diagnoza: { isCode: diagnosis, minCodeLength: 1, fullCodeLength: 7 },
  mesto: { hint: "psc", isCode: digitSlashHyphen, minCodeLength: 2, fullCodeLength: 5 },
  labvys: { isCode: digitSlashHyphen, minCodeLength: 6, fullCodeLength: 11 },
};

/**
 * Words and code are picked from the same typed words independently of each other. "J45" is
 * therefore sent both as a word and as `kod="J45*"`, while "J4" is too short for a word and is
 * sent only as the hint.
 */
const codeListEngine =
  (rules: CodeListRules): Engine =>
  (tag, { text, words: typed, hints: typedHints, special: typedSpecial }) => {
    const { hint = "kod", isCode, minCodeLength, fullCodeLength = 0, sortBy, listsAll } = rules;
    const words = (rules.wordsOf ?? longWords)(typed);
    let hints = typedHints;
    const code = isSet(hints) ? undefined : typed.find(isCode);
    if (code && code.length >= minCodeLength) {
      // For drugs, with a full length of 6, "400" becomes "400*" and "123456" stays whole. A new
      // object is made because the typed hints are shared with the other scopes of the line.
      hints = { [hint]: { val: code.length < fullCodeLength ? `${code}*` : code, op: null } };
    }
    const isEmpty = words.length === 0 && !isSet(hints);
    // A typed "*" is too short to pass `longWords`, so it is put back here. The push needs
    // `wordsOf` to return a new array; if it returned `typed` itself, the star would appear in the
    // other scopes' words too.
    if (listsAll && (isEmpty || typed.includes("*"))) words.push("*");
    else if (isEmpty) return undefined;
    const isSorted = "hore" in typedSpecial || "dole" in typedSpecial;
    const special = sortBy && !isSorted ? { ...typedSpecial, hore: { val: sortBy, op: null } } : typedSpecial;
    return { tags: [tag], text, words, hints, special, fn: toQueryText };
  };

// Patients and appointments

function patientHints(words: readonly string[]): { hints: SearchHints; used: Set<string> } {
  const hints: { [name: string]: SearchHint } = {};
  const used = new Set<string>();
  const code = words.find((word) => word.length > 2 && detectPatientCode(word.toUpperCase()));
  if (code) {
    // The star is added at every length, even to ten digits. The same word may also give `rc`
    // below: "7602" yields `kod="7602*"` and `rc="7602*"`.
    hints["kod"] = { val: `${code}*`, op: null };
    used.add(code);
  }
  // A number that passes the full check wins over an earlier word that merely looks like the
  // beginning of one.
  const wholeRc = words.find((word) => verifyRC(word).isValid);
  const rc = wholeRc ?? words.find((word) => word.length > 2 && rxPossibleRC.test(word));
  if (rc) {
    const value = rc.replace("/", "");
    // The slash is gone before the length is taken: "760216/1237" has ten digits and gets no star,
    // "760299" has six and becomes "760299*".
    hints["rc"] = { val: value.length < 10 ? `${value}*` : value, op: null };
    // A word that is only possibly such a number stays among the words, unless it was already used
    // as the code.
    if (wholeRc || reRcSureSequence.test(rc)) used.add(rc);
  }
  return { hints, used };
}

const pacient: Engine = (tag, { text, words: typed, hints: typedHints, special }) => {
  // Hints typed by the user replace the guessing altogether, and then no word counts as used.
  const found = isSet(typedHints) ? { hints: typedHints, used: new Set() } : patientHints(typed);
  const { tel, ...others } = found.hints;
  // "0905*" gives "+421905", and the star is put back afterwards. When nothing usable comes out,
  // as for "x", the `tel` hint is dropped, and the scope with it if nothing else was typed.
  const telephone = normalizePhoneNumber(tel?.val);
  // The beginning of a number stays one.
  const star = tel?.val?.endsWith("*") ? "*" : "";
  const hints = tel && telephone ? { ...others, tel: { ...tel, val: telephone + star } } : others;
  const words = typed.filter((word) => word && !found.used.has(word));
  return words.length || isSet(hints)
    ? { tags: [tag], text, words, hints, special, fn: toQueryText }
    : undefined;
};

/**
 * Nothing is refused here, so a query is made even without words or hints. Its `getContext` is
 * called by the search saga, which sends the result along with the request.
 */
const kalendar: Engine = (tag, parsed) => ({
  ...parsed,
  tags: [tag],
  fn: toQueryText,
  getContext: getSearchContextForCalendar,
});

// What this window knows by itself, and the knowledge base

const zz: Engine = (tag, parsed, sources) => {
  const words = parsed.words.filter((word) => word.length >= minWordLength);
  return words.length || isSet(parsed.hints) ? { ...parsed, tags: [tag], words, fn: sources.zz } : undefined;
};

const local =
  (source: LocalSource): Engine =>
  (tag, parsed, sources) => ({ ...parsed, tags: [tag], fn: sources[source] });

const special: Engine = (_tag, { words, special }) => {
  // The first word is "@?" itself.
  const text = words.slice(1).join(" ");
  if (!text) return undefined;
  // With no tags it adds nothing to the source ids of the search, and "special" sends its text
  // apart from the ordinary server queries.
  return { tags: [], text, words: [], hints: {}, special, fn: () => text, getFetchMethod: () => "special" };
};

/**
 * The keys are the engine names that `tagsRegister` gives, not the tags as typed.
 */
const engines: { readonly [engine: string]: Engine } = {
  ...Object.fromEntries(Object.entries(codeLists).map(([name, rules]) => [name, codeListEngine(rules)])),
  _hx: codeListEngine(otherList),
  pacient,
  kalendar,
  zz,
  tlac: local("tlac"),
  vzor: local("vzor"),
  maska: local("maska"),
  special,
};

/** One query for each scope that the line gives enough for; a scope named twice is searched once. */
export function buildEngineQueries(line: string, sources: LocalSources): SearchEngineQuery[] {
  const parsed = parseSearchQuery(line, [...defaultTags], validSourceTags);
  if (!parsed) return [];
  const { tags, ...rest } = parsed;
  const isAnyWordEnough = parsed.special["spoj"]?.val === "alebo";
  // With "spoj=alebo" each word makes its own query with the same hints: "ibalgin paralen" gives
  // two. A line without words then has no alternatives and gives no query at all.
  const alternatives = isAnyWordEnough ? parsed.words.map((word) => ({ ...rest, words: [word] })) : [rest];
  return [...new Set(tags.map((tag) => tag.toLowerCase()))].flatMap((tag) => {
    const engine = engines[tagsRegister[tag]?.engine ?? "_hx"] ?? (engines["_hx"] as Engine);
    return alternatives.flatMap((alternative) => engine(tag, alternative, sources) ?? []);
  });
}
