import { createLogger } from "../../../lib/logger.ts";
import type { HookContext } from "../../../lib/rest/index.ts";
import type { Hr } from "../../../shared/types/record.ts";

const log = createLogger("hr");

const bookings = (record: Hr | undefined): string[] =>
  (record?.data?.["obj"] ?? []).flatMap(({ props }) => props?.objId ?? []);

/**
 * Takes the appointments of sections that the record no longer holds out of the calendar. The editor does so itself for
 * a section that is removed there, but not when the whole content is replaced.
 */
export async function removeLostAppointments(ctx: HookContext<Hr>): Promise<void> {
  const { app, options, currentInstance, instance } = ctx;
  const kept = bookings(instance);
  const lost = bookings(currentInstance).filter((objId) => !kept.includes(objId));
  if (!instance || lost.length === 0) return;
  try {
    const { appointment } = app.models;
    for (const { id, ref } of await appointment.find({ where: { objId: lost } })) {
      // A copy of the record, as an import makes it, has sections with the same ids.
      const isOwn = ref?.patientId === instance.patientId && (!ref?.hrId || ref.hrId === instance.id);
      if (isOwn) await appointment.deleteById(id, options);
    }
  } catch (error) {
    log.error({ err: error }, "appointments of %s are still in the calendar", instance.id);
  }
}
