import { type AuthInfo, HxApiError, loginToHx, post, setHxApiUrl } from "../../../lib/hx-api.ts";
import type { Hr } from "../../../shared/types/record.ts";

/** The account with which a plugin speaks to its own data server. */
export interface HxLogin {
  login: string;
  password: string;
  url: string;
}

/** Serves all records of this process. */
let account: AuthInfo | undefined;

/** Gives the new record; nothing when its sections went into the patient's results of the same day. */
export async function insertHrByPatientCode(
  patientCode: string,
  data: Hr,
  fallbackToRc: boolean,
  pushToExisting: boolean,
  { login, password, url }: HxLogin,
): Promise<unknown> {
  setHxApiUrl(url);
  try {
    account ??= await loginToHx(login, password);
    const payload = { patientCode, fallbackToRc, data, pushToExisting };
    return await post("hrs/byPatientCode", payload, account.token);
  } catch (error) {
    throw error instanceof HxApiError ? new Error(wordsOf(error)) : error;
  }
}

/** What the server said, which names the patient's code; its status alone would help nobody. */
function wordsOf({ message, body }: HxApiError): string {
  try {
    return JSON.parse(body).error.message;
  } catch {
    return message;
  }
}
