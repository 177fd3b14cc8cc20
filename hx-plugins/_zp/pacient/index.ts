/*
 * Chooses what to do for a message about an insured person and runs it. The outer call fixes
 * whether the insurer has health cards, the next one binds the connection, and the innermost is
 * the plugin's handler. It looks the message up in a table of tasks, falls back to the insurance
 * check, and gives the task a fresh PatientJob that carries data, response and patient key. The
 * response is started before the task runs and ended after it, whatever the outcome.
 */
import type { PluginHandler } from "../../../server/hxplugins/types.ts";
import { patientKeyOf } from "../codes.ts";
import type { ZpWs } from "../zp-ws.ts";
import {
  DajInterakciePoistenca,
  DajKodPreZdravotnuKartuPoistenca,
  DajLiekovuKartu,
  DajZdravotnuKartuPoistenca,
} from "./cards.ts";
import {
  AktualizujKontaktneUdajePoistenca,
  DajSymbolyPreUhradu,
  StornoSymbolovPreUhradu,
  showDebt,
  showDebtInDetail,
  ZaevidujUhradu,
} from "./debt.ts";
import { OverPoistenca } from "./insurance.ts";
import { PatientJob } from "./patient-job.ts";

interface Task {
  title: string;
  run(job: PatientJob): Promise<unknown>;
}

/** What the user picks in a message or in the print list; everything else checks the insurance. */
const tasks: { [msg: string]: Task } = {
  UI_HEALTH_CARD_CODE_REQUEST: {
    title: "Odoslanie SMS kódu na mobilné číslo poistenca",
    run: DajKodPreZdravotnuKartuPoistenca,
  },
  UI_HEALTH_CARD_CODE_SUBMIT: {
    title: "Získanie elektronickej zdravotnej karty poistenca",
    run: DajZdravotnuKartuPoistenca,
  },
  UI_GET_DEBT: { title: "Získanie výsky dlhu", run: showDebt },
  UI_GET_MED_CARD_INTERACTION: {
    title: "Získanie liekovej karty, prehľad interakcií",
    // Both requests run at once. Each reports its own failure, so one card still appears when the
    // other can't be had.
    run: (job) => Promise.all([DajLiekovuKartu(job), DajInterakciePoistenca(job)]),
  },
  UI_GET_DEBT_INFO: { title: "Získanie detailnej štruktúry dlhu poistenca", run: showDebtInDetail },
  UI_PAYMENT_START: { title: "Získanie platobných titulov", run: DajSymbolyPreUhradu },
  UI_PAYMENT_REGISTER: { title: "Poznačenie úhrady dlhu", run: ZaevidujUhradu },
  UI_PAYMENT_REGISTER_CONTACT_ACTUALIZATION: {
    title: "Poznačenie úhrady dlhu",
    // The order matters: the payment is registered only after the contact update has settled. That
    // also happens when no contact was typed, because the update then returns at once.
    run: (job) => AktualizujKontaktneUdajePoistenca(job).then(() => ZaevidujUhradu(job)),
  },
  UI_PAYMENT_CANCEL: { title: "Storno platobných symbolov", run: StornoSymbolovPreUhradu },
};

/** Insured-person services; an insurer may have no health cards. */
export const pacient =
  ({ hasHealthCard = true } = {}) =>
  (ws: ZpWs): PluginHandler =>
  (msg, data, response) => {
    // A stopped server left it: it may be a payment, or an SMS to the patient.
    if (response.isLeftOver) return false;
    const patientKey = patientKeyOf(data["patient"]);
    // The key names every message of the job, so without one nothing is started; the message still
    // counts as handled.
    if (!ws.isEnabled(data) || !patientKey) {
      response.end();
      return true;
    }
    // hasOwn keeps names inherited from Object, such as "toString", from being taken for tasks;
    // they lead to the insurance check like any unlisted message.
    const task: Task = (Object.hasOwn(tasks, msg) && tasks[msg]) || {
      title: "overovanie pacienta",
      run: (job) => OverPoistenca(job, hasHealthCard),
    };
    response.start(task.title);
    return task.run(new PatientJob(ws, data, response, patientKey)).finally(() => response.end());
  };
