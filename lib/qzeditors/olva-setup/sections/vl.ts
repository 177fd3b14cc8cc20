/*
 * Builds a referral form with its main fields in view and three further ones behind a switch. The
 * extra fields depend on "extended" being 1.
 */
import { FieldDate, FieldHtml, FieldList, FieldSearch, FieldSwitchX } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";
import { chosen, today } from "../rules.ts";

/**
 * Urgency and validity have defaults that are set apart from their conditions. The validity is a
 * year less a day from today, so a referral written on 10 May 2024 is proposed as valid to 9 May
 * 2025. The "presne" switch changes no field here; its hint says how the text is used.
 */
export const vl = () =>
  new Section("vl", "Výmenný lístok", "", [
    new FieldHtml("text", "", "Požadované vyšetrenie"),
    new FieldSearch("odbor", "odborné zameranie:", "", ["zameranie"], "@zameranie ")
      .expandHistory("zameranie")
      .setMaxText(20),
    new FieldSearch("druh", "druh špecializovaného útvaru", "", ["cinnost"], "@cinnost ")
      .expandHistory("cinnost")
      .setMaxText(20),
    new FieldSwitchX("presne", "len text", "použije sa len text liečby, inak sa použijú aj sekcie vd, s, o"),
    new FieldSwitchX("extended", "zobraziť dodatočné atribúty", "umožní zadať dodatočné atribúty"),
    new FieldHtml("patientInfo", "informácia pre pacienta:").showIf(chosen("extended", 1)),
    new FieldList("urgency", "urgentnosť vyšetrenia:", "", [
      { id: "bezne", label: "Bežné" },
      { id: "neodkladne", label: "Neodkladné" },
    ])
      .setDefault("bezne")
      .showIf(chosen("extended", 1)),
    new FieldDate("platnost", "platnosť", "platnosť výmenného lístka")
      .ahead()
      .setDefault(today({ years: 1, days: -1 }))
      .showIf(chosen("extended", 1)),
  ]);
