/*
 * Works out what each plugin gets of a message. `paramsOf` runs first, once for the message, and
 * may exchange the section in the payload itself. `prepare` then runs for each subscription on a
 * copy of its own: it adds patient, insurer and identity, judges the conditions and passes on just
 * the members that the plugin's configuration names. When it ends with undefined, no job is made
 * for that plugin.
 */
import type { ServerApp } from "../../lib/application.ts";
import { createLogger } from "../../lib/logger.ts";
import type { PracticeSettings, SafeIdentity } from "../../lib/practice/types.ts";
import { billto2ZP } from "../../shared/clever-utils.ts";
import type { HxMessage, JobParams, LoadedPlugin, PluginMessageData, Subscription, UiInfo } from "./types.ts";

type Values = { [member: string]: unknown };
type Section = { id?: unknown; type?: string };
type Stored = { id?: string; patientId?: string; billTo?: string; data?: { [type: string]: Section[] } };

const log = createLogger("plugins");
const isRecord = (value: unknown): value is Values => typeof value === "object" && value !== null;

/** What a job's answers need to know, taken from the message. A section gives way to the record's own copy of it. */
export function paramsOf({ payload }: HxMessage, uiInfo: UiInfo): JobParams {
  const params: JobParams = { uiInfo, ...(uiInfo.uiId !== undefined && { uiId: uiInfo.uiId }) };
  if (!isRecord(payload)) return params;
  const { session, patient, section } = payload as { session?: Stored; patient?: Stored; section?: Section };
  if (session) {
    if (section) {
      const stored = session.data?.[section.type ?? ""];
      // Ids are compared as text, so 7 finds "7". Without a match the member stays, but as
      // undefined, which the JSON of the job drops.
      payload["section"] = Array.isArray(stored)
        ? stored.find(({ id }) => String(id) === String(section.id))
        : undefined;
    }
    // The session's patient goes before the payload's; an empty `patientId` gives way as well.
    const forPatient = session.patientId || patient?.id;
    return { ...params, ...(session.id && { forSession: session.id }), ...(forPatient && { forPatient }) };
  }
  return { ...params, ...(patient?.id && { forPatient: patient.id }) };
}

/** The message's identity as the plugin gets it; nothing when the plugin needs settings that the identity lacks. */
function identityFor(
  app: ServerApp,
  plugin: LoadedPlugin,
  key: string,
  identity: string | undefined,
): SafeIdentity | undefined | false {
  const { identityConfig, data } = plugin.config;
  if (!identityConfig && !data?.includes("identity")) return undefined;
  if (!identity) {
    if (identityConfig)
      log.error(`plugin ${key} defines identityConfig, but message has no identity information`);
    // Undefined lets `prepare` go on without an identity; false alone ends it.
    return undefined;
  }
  const config = app.get("pzsConfig");
  const safe = config.getSafeIdentity(identity);
  if (!identityConfig) return safe;
  const own: PracticeSettings = (Object.hasOwn(config, identity) && config[identity]?.config) || {};
  const needed = Object.fromEntries(
    identityConfig.filter((name) => Object.hasOwn(own, name)).map((name) => [name, own[name]]),
  );
  // All or nothing: of two names with one set, 1 < 2 passes the plugin over. A setting counts by
  // being there, even with the value null. The names have to differ, as a doubled one is counted
  // twice in the list but once in the object.
  if (Object.keys(needed).length < identityConfig.length) {
    log.debug(`plugin ${key} passed over: ${identity} lacks some of ${identityConfig.join(", ")}`);
    return false;
  }
  // The plugin sees the settings it has named and no others.
  return { ...safe, config: needed as SafeIdentity["config"] };
}

/**
 * The host makes one for each message and shares it among all subscriptions.
 */
export interface Preparation {
  app: ServerApp;
  message: HxMessage;
  params: JobParams;
  /** Reads a stored patient; called for each plugin that needs him. */
  readPatient(id: string): Promise<unknown>;
  isTrue(condition: string, data: object): Promise<boolean>;
}

/** What a subscribed plugin gets of a message; nothing when the message is not for it. */
export async function prepare(
  { key, config: subscription }: Subscription,
  plugin: LoadedPlugin,
  { app, message, params, readPatient, isTrue }: Preparation,
): Promise<PluginMessageData | undefined> {
  const payload = isRecord(message.payload) ? message.payload : {};
  // The copy keeps one plugin's patient and identity from the next, but nested objects are still
  // shared. Params win over payload members of the same name.
  const all: Values = { ...payload, ...params };

  // A subscription's `data` decides just whether the patient is read; what is passed on follows
  // the plugin's own list below.
  const decisive = "data" in subscription ? subscription.data : plugin.config.data;
  if (!all["patient"] && decisive?.includes("patient")) {
    if (params.forPatient) all["patient"] = await readPatient(params.forPatient);
    else log.error(`patient data required, but not available in message ${message.msg} for plugin ${key}`);
  }
  // The first filled `billTo` counts: the message's own, then the session's, then the patient's.
  const payers = [all, all["session"], all["patient"]] as (Stored | undefined)[];
  all["healthInsurance"] = payers.map((holder) => holder?.billTo).find(Boolean);

  const identity = identityFor(app, plugin, key, message.identity);
  if (identity === false) return undefined;
  if (identity) all["identity"] = identity;

  const where = subscription.where?.length ? subscription.where : plugin.config.where;
  if (where?.length) {
    // Many patients are stored with a longer code of their insurer.
    const judged = { ...all, healthInsurance: billto2ZP(all["healthInsurance"] as string | undefined) };
    // The brackets keep each condition whole: "a || b" and "c" become "(a || b) && (c)"; without
    // them c would bind to b alone. Conditions may use members that the plugin itself doesn't get.
    if (!(await isTrue(where.map((one) => `(${one})`).join(" && "), judged))) return undefined;
  }

  const visible = [...(plugin.config.data ?? []), "identity"];
  // The insurer goes out with its code as stored; the converted one served the conditions alone.
  return Object.fromEntries(visible.filter((name) => name in all).map((name) => [name, all[name]]));
}
