/** Registers the prescriptions of a record that is being closed, and cancels those that it takes back. */
import { setMaxListeners } from "node:events";
import { availableParallelism } from "node:os";
import PQueue from "p-queue";
import type { PluginHandler } from "../../../server/hxplugins/types.ts";
import { HrHelper, type SectionHelper } from "../../../shared/hr-helper.ts";
import { escapeHtml } from "../../../shared/html-text.ts";
import { asNumber } from "../../../shared/scalar.ts";
import { patientKeyOf } from "../codes.ts";
import { whoseCard } from "../sign.ts";
import { SoapError } from "../soap/soap-error.ts";
import type { ZpWs } from "../zp-ws.ts";
import { cancel } from "./cancellation.ts";
import { tellChanges } from "./changes.ts";
import { type JobOutcome, tellOutcomes } from "./outcomes.ts";
import type { Close, PrescriptionContext } from "./prescription.ts";
import { register } from "./registration.ts";
import { kindOf } from "./request.ts";

/**
 * The plugin host gives up after 30 s, and the record would stay open: each further close would register its
 * prescriptions once more. So the answer comes before.
 */
const PATIENCE = 25_000;

/** New ones, and those that were refused. One that waits for its insurer or has a barcode never goes out again. */
const checkPredpisStatus = (section: SectionHelper): boolean =>
  asNumber(section.print("status")) < 1 && !section.print("barcode");

export function predpis(ws: ZpWs): PluginHandler {
  return (msg, data, response) => {
    if (msg === "DATA_PRESCRIPTIONS_CHANGED") {
      tellChanges(ws, data, response).catch((error) => ws.log.error({ err: error }, msg));
      return false;
    }
    const { session, patient, identity } = data;
    const patientKey = patientKeyOf(patient);
    // The record is still open: its next close sends what has no barcode yet.
    if (response.isLeftOver) return false;
    if (!identity || !ws.isEnabled({ identity }, true) || !patientKey) {
      response.end();
      return true;
    }
    response.start("uloženie predpisov", `predpis_${session.id}`);
    const signal = AbortSignal.timeout(PATIENCE);
    setMaxListeners(0, signal);
    let card: ReturnType<typeof whoseCard> | undefined;
    const close: Close = {
      signal,
      obstacle: {},
      async maySign() {
        card ??= whoseCard(ws, identity);
        if ((await card) === "other")
          throw new SoapError("V čítačke je karta iného lekára", { isHeldBack: true });
      },
    };
    const context: PrescriptionContext = { session, patient, identity, patientKey };

    const jobs: { section: SectionHelper; run: () => Promise<JobOutcome> }[] = [];
    const record = new HrHelper(session);
    for (const code of Object.keys(session.data ?? {}))
      for (const section of record.getSectionsByType(code) || []) {
        const kind = kindOf(code);
        if (kind && checkPredpisStatus(section))
          jobs.push({ section, run: () => register(ws, context, section, kind, close) });
        if (code === "xr" && section.print("barcode"))
          jobs.push({ section, run: () => cancel(ws, context, section, close) });
      }

    const queue = new PQueue({ concurrency: availableParallelism() });
    const work = jobs.map(async ({ section, run }) => {
      const failed = (error: Error): JobOutcome => ({
        outcome: "refused",
        reason: escapeHtml(error.message),
      });
      return { section, ...(await queue.add(run).catch(failed)) };
    });
    void Promise.all(work).then(async (outcomes) => {
      // A full disk must not keep the insurer's answers from the record.
      await tellOutcomes(ws, context, outcomes, response).catch((error: Error) =>
        ws.log.error({ err: error }, "what became of the prescriptions can't be told"),
      );
      response.end(
        outcomes.flatMap(({ answer }) => answer ?? []),
        false,
      );
    });
    return true;
  };
}
