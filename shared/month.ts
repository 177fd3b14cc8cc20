/** Months as the practice counts them: "YYYY/MM", by the local clock. */

/** The month in which a date lies; a month id comes back as it is. */
export function dateToMonthId(date: Date): string;
export function dateToMonthId(date: Date | string | undefined | null): string | undefined;
export function dateToMonthId(date: Date | string | undefined | null): string | undefined {
  if (!date) return undefined;
  if (typeof date === "string" && date.length === 7) return date;
  const day = new Date(date);
  return `${day.getFullYear()}/${String(day.getMonth() + 1).padStart(2, "0")}`;
}

const yearAndMonth = (monthId: string): [number, number] => [
  Number(monthId.slice(0, 4)),
  Number(monthId.slice(5, 7)) - 1,
];

/** The first and the last moment of a month. */
export interface Obdobie {
  from: Date;
  to: Date;
}

export function monthIdToObdobie(monthId: string | undefined): Obdobie | false {
  if (!monthId) return false;
  const [year, month] = yearAndMonth(monthId);
  return { from: new Date(year, month, 1), to: new Date(year, month + 1, 0, 23, 59, 59, 999) };
}

const monthNames = "január február marec apríl máj jún júl august september október november december".split(
  " ",
);

/** "január 2019" */
export function monthToString(monthId: string): string {
  const [year, month] = yearAndMonth(monthId);
  return `${monthNames[month]} ${year}`;
}
