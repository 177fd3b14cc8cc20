import { isDeepStrictEqual } from "node:util";
import type { ServerApp } from "../../../lib/application.ts";
import { closedWithout } from "../../../lib/closing/late-visit.ts";
import { createLogger } from "../../../lib/logger.ts";
import type { Changeset, HookContext, Instance } from "../../../lib/rest/index.ts";
import { deliverTo, type Emitter } from "../../../lib/utils.ts";
import { hrStates } from "../../../shared/cs.ts";
import type { PluginAnswer, PredpisResult, ServerMessage } from "../../../shared/types/plugin.ts";
import type { DekurzJSON, Hr } from "../../../shared/types/record.ts";
import { keepAnswers, lacksBarcode, writeResults } from "./prescriptions.ts";

/** What windows are told once the record is stored. */
export interface SessionCloseResult {
  _msg: "DATA_SESSION_CLOSE" | "DATA_SESSION_CANCEL";
  /** The plugins refused: the record is open again. Their own messages tell why. */
  error?: true;
  patientStoreKey: string;
  session: Instance<Hr>;
  wasSilent?: boolean;
}

/** A close or a cancel on its way, from the question to the plugins until the record is stored. */
interface RunningChange {
  /** What the record's state comes to. */
  state?: number;
}

/** A close that the plugins have answered. */
interface AnsweredClose {
  state: number;
  /** The content with their answers. */
  data: DekurzJSON | undefined;
}

const log = createLogger("hr");

/** By record id. */
const running = new Map<string, RunningChange>();

/** By record id, until the record is stored: when the disk fails, the insurers' answers are here alone. */
const answered = new Map<string, AnsweredClose>();

const RESULT_INSURER_UNREACHABLE = 2;

/** Hears of every save that changes the state of a stored record, before it is written. */
export function onChanged(change: Changeset<Hr>, ctx: HookContext<Hr>): Promise<SessionCloseResult> {
  const [session] = Object.values(change.newRecord);
  keepAnswers(session?.data, ctx.currentInstance?.data);
  if (session?.state === hrStates.closed) return closeRecord(session, change, ctx);
  if (session?.state === hrStates.canceled) return cancelRecord(session, change, ctx);
  throw new Error("nothing to do ");
}

/**
 * Hands the record's prescriptions to the plugins and writes their answers into the sections that are being saved.
 * When they refuse, the record is stored open.
 */
async function closeRecord(
  session: Instance<Hr>,
  change: Changeset<Hr>,
  ctx: HookContext<Hr>,
): Promise<SessionCloseResult> {
  const close: RunningChange = {};
  running.set(session.id, close);
  const wasSilent = Boolean(session["silent"]);
  delete session["silent"];
  delete session["grantSave"];

  const unstored = answered.get(session.id);
  keepAnswers(session.data, unstored?.data);
  const isAccepted = unstored?.state === hrStates.closed && isDeepStrictEqual(unstored.data, session.data);
  const answers = isAccepted ? [] : await askPlugins("DATA_SESSION_CLOSE", session, change, ctx);
  const results = answers.flatMap(({ data }) => (Array.isArray(data) ? data.filter(isPredpisResult) : []));
  const saved: Partial<Hr> = ctx.instance ?? ctx.data ?? {};
  if (session.data && (results.length > 0 || unstored)) {
    writeResults(session.data, results);
    saved.data = session.data;
  }

  const statuses = results.map(({ result }) => result.status);
  const isRefused = answers.some(({ error }) => error) || statuses.some((status) => status < 0);
  const isExcused = Boolean(session["force"]) || statuses.includes(RESULT_INSURER_UNREACHABLE);
  close.state = isRefused && !isExcused ? hrStates.open : hrStates.closed;
  session.state = close.state;
  saved.state = close.state;
  answered.set(session.id, { state: close.state, data: session.data });

  if (close.state === hrStates.closed && ctx.app.get("dbgState") === "true") {
    const entry = { uiId: change.sparkId, ci: change.identity, dataAtClose: session.data };
    saved["logClose"] = [...((session["logClose"] as object[] | undefined) ?? []), entry];
  }
  return {
    _msg: "DATA_SESSION_CLOSE",
    ...(close.state === hrStates.open && { error: true }),
    patientStoreKey: session.id,
    session,
    wasSilent,
  };
}

/** Other plugins that are waited for answer with data of their own. */
const isPredpisResult = (item: Partial<PredpisResult> | null): item is PredpisResult =>
  typeof item?.result?.status === "number" && typeof item.sectionCode === "string";

async function cancelRecord(
  session: Instance<Hr>,
  change: Changeset<Hr>,
  ctx: HookContext<Hr>,
): Promise<SessionCloseResult> {
  running.set(session.id, { state: hrStates.canceled });
  await askPlugins("DATA_SESSION_CANCEL", session, change, ctx);
  return { _msg: "DATA_SESSION_CANCEL", patientStoreKey: session.id, session };
}

/**
 * Who works for several doctors closes each one's records as his, whichever doctor the window shows: a prescription would
 * be registered by one, and its visit claimed for the other. Nobody else may sign for a colleague.
 */
async function signatoryOf({ ownerId }: Hr, { app, options }: HookContext<Hr>): Promise<string | undefined> {
  const { identity, accessToken } = options;
  if (!ownerId || ownerId === identity || !accessToken) return identity;
  const { account } = app.models;
  const user = await account.findById(accessToken.userId);
  const isHis = user && account.hasAnyRole(user, ownerId, ["lekar", "sestra", "recepcia"]);
  return isHis ? ownerId : identity;
}

