import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { billto2ZP } from "../../shared/clever-utils.ts";
import { performanceBatches } from "../../shared/cs.ts";
import type { Hr } from "../../shared/types/record.ts";
import type { ServerApp } from "../application.ts";
import type { Instance } from "../rest/index.ts";
import { dateToMonthId } from "../utils.ts";
import { companyOf } from "./company.ts";
import { UzavierkyIndex } from "./month-index.ts";
import { closingEnds } from "./run.ts";

/** The month that was closed without a visit that is finished only now: no later closing claims it. */
export async function closedWithout(app: ServerApp, hr: Instance<Hr>): Promise<string | undefined> {
  const month = dateToMonthId(hr.time);
  const isPaid = hr.data?.["vv"]?.length && billto2ZP(hr.billTo) && app.get("qzUnifyDekurzType")(hr);
  if (!month || !isPaid) return undefined;
  // One that is under way has read the visits already.
  await closingEnds();
  const index = new UzavierkyIndex(companyOf(app, hr.ownerId));
  if (!(await index.isFinalized(month)) || (await isClaimed(index, month, hr.id))) return undefined;
  return month;
}

/** It may have been claimed, and opened again since. */
async function isClaimed(index: UzavierkyIndex, month: string, id: string): Promise<boolean> {
  const shown = performanceBatches.map((contextId) => `print-mc-${contextId}.json`);
  for (const { fn } of (await index.readFilesIndex(month)) ?? []) {
    if (!shown.includes(fn)) continue;
    // Each line of a batch begins with its visit.
    if ((await readFile(join(index.pathMonth(month), fn), "utf8")).includes(`"${id}/`)) return true;
  }
  return false;
}
