import { isDeepStrictEqual } from "node:util";
import { createLogger } from "../../../lib/logger.ts";
import type { HookContext } from "../../../lib/rest/index.ts";
import { hrStates } from "../../../shared/cs.ts";
import { barcodeOf, isUnanswered, registeredCodes } from "../../../shared/registered-prescriptions.ts";
import type { ServerMessage } from "../../../shared/types/plugin.ts";
import type { Hr, SectionEntry } from "../../../shared/types/record.ts";

const log = createLogger("hr");

const codes = [...registeredCodes, "xr"];
const sectionsOf = ({ data }: Hr): SectionEntry[] => codes.flatMap((code) => data?.[code] ?? []);
/** Comments and priorities are no part of a prescription. */
const valuesOf = (sections: SectionEntry[]) => sections.map(({ id, value }) => ({ id, value }));

function tellPlugins({ app, options }: HookContext<Hr>, message: ServerMessage): void {
  app
    .get("msgToHx")(message, { uiId: options.sparkId, ci: options.identity })
    .catch((error) => log.error({ err: error }, message.msg));
}

/** Lets the insurers' plugins tell who changes prescriptions that were sent already: a save alone sends nothing. */
export function tellPrescriptionChanges(ctx: HookContext<Hr>): void {
  const { app, options, currentInstance, instance } = ctx;
  if (!currentInstance || !instance || instance.state === hrStates.canceled) return;
  if (options.skipChanged || options["bringsAnswers"] || app.get("hoooked") === false) return;
  const [before, after] = [sectionsOf(currentInstance), sectionsOf(instance)];
  const isSent =
    currentInstance.state === hrStates.closed || before.some((one) => barcodeOf(one) || isUnanswered(one));
  if (!isSent || isDeepStrictEqual(valuesOf(before), valuesOf(after))) return;
  const data = Object.fromEntries(codes.map((code) => [code, currentInstance.data?.[code] ?? []]));
  // The doctor whose visit it is has registered them, whoever changes them.
  tellPlugins(ctx, {
    msg: "DATA_PRESCRIPTIONS_CHANGED",
    identity: instance.ownerId,
    payload: { session: instance, previous: { state: currentInstance.state, data } },
  });
}

/** What still waits for an insurer goes with its record. */
export function tellDeletedPrescriptions(ctx: HookContext<Hr>): void {
  const { app, currentInstance: session } = ctx;
  if (!session || sectionsOf(session).length === 0 || app.get("hoooked") === false) return;
  tellPlugins(ctx, { msg: "DATA_SESSION_DELETED", identity: session.ownerId, payload: { session } });
}
