/*
 * Builds a request for an MR examination, along the lines of the CT one but with questions about
 * anaesthesia and a pacemaker in place of the laboratory values.
 */
import { Field, FieldBool, FieldDateTime, FieldHtml, FieldSearch } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";

export class SectionMrRequest extends Section {
  constructor() {
    // Earlier examinations and their results are two fields here, so "predchadzajuce_vysetrene"
    // does not hold the same content as in the CT request. Code that reads both requests has to
    // tell them apart. The pacemaker is a yes/no field, and the warning about it is hint text for
    // the user.
    super("z-mr-vysetrenie", "Žiadanka o vyšetrenie magnetickej rezonancie (MR)", "", [
      new FieldDateTime("termin", "Termín objednania"),
      new FieldSearch("dg", "Klinická diagnóza", "", ["diagnoza"], "@diagnoza ").expandHistory("vd"),
      new FieldHtml("oblast", "Ktorá oblasť má byť vyšetrená:"),
      new FieldHtml("epikriza", "Epikríza:"),
      new FieldHtml(
        "otazka",
        "Ktorú otázku má MR vyšetrenie zodpovedať",
        "Ktorú otázku má MR vyšetrenie zodpovedať",
      ),
      new FieldHtml("predchadzajuce_vysetrene", "Predchádzajúce vyšetrenia"),
      new FieldHtml(
        "predchadzajuce_vysledky",
        "Výsledky vyšetrení",
        "Výsledky predchádzajúcich rádiologických vyšetrení (CT, RTG, USG, UZ, AG, MMPG, PTC, ERXP, gamagrafia a i.",
      ),
      new Field("narkoza", "Požiadavka na narkózu"),
      new FieldHtml("alergia", "Alergická anamnéza"),
      new FieldBool(
        "kardiostimulator",
        "Implentovaný kardiostimuláror",
        "je absolútnou kontraindikáciou k vyšetreniu MR",
      ),
      new FieldHtml("rizika", "Rizikové faktory pre vznik kontrastom indukovanej nefropatie:"),
    ]);
    // The setting is a separate statement because it needs the section that super() has just
    // built.
    this.collapsible();
  }
}
