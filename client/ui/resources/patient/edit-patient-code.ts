import { sameText } from "../../../../shared/scalar.ts";
import { blurActiveElement } from "../../commands/ui-helpers.ts";
import { openDialog } from "../../libs/dialogs.ts";
import { currentKey } from "../../libs/ref-key.ts";
import { patientDataModel, pushModelsToStore, sessionDataModel } from "../../models/index.ts";
import { patientModes } from "../../reducers/patient.ts";

export interface PatientCodeModel {
  /** Whose code it is; the dialog looks the same for both. */
  ref: "pacient" | "dekurz";
  code: string;
  billTo: string;
}
export type PatientCodeOutput = Omit<PatientCodeModel, "ref">;

/** Code and insurer of the patient, or of the record that is written; a record in the history is left alone. */
export async function editPatientCode(mode: string | null): Promise<void> {
  if (mode === patientModes.MODE_HISTORY) return;
  const editsRecord = mode !== patientModes.MODE_DEMOGRAPHICS && sessionDataModel.refKey !== null;
  const form = editsRecord ? sessionDataModel : patientDataModel;
  const { refKey } = form;
  if (!refKey) return;
  const model: PatientCodeModel = {
    ref: editsRecord ? "dekurz" : "pacient",
    code: form.code ?? "",
    billTo: String(form.billTo ?? ""),
  };
  blurActiveElement();
  const { default: dialog } = await import("../wizards/patient-code.vue");
  const { output } = await openDialog<PatientCodeOutput>(dialog, model);
  // Another patient may have been opened meanwhile.
  if (!output || currentKey(refKey) !== form.refKey) return;
  if (editsRecord && output.code !== model.code)
    sessionDataModel.hasOwnCode = !sameText(output.code, patientDataModel.code);
  if (editsRecord && output.billTo !== model.billTo)
    sessionDataModel.hasOwnPayer = !sameText(output.billTo, patientDataModel.billTo);
  form.billTo = output.billTo;
  form.code = output.code;
  // There the card is followed, also when another window changes it.
  if (editsRecord) pushModelsToStore();
}
