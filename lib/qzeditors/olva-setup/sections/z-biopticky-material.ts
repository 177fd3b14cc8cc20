/*
 * Builds a collapsible cover letter for a biopsy sample.
 */
import { Field, FieldHtml } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";

/**
 * The fixation starts as "formalín" and can be replaced; the earlier biopsy is the one field
 * marked as the patient's.
 */
export const zBioptickyMaterial = () =>
  new Section("z-biopticky-material", "Sprievodný list k zásielke bioptického materiálu", "", [
    new Field("predtym", "Predchádzajúce biopt. vyšetrenie").ofPatient(),
    new Field("fixacia", "Fixácia").setDefault("formalín"),
    new FieldHtml("predmet", "Predmet vyšetrenia a lokalizácia"),
    new FieldHtml("ine", "Klinický priebeh, terapia, ožarovanie, diagnóza"),
  ]).collapsible();
