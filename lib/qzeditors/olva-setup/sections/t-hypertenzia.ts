/*
 * Builds the protocol for diagnosing and treating hypertension as a series of rich-text fields,
 * running from histories and findings to the conclusion and advice on lifestyle.
 */
import { FieldHtml } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";

/**
 * Histories, risk factors, complications and treatment so far are marked ofPatient, while
 * findings, conclusion and advice are not; sort a new field the same way. appendSection("zfp")
 * ends the chain, so its result is what the factory returns.
 */
export const tHypertenzia = () =>
  new Section("t-hypertenzia", "Protokol o Diagnostike a Liečbe Hypertenzie", "", [
    new FieldHtml(
      "ra",
      "Rodinná anamnéza",
      "výskyt hypertenzie, ochorení srdco-cievneho aparátu, predčasné úmrtia v rodine, výskyt IM, obezity, dyslipoproteinémie,  metabol. sy, DM, iné ...",
    )
      .ofPatient()
      .onNextLine(),
    new FieldHtml("oa", "Osobná anamnéza").ofPatient(),
    new FieldHtml("ea", "Epidemiologická anamnéza").ofPatient(),
    new FieldHtml("ekg", "Popis EKG"),
    new FieldHtml("rizikove_faktory", "Prítomnosť rizikových faktorov").ofPatient(),
    new FieldHtml("komplikacie", "Pridružené komplikácie").ofPatient(),
    new FieldHtml("vyhodnotenie_lab", "Vyhodnotenie laboratórnych výsledkov"),
    new FieldHtml("zaver", "Záver vyšetrenia"),
    new FieldHtml("doterajsia_liecba", "Doterajšia liečba").ofPatient(),
    new FieldHtml("odporucenie", "Odporučenie ďalšej liečby"),
    new FieldHtml("stravovanie", "Zásady stravovania"),
    new FieldHtml("pohyb", "Pohybová aktivita"),
    new FieldHtml("behaviouralne", "Behaviorálne odporúčania"),
    new FieldHtml("ine", "Iné"),
  ]).appendSection("zfp");
