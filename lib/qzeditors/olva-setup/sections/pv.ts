import { FieldDate, FieldHtml, FieldList, FieldSwitch } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";

export const pv = () =>
  new Section("pv", "Popis vyšetrenia", "", [
    new FieldList("typ", "Typ", "", [
      { id: "Brucho", label: "Brucho" },
      { id: "CT", label: "CT" },
      { id: "Chrbtica", label: "Chrbtica" },
      { id: "Chrbát", label: "Chrbát" },
      { id: "Denzitometria", label: "Denzitometria" },
      { id: "Dolné končatiny", label: "Dolné končatiny" },
      { id: "Dýchacie ústrojenstvo", label: "Dýchacie ústrojenstvo" },
      { id: "ECHO", label: "ECHO" },
      { id: "EKG", label: "EKG" },
      { id: "G_F", label: "Gastrofibroskopia" },
      { id: "Hlava", label: "Hlava" },
      { id: "Horné končatiny", label: "Horné končatiny" },
      { id: "Hrdlo", label: "Hrdlo" },
      { id: "Hrudník", label: "Hrudník" },
      { id: "KOLONO", label: "Kolonoskopia" },
      { id: "Krk", label: "Krk" },
      { id: "Lokomočný aparát", label: "Lokomočný aparát" },
      { id: "MRI", label: "MRI" },
      { id: "Pľúca", label: "Pľúca" },
      { id: "RTG", label: "RTG" },
      { id: "Sluch", label: "Sluch" },
      { id: "Srdce", label: "Srdce" },
      { id: "Status preasens", label: "Status preasens" },
      { id: "Status preasens generalis", label: "Status preasens generalis" },
      { id: "USG", label: "USG" },
      { id: "Vitálne funkcie", label: "Vitálne funkcie" },
      { id: "Zrak", label: "Zrak" },
    ]),
    new FieldDate(
      "date",
      "dátum vyšetrenia",
      "dátum realizácie vyšetrenia, ak je iný ako dátum tohto dekurzu",
    ),
    new FieldSwitch("me", "mnou vyžiadané", "označte, pokiaľ tento výsledok ste inicioval vy", [
      { id: 1, label: "x" },
      { id: null, label: "" },
    ]),
    new FieldHtml("popis", "popis:"),
  ]);
