/*
 * Builds the section that states why the patient is examined. The choice in the reason list drives
 * the rest, since the two later fields are shown only for particular option ids.
 */
import { ExpandHistory } from "../../expand-history.ts";
import { Field, FieldDate, FieldList, FieldSearchLekar } from "../../fields/index.ts";
import { Section } from "../../sections/index.ts";
import { chosen } from "../rules.ts";

/**
 * The ids "O" and "V" are repeated in the showIf conditions, so change both places together.
 * Choosing "O" attaches the doctor search and shows datum, "V" shows id, and "K" shows neither.
 */
export const od = () =>
  new Section("od", "Dôvod vyšetrenia", "dôvod vyšetrenia, referencia na odosielajúceho lekára", [
    new FieldList("reason", "", "", [
      { id: "K", label: "kontrola pacienta" },
      { id: "O", label: "na základe odoslania lekárom", action: new FieldSearchLekar("") },
      { id: "V", label: "na základe výmenného lístku" },
      { id: "A", label: "neodkladná starostlivosť" },
      { id: "D", label: "dispenzárna starostlivosť" },
      { id: "P", label: "priame ošetrenie bez odosielajúceho lekára" },
      new ExpandHistory("od"),
    ]),
    new FieldDate("datum", "zo dňa").behind().showIf(chosen("reason", "O")),
    new Field("id", "identifikátor").ofPatient().showIf(chosen("reason", "V")),
  ]).once();
