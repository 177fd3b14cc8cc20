import { type DateValue, toDate } from "./time-helper.ts";

/** Urgency of a flu vaccination. */
export const LEN_ZOBRAZ = 1;
export const PORAD = 2;
export const OCKUJ_TERAZ = 3;

/** From this age the insurers pay for the vaccination and expect it. */
const AGE_FROM = 59;

export interface Obdobie {
  from: Date;
  to: Date;
}

/** The flu season of the date: 1 September to 31 March, both at local midnight. False in the months between. */
export function aktualneObdobie(date: DateValue): Obdobie | false {
  const day = toDate(date);
  const month = day.getMonth();
  if (month > 2 && month < 8) return false;
  const year = day.getFullYear() - (month > 7 ? 0 : 1);
  return { from: new Date(year, 8, 1), to: new Date(year + 1, 2, 31) };
}

const isIn = ({ from, to }: Obdobie, date: Date) => date >= from && date <= to;

export function dolezitostOckovaniaChr(
  vekRoky: number,
  posledneOckovany: DateValue | null | undefined | false,
  today: DateValue = new Date(),
): 1 | 2 | 3 | false {
  const season = aktualneObdobie(today);
  if (!posledneOckovany) {
    if (vekRoky < AGE_FROM) return false;
    return season ? OCKUJ_TERAZ : PORAD;
  }
  if (!season) return PORAD;
  if (!isIn(season, toDate(today))) return LEN_ZOBRAZ;
  return isIn(season, toDate(posledneOckovany)) ? LEN_ZOBRAZ : OCKUJ_TERAZ;
}
