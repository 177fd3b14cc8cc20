import { Store } from "../../features/store-adaptor.ts";
import { buildRefKey, currentKey, reduxChangeKeyToRef } from "../../libs/ref-key.ts";
import { selSession } from "../../reducers/patient.ts";
import { postToHx } from "../../sagas/saving/hx-post.ts";
import type { PrintSearchItem } from "../definition.ts";

/** A browser opens no window much later than the key was pressed. */
const patience = 3000;

/** When the record was first stored. A new one is stored for that; nothing while the server is away. */
export async function firstStored({ _keys, _data }: PrintSearchItem): Promise<string | undefined> {
  const { patientKey, sessionKey } = _keys ?? {};
  if (_data?.s?.id || !patientKey || !sessionKey) return _data?.s?.ts;
  const key = buildRefKey("session", patientKey, sessionKey);
  const late = new Promise((resolve) => setTimeout(resolve, patience));
  await Promise.race([Store.instance.perform(postToHx, key), late]);
  const { primId, secId = null } = reduxChangeKeyToRef(currentKey(key));
  return selSession(Store.instance.getState(), primId, secId)?.ts;
}
