/*
 * Reports a record dated more than an hour back; exactly one hour, a future time or no time
 * passes.
 */
import { dateTimeSlovak, toDate } from "../time-helper.ts";
import { failWithAll, type Validator } from "./validator.ts";

const HOUR = 3_600_000;

export const validateHrTime: Validator = async (_patient, { time }) => {
  if (!time || Date.now() - toDate(time).getTime() <= HOUR) return;
  failWithAll([
    `dátum a čas dekurzu (${dateTimeSlovak(time)}) je starší ako hodina, možno by ste ho mali aktualizovať`,
  ]);
};
