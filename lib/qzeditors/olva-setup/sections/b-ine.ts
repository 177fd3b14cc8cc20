/*
 * Makes a groupable section whose one field supplements its title.
 */
import { Field } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";

export const bIne = () =>
  new Section("b-ine", "Iné", "", [new Field("title", "", "Doplňujúci názov sekcie")]).makeGroupable();
