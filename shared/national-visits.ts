import { rcDigits } from "./clever-utils.ts";
import { hrTypes } from "./cs.ts";
import type { Hr } from "./types/record.ts";

/** The calendar closes a record of its own for an appointment: nobody has been examined. */
export const isOnlyBooked = ({ type, data }: Hr): boolean =>
  type === hrTypes.appointment && Object.keys(data ?? {}).every((code) => code === "_" || code === "obj");

const neverWritten: unknown[] = [hrTypes.accountingDocument, hrTypes.labResults];

/** Whether the national e-health system gets a visit when it is closed. `server/plugins.yml` has the same kinds. */
export const isWrittenNationally = (visit: Hr, rc: string | null | undefined): boolean =>
  Boolean(rcDigits(rc)) && !neverWritten.includes(visit.type) && !isOnlyBooked(visit);
