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

/** Barcodes in the patient's other visits: one that stands twice can still be cancelled from the other. */
async function barcodesBeside({ app }: HookContext<Hr>, { id, patientId }: Hr): Promise<Set<string>> {
  const records = await app.models.hr.find({ where: { patientId } });
  const others = records.filter((one) => one.id !== id && one.state !== hrStates.canceled);
  return new Set(
    others.flatMap(({ data }) => registeredCodes.flatMap((code) => data?.[code] ?? [])).map(barcodeOf),
  );
}

/**
 * What still waits for an insurer goes with its record. What he has registered stays valid: who deletes the record is
 * told the barcodes, which stand nowhere else by then.
 */
export async function tellDeletedPrescriptions(ctx: HookContext<Hr>): Promise<void> {
  const { app, currentInstance: session } = ctx;
  if (!session || sectionsOf(session).length === 0 || app.get("hoooked") === false) return;
  const { ownerId: identity, state } = session;
  try {
    tellPlugins(ctx, { msg: "DATA_SESSION_DELETED", identity, payload: { session } });
    const elsewhere = await barcodesBeside(ctx, session);
    const isGone = (section: SectionEntry) => !barcodeOf(section) || !elsewhere.has(barcodeOf(section));
    const data = Object.fromEntries(
      codes.map((code) => {
        const sections = session.data?.[code] ?? [];
        return [code, code === "xr" ? sections : sections.filter(isGone)];
      }),
    );
    const payload = { session: { ...session, data: {} }, previous: { state, data } };
    tellPlugins(ctx, { msg: "DATA_PRESCRIPTIONS_CHANGED", identity, payload });
  } catch (error) {
    log.error({ err: error }, "what stays valid of the deleted record %s can't be told", session.id);
  }
}
