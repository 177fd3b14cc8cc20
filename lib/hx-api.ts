import { request as requestHttp } from "node:http";
import { request as requestHttps } from "node:https";
import { text } from "node:stream/consumers";
import type { AlterTask } from "../shared/types/alter-task.ts";

/** A refused request, with the answer that came. */
export class HxApiError extends Error {
  readonly status: number;
  readonly body: string;
  constructor(method: string, path: string, status: number, body: string) {
    super(`${method} ${path}: ${status}`);
    this.name = "HxApiError";
    this.status = status;
    this.body = body;
  }
}

export interface AuthInfo {
  token: string;
  userId: string;
  userData: { userName: string; identities?: { [identity: string]: unknown }; [member: string]: unknown };
  /** The account's first one. */
  identity: string | undefined;
}

let base = "http://127.0.0.1:3000/api/";

/** The REST root of the data server for all callers in this process. */
export function setHxApiUrl(url: string): void {
  const trimmed = url.trim();
  base = trimmed.endsWith("/") ? trimmed : `${trimmed}/`;
}

const pair = (name: string, value: unknown): string =>
  `${encodeURIComponent(name)}=${encodeURIComponent(typeof value === "object" ? JSON.stringify(value) : String(value))}`;

function queryOf(token?: string, userId?: string, filter: { [name: string]: unknown } = {}): string {
  const pairs = Object.entries({ access_token: token || undefined, user_id: userId || undefined, ...filter })
    .filter(([, value]) => value !== undefined)
    .map(([name, value]) => pair(name, value));
  return pairs.length ? `?${pairs.join("&")}` : "";
}

/** Sends a JSON body with any method, which `fetch` refuses to do with a GET. */
async function send(method: string, path: string, query: string, payload?: unknown, identity?: string) {
  const url = new URL(base + path + query);
  const body = payload === undefined || payload === null ? undefined : JSON.stringify(payload);
  const answer = await new Promise<{ status: number; body: string }>((resolve, reject) => {
    const request = (url.protocol === "https:" ? requestHttps : requestHttp)(url, {
      method,
      headers: {
        accept: "application/json",
        ...(body !== undefined && {
          "content-type": "application/json",
          "content-length": Buffer.byteLength(body),
        }),
        ...(identity && { identity }),
      },
    });
    request.once("error", reject);
    request.once("response", (response) => {
      text(response).then((content) => resolve({ status: response.statusCode ?? 0, body: content }), reject);
    });
    request.end(body);
  });
  if (answer.status < 200 || answer.status > 299)
    throw new HxApiError(method, path, answer.status, answer.body);
  return answer.body;
}

// An answer without content (204) is nothing.
const parse = (body: string): unknown => (body === "" ? undefined : JSON.parse(body));

type Call = (
  path: string,
  payload?: unknown,
  token?: string,
  userId?: string,
  identity?: string,
) => Promise<unknown>;

const caller =
  (method: string): Call =>
  async (path, payload, token, userId, identity) =>
    parse(await send(method, path, queryOf(token, userId), payload, identity));

export const post = caller("POST");
export const get = caller("GET");
export const patch = caller("PATCH");

/** The members of the filter go into the query, nested ones as JSON. */
export async function del(
  path: string,
  filter?: { [name: string]: unknown },
  token?: string,
  userId?: string,
  identity?: string,
): Promise<unknown> {
  const empty = Object.keys(filter ?? {}).find((name) => filter?.[name] === undefined);
  // Left out, it would delete more than was meant.
  if (empty) throw new TypeError(`DELETE ${path}: "${empty}" has no value`);
  return parse(await send("DELETE", path, queryOf(token, userId, filter), undefined, identity));
}

export async function loginToHx(username: string, password: string): Promise<AuthInfo> {
  const { id: token, userId } = (await post("accounts/login", { username, password })) as {
    id: string;
    userId: string;
  };
  const hello = await send("GET", "hello", queryOf(token, userId));
  const { user: userData } = JSON.parse(hello) as { user: AuthInfo["userData"] };
  return { token, userId, userData, identity: Object.keys(userData?.identities ?? {})[0] };
}

/** Changes many stored records, one task after the other. */
export const alterHr = (bulkPayload: AlterTask[], token?: string, userId?: string, identity?: string) =>
  post("hrs/alter", { bulkPayload }, token, userId, identity);

/** An open record without owner and patient: the server fills them in when it is posted by patient code. */
export const prepareNewHr = (type: string, time: string | Date, summary: string, code: string) => ({
  state: 0,
  time,
  type,
  data: {} as { [sectionType: string]: unknown[] },
  patientId: null,
  code,
  summary,
});
