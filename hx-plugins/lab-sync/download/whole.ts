/** Laboratories write into their folders while these are read, and what is taken too early is half a file. */
import { readFileSync } from "node:fs";
import { isWholeArchive } from "./unpack.ts";

/** The first element has its closing tag. */
function isWholeMessage(path: string): boolean {
  const text = readFileSync(path, "latin1").replace(/<!--.*?-->/gs, "");
  if (!/^(ï»¿)?\s*</.test(text)) return false;
  const [, root] = /<([a-z_][^\s/>]*)/i.exec(text) ?? [];
  const end = text.lastIndexOf(`</${root}`);
  return end > 0 && /^<[^\s>]+\s*>/.test(text.slice(end));
}

/** True when the content itself shows that nothing is missing at its end. */
export const isWhole = async (path: string, password: string | undefined): Promise<boolean> =>
  isWholeMessage(path) || (await isWholeArchive(path, password));

/** Files of these kinds show it. */
export const hasEnd = (name: string): boolean => /\.(xml|zip|7z|rar)$/i.test(name);
