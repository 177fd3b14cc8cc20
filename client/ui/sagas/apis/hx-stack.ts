/*
 * Reads the stack from the data server, sends changes to it as JSON Patch operations, or starts a
 * new one. These calls answer with `err` on failure; the sending at the end of the page answers
 * nothing.
 */
import type { Operation } from "fast-json-patch";
import type { StackData } from "../../reducers/stack.ts";
import { orErr } from "./api-helpers.ts";
import { apiS, encodePath } from "./endpoint.ts";

type Failable<T> = Promise<T | { err: unknown }>;

export const hxFetchStack = (): Failable<StackData> => orErr(() => apiS.get(["stacks", "data"]));

export const hxPostStack = (changes: readonly Operation[]): Failable<unknown> =>
  orErr(() => apiS.post(["stacks", "data"], changes));

/** The page is left, and nobody will hear the answer. The browser brings it to its end even then. */
export function sendLastOfStack(changes: readonly Operation[]): void {
  const headers = { "Content-Type": "application/json" };
  // Browsers limit the body of keepalive requests to 64 KiB.
  const request = { method: "POST", headers, body: JSON.stringify(changes), keepalive: true };
  apiS.fetch(encodePath(["stacks", "data"]), request).catch(() => {});
}

/**
 * Only these three fields are sent, not the whole stack.
 */
export const hxStartNewStack = ({ pastPatientsList, patientsList, patients }: StackData): Failable<unknown> =>
  orErr(() => apiS.post(["stacks", "start-new"], { pastPatientsList, patientsList, patients }));
