import { dateToMonthId } from "../../../shared/month.ts";
import type { ListedMonth } from "../../../shared/types/months.ts";
import { createAction } from "./create-action.ts";
import { createReducer } from "./create-reducer.ts";
import type { RootState } from "./index.ts";

/** A month that was closed or simulated. */
export interface Month extends ListedMonth {
  /** "YYYY/MM". */
  id: string;
}
export type MonthState = readonly Month[];

export const redSetMonths = createAction<MonthState>("RED_SET_MONTHS");

/** What the print list asks of the monthly closing. */
export interface ClosingRequest {
  contextId: string;
  obdobie: string;
  /** With which the month was calculated: by now the window may work for another practice. */
  identity?: string;
  closeReporting?: boolean;
  reset?: boolean;
  faOpts?: object;
  serveBundle?: boolean;
}
export const sagaUzavierkaZip = createAction<ClosingRequest>("SAGA_UZAVIERKA_ZIP");
export const sagaUzavierkaFinalize = createAction<ClosingRequest>("SAGA_UZAVIERKA_FINALIZE");
export const sagaUzavierkaReset = createAction<ClosingRequest>("SAGA_UZAVIERKA_RESET");
export const sagaUzavierkaRemoteDialog = createAction<
  Pick<ClosingRequest, "contextId" | "obdobie" | "identity">
>("SAGA_UZAVIERKA_REMOTE_DIALOG");
export const sagaSequenceChangeVars = createAction<{
  sequenceName: string;
  pattern: string;
  sequenceResult: string;
  /** Goes on from it also when others have those behind it. */
  isSure?: boolean;
  /** The sequence field that shows the result. */
  field?: { setValue(value: string, isDefault: boolean): void };
}>("SAGA_SEQUENCE_CHANGE_VARS");

export const month = createReducer<MonthState>([], (on) => {
  on(redSetMonths, (_, months) => months);
});

export const isClosed = ({ isFinalized, seqIdx }: Month): boolean =>
  Boolean(isFinalized && seqIdx?.list?.length);

/** The batch kind makes no difference: a month closes for all of them. */
export function selIsMonthClosed(state: RootState, time: string | Date, _kind?: string): boolean {
  const closed = state
    .get("month")
    .filter(isClosed)
    .map(({ id }) => id)
    .sort()
    .at(-1);
  return closed !== undefined && dateToMonthId(new Date(time)) <= closed;
}

/** The newest ones, the last month first. */
export const lastMonths = (months: MonthState, count: number): string[] =>
  months
    .map(({ id }) => id)
    .sort()
    .reverse()
    .slice(0, count);
