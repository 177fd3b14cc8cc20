/*
 * Collects the patient's extended demographic data, from birth name and marital status to
 * employer, nationality and district. Marital status and education are lists with fixed ids, while
 * the others are plain text fields.
 */
import { Field, FieldList } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";

/**
 * Rules for the plain fields are carried by their labels and help: a partner's unknown birth
 * number gets its first six digits from the date of birth, and foreigners give only the state as
 * birthplace.
 */
export const bRd = () =>
  new Section("b-rd", "Rozšírené demografické údaje", "", [
    new Field("rodne_priezvisko", "Rodné priezvisko"),
    new FieldList("stav", "Stav", "", [
      { id: "1", label: "slobodný(-á)" },
      { id: "2", label: "ženatý,vydatá" },
      { id: "3", label: "rozvedený(-á)" },
      { id: "4", label: "ovdovený(-á)" },
    ]),
    new Field(
      "rc_partnera",
      "Rodné číslo manžela(-ky)",
      "(ak nie je možné zistiť,treba vykonštruovať prvých šesť miest z dátumu narodenia)",
    ),
    new FieldList("vzdelanie", "Dosiahnuté vzdelanie", "", [
      { id: "1", label: "základné" },
      { id: "2", label: "stredné" },
      { id: "3", label: "bez maturity" },
      { id: "4", label: "stredné s maturitou" },
      { id: "5", label: "vysokoškolské" },
    ]),
    new Field("zamestnanie", "Zamestnávateľ/Zamestnanie", "(hlavné alebo posledne vykonávané)"),
    new Field("miesto_narodenia", "Miesto narodenia", "(okres,obec),u cudzincov uveďte len štát"),
    new Field("narodnost", "Národnosť", "uveďte slovom"),
    new Field("obcianstvo", "Štátne občianstvo", "uveďte slovom"),
    new Field("okres", "Okres"),
    new Field("mesto_rozsirene", "Mestská časť (iba pre Bratislavu a Košice)"),
  ]).ofPatient();
