/*
 * Builds a section without a title of its own, holding a heading and a subheading.
 */
import { FieldHtml } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";

export const tNadpis = () =>
  new Section("t-nadpis", "", "", [
    new FieldHtml("nadpis", "Nadpis"),
    new FieldHtml("podnadpis", "Podnadpis"),
  ]);
