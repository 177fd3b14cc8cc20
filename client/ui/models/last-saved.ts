/**
 * Records as the server last had them, for those that were changed here. When the server sends such a record again, this
 * tells what it changed from what was written here.
 */
import type { DekurzJSON, Hr } from "../../../shared/types/record.ts";
import { isSame, isSameRecord, withArrived } from "../libs/merge-content.ts";

const records = new Map<string, Hr>();
/** Records that were sent, and whose answer has not come. */
const unanswered = new Map<string, Hr>();

/** A record of the store is about to be changed, and not saved yet. */
export function noteFirstChange(record: Hr): void {
  if (record.id && !records.has(record.id)) records.set(record.id, record);
}

/** The server has it like this now; records that were never changed here need no note. */
export function noteSaved(record: Hr): void {
  if (record.id && records.has(record.id)) records.set(record.id, record);
}

/** Records whose close was announced, with the insurers' answers, before its post was answered. */
const announced = new Set<string>();

/** What became of a record that was to be closed or cancelled. */
export function noteOutcome(id: string, record: Hr): void {
  if (unanswered.has(id)) announced.add(id);
  if (unanswered.has(id) || records.has(id)) records.set(id, record);
}

/** This window has saved it. The store may not know it like this yet: a form posts what is typed in it. */
export function notePosted(id: string, record: Hr): void {
  if (!announced.delete(id)) records.set(id, record);
  unanswered.delete(id);
}
export function noteSent(id: string, record: Hr): void {
  announced.delete(id);
  unanswered.set(id, record);
}

export const lastSaved = (id: string): Hr | undefined => records.get(id);

/** The server has just what was sent last: only the answer was lost. */
export function hasArrived(record: Hr & { id: string }): boolean {
  const sent = unanswered.get(record.id);
  return sent !== undefined && isSameRecord(sent, record);
}

/** Whether the server sent what this window knows; `shown` is the record here, should nobody have changed it. */
export const isKnown = (record: Hr & { id: string }, shown: Hr | undefined): boolean => {
  const saved = lastSaved(record.id) ?? shown;
  return hasArrived(record) || (saved !== undefined && isSameRecord(saved, record));
};

/** The content that this window and the server last agreed on. */
export function agreedContent(id: string, server: DekurzJSON): DekurzJSON | undefined {
  const [saved, sent] = [records, unanswered].map((all) => all.get(id) && (all.get(id)?.data ?? {}));
  return saved && sent ? withArrived(saved, sent, server) : saved;
}

type Body = { readonly [member: string]: unknown };
const patients = new Map<string, Body>();

/** The server has the patient like this now, in the form in which he is sent. */
export const notePatient = (id: string, body: Body): void => {
  patients.set(id, body);
};

/** The members that were changed here; nothing when it is not known what the server has. */
export function patientChanges(id: string, body: Body): Body | undefined {
  const saved = patients.get(id);
  return (
    saved && Object.fromEntries(Object.entries(body).filter(([name, value]) => !isSame(saved[name], value)))
  );
}

/** Of documents, as they last came from the server. */
const revisions = new Map<string, string>();
export function noteRevision(document: { readonly [member: string]: unknown } | null | undefined): void {
  const { id, _id = id, _rev: revision } = document ?? {};
  if (typeof _id === "string" && typeof revision === "string") revisions.set(_id, revision);
}
/** What another window has written is not in the text here yet: nothing may be written over it. */
export const noteBehind = (id: string): void => void revisions.set(id, "behind");
export const lastRevision = (id: string): string | undefined => revisions.get(id);
