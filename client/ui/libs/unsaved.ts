/**
 * What is written on a page and not saved. Whatever the program asks about or keeps when its page is left belongs here:
 * the browser then asks before the tab is closed or loaded anew.
 */
const guards = new Set<() => boolean>();

/** `isAtRisk` says whether something would be lost now. Gives the function that ends the watch. */
export function guardUnsaved(isAtRisk: () => boolean): () => void {
  guards.add(isAtRisk);
  return () => void guards.delete(isAtRisk);
}

/** What is still being typed counts only after `flushEditors`. */
export const hasUnsaved = (): boolean => [...guards].some((isAtRisk) => isAtRisk());
