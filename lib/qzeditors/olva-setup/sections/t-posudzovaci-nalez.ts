/*
 * Builds the medical report used for compensation, a parking card or social dependence. It goes
 * from history and general state to two groups of findings and a conclusion, with the official
 * wording supplied as help for the findings.
 */
import {
  INTERNAL_FINDINGS,
  MOVEMENT_FINDINGS,
  ONLY_THE_HANDICAP,
  ONLY_THE_PERSONS_HANDICAP,
} from "../../../../shared/official-wording.ts";
import { Field, FieldHtml } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";

/**
 * For nalez_a the handicap notice opens the help, ahead of the list of findings, because its hint
 * is already taken by other instructions. For nalez_b the notice is the hint and the help holds
 * the list alone. Both lists are joined by markup line breaks.
 */
export const tPosudzovaciNalez = () =>
  new Section(
    "t-posudzovaci-nalez",
    "Lekársky nález za účelom kompenzácie, parkovacieho preukazu, sociálnej odkázanosti",
    "",
    [
      new FieldHtml("anamneza_osobna", "Anamnéza").ofPatient(),
      new FieldHtml("anamneza_subjektivna", "Subjektívne obtiaže"),
      new Field("habitus", "Habitus"),
      new Field("orientacia", "Orientácia"),
      new Field("poloha", "Poloha"),
      new Field("postoj", "Postoj"),
      new Field("chodza", "Chôdza"),
      new Field("poruchy", "Poruchy inkontinencie"),
      new FieldHtml(
        "nalez_a",
        "Interné ochorenia",
        "Uviesť fyzikálny nález a doplniť výsledky odborných vyšetrení, ak nie sú uvedené v priloženom náleze",
      ).info([ONLY_THE_PERSONS_HANDICAP, ...INTERNAL_FINDINGS].join("<br />")),
      new FieldHtml(
        "nalez_b",
        "Oortopedické, neurologické ochorenia a poúrazové stavy",
        ONLY_THE_HANDICAP,
      ).info(MOVEMENT_FINDINGS.join("<br />")),
      new FieldHtml("zaver", "Diagnostický záver"),
    ],
  );
