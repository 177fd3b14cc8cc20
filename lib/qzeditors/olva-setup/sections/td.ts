/*
 * Builds the section for a permanent diagnosis and its follow-up care. The yes/no field about
 * follow-up splits the form: 0 asks for the doctor who does it, 1 asks for the period, the
 * frequency and the length. The unit of the frequency is not fixed but worked out from the
 * section's data by a small function.
 */
import type { SectionData } from "../../data/index.ts";
import {
  Field,
  FieldBool,
  FieldDate,
  FieldList,
  FieldN,
  FieldSearch,
  type Units,
  unitsOfTime,
} from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";
import { chosen, propValue } from "../rules.ts";

/** The frequency counts in months or in years, as was chosen before it. */
function controlPeriod(data: SectionData): Units {
  // The value read here is the option id of the period list, "M" or "R", not its label, so the ids
  // and these comparisons must change together.
  const period = propValue(data, "ok");
  if (period === "M") return unitsOfTime({ months: 1 });
  // With no period chosen the result is an empty set of units, so a bare number is not taken for
  // months or years. A frequency of 6 is measured in months after "M" and in years after "R".
  return period === "R" ? unitsOfTime({ years: 1 }) : {};
}

/**
 * The frequency gets the function itself, because its unit depends on another answer, while the
 * length has fixed units: months count 1 and years 12, in line with its label in months. By its
 * hint a length of 0 means lifelong care, so zero must not be treated as an empty answer.
 */
export const td = () =>
  new Section("td", "Trvalá Dg.", "", [
    new FieldSearch("id", "", "", ["diagnoza"], "@diagnoza ").expandHistory("vd"),
    new Field("text", "poznámka", "upresnite podrobnosti diagnózy, napr. látka na ktorú je pacient alegický"),
    new FieldDate("from", "zistené dňa", "dátum odkedy platí táto diagnóza").yearWillDo(),
    new FieldDate(
      "to",
      "platí do",
      "dátum dokedy platí táto diagnóza, napr. Z32(gravidita) platí limitovaný čas",
    ),
    new FieldBool(
      "dispenzarizacia",
      "sledovaný/dispenzarizovaný u mňa",
      "potrebujete vyplniť iba ak posielate dispenzarizačnú dávku",
    ),
    new FieldSearch(
      "lekar",
      "u lekára",
      "špecialista kde je pacient dispenzarizovaný",
      ["lekar"],
      "@lekar ",
    ).showIf(chosen("dispenzarizacia", 0)),
    new FieldList("ok", "obdobie kontroly", "", [
      { id: "M", label: "Mesiac" },
      { id: "R", label: "Rok" },
    ]).showIf(chosen("dispenzarizacia", 1)),
    new FieldN(
      "frekvencia",
      "nasledujúca kontrola - frekvencia",
      'dĺžka trvania do nasledujúcej kontroly v\u00a0 mesiacoch alebo rokoch (v závislosti od vyplnenia poľa "obdobie kontroly"',
    )
      .measuredIn(controlPeriod)
      .showIf(chosen("dispenzarizacia", 1)),
    new FieldN(
      "dlzka",
      "dĺžka dispenzarizácie(v mesiacoch)",
      "uviesť dĺžku predpokladaného trvania dispenzárnej starostlivosti v mesiacoch, kde 0 (nula) je predpokladaná celoživotná dispenzarizácia",
    )
      .measuredIn(unitsOfTime({ months: 1, years: 12 }))
      .showIf(chosen("dispenzarizacia", 1)),
  ]).searchKeywords("Diagnóza, Dispenzarizácia");
