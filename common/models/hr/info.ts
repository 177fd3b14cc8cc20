import type { HookContext, Instance } from "../../../lib/rest/index.ts";
import type { Hr } from "../../../shared/types/record.ts";

/** Capitation and dispensarisation: whoever took the patient over, the summaries of all doctors change. */
const concernsAllDoctors = ["kp", "xkp", "td", "xtd"];

/** Queues new patient summaries after a stored change of a record. */
export function rebuildInfo({ app, options, currentInstance, instance, where }: HookContext<Hr>): void {
  if (app.get("hoooked") === false || options["bulkRun"]) return;
  const records = [currentInstance, instance].filter(
    (record): record is Instance<Hr> => record !== undefined,
  );
  const isForAll =
    records.length === 0 ||
    records.some(({ data }) => concernsAllDoctors.some((code) => data?.[code]?.length));
  const identity = isForAll ? null : (options.identity ?? null);
  const patientIds = [...records.map(({ patientId }) => patientId), where?.["patientId"]].flat();
  for (const patientId of new Set(patientIds)) {
    if (patientId) app.models.patientInfo.debouncedRebuildInfo(String(patientId), identity);
  }
}
