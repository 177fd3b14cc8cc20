/** The data journal of the desktop host: what was sent and when, for the case that somebody has to ask. */
import { desktop, environment } from "../libs/environment.ts";
import { selCurrentUserName } from "../reducers/current-user.ts";
import { selCurrentPatientId, selCurrentPatientSessionId } from "../reducers/patient.ts";
import { Store } from "./store-adaptor.ts";

/** Users besides "admin" whose private diagnostics may be journalled: a setting of the installation. */
const privateUsers = (
  (import.meta as { env?: { VITE_PRIVATE_JOURNAL?: string } }).env?.VITE_PRIVATE_JOURNAL ?? ""
)
  .split(",")
  .filter(Boolean);

export function canLogPrivate(): boolean {
  const name = selCurrentUserName(Store.instance.getState());
  return name !== undefined && (name === "admin" || privateUsers.includes(name));
}

/** Writes an entry on the desktop; does nothing in a browser. */
export function qzSafeNet(
  action: string,
  data: unknown = "",
  id: string | null = null,
  privateOnly = false,
): void {
  const host = desktop();
  if (!host || (privateOnly && !canLogPrivate())) return;
  host.send("data-safenet", { action, data, id });
}

/** The calls above `fn`. */
export function getStackTrace(fn?: (...args: never[]) => unknown, lines = 10): string[] {
  const holder: { stack?: string } = {};
  const capture = (Error as { captureStackTrace?: (target: object, above?: unknown) => void })
    .captureStackTrace;
  if (capture) capture(holder, fn);
  else holder.stack = new Error().stack;
  return (holder.stack ?? "")
    .split("\n")
    .slice(1, lines + 1)
    .map((line) => line.trim());
}

export const analyzeTrace = (trace: readonly string[]) => ({
  sync: trace.some((line) => line.includes("Session.sync")),
  generator: trace.some((line) => line.includes("Generator")),
  workSaga: trace.find((line) => line.includes("workSaga")),
  trace,
});

let story: { time: string; entry: unknown }[] = [];
const isTold = (): boolean => environment.debug || canLogPrivate();

/** A step in the diagnostic story of the open record. */
export function logStory(entry: unknown): void {
  if (!isTold()) return;
  const state = Store.instance.getState();
  const place = { patientId: selCurrentPatientId(state), sessionId: selCurrentPatientSessionId(state) };
  story.push({ time: new Date().toISOString(), entry: { ...place, ...(entry as object) } });
}
export function commitStory(): void {
  if (story.length && isTold()) {
    qzSafeNet("story", story, selCurrentPatientSessionId(Store.instance.getState()));
  }
  story = [];
}
export function restartStory(): void {
  story = [];
}
