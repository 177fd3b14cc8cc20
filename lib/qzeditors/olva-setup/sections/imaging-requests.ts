/*
 * Builds the request forms for CT and MR. Both start with the same five fields from `beginning`,
 * worded for the examination, and then add what their own method needs. They also share the
 * allergy and risk fields, and both are made collapsible once `super` has built them.
 */
import { Field, FieldBool, FieldDateTime, FieldHtml, FieldSearch } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";
import { hasText } from "../rules.ts";

const question = (examination: string) => `Ktorú otázku má ${examination} vyšetrenie zodpovedať`;

/**
 * The question serves as both label and help. For "MR" it reads "Ktorú otázku má MR vyšetrenie
 * zodpovedať".
 */
const beginning = (examination: string) => [
  new FieldDateTime("termin", "Termín objednania").ahead().ofOneCase(),
  new FieldSearch("dg", "Klinická diagnóza", "", ["diagnoza"], "@diagnoza ").expandHistory("vd"),
  new FieldHtml("oblast", "Ktorá oblasť má byť vyšetrená:"),
  new FieldHtml("epikriza", "Epikríza:"),
  new FieldHtml("otazka", question(examination), question(examination)),
];
const allergies = () => new FieldHtml("alergia", "Alergická anamnéza").ofPatient();
/**
 * A function, not a shared field, so that the condition the MR request puts on its risks cannot
 * reach the CT request.
 */
const risks = () =>
  new FieldHtml("rizika", "Rizikové faktory pre vznik kontrastom indukovanej nefropatie:").ofPatient();

export class SectionCtRequest extends Section {
  constructor() {
    // CT alone asks for urea and creatinine, beside the risk factors for kidney damage by contrast
    // agents.
    super("z-ct-vysetrenie", "Žiadanka o vyšetrenie CT", "", [
      ...beginning("CT"),
      new FieldHtml(
        "predchadzajuce_vysetrene",
        "Výsledky predchádzajúcich vyšetrení",
        "Výsledky zobrazovacích vyšetrení (CT, RTG, USG, UZ, AG, MMPG, PTC, ERXP, gamagrafia a i.",
      ).ofPatient(),
      new Field("labak", "Laboratórne hodnoty:").ofPatient(),
      new Field("labak_urea", "Urea v sére:").ofPatient(),
      new Field("labak_kreatin", "Kreatinín v sére:").ofPatient(),
      allergies(),
      risks(),
    ]);
    this.collapsible();
  }
}

export class SectionMrRequest extends Section {
  constructor() {
    // The name "predchadzajuce_vysetrene" is used in both requests with different content: here it
    // holds the earlier examinations, and their results go to "predchadzajuce_vysledky", while CT
    // keeps the results under the first name.
    super("z-mr-vysetrenie", "Žiadanka o vyšetrenie magnetickej rezonancie (MR)", "", [
      ...beginning("MR"),
      new FieldHtml("predchadzajuce_vysetrene", "Predchádzajúce vyšetrenia").ofPatient(),
      new FieldHtml(
        "predchadzajuce_vysledky",
        "Výsledky vyšetrení",
        "Výsledky predchádzajúcich rádiologických vyšetrení (CT, RTG, USG, UZ, AG, MMPG, PTC, ERXP, gamagrafia a i.",
      ).ofPatient(),
      new Field("narkoza", "Požiadavka na narkózu"),
      allergies(),
      new FieldBool(
        "kardiostimulator",
        "Implentovaný kardiostimuláror",
        "je absolútnou kontraindikáciou k vyšetreniu MR",
      ).ofPatient(),
      new FieldHtml(
        "implantaty",
        "Prítomnosť kovových implantátov a úlomkov, ciev. scoriek, umelej chlopne, gravidita pacientky:",
      ).ofPatient(),
      // Nobody asks for it any more. Older visits and templates have answers to it.
      risks().showIf(hasText("rizika")),
    ]);
    this.collapsible();
  }
}
