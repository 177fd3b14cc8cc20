/*
 * Asks the insurer about the doctor named in a section's `recommendedBy` field and shows the state
 * that comes back. The checks of drugs and of aids both call it without conditions, since it does
 * nothing when no doctor is named or nobody is logged in.
 */
import type { Response } from "../../../server/hxplugins/response.ts";
import type { PluginMessageData } from "../../../server/hxplugins/types.ts";
import type { SectionHelper } from "../../../shared/hr-helper.ts";
import { escapeHtml } from "../../../shared/html-text.ts";
import { asText } from "../../../shared/scalar.ts";
import { localIso } from "../../../shared/time-helper.ts";
import { reportFailure } from "../failures.ts";
import type { SoapError } from "../soap/soap-error.ts";
import type { ZpWs } from "../zp-ws.ts";

/** A specialist's recommendation counts only when the insurer takes him for a valid doctor. */
export async function checkRecommendingDoctor(
  ws: ZpWs,
  section: SectionHelper,
  { identity }: PluginMessageData,
  response: Response,
): Promise<void> {
  const doctor = asText(section.getIdFromField("id", "recommendedBy"));
  if (!doctor || !identity) return;
  const id = `overlekara_${doctor}`;
  const practice = asText(section.getIdFromField("pzs", "recommendedBy"));
  const since = asText(section.getPropertyValueFromField("recommendedDate"));
  try {
    // The day by local time, as the first ten characters "YYYY-MM-DD"; without a date of
    // recommendation it stays undefined.
    const day = since ? localIso(new Date(since)).slice(0, 10) : undefined;
    const state = await ws.doOverLekara(identity, doctor, practice, day);
    // An empty state means that there is nothing to tell.
    if (state) response.send(escapeHtml(state), id);
  } catch (error) {
    reportFailure(response, error as SoapError, id);
  }
}
