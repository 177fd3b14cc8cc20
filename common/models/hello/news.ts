/** What a news item asks of the user before he logs in. */
export const LEVEL_NONE = 0;
export const LEVEL_HAS_TO_READ = 1;
export const LEVEL_HAS_TO_AGREE = 2;

export interface NewsItem {
  v: number;
  level: number;
  summary: string;
  content: string;
}

/** A news item as a window keeps it, with what the user did. */
export interface Agreement extends Partial<NewsItem> {
  readOn?: number;
  isAgreed?: boolean;
}

/** 1: done, 2: the window shows its own copy again, an item: new to it, false: it forgets its own. */
export type NewsAnswer = { [key: string]: 1 | 2 | false | NewsItem };

function isDone(level: number, { readOn, isAgreed }: Agreement): boolean {
  if (level === LEVEL_NONE) return true;
  if (level === LEVEL_HAS_TO_READ) return Boolean(readOn);
  return level === LEVEL_HAS_TO_AGREE && Boolean(readOn) && isAgreed === true;
}

export function newsFor(
  news: { [key: string]: NewsItem },
  agreements: { [key: string]: Agreement | null },
): NewsAnswer {
  const answer: NewsAnswer = {};
  for (const [key, item] of Object.entries(news)) {
    const known = Object.hasOwn(agreements, key) ? agreements[key] : undefined;
    if (known?.v !== item.v) answer[key] = item;
    else answer[key] = isDone(item.level, known) ? 1 : 2;
  }
  for (const key of Object.keys(agreements)) if (!Object.hasOwn(news, key)) answer[key] = false;
  return answer;
}
