/*
 * Walks through the stored records page by page and writes a new patientId wherever one can be
 * found by code. needsRepair picks the candidates from the record alone, and only those cost
 * findLostPatient its database lookups. Updates run one after another, and an error from one of
 * them ends the run with the earlier repairs kept.
 */
import { streamModels } from "../../../lib/model-helper.ts";
import { Notifier } from "../../../lib/notifier.ts";
import type { Model, Request } from "../../../lib/rest/index.ts";
import { deliverTo } from "../../../lib/utils.ts";
import { secondsToHMS, toDate } from "../../../shared/time-helper.ts";
import type { Hr } from "../../../shared/types/record.ts";

const PAGE = 5000;

/** Gives records that lost their patient back to the one with the code that they bear. */
export async function fixHrs(hr: Model<Hr>, req: Request): Promise<void> {
  const notifier = new Notifier(hr.app, "fixHrs", req, deliverTo.onlyForEmitter);
  // Serves twice: for the timing, and as the one moment against which needsRepair judges bookings,
  // so the limit doesn't shift during a long run.
  const started = Date.now();
  let done = 0;
  let updated = 0;
  // With 2500 records done in 5000 ms the average is 2.00 ms. Math.max keeps the divisor at 1
  // while nothing is done yet, also when there are no records.
  const times = () => {
    const elapsed = Date.now() - started;
    return `${secondsToHMS(Math.round(elapsed / 1000))}, avg: ${(elapsed / Math.max(done, 1)).toFixed(2)} ms`;
  };
  notifier.print({ text: "fixHrs", severity: 10 });
  for await (const page of streamModels<Hr>(hr, PAGE, true)) {
    for (const { id, data } of page as { id: string; data: Hr }[]) {
      if (!needsRepair(data, started)) continue;
      const patientId = await findLostPatient(hr, data);
      if (!patientId) continue;
      await hr.updateAttributes(id, { patientId });
      updated++;
    }
    done += page.length;
    notifier.print({ text: `fixHrs: ${done} done (${times()}) ...`, severity: 10 });
    if (updated) notifier.print({ text: `fixHrs: ${done} done.${updated} updated.`, severity: 10 });
  }
  notifier.print({ text: `fixHrs: ${done} done. finished. (${times()})`, severity: 1 });
}

function needsRepair({ patientId, data }: Hr, since: number): boolean {
  const bookings = data?.obj ?? [];
  const isLater = (time: unknown) => toDate(time as string).getTime() > since;
  return (
    !patientId || bookings.some(({ props, value }) => !props?.objId && isLater(value?.time?.props?.propValue))
  );
}

/** Codes change hands: a record whose patient exists stays with him. */
async function findLostPatient({ app }: Model<Hr>, { patientId, code }: Hr): Promise<string | undefined> {
  if (!code || (patientId && (await app.models.patient.findById(patientId)))) return undefined;
  return (await app.models.patient.findOne({ where: { code } }))?.id;
}
