import type { Hr } from "../../shared/types/record.ts";

type Holder = { [name: string]: unknown };
type Visit = (name: string, value: unknown, path: string[], holder: Holder) => void;

/** Visits every plain value with its name, the keys above it and what holds it. */
export function walk(content: object | null | undefined, visit: Visit, path: string[] = []): void {
  for (const [name, value] of Object.entries(content ?? {})) {
    if (typeof value === "object" && value !== null) walk(value, visit, [...path, name]);
    else visit(name, value, path, content as Holder);
  }
}

/** A "*" in the mask stands for any one key. */
export const matchesMask = (path: string[], mask: string[]): boolean =>
  path.length === mask.length && mask.every((key, index) => key === "*" || key === path[index]);

/** Only the metadata or nothing. Records that the server makes may hold one kind of section and nothing else. */
export function isEmpty({ data }: Hr): boolean {
  const keys = Object.keys(data ?? {});
  return keys.length < 2 && keys.every((key) => key === "_" || !data?.[key]?.length);
}
