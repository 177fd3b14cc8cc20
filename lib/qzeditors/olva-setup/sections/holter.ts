/*
 * Lays out a 24-hour blood pressure measurement in four lines: overall, day, night and difference.
 * Each line starts with a label and holds SYS and DIA under its own prefix, "c_", "d_", "n_" or
 * "r_". The difference is entered, not calculated.
 */
import { Field, FieldLabel } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";

export const holter = () =>
  new Section("holter", "Tlakový Holter", "24 hodinové meranie krvného tlaku", [
    new FieldLabel("celkovy", "Celkový priemer:").onNextLine(),
    new Field("c_sys", "SYS:"),
    new Field("c_dia", "DIA:"),
    new FieldLabel("denny", "Denný priemer:").onNextLine(),
    new Field("d_sys", "SYS:"),
    new Field("d_dia", "DIA:"),
    new FieldLabel("nocny", "Nočný priemer:").onNextLine(),
    new Field("n_sys", "SYS:"),
    new Field("n_dia", "DIA:"),
    new FieldLabel("rozdiel", "Rozdiel priemerných tlakov:").onNextLine(),
    new Field("r_sys", "SYS:"),
    new Field("r_dia", "DIA:"),
  ]).findings();
