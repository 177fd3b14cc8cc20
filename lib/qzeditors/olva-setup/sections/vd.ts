/*
 * Builds the reported diagnosis section: a highlighted code search with history, and a minor note
 * that refines it.
 */
import { Field, FieldSearch } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";

export const vd = () =>
  new Section("vd", "Dg.", "", [
    new FieldSearch("id", "", "", ["diagnoza"], "@diagnoza ").expandHistory("vd").highlight(),
    new Field("text", "/", "tu upresníte diagnózu").minor(),
  ]).searchKeywords("Vykázaná diagnóza, Dg");
