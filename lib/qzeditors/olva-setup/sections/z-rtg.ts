/*
 * Builds an X-ray request whose diagnosis is optional.
 */
import { Field, FieldSearch } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";

/**
 * By its hint, a filled diagnosis replaces the one reported in the record, so a default here would
 * override it unasked. Despite its name, "dg_text" is a code search.
 */
export const zRtg = () =>
  new Section("z-rtg", "Žiadanka RTG", "", [
    new FieldSearch(
      "dg_text",
      "Diagnóza",
      "Vyplnte ak chcete prepísať vykázanú diagnózu v dekurze.",
      ["diagnoza"],
      "@diagnoza ",
    ).expandHistory("vd"),
    new Field("predmet", "Ktorá oblasť má byť vyšetrená"),
    new Field("ocakavanie", "Očakávanie/otázka", "Akú otázku chcete mať zodpovedanú týmto vyšetrením?"),
    new Field("epikriza", "Epikríza"),
  ]);
