import { Store } from "../features/store-adaptor.ts";
import { buildRefKey } from "../libs/ref-key.ts";
import { type StorePatient, selPatient } from "../reducers/patient.ts";
import { redSearchSaveUi } from "../reducers/search.ts";
import { FormModel } from "./form-model.ts";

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

  constructor() {
    super(empty);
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

  protected override onQueued(): void {
    // Results found under the old name or number would open the wrong patient.
    Store.instance.dispatch(redSearchSaveUi({ clear: true }));
    const { session } = this;
    const { code } = this.values;
    if (session && code && !session.code && session._storePatientId === this._storePatientId)
      session.code = code;
  }
}

/** A patient in the demographics form. */
export type PatientData = PatientDataModel & PatientFields;
export const newPatientData = (): PatientData => new PatientDataModel() as PatientData;
