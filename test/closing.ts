/*
 * Extends the clinical application with the models of a month's closing and puts the demo practice
 * in place of its three doctors. Tests fill it through `store` and then send their requests with
 * the identity set here.
 */
import { account } from "../common/models/account/model.ts";
import { attachment } from "../common/models/attachment/model.ts";
import { doklad } from "../common/models/doklad/model.ts";
import { month } from "../common/models/month/model.ts";
import { sequence } from "../common/models/sequence/model.ts";
import type { RecordItem } from "../lib/closing/types.ts";
import { pBulkDocs } from "../lib/model-helper.ts";
import { lipova, openPractice } from "./claims.ts";
import { type ClinicalApp, startClinicalApp } from "./clinical-app.ts";
import type { TestRestOptions } from "./rest-app.ts";

export interface ClosingApp extends ClinicalApp {
  /** Stores visits with their patients, as `visit` of `claims.ts` makes them. */
  store(items: RecordItem[]): Promise<void>;
}

/** The demo practice over REST with all that a closing needs; its callers work as `lipova`. */
export async function startClosing(options: Pick<TestRestOptions, "folder"> = {}): Promise<ClosingApp> {
  const rest = await startClinicalApp({
    ...options,
    models: [month, doklad, sequence, attachment, account],
    settings: { qzUnifyDekurzType: () => "DO_DAVKY" },
  });
  // Comes after the start because it overwrites `pzsConfig`, `configHelper` and `qzSources`, which
  // `startClinicalApp` has set.
  openPractice(rest.app);
  rest.headers["identity"] = lipova;
  return Object.assign(rest, {
    async store(items: RecordItem[]) {
      // One entry for a patient, however many visits: Novák on the 5th and 6th gives one patient
      // and the records `Novák5` and `Novák6`. Visits without `data` add only their record.
      const patients = new Map(items.flatMap(({ data }) => (data ? [[data._id, data]] : [])));
      const documents = [
        ...[...patients.values()].map((data) => ({ ...data, loopbackModel: "patient" })),
        ...items.map(({ hr }) => ({ ...hr, loopbackModel: "hr" })),
      ];
      // Patients and records go in together, told apart by `loopbackModel`; `id` is dropped and
      // `_id` identifies them.
      await pBulkDocs(
        rest.models.hr,
        documents.map(({ id: _, ...document }) => document),
      );
    },
  });
}
