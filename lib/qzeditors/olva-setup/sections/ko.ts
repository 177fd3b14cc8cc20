/*
 * Holds a contact of the patient with kind, name, phone and email. Address and note appear only
 * when the "extended" switch is 1.
 */
import { Field, FieldHtml, FieldList, FieldSwitchX } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";
import { chosen, sameIdAndLabel } from "../rules.ts";

/**
 * The kinds use their label as id, so rewording a label changes the id as well.
 */
export const ko = () =>
  new Section("ko", "Kontakt", "", [
    new FieldList(
      "typ",
      "Typ",
      "",
      sameIdAndLabel("Rodič", "Manžel(ka)", "Partner(ka)", "Zákonny zástupca", "Príbuzný", "Zamestnávateľ"),
    ),
    new Field("meno", "Meno/Názov"),
    new Field("tel", "Telefón"),
    new Field("email", "Email"),
    new FieldSwitchX("extended", "Rozširené"),
    new FieldHtml("adresa", "Adresa").onNextLine().showIf(chosen("extended", 1)),
    new FieldHtml("poznamka", "Poznámka").showIf(chosen("extended", 1)),
  ]).ofPatient();
