import { type HookContext, invalid } from "../../../lib/rest/index.ts";
import { toDate } from "../../../shared/time-helper.ts";
import type { Hr } from "../../../shared/types/record.ts";
import { removeLostAppointments } from "./appointments.ts";
import { takeNewCard } from "./card.ts";
import { tellClaimChanges } from "./claim-changes.ts";
import { announceState } from "./close.ts";
import { rebuildInfo } from "./info.ts";
import { tellDeletedPrescriptions, tellPrescriptionChanges } from "./prescription-changes.ts";
import { keepAnswers } from "./prescriptions.ts";

type Context = HookContext<Hr>;

export function beforeSave(ctx: Context): void {
  const record: Partial<Hr> = ctx.instance ?? ctx.data ?? {};
  dropMarks(record);
  // A close has done so before it asked the insurers: what they have just answered counts.
  const bringsAnswers = ctx.state["dataForAfterSave"] || ctx.options["bringsAnswers"];
  if (!bringsAnswers) keepAnswers(record.data, ctx.currentInstance?.data);
  if ("time" in record) {
    record.time = isoTime(record.time);
    if (!record.time) throw invalid(ctx.model.name, { time: "presence" });
  }
  // Other programs write texts, and a cancelled visit must never count as a valid one.
  if (typeof record.state === "string" && /^\d+$/.test(record.state)) record.state = Number(record.state);
  takeNewCard(record, ctx.currentInstance);
  keepSafetyCopy(ctx, record);
}

export async function afterSave(ctx: Context): Promise<void> {
  announceState(ctx);
  tellPrescriptionChanges(ctx);
  tellClaimChanges(ctx);
  rebuildInfo(ctx);
  await removeLostAppointments(ctx);
}

export async function afterDelete(ctx: Context): Promise<void> {
  await ctx.app.models.deleteLog.logDeletion(ctx);
  await tellDeletedPrescriptions(ctx);
  tellClaimChanges(ctx);
  rebuildInfo(ctx);
}

/** What windows add to a record for the server alone, or got with it. */
function dropMarks(record: Partial<Hr>): void {
  for (const mark of ["silent", "grantSave", "@my"]) delete record[mark];
}

/** Views and claims compare the times of visits as texts, so all are stored in one form. */
export function isoTime(value: unknown): string | undefined {
  const time = toDate(value as string | Date);
  return Number.isNaN(time.getTime()) ? undefined : time.toISOString();
}

const holdsContent = (record: Partial<Hr> | undefined): boolean => Object.keys(record?.data ?? {}).length > 1;

/** A record that comes back emptied by mistake can be restored from the last content that was sent. */
function keepSafetyCopy({ instance, currentInstance }: Context, record: Partial<Hr>): void {
  if (!currentInstance) return;
  if (instance) {
    for (const kept of ["bak_data", "logClose"]) {
      if (!(kept in instance) && kept in currentInstance) instance[kept] = currentInstance[kept];
    }
  }
  if (holdsContent(currentInstance) && holdsContent(record)) record["bak_data"] = record.data;
}
