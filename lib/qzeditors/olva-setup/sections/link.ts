import { isOn } from "../../../../shared/scalar.ts";
import { Field, FieldList } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";

/** Links that a service made are not for the doctor to change. */
const isFromSystem = (field: Field) => isOn(field.parent?.getProp("sys"));

export const link = () =>
  new Section("link", "Link", "", [
    new FieldList("label", "label", "", [{ id: "ecasenka", label: "eČasenka" }]).readonly(isFromSystem),
    new Field("ref", "ref").readonly(isFromSystem),
  ]).ofPatient();
