/*
 * Asks the insurer whether an aid may be prescribed, while the doctor still edits its section. The
 * code comes from the section, the diagnosis from the session's record, and the birth number from
 * the patient. Only a missing permission or a failure produces a message; a permitted aid stays
 * silent.
 */
import type { Response } from "../../../server/hxplugins/response.ts";
import type { PluginMessageData } from "../../../server/hxplugins/types.ts";
import { getFieldValue, HrHelper, SectionHelper } from "../../../shared/hr-helper.ts";
import { htmlToText } from "../../../shared/html-text.ts";
import { asNumber, asText } from "../../../shared/scalar.ts";
import { getPatientIds } from "../codes.ts";
import { reportFailure } from "../failures.ts";
import type { SoapError } from "../soap/soap-error.ts";
import type { ZpWs } from "../zp-ws.ts";
import { checkRecommendingDoctor } from "./recommending-doctor.ts";

/** Whether a specialist of this kind may prescribe the aid for this diagnosis. */
export function checkAid(ws: ZpWs, data: PluginMessageData, response: Response): Promise<void> {
  const section = new SectionHelper("pp", data["section"]);
  const code = asText(section.getIdFromField("id", "id"));
  response.start(`kontrola pomôcky: ${code}`);
  // Both checks run at once and report failures of their calls themselves, so one that fails
  // neither stops the other nor keeps the response from ending. Without a code only the doctor is
  // checked.
  return Promise.all([
    code && SkontrolujPredpisPomocky(ws, section, code, data, response),
    checkRecommendingDoctor(ws, section, data, response),
  ]).then(() => response.end());
}

async function SkontrolujPredpisPomocky(
  ws: ZpWs,
  section: SectionHelper<"pp">,
  code: string,
  { identity, patient, session }: PluginMessageData,
  response: Response,
): Promise<void> {
  const id = `pomocka|${code}`;
  const diagnosis = new HrHelper(session).findBefore("vd", section);
  const quantity = getFieldValue(section.data.value["qty"]);
  try {
    // Only the last three characters of the doctor's code are sent. A quantity that is missing or
    // 0 goes out as 1.
    const output = await ws.ask<{ PovolenyPredpis?: boolean }>(
      "erecept",
      "SkontrolujPredpisPomocky",
      identity,
      {
        RodneCislo: getPatientIds(patient ?? {}).RC || undefined,
        KodPomocky: code,
        Mnozstvo: asNumber(htmlToText(quantity)) || 1,
        KodOdbLekara: asText(identity?.code).slice(-3),
        Diagnoza: diagnosis ? diagnosis.getIdFromField("id", "id") : undefined,
      },
    );
    // Undefined means that there is no answer to judge, so nothing is said. Null or an answer
    // without the flag counts as not permitted.
    if (output !== undefined && output?.PovolenyPredpis !== true)
      response.send((msg) => msg.text("Nie je povolený predpis pomôcky.").warn(), id);
  } catch (error) {
    reportFailure(response, error as SoapError, id);
  }
}
