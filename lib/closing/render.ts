/*
 * Fills a disposable copy of a month's folder with invoice numbers and reads from it what is to be
 * shown. renderCopy must have finished before readShown, which parses the copied files. The facts
 * of the build note come through the index instead, so readShown puts the numbers into them
 * itself, from the same map.
 */
import { copyFile, mkdir, readdir, readFile, rm } from "node:fs/promises";
import { join } from "node:path";
import type { Fact } from "./facts.ts";
import type { DokladyPrintData } from "./jobs.ts";
import { diskName, type UzavierkyIndex } from "./month-index.ts";
import type { Overview } from "./overview.ts";
import { shownNumber } from "./taken-numbers.ts";
import type { Doklad, MasterState, SequenceRegister } from "./types.ts";

/** The copy of a month's folder in which the invoice numbers stand in place of their placeholders. */

export const renderFolder = "_render";

/**
 * An entry that needs no invoice maps to an empty text, so its placeholder disappears instead of
 * staying visible.
 */
const numbersOf = ({ list }: SequenceRegister): { [placeholder: string]: string } =>
  Object.fromEntries(list.map(({ val, needsFa, result = "" }) => [val, needsFa ? shownNumber(result) : ""]));

export async function renderCopy(
  { company, monthId, sequenceRegister }: MasterState,
  index: UzavierkyIndex,
): Promise<string> {
  const folder = index.pathMonth(monthId);
  const copy = join(folder, renderFolder);
  // Files of an earlier copy would otherwise linger among the new ones; with force, a folder that
  // does not exist is no error.
  await rm(copy, { recursive: true, force: true });
  await mkdir(copy, { recursive: true });
  const script = await index.readPostProc(monthId);
  const files = (await index.readFilesIndex(monthId)) ?? [];
  // A set, because a file may be named by several of these sources and needs copying once.
  const names = new Set([
    ...(script?.jobs ?? []).map(({ src }) => src),
    "_post-proc.json",
    ...files.filter(({ type }) => type === "print").map(({ fn }) => fn),
    ...(await readdir(folder)).filter((name) => name.endsWith(".js")),
    "_overview.json",
  ]);
  // A listed file that is absent from the folder makes the whole call reject.
  for (const name of names) await copyFile(join(folder, diskName(name)), join(copy, diskName(name)));
  // Runs on the copy once all files are in it; the month's own files keep their placeholders.
  await company.app.models.attachment.replaceInFolder(copy, numbersOf(sequenceRegister));
  return copy;
}

type PrintData = { money: Fact[]; [key: string]: unknown };

export interface Shown {
  /** Batches with their amounts, then the invoices. */
  files: (PrintData | Partial<Doklad>)[];
  overview: Overview;
}

/** What the claims viewer shows of a render copy. */
export async function readShown(
  { monthId, sequenceRegister }: MasterState,
  index: UzavierkyIndex,
  copy: string,
): Promise<Shown> {
  const read = async (name: string) => JSON.parse(await readFile(join(copy, diskName(name)), "utf8"));
  const numbers = numbersOf(sequenceRegister);
  const money = ((await index.readBuildNote(monthId))?.money ?? []).map((fact): Fact => {
    const { sequence = "" } = fact.r ?? {};
    // An empty number must win over the placeholder, which || would bring back. A sequence that
    // the register does not know stays as it is.
    return { ...fact, r: { ...fact.r, sequence: numbers[sequence] ?? sequence } };
  });
  const prints: PrintData[] = [];
  const invoices: Partial<Doklad>[] = [];
  for (const { type, fn } of (await index.readFilesIndex(monthId)) ?? []) {
    if (type === "print") prints.push({ ...(await read(fn)), money });
    // renderCopy does not select files by this type: they must have come into the copy by another
    // of its sources, such as the src of a job, or reading fails.
    if (type === "doklad") invoices.push(...((await read(fn)) as DokladyPrintData).items);
  }
  return { files: [...prints, ...invoices], overview: await read("_overview.json") };
}
