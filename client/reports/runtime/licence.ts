/** Groups of driving licences, as doctors list them. */

/** "d; D+E a T." has three groups: D, DE and T. */
export const licenceGroups = (list: string): string[] =>
  list
    .split(/[,;]|(?<=\w)\s+a\s+(?=\w)/)
    .map((group) =>
      group
        .replace(/\s*\+\s*|[\s.]+$/g, "")
        .trim()
        .toUpperCase(),
    )
    .filter(Boolean);

/** Drivers of cars and motorcycles are group 1, those of lorries and buses 2: each once, in the order of the list. */
export const driverGroups = (list: string): ("1" | "2")[] => [
  ...new Set(
    licenceGroups(list).flatMap((group) => (/^[ABT]/.test(group) ? "1" : /^[CD]/.test(group) ? "2" : [])),
  ),
];
