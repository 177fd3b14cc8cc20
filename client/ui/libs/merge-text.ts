/** Two windows have written into the same text: the words of both go on. */

/** Tags and entities stay whole. */
const signsOf = (text: string): string[] => text.match(/<[^>]*>|&\w+;|[\s\S]/gu) ?? [];

interface Change {
  from: number;
  /** Up to there the old text was replaced. */
  to: number;
  text: string;
}

function changeOf(old: readonly string[], signs: readonly string[]): Change {
  let from = 0;
  while (from < old.length && from < signs.length && old[from] === signs[from]) from++;
  let rest = 0;
  const most = Math.min(old.length, signs.length) - from;
  while (rest < most && old.at(-1 - rest) === signs.at(-1 - rest)) rest++;
  return { from, to: old.length - rest, text: signs.slice(from, signs.length - rest).join("") };
}

/** Where both have changed the same words, both versions stand there: the doctor strikes out what is too much. */
export function mergeText(saved: string, one: string, other: string): string {
  const old = signsOf(saved);
  const part = (from: number, to: number): string => old.slice(from, to).join("");
  const [first, second] = [changeOf(old, signsOf(one)), changeOf(old, signsOf(other))].sort(
    (a, b) => a.from - b.from || a.to - b.to,
  ) as [Change, Change];
  if (first.to <= second.from && first.from < second.from) {
    const between = part(first.to, second.from);
    return part(0, first.from) + first.text + between + second.text + part(second.to, old.length);
  }
  const to = Math.max(first.to, second.to);
  const versions = [first, second].map(
    (change) => part(first.from, change.from) + change.text + part(change.to, to),
  ) as [string, string];
  const [a, b] = versions;
  const both = a.includes(b) ? a : b.includes(a) ? b : a + b;
  return part(0, first.from) + both + part(to, old.length);
}
