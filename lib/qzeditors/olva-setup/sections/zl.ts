/*
 * Builds a section with one doctor search, offered once a record.
 */
import { FieldSearchLekar } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";

export const zl = () =>
  new Section("zl", "Zastupujúc lekára", "", [new FieldSearchLekar("id").expandHistory("zl")]).once();
