/*
 * Compares the news with what a client says it knows, and answers for each key of either side: the
 * whole item when its version differs, 1 when settled, 2 when still open, false when gone.
 */
import type { Agreement, NewsAnswer, NewsItem } from "../../../shared/types/news.ts";

/** What a news item asks of the user before he logs in. */
export const LEVEL_NONE = 0;
export const LEVEL_HAS_TO_READ = 1;
export const LEVEL_HAS_TO_AGREE = 2;

/**
 * An unknown level is never done, even when read.
 */
function isDone(level: number, { readOn, isAgreed }: Partial<Agreement>): boolean {
  if (level === LEVEL_NONE) return true;
  if (level === LEVEL_HAS_TO_READ) return Boolean(readOn);
  return level === LEVEL_HAS_TO_AGREE && Boolean(readOn) && isAgreed === true;
}

export function newsFor(
  news: { [key: string]: NewsItem },
  agreements: { [key: string]: Partial<Agreement> | null },
): NewsAnswer {
  const answer: NewsAnswer = {};
  for (const [key, item] of Object.entries(news)) {
    // A null entry has no version, like a missing one.
    const known = Object.hasOwn(agreements, key) ? agreements[key] : undefined;
    if (known?.v !== item.v) answer[key] = item;
    else answer[key] = isDone(item.level, known) ? 1 : 2;
  }
  for (const key of Object.keys(agreements)) if (!Object.hasOwn(news, key)) answer[key] = false;
  return answer;
}
