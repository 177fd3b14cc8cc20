import type { ServerApp } from "../../../lib/application.ts";
import {
  claimedFor,
  claimOf,
  closedWithout,
  isClaimable,
  isReportedApart,
} from "../../../lib/closing/late-visit.ts";
import { createLogger } from "../../../lib/logger.ts";
import { OneAfterAnother } from "../../../lib/one-after-another.ts";
import type { HookContext, Instance } from "../../../lib/rest/index.ts";
import { deliverTo } from "../../../lib/utils.ts";
import { hrStates } from "../../../shared/cs.ts";
import { formatDay } from "../../../shared/date-math.ts";
import { escapeHtml } from "../../../shared/html-text.ts";
import type { Hr } from "../../../shared/types/record.ts";
import type { UiMessagePayload } from "../../../shared/types/ui-message.ts";

/** A window saves every few seconds while somebody writes: what comes after a longer pause is another change. */
const PAUSE = 10 * 60_000;

/** A closed visit that was changed although no closing will say so. */
interface Edit {
  /** What was claimed of it before. */
  claim: string;
  toldAt: number;
}

interface Change {
  before: Instance<Hr>;
  /** None when it was deleted. */
  after: Instance<Hr> | undefined;
  now: number;
}

const log = createLogger("hr");
/** By record id. */
const edits = new Map<string, Edit>();
const turns = new OneAfterAnother();

/**
 * Who changes, moves or cancels a visit whose month is closed reads that the insurer won't hear of it. He may be writing,
 * so it comes into the list of messages, and goes when the visit says again what was claimed.
 */
export function tellClaimChanges(ctx: HookContext<Hr>): void {
  const { app, options, currentInstance: before, instance: after } = ctx;
  if (before?.state !== hrStates.closed || options.skipChanged || app.get("hoooked") === false) return;
  if (claimOf(before) === claimOf(after)) return;
  const now = Date.now();
  const emitter = { spark: options.sparkId, identity: options.identity };
  const tell = (message: UiMessagePayload) =>
    app.get("hxToUI")("MESSAGE", { id: `claim-${before.id}`, ...message }, emitter, deliverTo.onlyForEmitter);
  turns
    .run(before.id, () => follow(app, { before, after, now }, tell))
    .catch((error) => log.error({ err: error }, "nobody knows whether a change of %s is claimed", before.id));
}

async function follow(
  app: ServerApp,
  { before, after, now }: Change,
  tell: (message: UiMessagePayload) => void,
): Promise<void> {
  const known = edits.get(before.id);
  const edit = known ?? { claim: claimOf(before), toldAt: Number.NEGATIVE_INFINITY };
  const claimed = await claimedFor(app, before);
  const late = claimed || after?.state !== hrStates.closed ? undefined : await closedWithout(app, after);
  const month = claimed ?? late;
  const isApart =
    !month && after?.state === hrStates.closed && (await isReportedApart(app, after, edit.claim));
  if ((!month && !isApart) || edit.claim === claimOf(after)) {
    if (edits.delete(before.id)) tell({ text: true });
    return;
  }
  // Who has finished it too late knows already. Who adds the diagnosis that it lacked takes it for paid now.
  if (late && !known && isClaimable(before) && (await closedWithout(app, before))) return;

  const { time, patientId } = (late && after) || before;
  const patient = await app.models.patient.findById(patientId ?? "");
  const name = [patient?.lastName, patient?.firstName].filter(Boolean).join(" ");
  const [what, it] = late ? ["Dekurz", "ho"] : ["Zmena dekurzu", "ju"];
  const visit = `${what} z ${formatDay(time ?? "")} (${escapeHtml(name)})`;
  const why = isApart
    ? "dekurz má svoje výkazníctvo. Opravte aj to."
    : `mesiac ${month} je už uzavretý. Vykážte ${it} opravnou dávkou mimo programu.`;
  const text = `${visit} sa poisťovni nevykáže, lebo ${why}`;
  // Whoever has read and deleted it, and goes on writing, doesn't get it again.
  tell({ text, severity: 10, stays: true, refresh: now - edit.toldAt < PAUSE });
  edits.set(before.id, { ...edit, toldAt: now });
}
