import { filesConfig } from "../../configs/files-config.ts";
import { toDataAddress } from "../../libs/data-address.ts";
import { apiS, encodePath } from "../../sagas/apis/endpoint.ts";

/** Nobody waits longer for a paper that can be stamped by hand. */
const patience = 10_000;

async function fetchPicture(name: string): Promise<string> {
  const path = encodePath(["attachments", filesConfig.container, "download", name]);
  const answer = await apiS.fetch(path, { signal: AbortSignal.timeout(patience) });
  if (!answer.ok) throw answer;
  return toDataAddress(await answer.blob());
}

const pictures = new Map<string, Promise<string>>();

/** The doctor's stamp itself: a report window has no login to fetch it with. */
export async function loadStamp(location: string | undefined): Promise<string | undefined> {
  const [, name] = /^hx:\/\/(.+)$/.exec(location ?? "") ?? [];
  if (!name) return undefined;
  const loading = pictures.get(name) ?? fetchPicture(name);
  pictures.set(name, loading);
  // The next print tries again.
  loading.catch(() => pictures.delete(name));
  return loading;
}
