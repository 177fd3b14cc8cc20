/** The request itself. A document is created once, also when the answer to its first post got lost. */
import { createError, normalizeError, type UiError } from "../../features/errors.ts";
import type { Created } from "../../models/index.ts";
import { lastRevision, noteRevision, patientChanges } from "../../models/last-saved.ts";
import { apiS, encodePath, type Path } from "../apis/endpoint.ts";

type Body = { readonly [name: string]: unknown };

/**
 * Creates that got no answer, with what was sent: the server may have stored them all the same. By the next try, time
 * or code may have been corrected.
 */
const unanswered = new Map<string, readonly Body[]>();

export const mayBeStored = (key: string): boolean => unanswered.has(key);

/** A new document is on its way: until it has an answer, the next try looks for it first. */
export function noteCreate(key: string, body: Body): void {
  unanswered.set(key, [...(unanswered.get(key) ?? []), body]);
}
export const noteAnswer = (key: string): void => void unanswered.delete(key);

export const isUnanswered = ({ details: { statusCode } }: UiError): boolean =>
  statusCode === undefined || statusCode === 408 || statusCode >= 500;

const isSame = (stored: Body, sent: Body, names: readonly string[]): boolean =>
  names.every((name) => JSON.stringify(stored[name] ?? null) === JSON.stringify(sent[name] ?? null));
/** Members that the server adds to a patient. */
const serversOwn = ["id", "_id", "_rev", "ts", "loopbackModel", "rcClean"];

/** How the document that a create left on the server is found, and told from all others. */
const created: {
  readonly [type: string]: { where?: readonly string[]; isOurs: (stored: Body, sent: Body) => boolean };
} = {
  // The doctor may have typed a patient who has been here for years: nothing of him may be replaced.
  patient: {
    where: ["code"],
    isOurs: (stored, sent) =>
      isSame(
        stored,
        sent,
        Object.keys(stored).filter((name) => !serversOwn.includes(name)),
      ),
  },
  session: { isOurs: (stored, sent) => isSame(stored, sent, ["time", "u"]) },
  reporting: {
    where: ["originHrId"],
    isOurs: (stored, sent) => isSame(stored, sent, ["originHrId", "mode"]),
  },
  appointment: {
    where: ["start", "end"],
    isOurs: (stored, sent) => isSame(stored, sent, ["start", "end", "title", "ref"]),
  },
};

/** What an earlier try without an answer has stored. */
export async function findCreated(key: string, type: string, url: Path): Promise<Created | undefined> {
  const { where, isOurs } = created[type] as (typeof created)[string];
  for (const body of unanswered.get(key) ?? []) {
    const filter = where && { where: Object.fromEntries(where.map((name) => [name, body[name]])) };
    const found = await apiS.get<(Body & Created)[]>(url, filter ? { filter } : undefined);
    const ours = found.find((stored) => isOurs(stored, body));
    if (ours) return ours;
  }
  return undefined;
}

/** A network that swallows a request must not hold the queue for ever. Closing a record may take 40 s. */
const postTimeout = 90_000;
const readTimeout = 10_000;
/** Longer ones the browser refuses to bring to their end, counted in bytes of all together. */
const keptLength = 30_000;

/** With a revision, the server refuses (409) to write over a newer one. */
export async function send(
  method: string,
  path: Path,
  body?: unknown,
  revision?: string,
): Promise<Partial<Created> | null> {
  const signal = AbortSignal.timeout(method === "GET" ? readTimeout : postTimeout);
  const headers = revision && { headers: { "If-Match": revision } };
  const answer = await apiS.call<Partial<Created> | null>(method, path, { body, signal, ...headers });
  noteRevision(answer as Body | null);
  return answer;
}

export const below = (url: Path, id: string): string[] => [...(typeof url === "string" ? [url] : url), id];

export async function create(key: string, type: string, url: Path, body: Body): Promise<Created> {
  const existing = await findCreated(key, type, url);
  if (existing) {
    await send("PUT", below(url, existing.id), body);
    unanswered.delete(key);
    return existing;
  }
  try {
    const answer = await send("POST", url, body);
    if (!answer?.id) throw createError("Server neuložil záznam.");
    unanswered.delete(key);
    return { id: String(answer.id), ts: answer.ts };
  } catch (error) {
    const normalized = await normalizeError(error);
    const isKnown = unanswered.get(key)?.some((earlier) => created[type]?.isOurs(earlier, body));
    if (isUnanswered(normalized) && !isKnown) noteCreate(key, body);
    throw normalized;
  }
}

/**
 * Another window may have changed the patient since he was loaded here: his new insurer must not give way to the old
 * one because somebody corrected an e-mail address. So of a patient, only what was changed here is sent.
 */
export async function update(
  type: string,
  path: string[],
  id: string,
  body: Body,
  revision?: string,
): Promise<object | null> {
  const changes = type === "patient" ? patientChanges(id, body) : undefined;
  if (!changes) return send("PUT", path, body, revision);
  return Object.keys(changes).length > 0 ? send("PATCH", path, changes) : null;
}

/**
 * The page is left, and nobody will hear the answer. The browser brings small requests to their end even then. Where
 * another window has written meanwhile, its text stays.
 */
export function sendLast(
  key: string,
  type: string,
  url: Path,
  id: string | null | undefined,
  body: Body,
): void {
  const changes = id && type === "patient" ? patientChanges(id, body) : undefined;
  const content = JSON.stringify(changes ?? body);
  const revision = id && !changes && lastRevision(id);
  // It may come back from the browser's memory, and must not create the document a second time.
  if (!id) noteCreate(key, body);
  apiS
    .fetch(encodePath(id ? below(url, id) : [url].flat()), {
      method: !id ? "POST" : changes ? "PATCH" : "PUT",
      headers: { "Content-Type": "application/json", ...(revision && { "If-Match": revision }) },
      body: content,
      keepalive: content.length < keptLength,
    })
    .catch(() => {});
}
