/*
 * Counts the practice's records over all patients and writes the result as one JSON file. Patients
 * are streamed in chunks, and each is folded into one running total, so the records needn't be
 * held all at once. The total is kept on the instance, so make has to finish before toFiles;
 * otherwise an empty one is written.
 */
import type { PatientStats } from "../../info/batch.ts";
import type { PatientItem } from "../../info/types.ts";
import { sortObjectPropertiesByKey } from "../../utils.ts";
import type { FileMap } from "../types.ts";
import { MonthContextBase } from "./base.ts";

const PATIENTS = 500;

/** How many records the practice has: by month, and by patient. The month only names the file. */
export class DavkaStats extends MonthContextBase {
  #total: PatientStats = {};

  async make(): Promise<void> {
    const { patient, patientInfo } = this.models;
    const total: PatientStats = {};
    for await (const chunk of patient.streamAllPatientIds(PATIENTS, true)) {
      for (const item of (await patient.batchLoadPatientHrs(chunk)) as PatientItem[]) {
        // A patient without own records is still passed on, with an empty list.
        const hrs = item.hrs?.filter(({ ownerId }) => this.company.owns(ownerId)) ?? [];
        patientInfo.batchReduceIntoStats(total, { ...item, hrs });
      }
    }
    // Sorts the keys within each group of counts; the groups keep their order.
    const sorted = Object.entries(total).map(([name, counts]) => [
      name,
      typeof counts === "object" ? sortObjectPropertiesByKey(counts) : counts,
    ]);
    this.#total = Object.fromEntries(sorted);
  }

  override async toFiles(): Promise<FileMap> {
    const fn = `stats-${this.monthId}.json`;
    this.masterState.filesIndex.push({ type: "stats", fn });
    return { files: { [fn]: JSON.stringify({ total: this.#total }, null, 2) }, postproc: [] };
  }
}
