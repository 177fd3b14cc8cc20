import { createHmac } from "node:crypto";
import { request as requestPlain } from "node:http";
import { request as requestSecure } from "node:https";
import { json } from "node:stream/consumers";

/** What the service issued to the practice. */
export interface Credentials {
  key: string;
  secret: string;
}

/** The service understood the request and says no, in words for the user. */
export interface Refusal {
  error: unknown;
  errmsg?: string;
}
export const isRefusal = (answer: object): answer is Refusal => "error" in answer && Boolean(answer.error);

/** HTTP Signatures (draft-cavage-http-signatures) over the date alone, which is what the service checks. */
export function sign({ key, secret }: Credentials, date: string): string {
  const signature = createHmac("sha256", secret).update(`date: ${date}`).digest("base64");
  return `Signature keyId="${key}",algorithm="hmac-sha256",headers="date",signature="${signature}"`;
}

/** Calls the service's REST interface below `address`. */
export class EcasenkaClient {
  readonly #address: string;
  readonly #credentials: Credentials;
  readonly #patience: number;

  /** `patience`: milliseconds until a call that has no whole answer fails. */
  constructor(address: string, credentials: Credentials, patience: number) {
    this.#address = address;
    this.#credentials = credentials;
    this.#patience = patience;
  }

  /** Fails unless the service answers with an object or a list. `fetch` would refuse the body of a GET. */
  async call<Answer extends object>(method: "GET" | "POST", path: string, body?: object): Promise<Answer> {
    const url = new URL(`${this.#address}/data/${path}/`);
    const text = body && JSON.stringify(body);
    const date = new Date().toUTCString();
    const signal = AbortSignal.timeout(this.#patience);
    const answer = await new Promise<unknown>((resolve, reject) => {
      const send = url.protocol === "https:" ? requestSecure : requestPlain;
      const headers = {
        date,
        authorization: sign(this.#credentials, date),
        ...(text && { "content-type": "application/json", "content-length": Buffer.byteLength(text) }),
      };
      send(url, { method, headers, signal }, (response) => {
        const { statusCode = 0 } = response;
        if (statusCode >= 200 && statusCode < 300) json(response).then(resolve, reject);
        else {
          response.resume();
          reject(new Error(`HTTP ${statusCode}`));
        }
      })
        .on("error", reject)
        .end(text);
    });
    if (typeof answer !== "object" || answer === null) throw new Error("an answer without content");
    return answer as Answer;
  }
}
