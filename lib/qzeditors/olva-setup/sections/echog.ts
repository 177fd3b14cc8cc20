/*
 * Records an echogram: LVED, LP and IVS in millimetres, EF in percent, a yes or no for DDF, and
 * the conclusion on its own line.
 */
import { Field, FieldBool, FieldHtml } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";

export const echog = () =>
  new Section("echog", "Echogram", "", [
    new Field("LVED", "LVED (v mm)"),
    new Field("LP", "LP (v mm)"),
    new Field("IVS", "IVS (v mm)"),
    new Field("EF", "EF (v %)"),
    new FieldBool("DDF", "DDF(diastol. dysfunkcia)"),
    new FieldHtml("zaver", "záver").onNextLine(),
  ]).findings();
