/*
 * Builds a request for a medical procedure, named in a single plain field.
 */
import { Field } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";

export const tPoskytnutieVykonu = () =>
  new Section("t-poskytnutie-vykonu", "Žiadosť o poskytnutie zdravotného výkonu", "", [
    new Field("vykon", "Žiadany výkon"),
  ]);
