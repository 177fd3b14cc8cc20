/**
 * Records whose fate only the server knows: a closing was posted and no answer came. They are shown, but take no
 * input until the answer is there. Kept by reference key.
 */
import { shallowReactive } from "vue";

const locked = shallowReactive(new Set<string>());

/** Gives back how to unlock it. */
export function lockRecord(refKey: string): () => void {
  locked.add(refKey);
  return () => locked.delete(refKey);
}

export const isRecordLocked = (refKey: string | null): boolean => refKey !== null && locked.has(refKey);
