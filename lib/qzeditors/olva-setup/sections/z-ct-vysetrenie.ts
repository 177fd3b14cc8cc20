/*
 * Builds a request for a CT examination, from the appointment and diagnosis to laboratory values
 * and contrast risks.
 */
import { Field, FieldDateTime, FieldHtml, FieldSearch } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";

export class SectionCtRequest extends Section {
  constructor() {
    // The diagnosis search expands the "vd" history, the same one that the reported diagnosis
    // uses. Results of earlier imaging go into "predchadzajuce_vysetrene" here, while the MR
    // request keeps them in a field of their own. Urea and creatinine have separate fields beside
    // the general laboratory one.
    super("z-ct-vysetrenie", "Žiadanka o vyšetrenie CT", "", [
      new FieldDateTime("termin", "Termín objednania"),
      new FieldSearch("dg", "Klinická diagnóza", "", ["diagnoza"], "@diagnoza ").expandHistory("vd"),
      new FieldHtml("oblast", "Ktorá oblasť má byť vyšetrená:"),
      new FieldHtml("epikriza", "Epikríza:"),
      new FieldHtml(
        "otazka",
        "Ktorú otázku má CT vyšetrenie zodpovedať",
        "Ktorú otázku má CT vyšetrenie zodpovedať",
      ),
      new FieldHtml(
        "predchadzajuce_vysetrene",
        "Výsledky predchádzajúcich vyšetrení",
        "Výsledky zobrazovacích vyšetrení (CT, RTG, USG, UZ, AG, MMPG, PTC, ERXP, gamagrafia a i.",
      ),
      new Field("labak", "Laboratórne hodnoty:"),
      new Field("labak_urea", "Urea v sére:"),
      new Field("labak_kreatin", "Kreatinín v sére:"),
      new FieldHtml("alergia", "Alergická anamnéza"),
      new FieldHtml("rizika", "Rizikové faktory pre vznik kontrastom indukovanej nefropatie:"),
    ]);
    // This can't be chained before super() has returned, since the object does not exist for the
    // constructor until then.
    this.collapsible();
  }
}
