/*
 * Reports records without a patient's code as well as empty ones, and sets the code that the
 * patient has now in both.
 */
import { hrStates } from "../../../shared/cs.ts";
import { escapeHtml } from "../../../shared/html-text.ts";
import { asText } from "../../../shared/scalar.ts";
import { isEmpty } from "../content.ts";
import { codeAndId, timestamp } from "../report.ts";
import type { Procedure, StoredHr } from "../types.ts";

/** Records that lost the code of their patient. */
export const patchHrCode1 = (): Procedure => ({
  headers: ["patch", "code/hrId", "user/billto", "state", "ts", "force", "data"],
  memo: {},
  async testProc(record, queue, patients) {
    // An empty record with the code "OLD" gets past this too and ends with the patient's code.
    if (record.code && !isEmpty(record)) return;
    const [patient] = record.patientId ? await patients.fetchAllDocs([record.patientId]) : [];
    const code = asText(patient?.["code"]);
    queue.addMessage([
      messageOf(record, code),
      codeAndId(record),
      `${escapeHtml(record["u"])}/${escapeHtml(record.billTo)}<br/>${escapeHtml(record.ownerId)}`,
      escapeHtml(record.state),
      timestamp(record),
      escapeHtml(record["force"]),
      escapeHtml(
        Object.keys(record.data ?? {})
          .sort()
          .join(","),
      ),
    ]);
    // Where no patient or code was found, the record stays as it is, though its row is shown.
    if (code) queue.update({ ...record, code });
  },
});

/**
 * A missing code goes before emptiness, so an empty record without a code is shown as a change of
 * code.
 */
function messageOf({ code, state }: StoredHr, newCode: string): string {
  if (!code) return `code: "${escapeHtml(code)}" -> "${escapeHtml(newCode)}"`;
  return state === hrStates.closed ? '<span class="error">empty&closed</span>' : "empty";
}
