/*
 * Starts a REST application for tests over the models of patients, records and appointments, with
 * settings that note what is asked of them. Messages for plugins land in `told` and rebuilt
 * patient ids in `indexed`; both arrays are on the returned object and go on filling while the
 * application runs. A caller's models are added to the usual ones, while its settings replace
 * those of the same name.
 */
import { appointment } from "../common/models/appointment/model.ts";
import { deleteLog } from "../common/models/delete-log/model.ts";
import { hr } from "../common/models/hr/model.ts";
import { hrReporting } from "../common/models/hr-reporting/model.ts";
import { patient } from "../common/models/patient/model.ts";
import { patientInfo } from "../common/models/patient-info/model.ts";
import { stack } from "../common/models/stack/model.ts";
import { ConfigHelper } from "../lib/practice/config-helper.ts";
import type { PzsConfig } from "../lib/practice/types.ts";
import { startRestApp, type TestRestApp, type TestRestOptions } from "./rest-app.ts";

/** A general practitioner, a second one and a specialist of one practice. */
export const doctor = "A11111020@P22222333444";
export const colleague = "B55555020@P22222333444";
export const specialist = "C66666001@P22222333444";

export interface ToldPlugin {
  msg: string;
  identity?: string;
  // biome-ignore lint/suspicious/noExplicitAny: tests look at whatever came
  payload: any;
}

export interface ClinicalApp extends TestRestApp {
  /** What the plugins were told, in order. */
  told: ToldPlugin[];
  /** Patients whose search index was rebuilt, in order. */
  indexed: string[];
}

/** The models of patients, records and appointments over a practice with three doctors. */
export async function startClinicalApp(options: Partial<TestRestOptions> = {}): Promise<ClinicalApp> {
  const told: ToldPlugin[] = [];
  const indexed: string[] = [];
  const identities = [doctor, colleague, specialist];
  // Maps all three identities to the same roles: `rolesOf("lekar")` holds `{ roles: ["lekar"] }`
  // under `doctor`, `colleague` and `specialist` alike.
  const rolesOf = (...roles: string[]) => Object.fromEntries(identities.map((one) => [one, { roles }]));
  const source = { rebuildAllIndexesOn: async (ids: string[]) => void indexed.push(...ids) };
  const rest = await startRestApp({
    ...options,
    models: [patient, patientInfo, hr, hrReporting, appointment, deleteLog, stack, ...(options.models ?? [])],
    settings: {
      pzsConfig: Object.fromEntries(identities.map((one) => [one, { name: one }])) as unknown as PzsConfig,
      pzsAccount: { lekar: rolesOf("lekar"), sestra: rolesOf("sestra"), admin: rolesOf("admin") },
      qzSources: { getSourceCtlBySourceId: () => source },
      hxToUI: () => {},
      msgToHx: async (message: ToldPlugin, _info: object, callback?: (answers: false) => void) => {
        told.push(message);
        // Answers at once, so a sender that waits for its callback can go on.
        callback?.(false);
      },
      ...options.settings,
    },
  });
  // Is made from the application itself, so it can't stand among the settings above.
  rest.app.set("configHelper", new ConfigHelper(rest.app));
  // Taken before `Object.assign` replaces it on the same object; read later, it would be the new
  // `close` calling itself.
  const { close } = rest;
  return Object.assign(rest, {
    told,
    indexed,
    async close() {
      // Rebuilds still under way end before the application closes.
      await rest.models.patientInfo.finishRebuilds();
      await close();
    },
  });
}
