import type { Response } from "../../../server/hxplugins/response.ts";
import { receptStatuses } from "../../../shared/cs.ts";
import type { SectionHelper } from "../../../shared/hr-helper.ts";
import { escapeHtml } from "../../../shared/html-text.ts";
import { patientText } from "../../../shared/same-person.ts";
import type { PredpisResult } from "../../../shared/types/plugin.ts";
import { identityKeyOf, type PrescriptionRef } from "../kept-requests.ts";
import { itemOf, type PrescriptionNotice } from "../notices.ts";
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

/** Of a prescription; 0 for a cancellation. */
const statusOf = (answer: JobOutcome["answer"]): number =>
  answer && "sectionId" in answer ? answer.result.status : 0;

/** A refusal keeps the record open, where it is corrected. One whose record closes all the same is told for good. */
export async function tellOutcomes(
  ws: ZpWs,
  context: PrescriptionContext,
  outcomes: (JobOutcome & { section: SectionHelper })[],
  response: Response,
): Promise<void> {
  const isAway = outcomes.some(({ answer }) => statusOf(answer) === receptStatuses.zpError.val);
  const staysOpen = !isAway && !context.session["force"];
  const identityKey = identityKeyOf(context.identity);
  /** One message for all that the insurer refused: the last one alone would hide the others' reasons. */
  const refusals = new Set<string>();
  for (const { section, answer, outcome, reason } of outcomes) {
    const prescription = refOf(context, section);
    const isRefused = !answer || statusOf(answer) < 0;
    if (outcome && !(isRefused && staysOpen)) {
      const texts = { patient: patientText(context.patient), item: itemOf(section) };
      await ws.notices.tell({ prescription, identityKey, outcome, reason, ...texts }, response);
      continue;
    }
    const text =
      outcome === "uncertain"
        ? `${escapeHtml(itemOf(section))}: ${reason}. Možno je zaregistrované, ďalšie uzavretie dekurzu ho odošle znova.`
        : reason;
    if (outcome && !answer) response.hasError = true;
    const id = `${context.patientKey}|${answer ? "UlozPreskripcnyZaznam" : prescription.sectionId}`;
    if (text && answer) refusals.add(text);
    if (text)
      response.send((msg) => {
        msg.text(answer ? [...refusals].join("<br>") : text).warn();
        if (isRefused && staysOpen) msg.untilClosed(patientText(context.patient));
      }, id);
    await ws.notices.settle(prescription);
  }
}
