/*
 * Builds the seven text-only sections of a finding, each with one HTML field.
 */
import { FieldHtml } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";

/**
 * Only "to" names its field itself, so changing the default `fieldName` affects the other six
 * sections together.
 */
const text = (code: string, title: string, description = "", fieldName = "") =>
  new Section(code, title, description, [new FieldHtml(fieldName)]).once();

/** The parts of a finding that are nothing but text. */
export const clinicalTexts = () => [
  text("s", "Subj."),
  text("o", "Obj."),
  text("th", "Th.", "Therapy"),
  text("to", "TO", "Terajšie ochorenie", "text"),
  text("cp", "Celkový popis"),
  text("z", "Záver"),
  text("odp", "Odporúčanie", "Odporúčanie / Doporučenie").searchKeywords("Doporučenie"),
];
