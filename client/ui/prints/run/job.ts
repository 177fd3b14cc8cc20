import { deepMerge } from "../../../../lib/qzeditors/deep-merge.ts";
import { asText } from "../../../../shared/scalar.ts";
import type { PrintData, PrintJob, PrintRecord } from "../../../../shared/types/print.ts";
import { currentDataForPrint, presentKeys } from "../../commands/current-data-for-print.ts";
import { createError, extendError, handleErrorFromApi } from "../../features/errors.ts";
import { Store } from "../../features/store-adaptor.ts";
import { addLiveCurrentSession } from "../../models/index.ts";
import { selPrinterProfilesCurrent } from "../../reducers/app.ts";
import { selCurrentUser, selPrinterProfiles } from "../../reducers/current-user.ts";
import {
  selCurrentPatientId,
  selCurrentPatientSummary,
  selCurrentPatientValidSessions,
} from "../../reducers/patient.ts";
import type { PrintSearchItem } from "../definition.ts";
import { resolvePrinterProfile } from "./profile.ts";
import { renderRecords } from "./render-records.ts";
import { loadStamp } from "./stamp.ts";

export type JobData = NonNullable<PrintJob["data"]>;

/** The report window shows them to nobody, but a printout can be saved and sent. */
const withoutPasswords = <T>(config: T): T =>
  JSON.parse(
    JSON.stringify(config, (name, value) =>
      ["passkey", "pass", "password"].includes(name) ? undefined : value,
    ),
  );

/** A lost stamp can be put on by hand, as long as the doctor knows. */
async function stampOf(location: string | undefined): Promise<string | undefined> {
  try {
    return await loadStamp(location);
  } catch (error) {
    const text = "Pečiatku sa nepodarilo načítať, tlačí sa bez nej.";
    await handleErrorFromApi("stamp", extendError(error, createError(text, { severity: 5 })));
    return undefined;
  }
}

/**
 * The user in the place of the record's doctor, whose identity he may not have. Imported records are nobody's, and new
 * ones of the user himself.
 */
function asDoctorOf({ s, u }: JobData): PrintData["u"] {
  const ownerId = asText(s?.ownerId);
  const [code = "", provider] = ownerId.split("@");
  if (!provider) return u;
  const { identities = {} } = selCurrentUser(Store.instance.getState()) ?? {};
  const known = [u?.identity, ...Object.values(identities).map(({ info }) => info)];
  // A practice that got another provider code still has the same doctors.
  const identity = identities[ownerId]?.info ?? known.find((info) => info?.code === code);
  if (identity) return { ...u, identity };
  const { telephone: _, ...user } = u ?? {};
  const { pzs = {} } = u?.identity ?? {};
  // "MUDr. Katarína Lipová [101]"
  return { ...user, identity: { name: asText(s?.owner).replace(/\s*\[[^\]]*\]$/, ""), code, pzs } };
}

async function printedUser(user: PrintData["u"]): Promise<PrintData["u"]> {
  const { identity } = user ?? {};
  if (!identity) return user;
  const { stamp: location, config, ...rest } = identity;
  const stamp = await stampOf(location);
  return {
    ...user,
    identity: {
      ...rest,
      ...(config ? { config: withoutPasswords(config) } : {}),
      ...(stamp ? { stamp } : {}),
    },
  };
}

const isStillOpen = ({ _keys }: PrintSearchItem): boolean =>
  _keys !== undefined && presentKeys(_keys).patientKey === selCurrentPatientId(Store.instance.getState());

/** All that is known of the patient whose print was found. */
function history(item: PrintSearchItem): Pick<PrintData, "sessions" | "_currentPatientSummary"> {
  if (!isStillOpen(item)) throw createError("Pacient, ktorého záznamy sa majú tlačiť, už nie je otvorený.");
  const state = Store.instance.getState();
  return {
    sessions: Object.values(addLiveCurrentSession(selCurrentPatientValidSessions(state))),
    _currentPatientSummary: selCurrentPatientSummary(state) ?? {},
  };
}

/** The record may have been mended since its prints were listed, and one of them is printed again. */
const papersOf = (item: PrintSearchItem): PrintData | undefined =>
  item._keys && isStillOpen(item) ? currentDataForPrint(item._keys) : item._data;

/** What the data step begins with. */
export function startJob(item: PrintSearchItem, isExport: boolean): PrintJob & { data: JobData } {
  const { mergeDataOnExecFn: _, src = "", ...payload } = item.payloadSlim;
  const state = Store.instance.getState();
  const active = selPrinterProfilesCurrent(state);
  const stored = selPrinterProfiles(state)?.[item.displayName];
  return {
    ...payload,
    src,
    autoPrint: item.autoPrint,
    currentGlobalProfile: active,
    printerProfile: resolvePrinterProfile(item._printerProfile, stored, active),
    role: item.role ?? "printable",
    data: {
      ...payload,
      ...papersOf(item),
      export: isExport,
      ...(payload._includeHistory ? history(item) : {}),
    },
  };
}

/** Only what the data step has left. The store's records stay as they are. */
async function withContent({ s, sessions, ...data }: JobData): Promise<JobData> {
  const records = [...(s ? [s] : []), ...(sessions ?? [])];
  const contents = await renderRecords(records);
  const rendered = records.map((record, index): PrintRecord => ({ ...record, content: contents[index] }));
  const own = s ? rendered.shift() : undefined;
  return { ...data, ...(own ? { s: own } : {}), ...(sessions ? { sessions: rendered } : {}) };
}

/** The finished job, with what the data step has added. */
export async function finishJob(job: PrintJob & { data: JobData }, added: object): Promise<PrintJob> {
  const data = job["_dataToHtml"] ? await withContent(job.data) : job.data;
  const user = job["_namesOwner"] ? asDoctorOf(data) : data.u;
  const merged: { [name: string]: unknown } = { ...data, u: await printedUser(user) };
  for (const [name, value] of Object.entries(added)) merged[name] = deepMerge(merged[name], value);
  return { ...job, data: merged };
}
