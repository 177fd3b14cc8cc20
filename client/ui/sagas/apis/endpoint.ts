import { uniqueId } from "../../../../lib/qzeditors/unique-id.ts";
import { normalizeError, UiError } from "../../libs/ui-error.ts";

export type Query = { readonly [name: string]: unknown };

const isEmpty = (value: unknown): boolean =>
  value === undefined || value === null || (Array.isArray(value) && value.length === 0);

function* pairs(name: string, value: unknown): Generator<[string, string]> {
  if (isEmpty(value)) return;
  if (Array.isArray(value)) {
    for (const [index, item] of value.entries()) {
      const isObject = typeof item === "object" && item !== null;
      yield* pairs(isObject ? `${name}[${index}]` : `${name}[]`, item);
    }
  } else if (typeof value === "object" && !(value instanceof Date)) {
    for (const [key, member] of Object.entries(value as Query)) yield* pairs(`${name}[${key}]`, member);
  } else {
    yield [name, value instanceof Date ? value.toISOString() : String(value)];
  }
}

/** Bracket notation, as in `filter[where][originHrId]=5`; missing members and empty lists are left out. */
export function queryString(query: Query | undefined): string {
  const all = Object.entries(query ?? {}).flatMap(([name, value]) => [...pairs(name, value)]);
  return all.map(([name, value]) => `${encodeURIComponent(name)}=${encodeURIComponent(value)}`).join("&");
}

/** A file name or code may hold anything; as a part of the path it must not become another path. */
export function encodePath(parts: readonly string[]): string {
  return parts
    .map((part) => {
      if (!part || part === "." || part === "..") {
        throw new TypeError(`"${part}" can't be a part of the path ${parts.join("/")}`);
      }
      return encodeURIComponent(part);
    })
    .join("/");
}

/** `["patients", id, "hrs"]`; a text is one part too. */
export type Path = string | readonly string[];

export interface CallOptions {
  query?: Query;
  /** An object goes as JSON, a form as it is. */
  body?: unknown;
  signal?: AbortSignal;
  headers?: { [name: string]: string };
}

interface Session {
  server: string;
  token: string | null;
  identity: string | null;
  spark: string | null;
}

const session: Session = { server: "", token: null, identity: null, spark: null };

/** Address of the data server, with "/" at its end; set at login. */
export const endpointUrl = (): string => session.server;

export function configureEndpoint(patch: Partial<Session>): void {
  Object.assign(session, patch);
  if (session.server && !session.server.endsWith("/")) session.server += "/";
}

/** Called when the server no longer knows the token. */
let onUnauthorized = (): void => {};
export const whenUnauthorized = (listener: () => void): void => {
  onUnauthorized = listener;
};

/**
 * Where this window finds what the server has made: behind a proxy, the server knows itself by another name.
 */
export const serverAddress = (address: string): string =>
  new URL(address.replace(/^https?:\/\/[^/]*\//i, endpointUrl()), `${endpointUrl()}api/`).href;

export const accessToken = (): string | null => session.token;

/** One side of the data server's API: calls with the user's access token, or without. */
export class Endpoint {
  private readonly isSecured: boolean;
  private readonly identity: string | undefined;

  /** `identity`: another one than the window works in by now. */
  constructor(isSecured: boolean, identity?: string) {
    this.isSecured = isSecured;
    this.identity = identity;
  }

  get baseUrl(): string {
    return `${session.server}api/`;
  }

  /** For callers that make their own requests: `client.fetch(path, options)`, `client.baseUrl`. */
  get client(): this {
    return this;
  }

  headers(): { [name: string]: string } {
    const { token, spark } = session;
    const identity = this.identity ?? session.identity;
    if (!this.isSecured) return {};
    return {
      ...(token ? { Authorization: token } : {}),
      ...(identity ? { identity } : {}),
      ...(spark ? { spark } : {}),
    };
  }

  fetch(path: string, options: RequestInit = {}): Promise<Response> {
    const headers = {
      ...this.headers(),
      // The browser sends a request again by itself when its connection breaks before the answer.
      ...(options.method === "POST" && { "request-id": uniqueId() }),
      ...(options.headers as { [name: string]: string } | undefined),
    };
    return fetch(this.baseUrl + path, { ...options, headers });
  }

  async call<T = unknown>(
    method: string,
    path: Path,
    { query, body, signal, headers }: CallOptions = {},
  ): Promise<T> {
    const parts = typeof path === "string" ? [path] : path;
    const search = queryString(query);
    const response = await this.fetch(encodePath(parts) + (search && `?${search}`), {
      method,
      headers: { Accept: "application/json", "Content-Type": "application/json", ...headers },
      ...(body === undefined ? {} : { body: JSON.stringify(body) }),
      ...(signal ? { signal } : {}),
    });
    if (response.status === 401 && this.isSecured && session.token) onUnauthorized();
    if (response.status < 200 || response.status >= 400) throw await normalizeError(response);
    const text = await response.text();
    return (text ? JSON.parse(text) : null) as T;
  }

  get<T = unknown>(path: Path, query?: Query): Promise<T> {
    return this.call<T>("GET", path, query ? { query } : {});
  }

  post<T = unknown>(path: Path, body?: unknown): Promise<T> {
    return this.call<T>("POST", path, { body });
  }

  put<T = unknown>(path: Path, options: CallOptions = {}): Promise<T> {
    return this.call<T>("PUT", path, options);
  }

  patch<T = unknown>(path: Path, options: CallOptions = {}): Promise<T> {
    return this.call<T>("PATCH", path, options);
  }

  /** A condition without its value would vanish from the query, and "this month" become "all months". */
  async delete<T = unknown>(path: Path, query?: Query): Promise<T> {
    const isOpen = (value: unknown): boolean =>
      isEmpty(value) ||
      value === "" ||
      (typeof value === "object" && !(value instanceof Date) && Object.values(value as Query).some(isOpen));
    if (query && (Object.keys(query).length === 0 || Object.values(query).some(isOpen))) {
      throw new UiError("Chýba údaj, podľa ktorého sa má mazať.");
    }
    return this.call<T>("DELETE", path, query ? { query } : {});
  }
}

export const apiS = new Endpoint(true);
export const apiU = new Endpoint(false);
/** For what goes on in the identity in which it began, whoever is chosen meanwhile. Without one, it is that of now. */
export const apiAs = (identity: string | undefined): Endpoint => new Endpoint(true, identity);
