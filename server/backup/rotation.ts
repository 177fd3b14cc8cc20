/** Which backups stay: grandfather, father and son. */
import { join } from "node:path";
import { createLogger } from "../../lib/logger.ts";
import { backupsOf, removeAtOnce, timeOf } from "./folders.ts";
import { faultOf } from "./trim.ts";

export const periods = ["days", "weeks", "months", "years"] as const;
export type Counts = { [period in (typeof periods)[number]]: number };

export interface Dated {
  name: string;
  time: Date;
  isWhole: boolean;
}

const log = createLogger("olva-backup");

/** The local day on which the period begins that holds this day, or an earlier one. Weeks begin on Monday. */
function beginOf(period: keyof Counts, day: Date, earlier: number): Date {
  const [year, month, date] = [day.getFullYear(), day.getMonth(), day.getDate()];
  if (period === "days") return new Date(year, month, date - earlier);
  if (period === "weeks") return new Date(year, month, date - ((day.getDay() + 6) % 7) - 7 * earlier);
  return period === "months" ? new Date(year, month - earlier, 1) : new Date(year - earlier, 0, 1);
}

/** Those that no period keeps. Today's all stay, and the first periods end with yesterday. */
export function outdated(backups: readonly Dated[], counts: Counts, now: Date): Dated[] {
  const today = new Date(now.getFullYear(), now.getMonth(), now.getDate());
  const yesterday = new Date(now.getFullYear(), now.getMonth(), now.getDate() - 1);
  const older = backups.filter(({ time }) => time < today).sort((a, b) => +a.time - +b.time);
  const kept = new Set<Dated | undefined>();
  for (const period of periods) {
    let end = today;
    for (let n = 0; n < counts[period]; n++) {
      const begin = beginOf(period, yesterday, n);
      const within = older.filter(({ time }) => time >= begin && time < end);
      kept.add(within.findLast(({ isWhole }) => isWhole) ?? within.at(-1));
      end = begin;
    }
  }
  return older.filter((backup) => !kept.has(backup));
}

/** @param keepsLast until a new backup is whole, the last one that is stays, however old it may be */
export async function cleanHistory(root: string, counts: Counts, keepsLast = false): Promise<void> {
  log.info(counts, "prečistenie histórie záloh");
  const backups: Dated[] = [];
  for (const name of await backupsOf(root)) {
    const time = timeOf(name);
    if (time) backups.push({ name, time, isWhole: !(await faultOf(root, name)) });
    else log.warn("ignorujem neznámy formát adresára zálohy %s", join(root, name));
  }
  const last = keepsLast && backups.findLast(({ isWhole }) => isWhole);
  for (const backup of outdated(backups, counts, new Date())) {
    if (backup === last) continue;
    const began = Date.now();
    const path = join(root, backup.name);
    try {
      await removeAtOnce(root, backup.name);
      log.info({ cas: Date.now() - began }, "záloha %s zmazaná", path);
    } catch (error) {
      // Somebody looks at it, perhaps. The new backup matters more.
      log.error({ err: error }, "nepodarilo sa zmazať %s", path);
    }
  }
  log.info("histórie záloh prečistené");
}
