/*
 * Builds the section that goes with a patient to an ultrasound examination: a searched diagnosis,
 * three texts on his history and results, and two that say what is wanted.
 */
import { Field, FieldSearch } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";

/**
 * Each call gives a new Section with new fields, since a Section keeps its node, editor and last
 * value in itself.
 */
export const zUltrazvukoveVysetrenie = () =>
  new Section("z-ultrazvukove-vysetrenie", "Sprievodný list na ultrazvukové vyšetrenie", "", [
    new FieldSearch("dg", "dg.:", "Číslo diagnózy", ["diagnoza"], "@diagnoza ").expandHistory("vd"),
    new Field("anamneza", "anamnéza", "Krátka anamnéza").ofPatient(),
    new Field("vysledky", "vyšetrenia", "Výsledky laboratórnych, resp. iných vyšetrení").ofPatient(),
    new Field(
      "pred",
      "predchádzajúce ultra.",
      "Výsledky predchádzajúcich USG, resp. iných rádiologických vyšetrení (angio, ERCP, PTC, CT, iné RTG - <b>kedy a záver</b>)",
    ).ofPatient(),
    new Field("predmet", "predmet/vyšetrovaná oblasť", "Požadované ultrazvukové vyšetrenie"),
    new Field("ocakavanie", "očakávanie/otázka", "Akú otázku chcete mať zodpovedanú týmto vyšetrením?"),
  ]).searchKeywords("Ultrazvuk, Sono");
