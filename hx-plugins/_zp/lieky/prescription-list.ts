/*
 * Fetches the prescriptions that the insurer has registered for a patient and shows them as a
 * table. The answer may carry its records under either of two elements, and a single record may
 * come without an array, so both forms are first turned into lists. Before the rows go to the
 * grid, the nested dosage of each record is flattened to one text that replaces the original
 * `Davkovanie`, while the other elements stay unchanged.
 */
import type { Response } from "../../../server/hxplugins/response.ts";
import type { PluginMessageData } from "../../../server/hxplugins/types.ts";
import { asText } from "../../../shared/scalar.ts";
import type { GridRow } from "../../../shared/types/grid.ts";
import { getPatientIds, listOf } from "../codes.ts";
import { reportFailure } from "../failures.ts";
import type { SoapError } from "../soap/soap-error.ts";
import type { ZpWs } from "../zp-ws.ts";

interface PrescriptionRecord {
  Davkovanie?: { [element: string]: unknown } | null;
  [element: string]: unknown;
}
/**
 * One record or several, depending on how many were found; `listOf` evens this out.
 */
interface Found {
  PreskripcnyZaznam?: PrescriptionRecord | PrescriptionRecord[];
}

const TITLE = "Preskripcne záznamy";

/** All prescriptions that the insurer has of a patient, as a table. */
export function listPrescriptions(
  ws: ZpWs,
  { identity, patient }: PluginMessageData,
  response: Response,
): false | Promise<void> {
  // Without a birth number no job is started, and the caller gets `false` instead of a promise.
  if (!patient?.rc) return false;
  response.start("vyhľadanie preskripčného záznamu");
  return VyhladajPreskripcnyZaznam(ws, { identity, patient }, response).then(() => response.end());
}

async function VyhladajPreskripcnyZaznam(
  ws: ZpWs,
  { identity, patient }: PluginMessageData,
  response: Response,
): Promise<void> {
  const id = "lieky_list";
  try {
    const output = await ws.ask<{ PreskripcneZaznamy?: Found; PreskripcnyZaznam?: Found }>(
      "erecept",
      "VyhladajPreskripcnyZaznam",
      identity,
      { TokenPouzivatela: ws.getUserToken(identity), ...getPatientIds(patient) },
    );
    if (!output) return;
    // Union answers in the second form.
    const [records = []] = [output.PreskripcneZaznamy, output.PreskripcnyZaznam]
      .map((found) => listOf(found?.PreskripcnyZaznam))
      .filter((list) => list.length);
    // `records` is the first list of the two that is not empty, or an empty one when neither has
    // anything. Then the user reads that nothing was found, unlike above, where no output means no
    // message.
    response.send(
      (msg) =>
        records.length
          ? msg.text(TITLE).grid({ data: _zaznamyToGrid(records), def: { label: TITLE } })
          : msg.text("Nenašli sa žiadne preskripcne záznamy"),
      id,
    );
  } catch (error) {
    reportFailure(response, error as SoapError, id);
  }
}

/** A table shows plain values: the dosage becomes one text. */
export const _zaznamyToGrid = (records: PrescriptionRecord[]): GridRow[] =>
  records.map((record) => ({
    ...record,
    Davkovanie: Object.entries(record.Davkovanie ?? {})
      .map(dosageText)
      .join(", "),
  }));

/**
 * Two dosage elements have parts of their own, any other is written as plain text.
 * `DenneDavkovanie1` holding 1, 0 and 2 under its own name again becomes "DenneDavkovanie1:
 * 1-0-2"; a single value has no dash.
 */
function dosageText([name, value]: [string, unknown]): string {
  const parts = value as { [part: string]: unknown };
  if (name === "DenneDavkovanie1") return `${name}: ${listOf(parts?.[name]).join("-")}`;
  // With 1 and 8 this reads "DenneDavkovanie2: PocetJednotiek: 1, OpakovanieVHodinach: 8".
  if (name === "DenneDavkovanie2")
    return `${name}: PocetJednotiek: ${parts?.["PocetJednotiek"]}, OpakovanieVHodinach: ${parts?.["OpakovanieVHodinach"]}`;
  return `${name}: ${asText(value)}`;
}
