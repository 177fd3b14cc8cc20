import { join } from "node:path";
import type { PostProcJob, PostProcScript } from "../../shared/types/closing-bundle.ts";
import type { ConfigEntry, PosudkovyLekar, PzsConfig } from "../practice/types.ts";
import type { Doklad } from "./types.ts";

/** What the desktop does with the files of a bundle, and the data of its printed pages. */

/** The report pages that a closing prints with. */
type ReportPage = "doklady" | "davka-soc-poist";

export function postProcCopy(postproc: PostProcJob[], fn: string, folder: string): void {
  postproc.push({ cmd: "cp", title: fn, src: fn, dest: join(folder, fn) });
}

export function postProcHtml2Pdf(
  postproc: PostProcJob[],
  fn: string,
  folder: string,
  printId: ReportPage,
): void {
  const dest = join(folder, `${fn.replace(/\.[^.]*$/, "")}.pdf`);
  postproc.push({ cmd: "print-pdf", title: fn, src: fn, dest, data: { _print: printId } });
}

export const postProcFinish = (
  jobs: PostProcJob[],
  jobUuid: string,
  title: string,
  dest: string,
): PostProcScript => ({ head: { jobUuid, title, dest }, jobs });

export interface DokladyPrintData {
  copiesCount: number;
  /** Each invoice in a print of its own. */
  separate: boolean;
  items: Partial<Doklad>[];
}

export const preparePrintDataForDoklad = (doklad: Partial<Doklad>): DokladyPrintData => ({
  copiesCount: 1,
  separate: false,
  items: [doklad],
});

type PrintedEntry = Omit<ConfigEntry, "admins" | "sequences" | "accounts" | "config"> & {
  posudkovyLekar?: PosudkovyLekar;
};

export interface DavkaPrintData<Davka> {
  davka: Davka;
  "config-pzs": { [key: string]: PrintedEntry };
}

/** Of the settings it takes what is printed: no accounts, no agreements with insurers. */
export function preparePrintDataForDavka<Davka>(pzsConfig: PzsConfig, davka: Davka): DavkaPrintData<Davka> {
  const entries = Object.entries(pzsConfig).map(([key, entry]): [string, PrintedEntry] => {
    const { admins: _, sequences: _sequences, accounts: _accounts, config, ...printed } = entry;
    const posudkovyLekar = !key.includes("@") && config?.zp?.["soc"]?.posudkovyLekar;
    return [key, posudkovyLekar ? { ...printed, posudkovyLekar } : printed];
  });
  return { davka, "config-pzs": Object.fromEntries(entries) };
}
