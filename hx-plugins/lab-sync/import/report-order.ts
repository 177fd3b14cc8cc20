import { readFileSync, statSync } from "node:fs";
import { readTime } from "./dasta.ts";

/** When the newest report of a message was made, without reading all of it: thousands of files may wait. */
function reportedAt(path: string): number {
  const text = readFileSync(path, "latin1");
  const times = [/\sdat_vb\s*=\s*["']([^"']*)/g, /<dat_du\b[^>]*>([^<]*)/g].map((pattern) =>
    [...text.matchAll(pattern)].flatMap(([, time = ""]) => readTime(time.trim())?.getTime() ?? []),
  );
  return (times.find(({ length }) => length > 0) ?? []).reduce((a, b) => Math.max(a, b), 0);
}

/** Files by their reports, the newest last, and equal ones as they came: a doctor takes the last value for the valid one. */
export function inReportOrder(paths: string[]): string[] {
  const files = paths.map((path) => {
    try {
      return { path, reported: reportedAt(path), came: statSync(path).birthtimeMs };
    } catch {
      // Whoever reads it will say why it can't be opened.
      return { path, reported: 0, came: 0 };
    }
  });
  return files.sort((a, b) => a.reported - b.reported || a.came - b.came).map(({ path }) => path);
}
