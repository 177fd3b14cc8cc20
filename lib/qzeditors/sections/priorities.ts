/**
 * Lists the priorities in rising order; Section takes the second by index.
 */
export const SECTION_PRIORITIES = [
  { val: 0, name: "normal", label: "normálna priorita" },
  { val: 10, name: "higher", label: "vyššia priorita" },
  { val: 20, name: "highest", label: "vysoká priorita" },
] as const;
