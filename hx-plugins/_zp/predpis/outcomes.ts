import type { Response } from "../../../server/hxplugins/response.ts";
import type { SectionHelper } from "../../../shared/hr-helper.ts";
import type { PredpisResult } from "../../../shared/types/plugin.ts";
import type { PrescriptionRef } from "../kept-requests.ts";
import { identityKeyOf, itemOf, nameOf, type PrescriptionNotice } from "../notices.ts";
import type { ZpWs } from "../zp-ws.ts";
import type { Output } from "./answers.ts";
import type { PrescriptionContext } from "./prescription.ts";

/** What the insurer made of a prescription or a cancellation. */
export interface JobOutcome {
  /** For the record; nothing when the job failed. */
  answer?: PredpisResult | { result: Output | false };
  /** Nothing when he has taken it. */
  outcome?: PrescriptionNotice["outcome"] | undefined;
  /** Markup. */
  reason?: string | undefined;
}

export const refOf = ({ session }: PrescriptionContext, section: SectionHelper): PrescriptionRef => ({
  recordId: String(session.id),
  sectionCode: section.getSectionType(),
  sectionId: String(section.data.id),
});

/** A refusal keeps the record open, where it is corrected. One whose record closes all the same is told for good. */
export async function tellOutcomes(
  ws: ZpWs,
  context: PrescriptionContext,
  outcomes: (JobOutcome & { section: SectionHelper })[],
  response: Response,
): Promise<void> {
  const isAway = outcomes.some(({ outcome }) => outcome === "waits" || outcome === "uncertain");
  const staysOpen = !isAway && !context.session["force"];
  const identityKey = identityKeyOf(context.identity);
  for (const { section, answer, outcome, reason } of outcomes) {
    const prescription = refOf(context, section);
    if (outcome && !(outcome === "refused" && staysOpen)) {
      const texts = { patient: nameOf(context.patient), item: itemOf(section) };
      await ws.notices.tell({ prescription, identityKey, outcome, reason, ...texts }, response);
      continue;
    }
    if (outcome && !answer) response.endWithError(false, reason);
    else if (reason)
      response.send((msg) => msg.text(reason).warn(), `${context.patientKey}|UlozPreskripcnyZaznam`);
    await ws.notices.settle(prescription);
  }
}
