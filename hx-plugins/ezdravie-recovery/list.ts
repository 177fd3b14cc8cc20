/** The list behind the reminder: whose visits wait, and what each of them lacks. */
import type { ServerApp } from "../../lib/application.ts";
import { reasonOf } from "../../lib/ezdravie/reasons.ts";
import type { EzRecoveryRecord, WaitingVisits } from "../../lib/ezdravie/waiting.ts";
import type { Logger } from "../../lib/logger.ts";
import { patientText } from "../../shared/same-person.ts";
import { asText } from "../../shared/scalar.ts";
import { dateTimeSlovak } from "../../shared/time-helper.ts";
import type { GridRow, SheetDef } from "../../shared/types/grid.ts";
import { isHis, nextTry } from "./resend.ts";

/** There a visit can be corrected: what waits takes the change. */
export const waitingGrid = {
  label: "Neodoslané záznamy do eZdravie",
  defaultAction: "openHistory",
} satisfies SheetDef;

type Listed = Pick<EzRecoveryRecord, "idPrPzs" | "msg" | "retry" | "repeated"> & {
  /**
   * Kept so that the reminder can leave out visits whose file has disappeared while the list was
   * made.
   */
  file: string;
  visit: string;
  patient: string;
  time: string;
};

/** All in one query. Without names, the visits can still be opened. */
async function namesOf(ids: string[], { models }: ServerApp, log: Logger): Promise<Map<string, string>> {
  try {
    // A patient with several waiting visits is asked for once.
    const patients = await models.patient.find({ where: { id: [...new Set(ids)] } });
    return new Map(patients.map((patient) => [patient.id, patientText(patient)]));
  } catch (error) {
    log.error({ err: error }, "the patients of waiting visits can't be read");
    return new Map();
  }
}

/** Those of all doctors, the latest visit first, each with its file. */
export async function listWaiting(
  waiting: WaitingVisits,
  app: ServerApp,
  log: Logger,
): Promise<{ file: string; row: GridRow }[]> {
  const all: Listed[] = [];
  // Only what the rows need is kept of each record; a missing patient or time becomes an empty
  // text.
  for await (const { file, record } of waiting.records()) {
    const { idPrPzs, msg, retry, repeated, session } = record;
    const { id: visit, patientId: patient = "", time = "" } = session;
    all.push({ file, idPrPzs, msg, retry, repeated, visit, patient, time });
  }
  // Times are compared as text, the greater first, so visits without a time come last.
  all.sort((a, b) => (a.time < b.time ? 1 : -1));
  const patients = all.map(({ patient }) => patient).filter(Boolean);
  const names = await namesOf(patients, app, log);
  const settings = Object.values(app.get("pzsConfig"));
  // Matches an identity through isHis or by its code; when none fits, the id itself is shown.
  const doctorOf = (id: string) =>
    settings.find((one) => isHis(one, id) || asText(one.code) === id)?.name ?? id;
  // `tries` is what remains, retry and repeated, from which nextTry derives the earliest moment
  // for sending.
  return all.map(({ file, visit, patient, time, idPrPzs, msg, ...tries }) => {
    // A moment still ahead is shown as "od" with its date and time, one that has passed as "hneď".
    // The text is fixed when the list is made and doesn't change as time goes by.
    const from = nextTry(tries);
    const row = {
      _idp: patient,
      _idhr: visit,
      Pacient: names.get(patient) ?? "",
      Vyšetrenie: time && dateTimeSlovak(time),
      Lekár: doctorOf(idPrPzs),
      Dôvod: reasonOf(msg),
      "Možno odoslať": from > Date.now() ? `od ${dateTimeSlovak(from)}` : "hneď",
    };
    return { file, row };
  });
}
