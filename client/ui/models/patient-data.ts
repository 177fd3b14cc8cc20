import { Store } from "../features/store-adaptor.ts";
import { buildRefKey } from "../libs/ref-key.ts";
import { validate } from "../libs/shared-validation-rules.ts";
import { pick } from "../reducers/create-reducer.ts";
import { type StorePatient, selPatient } from "../reducers/patient.ts";
import { redSearchSaveUi } from "../reducers/search.ts";
import { FormModel } from "./form-model.ts";
import { patientRules } from "./patient-rules.ts";

export type PatientFields = {
  code: string | null;
  rc: string | null;
  firstName: string;
  lastName: string;
  billTo: string | number;
  title: string;
  gender: string;
  email: string;
  telephone: string;
  postcode: string;
  city: string;
  country: string;
  address: string;
  birthDate: Date | string | null;
  comment: string;
};

const empty: PatientFields = {
  code: null,
  rc: null,
  firstName: "",
  lastName: "",
  billTo: "0",
  title: "",
  gender: "",
  email: "",
  telephone: "",
  postcode: "",
  city: "",
  country: "",
  address: "",
  birthDate: null,
  comment: "",
};

class PatientDataModel extends FormModel<PatientFields, StorePatient> {
  /** The record model, which takes the patient's code when its record has none. */
  session: { _storePatientId: string | null; code: string | null } | undefined;

  private isTypingCode = false;

  constructor() {
    super(empty);
  }

  /** The code's field has the focus: half of a code may be somebody else's. */
  set isCodeTyped(isTyped: boolean) {
    if (this.isTypingCode && !isTyped && this.changes().code !== undefined) this.noteEdit();
    this.isTypingCode = isTyped;
  }

  get refKey(): string | null {
    return this._storePatientId && buildRefKey("patient", this._storePatientId);
  }

  get slice(): StorePatient | undefined {
    return selPatient(Store.instance.getState(), this._storePatientId);
  }

  /** True when the store holds another object than at the last time. */
  pullFromStore(slice: StorePatient, patientId: string): boolean {
    const isSameBinding = patientId === this._storePatientId;
    this._storePatientId = patientId;
    return this.pull(slice, isSameBinding);
  }

  /** The last good code and birth date stay until the card holds other good ones. */
  override mergeWithStore(slice: StorePatient): StorePatient {
    const { code: codeError, birthDate: dateError } = validate(this.values, patientRules);
    const { code, birthDate, ...merged } = super.mergeWithStore(slice);
    const good = {
      ...(codeError || this.isTypingCode ? pick(slice, ["code"]) : { code }),
      ...(dateError ? pick(slice, ["birthDate"]) : { birthDate }),
    };
    return { ...merged, ...good } as StorePatient;
  }

  override destroy(): void {
    super.destroy();
    this.isTypingCode = false;
  }

  protected override onQueued(): void {
    // Results found under the old name or number would open the wrong patient.
    Store.instance.dispatch(redSearchSaveUi({ clear: true }));
    const { session } = this;
    const code = this.dataToState()?.code;
    if (session && code && !session.code && session._storePatientId === this._storePatientId)
      session.code = code;
  }
}

/** A patient in the demographics form. */
export type PatientData = PatientDataModel & PatientFields;
export const newPatientData = (): PatientData => new PatientDataModel() as PatientData;
