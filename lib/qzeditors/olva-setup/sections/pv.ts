/*
 * Builds the description of an examination: its type, its date if it differs from the record's,
 * whether this doctor asked for it, and the findings as rich text.
 */
import { FieldDate, FieldHtml, FieldList, FieldSwitch } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";
import { sameIdAndLabel } from "../rules.ts";

/**
 * Types from sameIdAndLabel use their label as id, so rewording one also changes the id.
 * Gastrofibroskopia and Kolonoskopia have ids of their own, and the list is split around them to
 * keep them in place, between EKG and Hlava and between Hrudník and Krk. The me switch uses null,
 * not 0, for its blank state.
 */
export const pv = () =>
  new Section("pv", "Popis vyšetrenia", "", [
    new FieldList("typ", "Typ", "", [
      ...sameIdAndLabel(
        "Brucho",
        "CT",
        "Chrbtica",
        "Chrbát",
        "Denzitometria",
        "Dolné končatiny",
        "Dýchacie ústrojenstvo",
        "ECHO",
        "EKG",
      ),
      { id: "G_F", label: "Gastrofibroskopia" },
      ...sameIdAndLabel("Hlava", "Horné končatiny", "Hrdlo", "Hrudník"),
      { id: "KOLONO", label: "Kolonoskopia" },
      ...sameIdAndLabel(
        "Krk",
        "Lokomočný aparát",
        "MRI",
        "Pľúca",
        "RTG",
        "Sluch",
        "Srdce",
        "Status preasens",
        "Status preasens generalis",
        "USG",
        "Vitálne funkcie",
        "Zrak",
      ),
    ]),
    new FieldDate(
      "date",
      "dátum vyšetrenia",
      "dátum realizácie vyšetrenia, ak je iný ako dátum tohto dekurzu",
    ).yearWillDo(),
    new FieldSwitch("me", "mnou vyžiadané", "označte, pokiaľ tento výsledok ste inicioval vy", [
      { id: 1, label: "x" },
      { id: null, label: "" },
    ]),
    new FieldHtml("popis", "popis:"),
  ]);
