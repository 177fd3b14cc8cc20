/*
 * Builds a short form for a carotid ultrasound and marks it to use the last value.
 */
import { Field, FieldBool, FieldR } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";

export const usgKarotid = () =>
  new Section("usg-karotid", "USG Karotíd", "", [
    new FieldR("imt", "imt:"),
    new FieldBool("plak", "plak:"),
    new Field("poznamka", "Poznámka:"),
    new Field("zaver", "Záver:"),
  ]).useLastValue();
