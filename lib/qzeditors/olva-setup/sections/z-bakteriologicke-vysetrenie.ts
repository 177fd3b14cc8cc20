/*
 * Builds a collapsible request for a bacteriological examination.
 */
import { Field, FieldHtml } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";

/**
 * The antibiotics are marked as the patient's, whereas the material and the notes belong to this
 * request alone.
 */
export const zBakteriologickeVysetrenie = () =>
  new Section("z-bakteriologicke-vysetrenie", "Žiadanka o bakteriologické vyšetrenie", "", [
    new Field("material", "materiál"),
    new Field("atb", "ATB", "Podané antibiotiká").ofPatient(),
    new FieldHtml("comment", "Poznámky:", "Požiadavky a poznámky odosielajúceho lekára"),
  ]).collapsible();
