import { isTempSessionId } from "../../../../shared/clever-data.ts";
import type { Hr } from "../../../../shared/types/record.ts";
import { presentKeys } from "../../commands/current-data-for-print.ts";
import { Store } from "../../features/store-adaptor.ts";
import { buildRefKey } from "../../libs/ref-key.ts";
import { selSession } from "../../reducers/patient.ts";
import { hasErr } from "../../sagas/apis/api-helpers.ts";
import { hxFetchPatientSession } from "../../sagas/apis/hx-patient.ts";
import { postToHx } from "../../sagas/saving/hx-post.ts";
import type { PrintSearchItem } from "../definition.ts";

/** For papers with the national number of the record, which follows from the moment when it was first stored. */
export async function numberedRecord(item: PrintSearchItem): Promise<{ s?: { ts: string } }> {
  const ts = item._data?.u?.ispzsInstallId ? await firstStored(item) : undefined;
  return ts ? { s: { ts } } : {};
}

/** A browser opens no window much later than the key was pressed. */
const patience = 3000;

/** Some imported records don't say when they were stored. */
const storedAt = (record: Partial<Hr> | undefined): string | undefined =>
  record?.id ? (record.ts ?? record.time) : undefined;

/** When the record was first stored. A new one is stored for that; nothing while the server is away. */
async function firstStored({ _keys, _data }: PrintSearchItem): Promise<string | undefined> {
  if (!_keys || _data?.s?.id) return storedAt(_data?.s);
  const stored = (): Hr | undefined => {
    const { patientKey, sessionKey } = presentKeys(_keys);
    return selSession(Store.instance.getState(), patientKey, sessionKey);
  };
  if (!stored()?.id) {
    const late = new Promise((resolve) => setTimeout(resolve, patience));
    const { patientKey, sessionKey } = _keys;
    await Promise.race([
      Store.instance.perform(postToHx, buildRefKey("session", patientKey, sessionKey)),
      late,
    ]);
  }
  // Who calls the next patient at once may have left this one already.
  const { patientKey, sessionKey } = presentKeys(_keys);
  const isKnown = stored() || !patientKey || !sessionKey || isTempSessionId(sessionKey);
  const record = isKnown ? stored() : await hxFetchPatientSession(patientKey, sessionKey);
  return hasErr(record) ? undefined : storedAt(record as Hr | undefined);
}
