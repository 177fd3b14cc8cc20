/*
 * Builds a collapsible cover letter for a histological sample, mixing details of the sample with
 * the patient's earlier history.
 */
import { Field, FieldDateTime, FieldHtml, FieldSearch } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";

/**
 * The sending time has no default, so it can stay empty, and its hint says that the day of the
 * record is then used. Three history fields are marked as the patient's, while the sending time is
 * marked as belonging to one case. The diagnosis is split: "dg" searches the code and "dg_text"
 * holds free wording.
 */
export const zHistologickyMaterial = () =>
  new Section("z-histologicky-material", "Sprievodný list k zásielke histologického materiálu", "", [
    new FieldDateTime(
      "odoslane",
      "čas",
      "deň a hodina odoslania (ak zostane nevyplnené, použije sa deň dekurzu)",
    ).ofOneCase(),
    new FieldHtml("predmet", "predmet:", "Predmet vyšetrenia a lokalizácia"),
    new Field("fixacia", "fixácia", "Fixačná tekutina (druh)").setDefault("formalín"),
    new Field("trvanie", "trvanie", "Trvanie choroby").ofPatient(),
    new Field("pred_ozarovanie", "ožarovanie", "Predošlé ožarovanie").ofPatient(),
    new Field("pred_vysetrenie", "predchádzajúce vyš.", "Predošlé histologicke vyšetrenie").ofPatient(),
    new FieldSearch("dg", "dg.:", "Číslo diagnózy", ["diagnoza"], "@diagnoza ")
      .allowUserOverride()
      .expandHistory("vd"),
    new FieldHtml("dg_text", "klinická diagnóza:", "Klinická diagnóza alebo klinický priebeh"),
  ])
    .collapsible()
    .searchKeywords("Histológia");