/** Waits until all plugins have answered; the plugin host sees to it that this ends. */
async function askPlugins(
  msg: SessionCloseResult["_msg"],
  session: Instance<Hr>,
  { oldValues, identity: ci, sparkId }: Changeset<Hr>,
  ctx: HookContext<Hr>,
): Promise<PluginAnswer[]> {
  const old = oldValues[session.id] ?? {};
  try {
    const message: ServerMessage = {
      msg,
      identity: await signatoryOf(session, ctx),
      payload: { session, oldValues: old, changed: Object.keys(old) },
    };
    const answers = await new Promise<PluginAnswer[] | false>((resolve, reject) => {
      ctx.app.get("msgToHx")(message, { uiId: sparkId, ci }, resolve).catch(reject);
    });
    return answers || [];
  } catch (error) {
    // Nobody knows what became of the prescriptions, so the record may not look closed.
    log.error({ err: error }, "%s of %s did not reach the plugins", msg, session.id);
    return [{ error }];
  }
}

/** The close or cancel that is on its way while a save of the same record arrives. */
export const changeUnderWay = (id: string): RunningChange | undefined => running.get(id);

export const endChange = (id: string): boolean => running.delete(id);

/** Saves that wait for the change must not take it for done. */
export function failChange(id: string): void {
  delete running.get(id)?.state;
}

/** Whether the plugins have answered a close of the record that is not stored yet. */
export const hasUnstoredAnswers = (id: string): boolean => answered.has(id);

/**
 * A second close that was sent while the plugins were still being asked shares their refusal. Only a forced one is a
 * decision of its own.
 */
export function shareRefusal<D extends Partial<Hr>>(data: D, { state }: RunningChange): D {
  const isRepeated = data.state === hrStates.closed && !data["force"] && state === hrStates.open;
  return isRepeated ? { ...data, state } : data;
}

/**
 * True for a save of a window that has not heard yet that the record was closed or cancelled. It would open the record
 * again, behind the back of the doctor who checked and closed it: the claims would miss it, and with the next close its
 * prescriptions would go out once more. Whoever opens a closed record on purpose says so with `grantSave`; a cancelled
 * one stays so.
 */
export function isOutdated(data: Partial<Hr>, stored: Hr): boolean {
  if (stored.state === hrStates.canceled) return data.state !== hrStates.canceled;
  return stored.state === hrStates.closed && data.state === hrStates.open && data["grantSave"] !== 1;
}

/** Tells plugins and windows of a close or a cancel that is stored. */
export function announceState(ctx: HookContext<Hr>): void {
  const { app, options, state, instance } = ctx;
  const told = state["dataForAfterSave"] as SessionCloseResult | undefined;
  if (!told || !instance) return;
  answered.delete(instance.id);
  const { identity, sparkId } = options;
  const dataForAfterSave = { ...told, session: instance };
  if (told._msg === "DATA_SESSION_CLOSE" && !told.error) {
    const msg = "DATA_SESSION_CLOSE_SUCCESS";
    signatoryOf(instance, ctx)
      .then((signatory) => {
        const message: ServerMessage = { msg, identity: signatory, payload: { session: instance } };
        return app.get("msgToHx")(message, { uiId: sparkId, ci: identity });
      })
      .catch((error) => log.error({ err: error }, "%s of %s", msg, instance.id));
  }
  if (app.get("hoooked") === false) return;
  if (told._msg === "DATA_SESSION_CLOSE") doSessionClosed(dataForAfterSave, identity, sparkId, app);
  else doSessionCanceled(dataForAfterSave, identity, sparkId, app);
}

function doSessionClosed(
  dataForAfterSave: SessionCloseResult,
  emitterIdentity: string | undefined,
  emitterSparkId: string | undefined,
  app: ServerApp,
): void {
  const { session, wasSilent } = dataForAfterSave;
  const emitter = { spark: emitterSparkId, identity: emitterIdentity };
  const payload = { dataForAfterSave, wasSilent, emitterIdentity, emitterSparkId };
  app.get("hxToUI")("SAGA_SESSION_CLOSED", payload, emitter, deliverTo.toAll);

  if (session.state === hrStates.closed && lacksBarcode(session.data)) {
    const { patientId = "" } = session;
    app.get("hxToUI")("SAGA_SESSION_R_WARNING", { patientId }, emitter, deliverTo.onlyForEmitter);
  }
  if (session.state === hrStates.closed) {
    warnOfClosedMonth(session, emitter, app).catch((error) =>
      log.error({ err: error }, "nobody knows whether %s will be claimed", session.id),
    );
  }
}

async function warnOfClosedMonth(session: Instance<Hr>, emitter: Emitter, app: ServerApp): Promise<void> {
  const month = await closedWithout(app, session);
  if (!month) return;
  const { lastName, firstName } = await app.models.patient.getById(session.patientId ?? "");
  const payload = { month, time: session.time, patient: [lastName, firstName].filter(Boolean).join(" ") };
  app.get("hxToUI")("SAGA_SESSION_UNCLAIMED", payload, emitter, deliverTo.onlyForEmitter);
}

function doSessionCanceled(
  dataForAfterSave: SessionCloseResult,
  emitterIdentity: string | undefined,
  emitterSparkId: string | undefined,
  app: ServerApp,
): void {
  const payload = { dataForAfterSave, emitterIdentity, emitterSparkId };
  const emitter = { spark: emitterSparkId, identity: emitterIdentity };
  app.get("hxToUI")("SAGA_SESSION_CANCELED", payload, emitter, deliverTo.toAll);
}
