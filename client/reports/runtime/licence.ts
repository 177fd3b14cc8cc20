/** Groups of driving licences, as doctors list them. */

/** "d, DE a T" has three groups. */
export const licenceGroups = (list: string): string[] =>
  list.split(/,|(?<=\w)\s+a\s+(?=\w)/).map((group) => group.trim().toUpperCase());

/** Drivers of cars and motorcycles are group 1, those of lorries and buses 2: each once, in the order of the list. */
export const driverGroups = (list: string): ("1" | "2")[] => [
  ...new Set(
    licenceGroups(list).flatMap((group) => (/^[ABT]/.test(group) ? "1" : /^[CD]/.test(group) ? "2" : [])),
  ),
];
