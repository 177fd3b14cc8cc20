/**
 * Entries of the print list whose answer is not there yet: they are complete, but not offered. Whoever builds the
 * answer takes the switch out.
 */
export const readyParts = {
  /** The desktop has no windows for the laboratories' portals. */
  laboratoryPortals: false,
};
export type Part = keyof typeof readyParts;
