import type { ParsedSearchQuery } from "../../shared/clever-data.ts";
import type { Condition, TermQuery, Way } from "./term-index.ts";
import { codeHints, foldCode, foldHint, foldWord } from "./text.ts";

/** Two names of one hint. */
const aliases: { [hint: string]: string } = { email: "mail" };

/** Terms of this hint are only found whole: `rc=` also takes the id of a patient's document. */
export const wholeOnly = (hint: string): string => `${hint}!`;

const hintWays = (hint: string, value: string): Way[] => {
  const isBeginning = value.endsWith("*");
  const text = foldHint(hint, value.replaceAll("*", ""));
  const isCode = codeHints.includes(hint);
  const way: Way = { text: `$${hint}=${text}`, exact: !isBeginning, isCode };
  return isBeginning || !isCode ? [way] : [way, { ...way, text: `$${wholeOnly(hint)}=${text}` }];
};

const isNumber = (word: string): boolean => /^\d+(\.\d+)?$/.test(word);

/** In which ways a number beside the name is searched; it begins no code then. Nothing: like any word. */
export type NumberMeaning = ((number: string) => Condition) | undefined;

/**
 * What an item must meet to be found. Windows send a typed code twice, as a word and as a hint, without knowing which
 * of the two it is: "ibal 40" arrives as `ibal kod="40*"`. So hints of codes are met by words too, unless "+" stands
 * before them.
 *
 * @param known the hints of the source; others don't limit it
 * @returns undefined when nothing is left to look for
 */
export function conditionsOf(
  { words: typed, hints }: Pick<ParsedSearchQuery, "words" | "hints">,
  known: ReadonlySet<string>,
  numberMeaning?: NumberMeaning,
): TermQuery | undefined {
  const codes = codeHints.filter((hint) => known.has(hint));
  const words = typed.map(foldWord).filter(Boolean);
  const hasName = !words.every(isNumber);
  const conditions: Condition[] = words.map((text) => {
    const ways = hasName && isNumber(text) && !typed.includes(`${text}*`) ? numberMeaning?.(text) : undefined;
    return [
      ...(ways ?? [{ text }]),
      ...codes.map((hint) => ({
        text: `$${hint}=${foldCode(text)}`,
        isCode: true,
        exact: ways !== undefined,
      })),
    ];
  });
  const lifts: Condition[] = [];
  /** Conditions of codes by their text: of two with the same one, one suffices. */
  const soft = new Map<string, Condition>();

  for (const [name, { val, op }] of Object.entries(hints)) {
    const hint = aliases[name.toLowerCase()] ?? name.toLowerCase();
    if (!val || !known.has(hint)) continue;
    const ways = hintWays(hint, val);
    if (op === "?") {
      lifts.push(ways);
      continue;
    }
    if (op === "+" || !codeHints.includes(hint)) {
      conditions.push(ways);
      continue;
    }
    const word = foldWord(val);
    // As a word it already has to begin a word or a code.
    if (words.includes(word)) continue;
    const text = foldCode(val.replaceAll("*", ""));
    const condition = soft.get(text) ?? [];
    condition.push(...ways);
    if (word && val.endsWith("*")) condition.push({ text: word });
    soft.set(text, condition);
  }
  conditions.push(...soft.values());
  return conditions.length > 0 || typed.includes("*") ? { conditions, lifts } : undefined;
}
