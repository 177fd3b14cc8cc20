/** What has to be read or agreed to before login. */
export interface NewsItem {
  v: number;
  /** 0 nothing, 1 has to be read, 2 has to be agreed to. */
  level: number;
  summary: string;
  /** HTML. */
  content: string;
}

/** A news item as a window keeps it, with what the user did. */
export interface Agreement extends NewsItem {
  readOn?: number;
  isAgreed?: boolean;
}

/** 1: done, 2: the window shows its own copy again, an item: new to it, false: it forgets its own. */
export type NewsAnswer = { [key: string]: 1 | 2 | false | NewsItem };
