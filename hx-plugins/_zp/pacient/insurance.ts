/*
 * Checks the insurance of an opened patient and acts on the answer. The check comes first because
 * everything else depends on it; its result becomes at most one message and a shared mark for
 * other plugins. Drug card, interactions and health card are then fetched together, and the
 * question about paying a debt comes last.
 */
import { failureFor } from "../failures.ts";
import { shareData } from "../patient-memory.ts";
import { DajInterakciePoistenca, DajLiekovuKartu, DajZdravotnuKartuPoistenca } from "./cards.ts";
import { askToPay } from "./debt.ts";
import type { PatientJob } from "./patient-job.ts";

interface Insurance {
  PoistnyVztahPoistenca?: "JePoistencom" | "NieJePoistencom" | "JePoistencomEU";
  JeNeplatic?: boolean;
  MaNarokNaOdkladnuZS?: boolean;
  ZaciatokEUPoistenia?: string;
}

/** A patient was opened: is he insured here, what does he take, does he owe? */
export async function OverPoistenca(job: PatientJob, hasHealthCard: boolean): Promise<void> {
  let output: Insurance | null | undefined;
  try {
    output = await job.ask<Insurance>("poistenec", "OverPoistenca");
  } catch (error) {
    job.response.endWithError(false, failureFor(error as Error));
    return;
  }
  if (!output) return;
  vystupToMsg(job, output);
  // A non-payer who keeps his right to urgent care is not refused; if that field is missing, he
  // is.
  const isRefused = Boolean(output.JeNeplatic) && !output.MaNarokNaOdkladnuZS;
  // His prescriptions say it: he pays them himself.
  shareData(job.patientKey, isRefused || null);
  // A missing relation or EU insurance still loads the cards.
  if (output.PoistnyVztahPoistenca !== "NieJePoistencom")
    await Promise.all([
      DajLiekovuKartu(job),
      hasHealthCard && DajZdravotnuKartuPoistenca(job),
      DajInterakciePoistenca(job),
    ]);
  if (isRefused) askToPay(job);
}

function vystupToMsg(job: PatientJob, output: Insurance): void {
  const { PoistnyVztahPoistenca: relation, JeNeplatic, MaNarokNaOdkladnuZS, ZaciatokEUPoistenia } = output;
  const name = "OverPoistenca";
  // The first match wins: a non-payer who isn't insured here gets only this message.
  if (relation === "NieJePoistencom")
    job.show(name, (msg) => msg.text(`Nie je poistencom ${job.ws.zpCode}.`).important());
  else if (relation === "JePoistencomEU")
    job.show(name, (msg) => msg.text("EU poistenec.").data({ dtStart: ZaciatokEUPoistenia }));
  else if (JeNeplatic && !MaNarokNaOdkladnuZS)
    job.show(name, (msg) => msg.text("Nemá nárok na odkladnú ZS.").important());
}
