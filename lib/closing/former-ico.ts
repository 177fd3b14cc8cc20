import { existsSync } from "node:fs";
import { cp, mkdir, rename, rm } from "node:fs/promises";
import type { ServerApp } from "../application.ts";
import { OneAfterAnother } from "../one-after-another.ts";
import { companyOf, practicesOf } from "./company.ts";
import { UzavierkyIndex } from "./month-index.ts";
import { closingEnds } from "./run.ts";

/** A company whose IČO was corrected is the same as before. */

const turns = new OneAfterAnother();

const hasNoneClosed = async (index: UzavierkyIndex): Promise<boolean> =>
  !Object.values(await index.listMonths()).some(({ isFinalized }) => isFinalized);

/** Months that both have closed stay where they are: their visits are found there, too. */
async function moveMonths(from: UzavierkyIndex, to: UzavierkyIndex): Promise<void> {
  for (const month of Object.keys(await from.listMonths())) {
    const isKnown = await to.existSequenceIndex(month);
    if (isKnown && ((await to.isFinalized(month)) || !(await from.isFinalized(month)))) continue;
    await rm(to.pathMonth(month), { recursive: true, force: true });
    await rename(from.pathMonth(month), to.pathMonth(month));
  }
}

/** Those that it closed together with others, who go on under the old IČO. What they close later is their own. */
async function copyMonths(from: UzavierkyIndex, to: UzavierkyIndex): Promise<void> {
  for (const month of Object.keys(await from.listMonths()))
    if (await from.isFinalized(month))
      await cp(from.pathMonth(month), to.pathMonth(month), { recursive: true });
}

async function follow(from: UzavierkyIndex, to: UzavierkyIndex, isShared: boolean): Promise<void> {
  if (!existsSync(from.pathRoot) || (isShared && existsSync(to.pathRoot))) return;
  await closingEnds();
  await mkdir(to.pathRoot, { recursive: true });
  await (isShared ? copyMonths : moveMonths)(from, to);
}

/**
 * What was closed under a former IČO is closed under the present one. Where other practices have had the new one all
 * along, the months of the two stay apart.
 */
export function keepClosedMonths(app: ServerApp): Promise<void> {
  return turns.run("", async () => {
    const practices = practicesOf(app.get("pzsConfig"));
    const holdersOf = (ico: unknown) => practices.filter(([, other]) => String(other.ico) === String(ico));
    for (const [key, { ico, formerIcos = [] }] of practices) {
      // The months of those before it have come with it.
      const former = formerIcos.at(-1);
      if (!ico || !former) continue;
      const company = companyOf(app, key);
      const index = new UzavierkyIndex(company);
      const holders = holdersOf(ico);
      const isNew = await hasNoneClosed(index);
      // Who comes later than the others brings nothing along: what he has closed without them they still have to close.
      const isCommon =
        (isNew || holders.length === 1) && holders.every(([, other]) => other.formerIcos?.includes(former));
      const isFirst = isNew && former.replace(/\s/g, "") === String(ico);
      if (isCommon || isFirst)
        await follow(new UzavierkyIndex(company, former), index, holdersOf(former).length > 0);
    }
  });
}
